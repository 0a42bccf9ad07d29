// An add-on as the page holds it. It begins as a card, which says what the add-on is; once its signed publication was
// verified it is "hydrated" and can be installed.
import type { LogicalTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import type { CompactPublicationDescriptor } from './compact-index'
import type { DisplayCard } from './display-index'
import type { Conflict, Dependency, PackageMapping } from './install-contract'
import type { PublicationEnvelope, Screenshot } from './publication-check'
import { logicalTargetsOf } from './simulators'

export type CatalogEntry = {
  /** Names the signed index that the card was joined with. */
  snapshotKey: string
  indexUrl: string
  indexTrustId: string
  catalogId: string
  sequence: number
  descriptor: CompactPublicationDescriptor
  /** Nothing in the index speaks against installing it. */
  eligible: boolean
  hydrated: boolean
}

/** What the signed index says against installing an add-on; "missing-creator-proof": there is no verified index. */
export type InstallBlocker =
  'missing-creator-proof' | 'revoked-publication' | 'unsupported-package-profile' | 'minimum-hub-version'

type AddonPackage = {
  formatVersion: string
  minHubVersion: string
  downloadSizeBytes: number
  downloadSizeMb: number
  installedSizeMb?: number
  dependencies: Dependency[]
  conflicts: Conflict[]
  // only with a verified publication
  downloadUrl?: string
  sha256?: string
  rootFolder?: string
  packageMappings?: PackageMapping[]
  requiredFiles?: string[]
  publicationEnvelope?: PublicationEnvelope
  catalogTrustId?: string
}

export type CatalogAddon = Omit<DisplayCard, 'thumbnail'> & {
  catalogCard: boolean
  packageName: string
  checksum: string
  previewImage?: DisplayCard['thumbnail']
  media?: { screenshots: Screenshot[] }
  hub: { installable: boolean; blocker?: InstallBlocker; readonly reason?: string }
  package: AddonPackage
  catalogEntry?: CatalogEntry
}

export const isUnhydratedCard = (addon: CatalogAddon): boolean => addon.catalogCard && !addon.catalogEntry?.hydrated

export const isHydratable = (addon: CatalogAddon): boolean =>
  isUnhydratedCard(addon) && addon.catalogEntry?.eligible === true && addon.catalogEntry.indexTrustId !== ''

/** The kinds of folder that an add-on is signed for. A card knows them from the signed index. */
export const signedTargetsOf = (addon: CatalogAddon): readonly LogicalTarget[] => {
  if (!isUnhydratedCard(addon)) return addon.package.publicationEnvelope?.signedPayload.installation.targets ?? []
  return addon.catalogEntry?.eligible ? logicalTargetsOf(addon.catalogEntry.descriptor.compatibility) : []
}

/** Changes whenever the signed index or the publication does. */
export const entryKey = ({ catalogEntry: entry }: CatalogAddon): string =>
  entry ? [entry.snapshotKey, entry.descriptor.publicationId, entry.descriptor.envelopeSha256].join('\0') : ''

const wordReason = (blocker: InstallBlocker | undefined, minimumHubVersion: string): string => {
  switch (blocker) {
    case 'missing-creator-proof':
      return translate('Ouvrez Talvena Hub sur Windows pour vérifier cet add-on.')
    case 'revoked-publication':
      return translate('Cette publication n’est plus disponible. Actualisez le catalogue.')
    case 'unsupported-package-profile':
      return translate('Mettez à jour Talvena Hub pour installer cet add-on.')
    case 'minimum-hub-version':
      return translate('Talvena Hub {0} ou ultérieur est requis.', minimumHubVersion)
    default:
      return translate('Les informations d’installation seront vérifiées avant de continuer.')
  }
}

/** The reason is worded when it is read, in the language of that moment. */
export const notInstallable = (blocker?: InstallBlocker, minimumHubVersion = ''): CatalogAddon['hub'] => ({
  installable: false,
  blocker,
  get reason() {
    return wordReason(blocker, minimumHubVersion)
  },
})
