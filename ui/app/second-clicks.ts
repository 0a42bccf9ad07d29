/**
 * Who double-clicks everything means one click. The second must not hit what the first has just put under the pointer:
 * the wizard's next step, a dialog, or what a closed dialog has covered. Elsewhere, as in pagers, quick clicks count.
 */

// The event's `detail` goes by the desktop's double-click time, which slow hands exceed.
const maxPauseMs = 800
const maxDistance = 8

export const ignoreSecondClicks = (): void => {
  let last = { surface: null as Element | null, at: -maxPauseMs, x: 0, y: 0 }
  const onClick = (event: MouseEvent): void => {
    const { detail, target, timeStamp: at, screenX: x, screenY: y } = event
    if (detail === 0) return // by keyboard
    const surface = (target as Element).closest('dialog, .wizard')
    const isSecond = at - last.at < maxPauseMs && Math.hypot(x - last.x, y - last.y) < maxDistance
    if (isSecond && (surface !== last.surface || surface?.matches('.wizard'))) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else last = { surface, at, x, y }
  }
  addEventListener('click', onClick, true)
}
