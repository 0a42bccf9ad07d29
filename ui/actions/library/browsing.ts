// Navigation between the dashboard, the library and an add-on's sheet.

import type { NativeRegistryEntry } from '../../bridge/records'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { targetOfInstallation } from '../../rules/install/targets'
import { type LibraryFilters, noLibraryFilters } from '../../rules/library/listing'
import { hub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { revealAddon } from '../catalog/selection'
import { selectTarget } from '../install/targets'
import { managePrivateInstallation } from '../review/private-installation'

export const changeLibraryFilters = (changes: Partial<LibraryFilters>): void =>
  hub.setState(({ libraryFilters }) => ({ libraryFilters: { ...libraryFilters, ...changes } }))

export const openLibrary = (filters?: Partial<LibraryFilters>): void => {
  changeLibraryFilters({ ...noLibraryFilters, ...filters })
  navigateTo('library')
}

export const openCatalog = (addonId?: string): void => {
  revealAddon(addonId)
  navigateTo('catalog')
}

/** Of several installations, the sheet shows the selected folder's first, so this one's folder becomes the selected one. */
export const openDetails = (addonId: string, installation?: NativeRegistryEntry): void => {
  if (installation && isPrivateCandidateRecord(installation)) {
    managePrivateInstallation(installation)
    return
  }
  const target = installation && targetOfInstallation(installation)
  if (target) selectTarget(target)
  openCatalog(addonId)
}
