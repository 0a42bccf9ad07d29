/**
 * Hides credentials, key material, link parameters and e-mail addresses in a technical text. Every such text goes
 * through `redactDiagnosticText` before the page shows it, and through `maskReportText` before the user may send it.
 * The masks stay French in both languages. A mask that is met again stays as it is.
 */
const mask = '[masqué]'
const maxDepth = 32
const maxUnparsableSpans = 32

const sensitiveEnd = /(?:token|password|passwd|secret|signature|credentials?|authorization)$/
const sensitiveNames = new Set(
  'cookie setcookie apikey xapikey privatekey signingkey devicecode usercode codeverifier sig session sessionid phpsessid'.split(
    ' ',
  ),
)
const headerNames = new Set(['authorization', 'proxy-authorization', 'cookie', 'set-cookie', 'x-api-key'])
const secretSegment = /^(?:token|secret|signature|credential|session)s?$/i

const isSensitiveKeyName = (name: string): boolean => {
  const plain = name.replace(/[-_\s]/g, '').toLowerCase()
  return sensitiveEnd.test(plain) || sensitiveNames.has(plain)
}

const quotedEnd = (text: string, start: number): number => {
  const quote = text[start]
  for (let i = start + 1; i < text.length; i++) {
    if (text[i] === '\\') i++
    else if (text[i] === quote) return i + 1
  }
  return text.length
}

/** The position just after the quoted text, object or list that begins at `start`; the text's end when it is not closed. */
const findValueEnd = (text: string, start: number): number => {
  const closers: string[] = []
  for (let i = start; i < text.length; i++) {
    const character = text[i] as string
    if (character === '"' || character === "'") {
      i = quotedEnd(text, i) - 1
      if (closers.length === 0) return i + 1
    } else if (character === '{') closers.push('}')
    else if (character === '[') closers.push(']')
    else if (character === closers.at(-1)) {
      closers.pop()
      if (closers.length === 0) return i + 1
    }
  }
  return text.length
}

const redactJsonValue = (value: unknown, depth: number): unknown => {
  if (depth > maxDepth) return mask
  if (typeof value === 'string') return redactText(value, depth + 1)
  if (Array.isArray(value)) {
    const [first, ...others] = value
    const isHeader = typeof first === 'string' && others.length > 0 && isSensitiveKeyName(first)
    return isHeader ? [first, ...others.map(() => mask)] : value.map((item) => redactJsonValue(item, depth + 1))
  }
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      isSensitiveKeyName(name) ? mask : redactJsonValue(member, depth + 1),
    ]),
  )
}

// A run of name characters is looked at once, from its first letter: the search stays linear.
const assignment = /(?:(["'])([a-z][\w-]*)\1|(?<![\w-])[\d_-]*([a-z][\w-]*))\s*[:=]\s*/gi

const maskSensitiveAssignments = (text: string): string => {
  let answer = ''
  let done = 0
  assignment.lastIndex = 0
  for (let match = assignment.exec(text); match; match = assignment.exec(text)) {
    const name = match[2] ?? match[3] ?? ''
    if (!isSensitiveKeyName(name)) continue
    const start = assignment.lastIndex
    if (text.startsWith(mask, start)) continue
    const enclosed = /["'{[]/.test(text[start] ?? '')
    let end: number
    if (enclosed) end = findValueEnd(text, start)
    else {
      const stop = headerNames.has(name.toLowerCase()) ? /[\r\n]/g : /[,;}\]&<>\r\n]/g
      stop.lastIndex = start
      end = stop.exec(text)?.index ?? text.length
    }
    answer += text.slice(done, start) + (enclosed ? `"${mask}"` : mask)
    done = end
    assignment.lastIndex = end
  }
  return answer + text.slice(done)
}

const decoded = (segment: string): string => {
  try {
    return decodeURIComponent(segment)
  } catch {
    return ''
  }
}

const redactAddress = (address: string): string => {
  if (!URL.canParse(address)) return '[adresse masquée]'
  const url = new URL(address)
  const segments = url.pathname.split('/')
  const path = segments
    .map((segment, i) => (segment !== '' && secretSegment.test(decoded(segments[i - 1] ?? '')) ? mask : segment))
    .join('/')
    .replaceAll(encodeURI(mask).replace('%5B', '[').replace('%5D', ']'), mask)
  return `${url.protocol}//${url.host}${path}${url.search && `?${mask}`}${url.hash && `#${mask}`}`
}

const redactFreeText = (text: string): string =>
  maskSensitiveAssignments(text)
    .replace(/\b(Bearer|Basic)\s+[^\s"'<>]+/gi, `$1 ${mask}`)
    .replace(
      /(?<![a-z\d+.-])([\d+.-]*)([a-z][a-z\d+.-]*:\/\/[^\s<>"']+)/gi,
      (_, before: string, address: string) => before + redactAddress(address),
    )
    .replace(/\/((?:token|secret|signature|credential|session)s?)\/[^/?#\s<>"']+/gi, `/$1/${mask}`)
    .replace(/\beyJ[\w-]+\.[\w-]+(?:\.[\w-]+)?/g, '[jeton masqué]')
    .replace(/([?&])[^\s#<>"']+/g, (run: string, separator: string, at: number, whole: string) => {
      const belongsToPath = run.startsWith('?\\') && whole.slice(0, at).endsWith('\\\\')
      return belongsToPath ? run : separator + mask
    })
    .replace(/(?<![\w.%+-])([.%+-]*)\w[\w.%+-]*@[a-z\d.-]+\.[a-z]{2,}\b/gi, '$1[adresse e-mail masquée]')

const keyBlock = /-----BEGIN [^-]*(?:PRIVATE KEY|SECRET)[^-]*-----.*?(?:-----END [^-]*-----|$)/gis

/** Embedded JSON is masked by its structure, the text around it by what it looks like. */
const redactText = (source: string, depth: number): string => {
  if (depth > maxDepth) return mask
  const text = source.replace(keyBlock, '[clé masquée]')
  const opening = /[{[]/g
  let handled = ''
  let done = 0
  let unparsable = 0
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const end = findValueEnd(text, match.index)
    try {
      const value: unknown = JSON.parse(text.slice(match.index, end))
      handled += text.slice(done, match.index) + JSON.stringify(redactJsonValue(value, depth + 1))
      done = opening.lastIndex = end
    } catch {
      if (++unparsable === maxUnparsableSpans) return redactFreeText(handled + text.slice(done, match.index + 1) + mask)
    }
  }
  return redactFreeText(handled + text.slice(done))
}

export const redactDiagnosticText = (value: unknown): string =>
  redactText(String(value ?? ''), 0).replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/g, '')

/**
 * Any absolute path, since a Steam library can be mounted anywhere; the usual roots also inside a word. An apostrophe
 * does not end it: folders are called "Disque d'Alice".
 */
const posixPath = /(?:(?<![\w/])\/[^\s/]+|\/(?:Users|home|var|tmp|private|media|mnt|run|root))\/[^\r\n"<>]*/g

/** For what leaves this PC: no web address beyond its origin, no personal folder. */
export const maskReportText = (text: string): string =>
  redactDiagnosticText(text)
    .replace(/\bhttps?:\/\/[^\s"'<>]+/gi, (address) =>
      URL.canParse(address) ? `${new URL(address).origin}/[adresse masquée]` : '[adresse masquée]',
    )
    .replace(/(?:\b[a-z]:[\\/]|\\\\)[^\r\n"'<>]*/gi, '[dossier masqué]')
    .replace(posixPath, '[dossier masqué]')
