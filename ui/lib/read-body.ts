export class BodyTooLargeError extends Error {}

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

  const decoder = new TextDecoder('utf-8', { fatal: true })
  const reader = response.body.getReader()
  let text = ''
  let received = 0
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return text + decoder.decode()
      received += value.byteLength
      if (received > max) throw new BodyTooLargeError()
      text += decoder.decode(value, { stream: true })
    }
  } catch (failure) {
    await reader.cancel().catch(() => undefined)
    throw failure
  }
}
