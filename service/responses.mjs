// Responses as values, { status, headers, body }, and how they are sent. A body is anything with `length` and
// `subarray`: a Buffer, or a filler or a file of any size that is never held in memory.

import { once } from 'node:events'
import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

export const json = (value, status = 200, headers = {}) => ({
  status,
  headers: { 'Content-Type': 'application/json', ...headers },
  body: Buffer.from(JSON.stringify(value)),
})

// Thrown by a handler: responds with this status and error code.
export class HttpError extends Error {
  constructor(status, code, detail = code) {
    super(detail)
    this.response = json({ code, detail }, status)
  }
}

export function validate(condition, detail) {
  if (!condition) throw new HttpError(400, 'INVALID_REQUEST', detail)
}

export function bodyOf(request) {
  try {
    return JSON.parse(request.body)
  } catch {
    throw new HttpError(400, 'INVALID_REQUEST', 'The body is not JSON.')
  }
}

// The request's JSON object, which must have exactly these members; a final "?" marks an optional one.
export function membersOf(request, names) {
  const value = bodyOf(request)
  const optional = names.filter((name) => name.endsWith('?')).map((name) => name.slice(0, -1))
  const needed = names.filter((name) => !name.endsWith('?'))
  const wrong = [
    ...needed.filter((name) => !(name in value)),
    ...Object.keys(value).filter((name) => !needed.includes(name) && !optional.includes(name)),
  ]
  validate(!wrong.length, `Missing or unknown: ${wrong.join(', ')}.`)
  return value
}

export const html = (text, status = 200) => ({
  status,
  headers: { 'Content-Type': 'text/html; charset=utf-8' },
  body: Buffer.from(text),
})

const pattern = Buffer.alloc(1 << 20, 'Talvena Hub filler.\n')
export const filler = (length) => ({
  length,
  subarray: (from, to) =>
    to - from > pattern.length ? Buffer.alloc(to - from, pattern) : pattern.subarray(0, to - from),
})

// Each chunk is read when it is sent.
export const fileBody = (path) => ({
  length: statSync(path).size,
  subarray(from, to) {
    const file = openSync(path)
    try {
      const chunk = Buffer.allocUnsafe(to - from)
      return chunk.subarray(0, readSync(file, chunk, { position: from }))
    } finally {
      closeSync(file)
    }
  },
})

export function* chunksOf(body, size = 1 << 20) {
  for (let at = 0; at < body.length; at += size) yield body.subarray(at, Math.min(at + size, body.length))
}

// The whole document, the part that a Range header asks for, or 304 when the client has it already.
export function document(request, body, { type = 'application/json', tag } = {}) {
  const headers = {
    'Content-Type': type,
    'Accept-Ranges': 'bytes',
    ...(tag && { ETag: `"${tag}"`, 'Cache-Control': 'no-cache' }),
  }
  if (tag && request.headers['if-none-match'] === `"${tag}"`) return { status: 304, headers }
  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '')
  if (!range) return { status: 200, headers, body }
  const from = Number(range[1])
  const to = Math.min(range[2] ? Number(range[2]) + 1 : body.length, body.length)
  if (from >= to) return { status: 416, headers: { 'Content-Range': `bytes */${body.length}` } }
  return {
    status: 206,
    headers: { ...headers, 'Content-Range': `bytes ${from}-${to - 1}/${body.length}` },
    body: part(body, from, to),
  }
}

const part = (body, start, end) => ({
  length: end - start,
  subarray: (from, to) => body.subarray(start + from, start + to),
})

// The Hub's page has another origin than the maker's hosts.
function corsHeaders(request) {
  const { origin } = request.headers
  if (!origin || origin === 'null') return {}
  return {
    'Access-Control-Allow-Origin': origin,
    'Access-Control-Allow-Credentials': 'true',
    'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '*',
    'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
    'Access-Control-Expose-Headers': 'etag, retry-after, content-range, date',
    Vary: 'Origin',
  }
}

// delivery: { contentLength (true or not; null omits the header), headDelay, chunkSize, chunkDelay, cutAfter, trailers }
// Returns the number of body bytes sent.
export async function deliver(request, response, reply, date, delivery = {}) {
  const { status, headers = {}, body = Buffer.alloc(0) } = reply
  const {
    contentLength = body.length,
    headDelay = 0,
    chunkSize = 1 << 18,
    chunkDelay = 0,
    cutAfter = Infinity,
    trailers = 0,
  } = delivery
  const closed = new AbortController()
  response.on('close', () => closed.abort())
  const pause = (time) => sleep(time, undefined, { signal: closed.signal }).catch(() => {})

  if (headDelay) await pause(headDelay)
  const bodyless = request.method === 'HEAD' || status === 204 || status === 304
  const complete = (contentLength === null || contentLength === body.length) && cutAfter >= body.length
  const length = bodyless || contentLength === null ? {} : { 'Content-Length': contentLength }
  response.writeHead(status, {
    Date: date,
    ...corsHeaders(request),
    ...headers,
    ...length,
    ...(!complete && { Connection: 'close' }),
  })
  response.flushHeaders()

  const end = bodyless ? 0 : Math.min(body.length, cutAfter)
  let at = 0
  while (at < end && !closed.signal.aborted) {
    if (at && chunkDelay) await pause(chunkDelay)
    const next = Math.min(at + chunkSize, end)
    if (!response.write(body.subarray(at, next)))
      await once(response, 'drain', { signal: closed.signal }).catch(() => {})
    at = next
  }
  if (trailers) response.addTrailers(Array.from({ length: trailers }, (_, i) => [`X-Trailer-${i}`, 'x'.repeat(4000)]))
  if (complete || bodyless) response.end()
  else response.socket?.end() // a client that waits for more sees the connection close
  return at
}
