export const utf8Bytes = (text: string): number => new TextEncoder().encode(text).length

/** At most `max` code points. */
export const boundedTextOrBlank =
  (max: number) =>
  (value: unknown): value is string =>
    typeof value === 'string' && (value.length <= max || [...value].length <= max)

/** At most `max` code points, and not blank. */
export const boundedText = (max: number) => {
  const isBounded = boundedTextOrBlank(max)
  return (value: unknown): value is string => isBounded(value) && /\S/.test(value)
}

/** Search form: without accents or apostrophes, lower case, one space for each run of spaces, hyphens and underscores. */
export const normalizeSearchText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f'’]/g, '')
    .toLowerCase()
    .replace(/[-_\s]{2,}|[-_]|[^\S ]/g, ' ') // most spaces stand alone and stay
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
