import { detectCommunityTargets } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { noCatalogFilters } from '../../rules/catalog/filter'
import { entriesOn } from '../../rules/install/installations'
import { matchPendingTransfer, type PendingTransfer } from '../../rules/install/pending-transfers'
import { targetOfFolder } from '../../rules/install/targets'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { navigateTo, showFailure, showNotice } from '../../state/navigation'
import { loadCatalog } from '../catalog/catalog-loading'
import { runBatchInstall } from './batch'
import { runInstallAction } from './install'

/** The very version was already installed when its download began. A batch would find nothing to do there. */
const wasRepair = ({ addonId, version, savedAt }: PendingTransfer, targetToken: string): boolean =>
  entriesOn(hub.getState().installedRegistry, addonId, targetToken).some(
    (installed) => installed.version === version && Date.parse(installed.installedAt) <= savedAt,
  )

const resume = async (entry: PendingTransfer): Promise<void> => {
  const { status, addons: catalog } = await loadCatalog()
  if (status !== 'ready')
    return showNotice(translate('Le catalogue doit être disponible pour reprendre ce téléchargement.'))
  const addon = matchPendingTransfer(entry, catalog)
  if (!addon) {
    showNotice(
      translate(
        'Cette version n’est plus proposée. Consultez la version actuelle dans le catalogue avant de l’installer.',
      ),
    )
    hub.setState({ selectedAddonId: entry.addonId, catalogFilters: noCatalogFilters })
    return navigateTo('catalog')
  }
  const [target, second] = (await detectCommunityTargets())
    .flatMap((folder) => targetOfFolder(folder) ?? [])
    .filter(({ logicalTarget }) => logicalTarget === entry.logicalTarget)
  const linkToken = second ? undefined : target?.targetToken
  navigateTo('downloads')
  if (target && linkToken && wasRepair(entry, linkToken)) await runInstallAction({ addon, action: 'repair', target })
  else await runBatchInstall({ addons: [addon], label: addon.name, catalog, linkToken, alwaysAsk: !linkToken })
}

/** Installs the same publication again; the native cache continues its partial file. */
export const resumePendingTransfer = async (entry: PendingTransfer): Promise<void> => {
  if (mayStart('resume')) await during(['resume'], () => resume(entry)).catch(showFailure)
}
