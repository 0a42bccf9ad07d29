import { FlaskConical } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { getReviewerCandidateImage } from '../../bridge/commands'
import type { ReviewCandidateScreenshot } from '../../bridge/records'
import { isImageDataUrl } from '../../rules/review/candidates'
import { Icon } from '../../widgets/Icon'

type CandidateImageProps = {
  candidateId: string
  screenshot?: ReviewCandidateScreenshot
  variant: 'addon-thumb' | 'detail-visual'
}

/** Fetched by the native side, which has the account's token; a thumbnail only once it is nearly in sight. */
export const CandidateImage = ({ candidateId, screenshot, variant }: CandidateImageProps) => {
  const placeholder = useRef<HTMLSpanElement>(null)
  const [isWanted, setWanted] = useState(variant === 'detail-visual')
  const [loaded, setLoaded] = useState<{ id: string; url: string }>()
  const id = screenshot?.id

  useEffect(() => {
    if (isWanted || !placeholder.current) return
    const observer = new IntersectionObserver((seen) => setWanted(seen.some(({ isIntersecting }) => isIntersecting)), {
      rootMargin: '160px 0px',
    })
    observer.observe(placeholder.current)
    return () => observer.disconnect()
  }, [isWanted])

  useEffect(() => {
    if (!isWanted || !id) return
    let isCurrent = true
    getReviewerCandidateImage(candidateId, id).then(
      ({ dataUrl }) => isCurrent && isImageDataUrl(dataUrl) && setLoaded({ id, url: dataUrl }),
      () => undefined, // the placeholder stays
    )
    return () => {
      isCurrent = false
    }
  }, [isWanted, candidateId, id])

  if (!screenshot || !loaded || loaded.id !== id) {
    return (
      <span ref={placeholder} className={`${variant} without-picture`}>
        <Icon of={FlaskConical} />
      </span>
    )
  }
  const { altText, width, height } = screenshot
  const picture = { src: loaded.url, width, height, referrerPolicy: 'no-referrer' } as const
  if (variant === 'addon-thumb') return <img className={variant} alt={altText} {...picture} />
  return (
    <figure className={variant}>
      <img alt={altText} {...picture} />
    </figure>
  )
}
