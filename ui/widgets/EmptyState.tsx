import type { ReactNode } from 'react'

type EmptyStateProps = {
  /** The illustration: an empty aircraft stand, a flight route or a control tower. */
  picture: 'stand' | 'sky' | 'beacon'
  title: string
  text?: string
  children?: ReactNode
}

/** The placeholder of an empty view; `children` is the button that leads on. */
export const EmptyState = ({ picture, title, text, children }: EmptyStateProps) => (
  <section className="panel empty empty-view">
    <div className={`picture ${picture}`} />
    <h2>{title}</h2>
    {text && <p>{text}</p>}
    {children}
  </section>
)
