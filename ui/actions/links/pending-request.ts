/** A link's request that waits on the add-on's sheet until the user confirms or ignores it. */
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isUnhydratedCard } from '../../rules/catalog/addon'
import { neededAction } from '../../rules/install/install-state'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import {
  checkDeepLinkIdentity,
  designatedInstallation,
  linkRecord,
  missingPublicationText,
} from '../../rules/links/link-outcome'
import { hub, type PendingInstallRequest } from '../../state/hub-state'
import { libraryGroups } from '../../state/library'
import { showNotice } from '../../state/navigation'
import { catalogGeneration } from '../catalog/catalog-loading'
import { mergePublications } from '../catalog/publications'
import { runBatchInstall } from '../install/batch'
import { maintainInstallation } from '../install/install'
import { addOperation } from '../install/operations'
import { uninstallInstallation } from '../install/uninstall'
import { managePrivateInstallation } from '../review/private-installation'
import { loadNamedPublication } from './process-link'

export const clearPendingRequest = (): void => hub.setState({ pendingRequest: null })

const drop = (reason: string): void => {
  clearPendingRequest()
  showNotice(reason)
}

/** What carries the request out, or why it cannot be as things stand on this PC. */
const planRequest = (request: PendingInstallRequest, addon: CatalogAddon): (() => void) | string => {
  const { action, targetToken } = request
  const installation = designatedInstallation(hub.getState().installedRegistry, addon.id, request)
  if (installation && targetToken && installation.targetToken !== targetToken)
    return translate('Ce lien désigne deux destinations différentes. Ouvrez l’installation depuis Add-ons installés.')
  if (action === 'install') return () => runBatchInstall({ addons: [addon], label: addon.name, linkToken: targetToken })
  if (!installation) return translate('L’installation demandée n’existe pas ou la cible est ambiguë.')
  if (isPrivateCandidateRecord(installation)) return () => managePrivateInstallation(installation)
  if (action === 'uninstall') return () => uninstallInstallation(addon, installation)
  const group = libraryGroups(hub.getState()).find(({ records }) => records.includes(installation))
  return (action === 'update' || action === 'repair') && group && neededAction(group.integrity) === action
    ? () => maintainInstallation(addon, installation, action)
    : translate('L’état local a changé depuis la création de ce lien. Vérifiez la fiche.')
}

export const runPendingInstallRequest = async (request: PendingInstallRequest): Promise<void> => {
  const card = hub.getState().catalogItems.find(({ id }) => id === request.addonId)
  if (!card) return drop(translate("La demande d'installation ne correspond plus au catalogue actif."))
  const catalogLoad = catalogGeneration.current
  const { addon, publicationFailure } = await loadNamedPublication(request, card)
  if (hub.getState().pendingRequest !== request) return
  if (!catalogGeneration.isCurrent(catalogLoad)) return runPendingInstallRequest(request) // with what is shown by now
  if (publicationFailure !== undefined) {
    const message = missingPublicationText(addon)
    const detail = translate`Vérification de la publication : ${publicationFailure}`
    addOperation(
      linkRecord('error', { prefix: 'link-identity', addonId: addon.id, addonName: addon.name, message, detail }),
    )
    return drop(message)
  }
  const refusal = checkDeepLinkIdentity(request, addon, hub.getState().catalogStatus.catalogVersion)
  if (refusal) return drop(refusal)
  if (!isUnhydratedCard(addon)) mergePublications([addon])

  const plan = planRequest(request, addon)
  if (typeof plan === 'string') return showNotice(plan)
  clearPendingRequest()
  plan()
}
