import { createElement, type ReactNode, useMemo, useState } from 'react'
import { openDescriptionLink } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { type DescriptionNode, sanitizeDescriptionHtml } from '../../rules/catalog/sanitize-description'

const draw = (nodes: readonly DescriptionNode[], open: (url: string) => void): ReactNode[] =>
  nodes.map((node, position) => {
    if (typeof node === 'string') return node
    const { tag, href, align, children } = node
    const content = draw(children, open)
    if (href) {
      return (
        <button key={position} type="button" role="link" className="link" title={href} onClick={() => open(href)}>
          {content}
        </button>
      )
    }
    const className = align && `aligned-${align}`
    return content.length > 0
      ? createElement(tag, { key: position, className }, content)
      : createElement(tag, { key: position, className })
  })

/** What an author wrote: as much of its HTML as is harmless, else its plain text. */
export const DescriptionText = ({ text, html }: { text: string; html?: string }) => {
  const nodes = useMemo(() => sanitizeDescriptionHtml(html), [html])
  const [failedHtml, setFailedHtml] = useState<string>()
  // One element, however many paragraphs there are: tens of thousands of elements would freeze the page.
  if (!nodes) return <p className="plain-text">{text.trim().replace(/(\r?\n)\s*\n/g, '\n\n')}</p>
  const open = (url: string) => {
    setFailedHtml(undefined)
    openDescriptionLink(url).catch(() => setFailedHtml(html))
  }
  return (
    <div className="rich-text">
      {draw(nodes, open)}
      {failedHtml === html && <p role="alert">{translate('Le lien n’a pas pu être ouvert. Réessayez.')}</p>}
    </div>
  )
}
