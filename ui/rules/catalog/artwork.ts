// Which pictures an add-on has, the best first.
import { hosts, webOrigin } from '../../lib/settings'
import { parseUrl } from '../../lib/url'
import type { CatalogAddon } from './addon'

type Picture = { url: string; altText: string; width: number; height: number }
export type ArtworkVariant = 'addon-thumb' | 'mini-thumb' | 'detail-visual'

const publicFolders = ['/api/v2/creator/objects/screenshots/', '/media/', '/images/']

/** Pictures that were published from the staging host lie on the public site under the same path. */
const publicPictureUrl = (address: string): string => {
  const url = parseUrl(address)
  const isStaged =
    url?.href === `https://${hosts.staging}${url?.pathname}` &&
    publicFolders.some((folder) => url.pathname.startsWith(folder))
  return isStaged ? `${webOrigin}${url.pathname}` : address
}

export const picturesOf = (addon: CatalogAddon, variant: ArtworkVariant): Picture[] => {
  const screenshots = addon.media?.screenshots ?? []
  const main = screenshots.find(({ primary }) => primary) ?? screenshots[0]
  const small = main?.publishedThumbnailArtifact
  const pictures = [
    ...(small && variant !== 'detail-visual' ? [{ ...small, url: small.publicUrl, altText: main.altText }] : []),
    ...(main ? [{ ...main, url: main.publishedArtifact.publicUrl }] : []),
    ...(addon.previewImage ? [addon.previewImage] : []),
  ]
  return pictures.map(({ url, altText, width, height }) => ({ url: publicPictureUrl(url), altText, width, height }))
}
