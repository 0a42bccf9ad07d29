import { X } from 'lucide-react'
import { type ReactNode, type RefObject, useId } from 'react'
import { Icon } from './Icon'
import { useModalDialog } from './use-modal-dialog'

type DialogProps = {
  className?: string
  title: ReactNode
  description?: ReactNode
  /** Names the close button of the header; without it there is none. */
  closeLabel?: string
  onClose: () => void
  /** By default the first button has the focus. */
  firstFocus?: RefObject<HTMLElement | null>
  busy?: boolean
  footer?: ReactNode
  children: ReactNode
}

/** A modal dialog, open for as long as it is mounted. Escape calls `onClose`. */
export const Dialog = (props: DialogProps) => {
  const { className, title, description, closeLabel, onClose, firstFocus, busy, footer, children } = props
  const { dialog, answer } = useModalDialog({ open: true, onClose, firstFocus })
  const id = useId()
  return (
    <dialog
      ref={dialog}
      className={className}
      aria-labelledby={`${id}-title`}
      aria-describedby={description ? `${id}-description` : undefined}
    >
      <header className="dialog-head">
        <div>
          <h2 id={`${id}-title`}>{title}</h2>
          {description && <p id={`${id}-description`}>{description}</p>}
        </div>
        {closeLabel && (
          <button type="button" className="icon-button" aria-label={closeLabel} onClick={() => answer(onClose)}>
            <Icon of={X} />
          </button>
        )}
      </header>
      <div className="dialog-body" aria-busy={busy}>
        {children}
      </div>
      {footer && <footer className="dialog-foot">{footer}</footer>}
    </dialog>
  )
}
