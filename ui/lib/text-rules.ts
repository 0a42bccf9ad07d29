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

/** Search form: without accents, lower case, one space for each run of spaces, hyphens and underscores. */
export const normalizeSearchText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLocaleLowerCase('fr')
    .replace(/[-_\s]+/g, ' ')
    .trim()

/** Tells whether every word of the query stands somewhere in a text that is in search form. */
export const wordMatcher = (query: string): ((text: string) => boolean) => {
  const words = normalizeSearchText(query).split(' ')
  return (text) => words.every((word) => text.includes(word))
}

/** The message that a failure carries; "" when it has none. */
export const errorText = (failure: unknown): string => {
  if (typeof failure === 'string') return failure
  const message = (failure as { message?: unknown } | null | undefined)?.message
  return typeof message === 'string' ? message : ''
}
