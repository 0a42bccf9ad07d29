import type { ReactNode } from 'react'

type EmptyStateProps = {
  /** A stand that waits for an aeroplane, a route not flown yet, a tower that calls. */
  picture: 'stand' | 'sky' | 'beacon'
  title: string
  text?: string
  children?: ReactNode
}

/** What belongs here, and the way there. */
export const EmptyState = ({ picture, title, text, children }: EmptyStateProps) => (
  <section className="panel empty empty-view">
    <div className={`picture ${picture}`} />
    <h2>{title}</h2>
    {text && <p>{text}</p>}
    {children}
  </section>
)
