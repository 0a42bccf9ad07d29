import { Info, type LucideIcon, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from './Icon'

type NoticeProps = {
  title?: string
  text: string
  /** Asks for something; otherwise it only informs. */
  warning?: boolean
  /** Makes it a one-line panel above the view, a region of this name. */
  region?: string
  icon?: LucideIcon
  turning?: boolean
  role?: 'status' | 'alert'
  /** Its buttons. */
  children?: ReactNode
}

/** A tinted message; nothing while it has neither title nor text. */
export const Notice = ({ title, text, warning, region, icon, turning, role = 'status', children }: NoticeProps) =>
  (title || text) && (
    <section className={`notice${region ? ' brief panel' : ''}${warning ? ' warning' : ''}`} aria-label={region}>
      <Icon of={icon ?? (warning ? TriangleAlert : Info)} turning={turning} />
      <div>
        {title && (region ? <strong>{title}</strong> : <h3>{title}</h3>)}
        {text && <p role={role}>{text}</p>}
      </div>
      {children}
    </section>
  )
