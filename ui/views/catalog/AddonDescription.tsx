import { ArrowUpRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { openDescriptionLink } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import {
  type AddonPresentation,
  addonWebPageUrl,
  buildPresentationRequest,
  fetchAddonPresentation,
} from '../../rules/catalog/presentation'
import { Icon } from '../../widgets/Icon'
import { DescriptionText } from './DescriptionText'

type PresentedAddon = { addon: CatalogAddon; catalogUrl: string }

/** The presentation from the maker's site; the catalogue's summary until it comes, and when it doesn't. */
export const AddonDescription = ({ addon, catalogUrl, onSettled }: PresentedAddon & { onSettled: () => void }) => {
  const request = buildPresentationRequest(addon, catalogUrl)
  const [answer, setAnswer] = useState<{ url: string; presentation?: AddonPresentation }>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the whole request
  useEffect(() => {
    if (!request) return
    const { url } = request
    const controller = new AbortController()
    fetchAddonPresentation(request, controller.signal).then((presentation) => {
      if (controller.signal.aborted) return
      // a failed reload leaves what the same address gave before
      setAnswer((last) => (presentation || last?.url !== url ? { url, presentation } : last))
    })
    return () => controller.abort()
  }, [request?.key])

  const isSettled = !request || answer?.url === request.url
  useEffect(() => {
    if (isSettled) onSettled()
  }, [isSettled, onSettled])

  const presentation = answer?.url === request?.url ? answer?.presentation : undefined
  return <DescriptionText text={presentation?.description ?? addon.summary} html={presentation?.descriptionHtml} />
}

export const AddonSiteLink = ({ addon, catalogUrl }: PresentedAddon) => {
  const url = addonWebPageUrl(addon, catalogUrl)
  const [failedUrl, setFailedUrl] = useState<string>()
  if (!url) return null
  const open = () => {
    setFailedUrl(undefined)
    openDescriptionLink(url).catch(() => setFailedUrl(url))
  }
  const name = translate('Voir la fiche sur Talvena dans votre navigateur')
  return (
    <>
      <button type="button" className="text-button" title={name} aria-label={name} onClick={open}>
        {translate('Voir sur le site')}
        <Icon of={ArrowUpRight} small />
      </button>
      {failedUrl === url && <span role="alert">{translate('Le lien n’a pas pu être ouvert. Réessayez.')}</span>}
    </>
  )
}
