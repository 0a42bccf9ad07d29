// Navigation between the dashboard, the library and an add-on's sheet.

import type { NativeRegistryEntry } from '../../bridge/records'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { type LibraryFilters, noLibraryFilters } from '../../rules/library/listing'
import { hub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { revealAddon } from '../catalog/selection'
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

/** The add-on's sheet, or the private channel for a version under test. */
export const openDetails = (addonId: string, installation?: NativeRegistryEntry): void => {
  if (installation && isPrivateCandidateRecord(installation)) {
    managePrivateInstallation(installation)
    return
  }
  hub.setState({ openedFolder: installation?.targetToken ?? '' })
  openCatalog(addonId)
}
