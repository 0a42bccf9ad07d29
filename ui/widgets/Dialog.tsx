import { X } from 'lucide-react'
import { type ReactNode, type SyntheticEvent, useEffect, useId, useRef } from 'react'
import { createStore, useStore } from '../lib/store'
import { Icon } from './Icon'

const openDialogs = createStore<{ stack: readonly HTMLDialogElement[] }>({ stack: [] })

/** The dialog that covers everything else: what must be seen now has to stand inside it. */
export const useTopDialog = (): HTMLDialogElement | undefined => useStore(openDialogs, ({ stack }) => stack.at(-1))

/** Who was typing when the dialog appeared meant none of these keys for it. Ends with the first pause of a second. */
const ignoreTyping = (dialog: HTMLDialogElement): void => {
  let lastKeyAt = Date.now()
  const ignore = (event: KeyboardEvent) => {
    const isTyping = Date.now() - lastKeyAt < 1000
    lastKeyAt = Date.now()
    if (!isTyping) return dialog.removeEventListener('keydown', ignore, true)
    if (![' ', 'Enter', 'Escape'].includes(event.key)) return
    event.preventDefault()
    event.stopPropagation()
  }
  dialog.addEventListener('keydown', ignore, true)
}

/** Returns how to close it. The focus then goes back to where it was, or to the view's title when that is gone. */
const showModal = (dialog: HTMLDialogElement, isUnasked = false): (() => void) => {
  const opener = document.activeElement
  const isByKeyboard = opener?.matches(':focus-visible')
  dialog.showModal()
  if (isUnasked || opener?.matches('.field')) {
    dialog.focus()
    ignoreTyping(dialog)
  } else if (!isByKeyboard && document.activeElement instanceof HTMLElement) {
    const first = document.activeElement
    first.blur()
    first.focus({ focusVisible: false })
  }
  openDialogs.setState(({ stack }) => ({ stack: [...stack, dialog] }))
  return () => {
    openDialogs.setState(({ stack }) => ({ stack: stack.filter((other) => other !== dialog) }))
    dialog.close()
    const isUsable = opener instanceof HTMLElement && opener.isConnected && !opener.matches('body, :disabled')
    const focused = isUsable ? opener : document.querySelector<HTMLElement>('h1[tabindex]')
    focused?.focus()
  }
}

type DialogProps = {
  className?: string
  title: ReactNode
  description?: ReactNode
  /** Names the close button of the header; without it there is none. */
  closeLabel?: string
  onClose: () => void
  /** It opens by itself, so perhaps in the middle of a word: no button has the focus. */
  isUnasked?: boolean
  busy?: boolean
  footer: ReactNode
  children: ReactNode
}

/** A modal dialog, open for as long as it is mounted. Its first button has the focus; Escape calls `onClose`. */
export const Dialog = (props: DialogProps) => {
  const { className, title, description, closeLabel, onClose, isUnasked, busy, footer, children } = props
  const dialog = useRef<HTMLDialogElement>(null)
  const id = useId()
  useEffect(() => (dialog.current ? showModal(dialog.current, isUnasked) : undefined), [isUnasked])
  const cancel = (event: SyntheticEvent) => {
    event.preventDefault()
    onClose()
  }
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      className={className}
      aria-labelledby={`${id}-title`}
      aria-describedby={description ? `${id}-description` : undefined}
      onCancel={cancel}
      // The event is queued: in strict mode it arrives when the dialog is open again.
      onClose={({ currentTarget }) => currentTarget.open || onClose()}
    >
      <header className="dialog-head">
        <div>
          <h2 id={`${id}-title`}>{title}</h2>
          {description && <p id={`${id}-description`}>{description}</p>}
        </div>
        {closeLabel && (
          <button type="button" className="icon-button" aria-label={closeLabel} onClick={onClose}>
            <Icon of={X} />
          </button>
        )}
      </header>
      <div className="dialog-body" aria-busy={busy}>
        {children}
      </div>
      <footer className="dialog-foot">{footer}</footer>
    </dialog>
  )
}
