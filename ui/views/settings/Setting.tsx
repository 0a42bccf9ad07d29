import { ChevronDown } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { Icon } from '../../widgets/Icon'

type SettingProps = { title: string; note?: string; children: ReactNode }

/** A panel with its subject on the left and its controls on the right. */
export const Setting = ({
  id,
  className = '',
  title,
  note,
  badge,
  children,
}: SettingProps & { id?: string; className?: string; badge?: string }) => {
  const titleId = useId()
  return (
    <section className={`setting panel ${className}`} id={id} aria-labelledby={titleId}>
      <header>
        <h2 id={titleId}>{title}</h2>
        {note && <p className="note">{note}</p>}
        {badge && (
          <span className="badge moving" role="status">
            {badge}
          </span>
        )}
      </header>
      <div>{children}</div>
    </section>
  )
}

type FoldProps = SettingProps & {
  badge?: ReactNode
  /** Opens the fold whenever it becomes true; the user can still close it. */
  opens?: boolean
}

/** A panel that shows only its title and note until it is opened. */
export const SettingFold = ({ title, note, badge, opens, children }: FoldProps) => {
  const fold = useRef<HTMLDetailsElement>(null)
  useEffect(() => {
    if (opens && fold.current) fold.current.open = true
  }, [opens])
  return (
    <details ref={fold} className="setting-fold fold panel">
      <summary>
        <span>
          <strong>{title}</strong>
          <span className="note">{note}</span>
        </span>
        {badge}
        <Icon of={ChevronDown} />
      </summary>
      <div>{children}</div>
    </details>
  )
}
