import './artwork.css'
import { Mountain, Paintbrush, Plane, Wrench } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { type ArtworkVariant, picturesOf } from '../../rules/catalog/artwork'
import { Icon } from '../../widgets/Icon'

const typeIcons = { aircraft: Plane, scenery: Mountain, livery: Paintbrush, utility: Wrench }

const none: ReadonlySet<string> = new Set()

/** The best picture that loads. While a better one is on its way, the present one stays. */
const useBestPicture = (addon: CatalogAddon, variant: ArtworkVariant) => {
  const pictures = picturesOf(addon, variant)
  const [failed, setFailed] = useState(none)
  const [shownUrl, setShownUrl] = useState(pictures[0]?.url)
  const usable = pictures.filter(({ url }) => !failed.has(url))
  const best = usable[0]
  const shown = usable.find(({ url }) => url === shownUrl) ?? best
  const better = best?.url === shown?.url ? undefined : best?.url
  const markFailed = (url: string) => setFailed((known) => new Set([...known, url]))

  // biome-ignore lint/correctness/useExhaustiveDependencies: each catalogue load retries the failed pictures
  useEffect(() => setFailed(none), [addon])
  // biome-ignore lint/correctness/useExhaustiveDependencies: markFailed only calls a state setter
  useEffect(() => {
    if (!better) return
    let wanted = true
    const image = new Image()
    image.referrerPolicy = 'no-referrer'
    image.src = better
    const show = () => wanted && setShownUrl(better)
    image.decode().then(show, () => {
      if (image.naturalWidth > 0) show()
      else if (wanted) markFailed(better)
    })
    return () => {
      wanted = false
    }
  }, [better])

  return { shown, markFailed }
}

type AddonArtworkProps = { addon: CatalogAddon; variant: ArtworkVariant }

export const AddonArtwork = ({ addon, variant }: AddonArtworkProps) => {
  const { shown, markFailed } = useBestPicture(addon, variant)
  if (!shown) {
    return (
      <span className={`${variant} without-picture`}>
        <Icon of={typeIcons[addon.type]} />
      </span>
    )
  }
  const isThumbnail = variant !== 'detail-visual'
  const image = (
    <img
      className={isThumbnail ? variant : undefined}
      src={shown.url}
      alt={shown.altText}
      loading={isThumbnail ? 'lazy' : 'eager'}
      decoding="async"
      referrerPolicy="no-referrer"
      onError={() => markFailed(shown.url)}
    />
  )
  if (isThumbnail) return image
  const isNarrow = shown.width / shown.height < 1.5
  return (
    <figure className={isNarrow ? 'detail-visual whole' : 'detail-visual'}>
      {isNarrow && <img className="backdrop" src={shown.url} alt="" referrerPolicy="no-referrer" />}
      {image}
    </figure>
  )
}
