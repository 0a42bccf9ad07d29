/** Lengths count differently in each document: catalogue index, native reports, publication envelopes. */
export const codePoints = (text: string): number => {
  let count = 0
  for (const _ of text) count++
  return count
}
export const utf8Bytes = (text: string): number => new TextEncoder().encode(text).length

const isBoundedText =
  (length: (text: string) => number, max: number, blank: boolean) =>
  (value: unknown): value is string =>
    typeof value === 'string' && length(value) <= max && (blank || value.trim() !== '')

/** At most `max` code points, and not blank. */
export const boundedText = (max: number) => isBoundedText(codePoints, max, false)
export const boundedTextOrBlank = (max: number) => isBoundedText(codePoints, max, true)
/** At most `max` UTF-16 units, and not blank. */
export const boundedUnits = (max: number) => isBoundedText((text) => text.length, max, false)
/** At most `max` bytes in UTF-8, and not blank. */
export const boundedBytes = (max: number) => isBoundedText(utf8Bytes, max, false)

/** Search form: without accents, lower case, hyphens and underscores as spaces. */
export const normalizeSearchText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[-_]/g, ' ')

/** Every word of the query stands somewhere in the text; both in search form. */
export const matchesWords = (text: string, query: string): boolean =>
  query.split(/\s+/).every((word) => text.includes(word))

/** The message that a failure carries; "" when it has none. */
export const errorText = (failure: unknown): string => {
  if (typeof failure === 'string') return failure
  const message = (failure as { message?: unknown } | null | undefined)?.message
  return typeof message === 'string' ? message : ''
}
