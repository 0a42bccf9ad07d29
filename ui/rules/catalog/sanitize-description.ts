// Descriptions are written by add-on authors and come from outside the signed catalogue. What is left of their HTML is a
// tree of plain records, which the page draws element by element: no text of theirs is ever parsed into the page.
import DOMPurify from 'dompurify'
import { utf8Bytes } from '../../lib/text-rules'
import { parseUrl } from '../../lib/url'

export type DescriptionNode = string | DescriptionElement
type DescriptionElement = {
  tag: string
  href?: string
  align?: string
  children: DescriptionNode[]
}

const maxLength = 200_000
const maxNodes = 10_000
const maxDepth = 60

const allowed =
  'p h1 h2 h3 h4 h5 h6 ul ol li hr br strong b em i u s sub sup small span div blockquote pre code a figure figcaption table thead tbody tfoot tr th td dl dt dd'.split(
    ' ',
  )
const droppedWithContent = new Set(
  'script style iframe object embed svg math form input button select textarea option link meta base template noscript video audio source canvas img picture'.split(
    ' ',
  ),
)
const alignable = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'li'])

export const isDescriptionSizeAllowed = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= maxLength && utf8Bytes(text) <= maxLength

/** The normalised address of a plain https link; nothing for anything that a browser would have to repair. */
export const safeHttpsHref = (href: string): string | undefined => {
  if (href.length > 4096 || !/^https:\/\//i.test(href) || /[\s\\\u0000-\u001f\u007f]/.test(href)) return undefined
  const url = parseUrl(href)
  return url?.hostname && !url.username && !url.password && !url.port ? url.href : undefined
}

/** Checked before any work is spent on the nodes. */
const isTooComplex = (root: Node): boolean => {
  let visited = 0
  const exceeds = (node: Node, depth: number): boolean => {
    if (++visited > maxNodes || depth > maxDepth) return true
    // A form's named controls shadow its properties, `nodeName` included.
    if (node instanceof HTMLFormElement || droppedWithContent.has(node.nodeName.toLowerCase())) return false
    return [...node.childNodes].some((child) => exceeds(child, depth + 1))
  }
  return [...root.childNodes].some((child) => exceeds(child, 1))
}

const alignmentOf = (element: Element): string | undefined =>
  /^text-align\s*:\s*(left|center|right|justify)\s*;?$/i.exec(element.getAttribute('style')?.trim() ?? '')?.[1]

const toNodes = (parent: Node): DescriptionNode[] =>
  [...parent.childNodes].flatMap((node): DescriptionNode | DescriptionNode[] => {
    if (!(node instanceof Element)) return node.textContent ?? ''
    const tag = node.localName
    const children = toNodes(node)
    if (tag === 'a') {
      const href = safeHttpsHref(node.getAttribute('href') ?? '')
      return href ? { tag, href, children } : children
    }
    const align = alignable.has(tag) ? alignmentOf(node)?.toLowerCase() : undefined
    return { tag: tag === 'h1' ? 'h2' : tag, align, children }
  })

const hasText = (nodes: readonly DescriptionNode[]): boolean =>
  nodes.some((node) => (typeof node === 'string' ? node.trim() !== '' : hasText(node.children)))

/**
 * The HTML parser reopens unclosed formatting elements in each paragraph: a few kilobytes could become millions of
 * nodes. Without attributes, which are not needed here, it reopens at most three of a kind.
 */
const withoutFormattingAttributes = (html: string): string =>
  html.replace(/<(b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)[\s/][^>]*(?:>|$)/gi, '<$1>')

const sanitize = (html: string): DescriptionNode[] | undefined => {
  const parsed = new DOMParser().parseFromString(withoutFormattingAttributes(html), 'text/html')
  const body = Reflect.get(Document.prototype, 'body', parsed) // `<form name=body>` shadows `parsed.body`
  if (isTooComplex(body)) return undefined
  const clean = DOMPurify.sanitize(body, {
    ALLOWED_TAGS: allowed,
    ALLOWED_ATTR: ['href', 'style'],
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
    FORBID_CONTENTS: [...droppedWithContent],
    RETURN_DOM_FRAGMENT: true,
  })
  const nodes = clean ? toNodes(clean) : []
  return hasText(nodes) ? nodes : undefined
}

/** Nothing when the HTML is too large, too deep, holds no text or breaks the sanitiser: show the plain text instead. */
export const sanitizeDescriptionHtml = (html: unknown): DescriptionNode[] | undefined => {
  if (!isDescriptionSizeAllowed(html) || html.trim() === '') return undefined
  if ((html.match(/<[a-z]/gi)?.length ?? 0) > maxNodes) return undefined // parsing alone would take seconds
  try {
    return sanitize(html)
  } catch {
    return undefined
  }
}
