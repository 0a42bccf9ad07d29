// Forms of values that the catalogue's documents share.

import * as v from 'valibot'
import { isObject, type JsonObject } from '../../lib/json-rules'
import { boundedText, boundedTextOrBlank } from '../../lib/text-rules'
import { parseUrl } from '../../lib/url'

export const text = (max: number) => v.custom<string>(boundedText(max))
export const textOrBlank = (max: number) => v.custom<string>(boundedTextOrBlank(max))
export const identifier = v.pipe(v.string(), v.regex(/^[A-Za-z0-9][A-Za-z0-9._-]{0,190}$/))
export const sha256 = v.pipe(v.string(), v.regex(/^[a-f0-9]{64}$/))
export const jsonObject = v.custom<JsonObject>(isObject)

export const wholeNumber = (min: number, max = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.number(), v.safeInteger(), v.minValue(min), v.maxValue(max))

export const list = <Item extends v.GenericSchema>(item: Item, min: number, max: number) =>
  v.pipe(v.array(item), v.minLength(min), v.maxLength(max))

export const isUnique = <Value>(values: Value[]): boolean => new Set(values).size === values.length

// A fast path: ten thousand URLs are checked at once, and nearly all of them need no parser.
const plainHttpsAddress = /^https:\/\/[a-z0-9-]+(?:\.[a-z0-9-]+)+\/[\w/.-]*$/

export const httpsAddress = v.pipe(
  text(2048),
  v.check((address) => {
    if (plainHttpsAddress.test(address)) return true
    const url = parseUrl(address)
    return url?.protocol === 'https:' && !url.username && !url.password
  }),
)

/** The value when it follows the schema; validation stops at the first fault. */
export const read = <Schema extends v.GenericSchema>(
  schema: Schema,
  value: unknown,
): v.InferOutput<Schema> | undefined => {
  const result = v.safeParse(schema, value, { abortEarly: true, abortPipeEarly: true })
  return result.success ? result.output : undefined
}
