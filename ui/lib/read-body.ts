export class BodyTooLargeError extends Error {}

export const isJson = ({ headers }: Response): boolean =>
  headers.get('content-type')?.split(';')[0]?.trim() === 'application/json'

/**
 * What reading a document that ends early throws, as JSON or as UTF-8. The web view also stores such an answer, and would
 * go on reading it while the document doesn't change: ask for it once more, past the cache.
 */
export const isCutShort = (failure: unknown): boolean => failure instanceof SyntaxError || failure instanceof TypeError

const joined = (chunks: readonly Uint8Array[], size: number): Uint8Array => {
  const all = new Uint8Array(size)
  let end = 0
  for (const chunk of chunks) {
    all.set(chunk, end)
    end += chunk.byteLength
  }
  return all
}

/**
 * The body as text, of which at most `max` bytes are taken: an announced length beyond that is refused unread, and a
 * stream that passes it is cancelled. Bytes that are not UTF-8 fail.
 */
export const readBodyLimited = async (response: Response, max: number): Promise<string> => {
  const announced = response.headers.get('content-length')
  if (announced !== null && !(/^\d+$/.test(announced) && Number(announced) <= max)) {
    await response.body?.cancel()
    throw new BodyTooLargeError()
  }
  if (!response.body) throw new Error('The response has no readable body.')

  const reader = response.body.getReader()
  const chunks: Uint8Array[] = []
  let received = 0
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      received += value.byteLength
      if (received > max) throw new BodyTooLargeError()
      chunks.push(value)
    }
  } catch (failure) {
    await reader.cancel().catch(() => undefined)
    throw failure
  }
  // decoded in one go: piece by piece, a large text holds the page up for three times as long
  return new TextDecoder('utf-8', { fatal: true }).decode(joined(chunks, received))
}
