import { Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from './Icon'

type NoticeProps = {
  text: string
  /** Asks for something; otherwise it only informs. */
  warning?: boolean
  role?: 'status' | 'alert'
  /** At most one button. */
  children?: ReactNode
}

/** A tinted message inside a panel; nothing while `text` is empty. */
export const Notice = ({ text, warning, role = 'status', children }: NoticeProps) =>
  text && (
    <div className={warning ? 'notice warning' : 'notice'}>
      <Icon of={warning ? TriangleAlert : Info} />
      <p role={role}>{text}</p>
      {children}
    </div>
  )
