/** The page's copy of the native registry. */
import { detectCommunityTargets, getInstalledAddons, isProfileV2 } from '../../bridge/commands'
import { isTechnical } from '../../bridge/errors'
import { isNativeRuntime } from '../../bridge/host'
import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import { indexRegistryEntries } from '../../rules/install/installations'
import { hub } from '../../state/hub-state'
import { clearNotice, showNotice } from '../../state/navigation'
import { syncInstallations } from '../account/account-state'

/** Moves with every change of the copy: a listing that was asked for before it is out of date. */
const changes = new Generation()

/** What the native side last listed, which the copy holds until it changes. */
let listed = { revision: '', generation: changes.current }

const bundleIsBeingSwapped = /Another operation is already running/
const retryMs = 500
const maxAttempts = 120

/** Waits while a bundle is being swapped, during which the listing fails. After a failure the copy is unchanged. */
export const reloadRegistry = async (): Promise<void> => {
  for (let attempt = 1; ; attempt++) {
    const generation = changes.current
    try {
      const { revision, entries } = await getInstalledAddons(listed.generation === generation ? listed.revision : '')
      const detectedFolders = await detectCommunityTargets().catch(() => null)
      if (!changes.isCurrent(generation)) continue
      listed = { revision, generation }
      hub.setState({ detectedFolders })
      if (entries) hub.setState({ installedRegistry: indexRegistryEntries(entries), registryKnown: true })
      return
    } catch (failure) {
      if (attempt >= maxAttempts || !bundleIsBeingSwapped.test(errorText(failure))) throw failure
      await new Promise((resume) => setTimeout(resume, retryMs))
    }
  }
}

/** Returns the reason. */
export const showRegistryFailure = (failure: unknown): string => {
  const reason = errorText(failure)
  const text = translate`Le registre natif des installations n'a pas pu être chargé : ${reason}`
  showNotice(text, { isTechnical: isTechnical(failure) })
  return reason
}

export const loadRegistryAtStart = async (): Promise<void> => {
  if (!isNativeRuntime()) return
  try {
    await reloadRegistry()
    syncInstallations('startup')
  } catch (failure) {
    showRegistryFailure(failure)
  } finally {
    hub.setState({ registryLoaded: true })
  }
}

export const retryRegistryLoad = (): Promise<void> => {
  clearNotice()
  hub.setState({ registryLoaded: false })
  return loadRegistryAtStart()
}

/** New entries take the place of the old ones, so that an updated add-on keeps its row in the library. */
const replaceEntries = (isOld: (entry: NativeRegistryEntry) => boolean, added: readonly NativeRegistryEntry[]) => {
  const entries = [...hub.getState().installedRegistry.values()]
  const position = entries.findIndex(isOld)
  const kept = entries.filter((entry) => !isOld(entry))
  changes.next()
  hub.setState({
    installedRegistry: indexRegistryEntries(kept.toSpliced(position < 0 ? kept.length : position, 0, ...added)),
  })
}

const isSame = (a: NativeRegistryEntry, b: NativeRegistryEntry) =>
  a.installationId === b.installationId && a.targetToken === b.targetToken

/** A bundle is installed and removed as a whole. */
const isPartOf = (entry: NativeRegistryEntry, installation: NativeRegistryEntry, profile = '') =>
  isSame(entry, installation) ||
  (isProfileV2(installation, profile) &&
    entry.addonId === installation.addonId &&
    entry.targetToken === installation.targetToken)

export const addInstallations = (added: readonly NativeRegistryEntry[]): void =>
  replaceEntries((entry) => added.some((other) => isSame(entry, other)), added)

/** The last scan no longer tells what the folder holds. */
const dropScanOf = (targetToken: string | null | undefined) => {
  if (hub.getState().communityScan?.target.targetToken === targetToken) hub.setState({ communityScan: null })
}

/** Also drops the packages that the new version of a bundle has retired. */
export const recordInstall = (installed: readonly NativeRegistryEntry[]): void => {
  replaceEntries((entry) => installed.some((other) => isPartOf(entry, other)), installed)
  dropScanOf(installed[0]?.targetToken)
}

export const recordUninstall = (removed: NativeRegistryEntry, profile: string): void => {
  replaceEntries((entry) => isPartOf(entry, removed, profile), [])
  dropScanOf(removed.targetToken)
  // A folder of the bundle that belongs to something else by now has stayed.
  if (isProfileV2(removed, profile)) reloadRegistry().catch(() => undefined)
}
