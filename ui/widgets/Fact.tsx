import type { ReactNode } from 'react'
import { translate } from '../i18n/translate'

type FactProps = { label: string; title?: string; className?: string; children: ReactNode }

/** One entry of a description list. The label is translated here. */
export const Fact = ({ label, title, className, children }: FactProps) => (
  <div className={className}>
    <dt>{translate(label)}</dt>
    <dd title={title}>{children}</dd>
  </div>
)
