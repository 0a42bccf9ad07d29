/** From the text of a link to navigation, a request that waits for the user, or a direct install. */

import { recordDeepLinkProcessed } from '../../bridge/commands'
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
import { type DeepLinkRequest, parseDeepLink } from '../../rules/links/parse-link'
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

const carryOut = ({ next, notice, record }: LinkOutcome, { request, addon }: CheckedLink): void => {
  if (addon && next !== 'refuse') showAddon(addon)
  if (addon && next === 'confirm') hub.setState({ pendingRequest: { ...request, addonId: addon.id } })
  if (record) addOperation(record)
  showNotice(notice)
  navigateTo(next === 'refuse' ? 'downloads' : 'catalog')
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
  const link = { request, catalog, isOwnCatalog, ...publication }
  const outcome = decideLinkOutcome(link)
  if (outcome.next === 'refuse' && !isOwnCatalog)
    return processCatalogLink(request, generation, { isRetry: true, acknowledged: isVerified(catalog) ? ackLabel : '' })

  // A newer link takes over the screen, but a direct install is never dropped.
  const isCurrent = linkGeneration.isCurrent(generation)
  if (isCurrent) {
    if (request.catalogUrl) hub.setState({ linkedCatalog: catalog.status })
    recordDeepLinkDiagnostic(buildDeepLinkDiagnostic(outcome, { ...link, rawUrl: request.rawUrl, ackLabel }))
    if (outcome.next === 'wait') return false
    carryOut(outcome, link)
  }
  const isQueued =
    outcome.next === 'install' &&
    link.addon !== undefined &&
    queueDirectInstall({ request, addon: link.addon, catalog: catalog.addons })
  if (isQueued && isCurrent) navigateTo('downloads')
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
    showNotice('Lien Talvena Hub non reconnu.')
  }
  return true
}
