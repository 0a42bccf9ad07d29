/** What a link leads to, decided from the link and the catalogue that was loaded for it. */
import type { CommunityTarget, NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../catalog/addon'
import { type CatalogStatus, isVerified, normalizeCatalogIndexUrl } from '../catalog/load-catalog'
import { prerequisiteTargetsFor } from '../install/destinations'
import { installRefusal } from '../install/install-plan'
import type { InstalledRegistry } from '../install/installations'
import type { NewOperation } from '../install/operation-record'
import { targetOfFolder } from '../install/targets'
import { type DeepLinkRequest, isDirectInstallLink, maskAcknowledgementUrl, namesAddon } from './parse-link'

/** Whether the link names another catalogue than the one that is shown. */
export const needsOwnCatalog = ({ catalogUrl, catalogVersion }: DeepLinkRequest, shown: CatalogStatus): boolean =>
  catalogUrl !== undefined &&
  (shown.status !== 'ready' ||
    normalizeCatalogIndexUrl(catalogUrl) !== normalizeCatalogIndexUrl(shown.url) ||
    (catalogVersion ?? shown.catalogVersion) !== shown.catalogVersion)

export const resolveDeepLinkAddon = (
  addons: readonly CatalogAddon[],
  { addonId, slug, packageName }: DeepLinkRequest,
): CatalogAddon | undefined =>
  addons.find(({ id }) => id === addonId) ??
  addons.find((addon) => slug && addon.slug === slug) ??
  addons.find((addon) => packageName && [addon.package.rootFolder, addon.packageName].includes(packageName))

export const namesPublication = (request: DeepLinkRequest): boolean =>
  Boolean(request.addonVersionId ?? request.publicationId)

/** The refusal, or "" when the link names exactly what was signed. */
export const checkDeepLinkIdentity = (
  request: DeepLinkRequest,
  addon: CatalogAddon | undefined,
  loadedVersion: string,
): string => {
  if (request.catalogVersion && request.catalogVersion !== loadedVersion) {
    const loaded = loadedVersion || translate('indisponible')
    return translate`La version de catalogue ciblée par ce lien (${request.catalogVersion}) ne correspond pas à la version chargée (${loaded}). Ouvrez de nouveau la fiche depuis le catalogue Talvena.`
  }
  if (!namesPublication(request)) return ''
  const signed = addon?.package.publicationEnvelope?.signedPayload
  if (!addon || !signed) {
    return translate(
      'La publication signée ciblée par ce lien n’est pas disponible dans le catalogue vérifié. Aucune action n’a été lancée.',
    )
  }
  const differs = (named: string | undefined, actual: string) => named !== undefined && named !== actual
  const { addonId, addonVersionId } = signed.packageIdentity
  if (addon.id !== addonId || differs(request.addonId, addonId)) {
    return translate(
      'L’add-on signé ciblé par ce lien ne correspond pas à la publication du catalogue. Aucune action n’a été lancée.',
    )
  }
  if (differs(request.addonVersionId, addonVersionId)) {
    return translate(
      'La version signée ciblée par ce lien ne correspond plus à la version du catalogue. Ouvrez de nouveau la fiche depuis le catalogue Talvena.',
    )
  }
  if (differs(request.publicationId, signed.publicationId)) {
    return translate(
      'La publication signée ciblée par ce lien ne correspond plus à celle du catalogue. Ouvrez de nouveau la fiche depuis le catalogue Talvena.',
    )
  }
  return ''
}

/** Why the publication of an add-on could not be loaded. */
export const missingPublicationText = (addon: CatalogAddon): string =>
  installRefusal(addon) ??
  translate(
    'La publication signée de cet add-on n’a pas pu être vérifiée. Actualisez le catalogue, puis réessayez. Aucune installation n’a été lancée.',
  )

/** The installation that a link means. The packages of a bundle in one folder count as one. */
export const designatedInstallation = (
  registry: InstalledRegistry,
  addonId: string,
  { installationId, targetToken }: DeepLinkRequest,
): NativeRegistryEntry | undefined => {
  const entries = [...registry.values()].filter((entry) => entry.addonId === addonId)
  if (installationId) return entries.find((entry) => entry.installationId === installationId)
  if (targetToken) return entries.find((entry) => entry.targetToken === targetToken)
  return new Set(entries.map((entry) => entry.targetToken)).size === 1 ? entries[0] : undefined
}

/**
 * Where an install that a link asks for would go: into the folder that it names, else into the chosen simulators, even
 * if their disk is missing.
 */
export const linkDestinations = (
  addon: CatalogAddon,
  { targetToken }: DeepLinkRequest,
  detected: readonly CommunityTarget[],
  selection: readonly SelectedTarget[] | null,
): SelectedTarget[] => {
  if (targetToken) {
    const named = detected.flatMap((folder) => (folder.targetToken === targetToken && targetOfFolder(folder)) || [])
    return prerequisiteTargetsFor(addon, detected, named)
  }
  const chosen = (selection ?? []).filter(({ simulatorId }) => addon.compatibility.includes(simulatorId))
  const found = prerequisiteTargetsFor(addon, detected, chosen)
  return found.length > 0 ? found : chosen
}

// ---- the outcome ---------------------------------------------------------------------------------------------------

export type CheckedLink = {
  request: DeepLinkRequest
  catalog: CatalogStatus
  /** The catalogue was loaded for this link. */
  isOwnCatalog: boolean
  addon?: CatalogAddon
  /** Also known when only the catalogue shown before has the add-on. */
  addonName?: string
  /** Why the add-on's publication could not be loaded. */
  publicationFailure?: string
}

export type LinkVerdict = { severity: 'ok' | 'warning' | 'error'; statusLabel: string; message: string }

export type LinkOutcome = LinkVerdict & {
  /** `wait`: try again once the catalogue has loaded. `confirm`: the request waits on the add-on's sheet. */
  next: 'wait' | 'refuse' | 'show' | 'confirm' | 'install'
  /** For the error strip; "" clears it. */
  notice: string
  record?: NewOperation
}

type RecordHead = Pick<NewOperation, 'addonId' | 'addonName' | 'message' | 'detail'> & { prefix: string }

export const linkRecord = (status: NewOperation['status'], { prefix, ...head }: RecordHead): NewOperation => ({
  ...head,
  id: `${prefix}-${Date.now()}-${crypto.randomUUID()}`,
  action: 'link',
  status,
})

const describeDeepLink = ({ request, catalog, isOwnCatalog, publicationFailure }: CheckedLink): string => {
  const { action, requestId, installationId, source, catalogUrl, catalogVersion } = request
  const description = [
    `Action: ${action}`,
    requestId && `Request: ${requestId}`,
    installationId && translate`Installation: ${installationId}`,
    source && `Source: ${source}`,
    catalogUrl && translate`Catalogue: ${maskAcknowledgementUrl(catalogUrl)}`,
    catalogVersion && translate`Version lien: ${catalogVersion}`,
    isOwnCatalog && catalog.catalogVersion && translate`Version chargee: ${catalog.catalogVersion}`,
    publicationFailure && translate`Vérification de la publication : ${publicationFailure}`,
  ]
  return description.filter(Boolean).join(' - ')
}

const linkName = () => translate('Lien Talvena Hub')

const refused = (refusal: string, { addon, publicationFailure }: CheckedLink, detail: string): LinkOutcome => ({
  next: 'refuse',
  severity: 'error',
  statusLabel: translate('Identité refusée'),
  message: refusal,
  notice: refusal,
  record: linkRecord('error', {
    prefix: 'link-identity',
    addonId: addon?.id ?? 'link',
    addonName: addon?.name ?? linkName(),
    message: publicationFailure === undefined ? `${translate('Identité du lien refusée')}. ${refusal}` : refusal,
    detail,
  }),
})

const catalogOpened = (failure: string, detail: string): LinkOutcome => ({
  next: 'show',
  severity: failure ? 'error' : 'ok',
  statusLabel: failure ? translate('Catalogue indisponible') : translate('Catalogue ouvert'),
  message: failure || translate('Catalogue ouvert depuis le lien.'),
  notice: failure,
  record: linkRecord(failure ? 'error' : 'done', {
    prefix: 'link-open',
    addonId: 'catalog',
    addonName: translate('Catalogue Talvena'),
    message: failure || translate('Catalogue ouvert depuis un lien'),
    detail,
  }),
})

const addonMissing = (
  { request: { addonId, slug, packageName }, addonName = linkName() }: CheckedLink,
  failure: string,
  detail: string,
): LinkOutcome => ({
  next: 'refuse',
  severity: 'error',
  statusLabel: failure ? translate('Catalogue indisponible') : 'Addon absent',
  message: failure || translate('Aucun addon du catalogue actif ne correspond a ce lien.'),
  notice: failure || translate('Ce lien Talvena Hub ne correspond pas au catalogue chargé.'),
  record: linkRecord('error', {
    prefix: 'link-missing',
    addonId: addonId ?? slug ?? packageName ?? 'link',
    addonName,
    message: failure || translate('Addon absent du catalogue'),
    detail,
  }),
})

/** What a link asks to be confirmed. */
export const requestTitles = {
  install: 'Installation demandée',
  update: 'Mise à jour demandée',
  repair: 'Réparation demandée',
  uninstall: 'Désinstallation demandée',
  open: 'Fiche ouverte depuis un lien',
}

const addonOpened = ({ request, catalog }: CheckedLink, addon: CatalogAddon, detail: string): LinkOutcome => {
  const isRequest = request.action !== 'open'
  const isDirect = isVerified(catalog) && isDirectInstallLink(request)
  return {
    next: isDirect ? 'install' : isRequest ? 'confirm' : 'show',
    severity: 'ok',
    statusLabel: isRequest ? 'Demande recue' : 'Fiche ouverte',
    message: `Fiche ouverte : ${addon.name}.`,
    notice: '',
    record: linkRecord(isDirect ? 'running' : 'done', {
      prefix: `link-${addon.id}`,
      addonId: addon.id,
      addonName: addon.name,
      message: translate(requestTitles[request.action]),
      detail,
    }),
  }
}

export const decideLinkOutcome = (link: CheckedLink): LinkOutcome => {
  const { request, catalog, addon, publicationFailure } = link
  const detail = describeDeepLink(link)
  // A catalogue that failed to load has no add-ons, so this text never meets an add-on that was found.
  const failure =
    link.isOwnCatalog && catalog.status === 'fallback'
      ? translate('Le catalogue lié n’a pas pu être chargé. Réessayez avant de lancer l’installation.')
      : ''
  if (namesAddon(request) && !addon) {
    if (catalog.status !== 'loading') return addonMissing(link, failure, detail)
    const message = translate('Le catalogue est encore en synchronisation.')
    return { next: 'wait', severity: 'warning', statusLabel: translate('En attente'), message, notice: '' }
  }
  const refusal =
    addon && publicationFailure !== undefined
      ? missingPublicationText(addon)
      : checkDeepLinkIdentity(request, addon, catalog.catalogVersion)
  if (refusal) return refused(refusal, link, detail)
  return addon ? addonOpened(link, addon, detail) : catalogOpened(failure, detail)
}
