import { CircleAlert, X } from 'lucide-react'
import { translate } from '../i18n/translate'
import { friendlyError } from '../rules/install/friendly-errors'
import { useHub } from '../state/hub-state'
import { clearNotice, openSettings } from '../state/navigation'
import { Icon } from '../widgets/Icon'

/** The layout shift since the last press, from the removal of a strip. */
let layoutShift = 0

/** Scroll anchoring: the strip doesn't move what was pressed below it, so that a second click meets the same button. */
const keepPressedInPlace = (strip: HTMLDivElement) => {
  const page = strip.parentElement
  const { position, marginBottom } = getComputedStyle(strip)
  const height = strip.offsetHeight + Number.parseFloat(marginBottom)
  const pressed = document.activeElement ?? strip // or what has opened since, such as the activity drawer
  const isBelow = strip.compareDocumentPosition(pressed) & Node.DOCUMENT_POSITION_FOLLOWING
  const isSticky = position === 'sticky'
  const wouldCover = isSticky && page?.contains(pressed) && pressed.getBoundingClientRect().top < 2 * height
  const wouldLeaveView = !isSticky && strip.getBoundingClientRect().bottom > 0
  if (isBelow && !wouldCover && !wouldLeaveView) {
    strip.classList.add('scrolled')
    scrollBy(0, height - layoutShift)
  }
  return () => {
    const top = scrollY
    scrollBy(0, -height)
    layoutShift = height - (top - scrollY)
    page?.addEventListener('click', () => (layoutShift = 0), { capture: true, once: true })
  }
}

export const ErrorStrip = () => {
  const notice = useHub((state) => state.notice)
  if (!notice) return null
  const { title = translate(notice.section ? 'Installation impossible' : 'Erreur'), message, section } = notice
  const action = notice.action ?? {
    label: translate(section ? 'Paramètres d’installation' : 'Aide et diagnostic'),
    run: () => openSettings(section ?? 'support'),
  }
  return (
    <div className="strip" role="alert" ref={keepPressedInPlace}>
      <Icon of={CircleAlert} />
      <div>
        <strong>{title}</strong>
        {notice.isTechnical ? friendlyError(message) : message}
      </div>
      <button type="button" className="button" onClick={action.run}>
        {action.label}
      </button>
      <button type="button" className="icon-button" aria-label={translate('Fermer ce message')} onClick={clearNotice}>
        <Icon of={X} />
      </button>
    </div>
  )
}
