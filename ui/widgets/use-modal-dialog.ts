import { type RefObject, useEffect, useRef } from 'react'
import { createStore, useStore } from '../lib/store'

const openDialogs = createStore<{ stack: readonly HTMLDialogElement[] }>({ stack: [] })

/** The dialog that covers everything else: what must be seen now has to stand inside it. */
export const useTopDialog = (): HTMLDialogElement | undefined => useStore(openDialogs, ({ stack }) => stack.at(-1))

type ModalDialog = {
  open: boolean
  /** Asked by Escape and by the browser; called at most once for each opening. */
  onClose: () => void
  /** Has the focus at first; else the dialog's first element that takes it. */
  firstFocus?: RefObject<HTMLElement | null>
}

/**
 * A dialog that covers the page while `open`. Afterwards the focus goes back to where it was, or to the view's title
 * when that element is gone. `answer` wraps a decision, so that two quick clicks give one.
 */
export const useModalDialog = ({ open, onClose, firstFocus }: ModalDialog) => {
  const dialog = useRef<HTMLDialogElement>(null)
  const answered = useRef(false)
  const latest = useRef(onClose)
  latest.current = onClose

  const answer = useRef((decide: () => void) => {
    if (answered.current) return
    answered.current = true
    decide()
  }).current

  useEffect(() => {
    const element = dialog.current
    if (!open || !element) return
    const before = document.activeElement
    const cancel = (event: Event) => {
      if (event.type === 'close' && element.open) return // queued by an earlier opening
      event.preventDefault()
      answer(() => latest.current())
    }
    answered.current = false
    element.addEventListener('cancel', cancel)
    element.addEventListener('close', cancel)
    element.showModal()
    firstFocus?.current?.focus()
    openDialogs.setState(({ stack }) => ({ stack: [...stack, element] }))
    return () => {
      openDialogs.setState(({ stack }) => ({ stack: stack.filter((other) => other !== element) }))
      element.removeEventListener('cancel', cancel)
      element.removeEventListener('close', cancel)
      element.close()
      const isUsable = before instanceof HTMLElement && before.isConnected && !before.matches('body, :disabled')
      const back = isUsable ? before : document.querySelector<HTMLElement>('h1[tabindex]')
      back?.focus()
    }
  }, [open, answer, firstFocus])

  return { dialog, answer }
}
