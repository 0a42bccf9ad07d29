import { detectCommunityTargets, uninstallAddon } from '../../bridge/commands'
import { isNativeRuntime } from '../../bridge/host'
import type { CommunityTarget, NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isNative } from '../../lib/settings'
import { errorText } from '../../lib/text-rules'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { isAdoptedOnly } from '../../rules/install/install-state'
import { entriesOn } from '../../rules/install/installations'
import { displayTargetName, simulatorLabel } from '../../rules/install/targets'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { clearNotice, showFailure, showNotice } from '../../state/navigation'
import { askUser } from '../../state/question'
import { syncInstallations } from '../account/account-state'
import { startOperation } from './operations'
import { recordUninstall } from './registry'

/** What is read of an add-on whose catalogue entry may be gone. */
type InstalledAddon = Pick<CatalogAddon, 'id' | 'name'> & {
  package: Pick<CatalogAddon['package'], 'formatVersion' | 'rootFolder'>
}

const identity = [
  'installationId',
  'version',
  'installedAt',
  'mode',
  'simulatorId',
  'packageName',
  'sourceChecksum',
  'packageProfile',
  'catalogId',
  'creatorAddonId',
  'creatorAddonVersionId',
  'creatorPublicationId',
] as const

/** The registry still holds exactly what the user was looking at. */
const isUnchanged = (addon: InstalledAddon, shown: NativeRegistryEntry): boolean =>
  Boolean(shown.targetToken) &&
  shown.addonId === addon.id &&
  entriesOn(hub.getState().installedRegistry, addon.id, shown.targetToken).some((entry) =>
    identity.every((field) => entry[field] === shown[field]),
  )

/** The registry knows only the folder's name; its path replaces that once detection has answered. */
const confirmUninstall = (addonName: string, installation: NativeRegistryEntry) => {
  const { targetName, targetToken, simulatorId } = installation
  const removes = {
    addonName,
    simulator: simulatorLabel(simulatorId) ?? translate('Simulateur de cette installation'),
    location: displayTargetName(targetName) || translate('Dossier de cette installation'),
  }
  const showPath = (detected: readonly CommunityTarget[]) => {
    const folder = detected.find((other) => other.targetToken === targetToken && other.simulatorId === simulatorId)
    const { question } = hub.getState()
    if (!folder || question?.removes !== removes) return
    hub.setState({ question: { ...question, removes: { ...removes, location: folder.path } } })
  }
  detectCommunityTargets().then(showPath, () => undefined)
  return askUser({
    label: translate('Désinstaller'),
    title: translate('Désinstaller cet add-on ?'),
    text: translate(
      isAdoptedOnly(installation)
        ? 'Le Hub ne suivra plus cet add-on. Les fichiers que vous avez copiés restent dans Community.'
        : 'Les fichiers gérés par le Hub seront retirés de cette installation.',
    ),
    removes,
  })
}

const confirmAndRemove = async (addon: InstalledAddon, installation: NativeRegistryEntry): Promise<void> => {
  if (!(await confirmUninstall(addon.name, installation))) return
  if (!isUnchanged(addon, installation)) {
    return showNotice(
      translate(
        'Cette installation a changé pendant la confirmation. Sélectionnez-la à nouveau avant de la désinstaller.',
      ),
    )
  }
  clearNotice()
  const operation = startOperation({
    id: `uninstall-${addon.id}-${Date.now()}`,
    addonId: addon.id,
    addonName: addon.name,
    simulatorLabel: simulatorLabel(installation.simulatorId),
    action: 'uninstall',
    message: translate('Suppression'),
  })
  try {
    await uninstallAddon(addon, undefined, installation, operation.setAside)
    recordUninstall(installation, addon.package.formatVersion)
    syncInstallations('uninstall')
    operation.finish('done', translate('Désinstallé'))
  } catch (failure) {
    operation.finish('error', translate('Désinstallation interrompue'), errorText(failure))
    showFailure(failure, translate("La désinstallation n'a pas pu être terminée."))
  }
}

/** A version under test is left to its own test while there is one (see `managePrivateInstallation`). */
export const uninstallInstallation = async (
  addon: InstalledAddon,
  installation: NativeRegistryEntry,
): Promise<void> => {
  if (!isNativeRuntime() || !isNative(installation)) {
    return showNotice(translate('La désinstallation nécessite une installation réelle gérée par le Hub pour Windows.'))
  }
  if (!isUnchanged(addon, installation)) {
    return showNotice(
      translate('Cette installation a changé. Actualisez vos installations, puis sélectionnez-la à nouveau.'),
    )
  }
  if (mayStart('uninstall')) await during(['files'], () => confirmAndRemove(addon, installation))
}

/** For an installation that the catalogue no longer lists, or that it can't list now. */
export const uninstallUncatalogued = (record: NativeRegistryEntry): Promise<void> =>
  uninstallInstallation({ id: record.addonId, name: record.packageName, package: { formatVersion: '' } }, record)
