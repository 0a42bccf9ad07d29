import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from './Icon'

/** Details behind a quiet text button, closed at first. */
export const Fold = ({ title, children }: { title: string; children: ReactNode }) => (
  <details className="fold">
    <summary className="text-button quiet flush">
      {title}
      <Icon of={ChevronDown} small />
    </summary>
    {children}
  </details>
)
