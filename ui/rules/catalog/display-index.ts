// The display index: the light list of cards that the page fetches by itself. Nothing in it is signed; it names the
// signed index and binds it by its digest.
import * as v from 'valibot'
import { simulatorIds } from './simulators'
import { httpsAddress, identifier, isUnique, list, sha256, text, textOrBlank, wholeNumber } from './values'

export const maxAddons = 10_000
export const addonTypes = ['aircraft', 'scenery', 'livery', 'utility'] as const

const packageName = v.pipe(
  text(255),
  v.check((name) => name === name.trim() && name !== '.' && name !== '..' && !/[\\/:*?"<>|\u0000-\u001f]/.test(name)),
)

const card = v.strictObject({
  id: identifier,
  creatorPublicationId: identifier,
  creatorAddonVersionId: identifier,
  slug: text(256),
  name: text(256),
  author: text(256),
  version: text(191),
  updatedAt: text(64),
  summary: textOrBlank(600),
  region: textOrBlank(128),
  type: v.picklist(addonTypes),
  compatibility: v.pipe(list(v.picklist(simulatorIds), 1, 2), v.check(isUnique)),
  tags: list(text(64), 0, 32),
  downloadSizeBytes: wholeNumber(1),
  packageNames: v.optional(v.pipe(list(packageName, 0, 64), v.check(isUnique))),
  thumbnail: v.optional(
    v.strictObject({
      url: httpsAddress,
      altText: textOrBlank(600),
      width: wholeNumber(1, 16_384),
      height: wholeNumber(1, 16_384),
    }),
  ),
})
export type DisplayCard = v.InferOutput<typeof card>

export const displayCatalogIndex = v.strictObject({
  schemaVersion: v.literal('creator-display-catalog-index-1'),
  catalogVersion: text(512),
  generatedAt: text(64),
  minHubVersion: text(191),
  source: v.object({ name: text(256), baseUrl: httpsAddress, environment: text(64) }),
  creatorCatalogUrl: httpsAddress,
  creatorCatalogBinding: v.object({ catalogId: identifier, sequence: wholeNumber(1), sha256 }),
  addons: v.pipe(
    list(card, 0, maxAddons),
    v.check((cards) => isUnique(cards.map(({ id }) => id))),
    v.check((cards) => isUnique(cards.map(({ creatorPublicationId }) => creatorPublicationId))),
  ),
  hubDownloadUrl: v.optional(httpsAddress),
  hubReleaseUrl: v.optional(httpsAddress),
})
export type DisplayCatalogIndex = v.InferOutput<typeof displayCatalogIndex>
