// @vitest-environment jsdom
import DOMPurify from 'dompurify'
import { expect, test, vi } from 'vitest'
import { type DescriptionNode, safeHttpsHref, sanitizeDescriptionHtml } from './sanitize-description'

const write = (nodes: readonly DescriptionNode[] | undefined): string =>
  (nodes ?? ['nothing'])
    .map((node) => {
      if (typeof node === 'string') return node
      const { tag, href, align, children } = node
      return `<${[tag, href, align].filter(Boolean).join(' ')}>${write(children)}</${tag}>`
    })
    .join('')

test.each(
  [
    ['<h1>Title</h1><p>Text <b>bold</b></p>', '<h2>Title</h2><p>Text <b>bold</b></p>'],
    ['a<script>alert(1)</script><style>*{}</style><svg><a>x</a></svg>b', 'ab'],
    ['<form>x<input></form><img src=x onerror=alert(1)>left', 'left'],
    ['<font color=red><center>kept</center></font>', 'kept'],
    ['<p onclick="x()" id="root" class="strip" style="position:fixed">t</p>', '<p>t</p>'],
    ['<p style=" TEXT-ALIGN: Center; ">t</p>', '<p center>t</p>'],
    ['<p style="text-align:center;color:red">t</p><div style="text-align:left">u</div>', '<p>t</p><div>u</div>'],
    [
      '<a href="HTTPS://Example.com/a b">no</a> <a href="https://example.com/x">yes</a>',
      'no <a https://example.com/x>yes</a>',
    ],
    ['<a href="http://example.com">plain</a> <a href="javascript:alert(1)">script</a>', 'plain script'],
    ['<!-- only a comment --><p> </p>', 'nothing'],
    ['', 'nothing'],
    [undefined, 'nothing'],
    [`<b>${'x'.repeat(200_000)}</b>`, 'nothing'],
    [`${'<i>'.repeat(59)}x`, `${'<i>'.repeat(59)}x${'</i>'.repeat(59)}`],
    [`${'<i>'.repeat(60)}x`, 'nothing'],
    [`${'<br>'.repeat(10_000)}x`, 'nothing'],
    // formatting that was left open goes on in each paragraph that follows
    [
      `<p>${Array.from({ length: 50 }, (_, n) => `<b id=${n}>`).join('')}</p>${'<p>x</p>'.repeat(250)}`,
      `<p>${'<b>'.repeat(50)}${'</b>'.repeat(50)}</p>${'<p><b><b><b>x</b></b></b></p>'.repeat(250)}`,
    ],
  ].map(([html = '', expected]) => [html.slice(0, 60), html, expected]),
)('%s', (_, html, expected) => expect(write(sanitizeDescriptionHtml(html ?? ''))).toBe(expected))

test('an exception of the sanitiser gives the plain text', () => {
  vi.spyOn(DOMPurify, 'sanitize').mockImplementationOnce(() => {
    throw new TypeError()
  })
  expect(sanitizeDescriptionHtml('<p>text</p>')).toBeUndefined()
})

test.each([
  ['https://example.com', 'https://example.com/'],
  ['https://user@example.com/', undefined],
  ['https://example.com:8443/', undefined],
  ['https://example.com/\\x', undefined],
  ['//example.com/', undefined],
  [`https://example.com/${'x'.repeat(4096)}`, undefined],
])('the link %.40s', (href, expected) => expect(safeHttpsHref(href)).toBe(expected))
