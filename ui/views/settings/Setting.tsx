import { ChevronDown } from 'lucide-react'
import { type ReactNode, useId } from 'react'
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

/** A panel that shows only its title and note until it is opened. */
export const SettingFold = ({ title, note, children }: SettingProps) => (
  <details className="setting-fold fold panel">
    <summary>
      <span>
        <strong>{title}</strong>
        <span className="note">{note}</span>
      </span>
      <Icon of={ChevronDown} />
    </summary>
    <div>{children}</div>
  </details>
)
