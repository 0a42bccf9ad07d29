/** From the text of a link to navigation, a request that waits for the user, or a direct install. */

import { recordDeepLinkProcessed } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import { type CatalogAddon, isUnhydratedCard } from '../../rules/catalog/addon'
import { hydrateCatalogAddon } from '../../rules/catalog/hydrate'
import { fetchDisplayCatalog, isVerified } from '../../rules/catalog/load-catalog'
import { acknowledgeDeepLink } from '../../rules/links/acknowledge'
import { buildDeepLinkDiagnostic, type LinkDiagnostic } from '../../rules/links/link-diagnostic'
import {
  type CheckedLink,
  decideLinkOutcome,
  type LinkOutcome,
  namesPublication,
  needsOwnCatalog,
  resolveDeepLinkAddon,
} from '../../rules/links/link-outcome'
import { type DeepLinkRequest, isDirectInstallLink, parseDeepLink } from '../../rules/links/parse-link'
import { hub } from '../../state/hub-state'
import { clearNotice, navigateTo, showNotice } from '../../state/navigation'
import { loadCatalog } from '../catalog/catalog-loading'
import { mergePublications } from '../catalog/publications'
import { revealAddon } from '../catalog/selection'
import { addOperation } from '../install/operations'
import { queueDirectInstall } from './direct-installs'
import { closePrivateLink, requestPrivateLink } from './private-link'

export const linkGeneration = new Generation()

const recordDeepLinkDiagnostic = (lastLink: LinkDiagnostic): void => {
  hub.setState({ lastLink })
  const { action, severity, statusLabel } = lastLink
  recordDeepLinkProcessed({ action, severity, statusLabel }).catch(() => undefined) // the log is for support only
}

export const closeCatalogNotice = (): void => hub.setState({ linkedCatalog: null })

/** The add-on with its verified publication, where the link's identity must be compared with one. */
export const loadNamedPublication = async (
  request: DeepLinkRequest,
  addon: CatalogAddon,
): Promise<Pick<CheckedLink, 'publicationFailure'> & { addon: CatalogAddon }> => {
  if (!isUnhydratedCard(addon) || !namesPublication(request)) return { addon }
  try {
    return { addon: await hydrateCatalogAddon(addon) }
  } catch (failure) {
    return { addon, publicationFailure: errorText(failure) }
  }
}

const showAddon = (addon: CatalogAddon): void => {
  if (!isUnhydratedCard(addon)) mergePublications([addon])
  revealAddon(addon.id)
}

const show = ({ next, notice }: LinkOutcome, { request, addon }: CheckedLink): void => {
  if (addon && next !== 'refuse') showAddon(addon)
  if (addon && next === 'confirm') hub.setState({ pendingRequest: { ...request, addonId: addon.id } })
  showNotice(notice)
  navigateTo(next === 'refuse' || next === 'install' ? 'downloads' : 'catalog')
}

/** A refusal counts only once the catalogue has been loaded for this link: the site may offer what is newer. */
const processCatalogLink = async (
  request: DeepLinkRequest,
  generation: number,
  { isRetry = false, acknowledged = '' } = {},
): Promise<boolean> => {
  const { catalogStatus, catalogItems } = hub.getState()
  const isOwnCatalog = isRetry || needsOwnCatalog(request, catalogStatus)
  // A link that a newer one has overtaken leaves the shown catalogue alone.
  const load = linkGeneration.isCurrent(generation) ? loadCatalog : fetchDisplayCatalog
  const catalog = isOwnCatalog ? await load(request.catalogUrl) : { ...catalogStatus, addons: catalogItems }
  const addon = resolveDeepLinkAddon(catalog.addons, request)
  const [ackLabel, publication] = await Promise.all([
    acknowledged || acknowledgeDeepLink(request, catalog),
    addon && isVerified(catalog) ? loadNamedPublication(request, addon) : { addon },
  ])
  const addonName = resolveDeepLinkAddon(catalogItems, request)?.name
  const link = { request, catalog, isOwnCatalog, addonName, ...publication }
  const outcome = decideLinkOutcome(link)
  if (outcome.next === 'refuse' && !isOwnCatalog)
    return processCatalogLink(request, generation, { isRetry: true, acknowledged: isVerified(catalog) ? ackLabel : '' })

  // A newer link takes over the screen, but a direct install is never dropped, nor does it fail unseen.
  const isCurrent = linkGeneration.isCurrent(generation)
  if (isCurrent) {
    if (request.catalogUrl) hub.setState({ linkedCatalog: catalog.status })
    recordDeepLinkDiagnostic(buildDeepLinkDiagnostic(outcome, { ...link, rawUrl: request.rawUrl, ackLabel }))
    if (outcome.next === 'wait') return false
    show(outcome, link)
  }
  const { record } = outcome
  if (record && link.addon && outcome.next === 'install')
    queueDirectInstall({ request, addon: link.addon, catalog: catalog.addons }, record)
  else if (record && (isCurrent || isDirectInstallLink(request))) addOperation(record)
  return true
}

/** False when the link must be tried again once the catalogue has loaded. */
export const processDeepLink = async (rawUrl: string): Promise<boolean> => {
  const generation = linkGeneration.next()
  hub.setState({ pendingRequest: null })
  closePrivateLink()
  const request = parseDeepLink(rawUrl)
  if (request && !request.candidateId) return processCatalogLink(request, generation)
  if (request?.candidateId) {
    closeCatalogNotice()
    clearNotice()
    requestPrivateLink(request.candidateId)
  } else {
    const message = 'Lien non reconnu par le parseur Talvena Hub.'
    recordDeepLinkDiagnostic(
      buildDeepLinkDiagnostic({ severity: 'error', statusLabel: 'Invalide', message }, { rawUrl }),
    )
    showNotice(translate('Lien Talvena Hub non reconnu.'))
  }
  return true
}
