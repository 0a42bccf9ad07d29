// Responses as values, { status, headers, body }, and how they are sent. A body is anything with `length` and
// `subarray`: bytes, or a filler or a file of any size that takes no memory.

import { once } from 'node:events'
import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

export const json = (value, status = 200, headers = {}) => ({
  status,
  headers: { 'Content-Type': 'application/json', ...headers },
  body: Buffer.from(JSON.stringify(value)),
})

// Thrown by a handler: answers with this status and a code that the Hub may know.
export class Refusal extends Error {
  constructor(status, code, detail = code) {
    super(detail)
    this.answer = json({ code, detail }, status)
  }
}

export function demand(holds, detail) {
  if (!holds) throw new Refusal(400, 'INVALID_REQUEST', detail)
}

export function bodyOf(request) {
  try {
    return JSON.parse(request.body)
  } catch {
    throw new Refusal(400, 'INVALID_REQUEST', 'The body is not JSON.')
  }
}

// The JSON object that came in, with exactly these members; a final "?" marks one that may be absent.
export function membersOf(request, names) {
  const value = bodyOf(request)
  const optional = names.filter((name) => name.endsWith('?')).map((name) => name.slice(0, -1))
  const needed = names.filter((name) => !name.endsWith('?'))
  const wrong = [
    ...needed.filter((name) => !(name in value)),
    ...Object.keys(value).filter((name) => !needed.includes(name) && !optional.includes(name)),
  ]
  demand(!wrong.length, `Missing or unknown: ${wrong.join(', ')}.`)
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

// Each piece is read when it is sent.
export const fileBody = (path) => ({
  length: statSync(path).size,
  subarray(from, to) {
    const file = openSync(path)
    try {
      const piece = Buffer.allocUnsafe(to - from)
      return piece.subarray(0, readSync(file, piece, { position: from }))
    } finally {
      closeSync(file)
    }
  },
})

export function* piecesOf(body, size = 1 << 20) {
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

// CORS headers: the Hub's page has another origin than the maker's hosts.
function sharing(request) {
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

// delivery: { contentLength (a number that may lie, or null for none), headDelay, chunkSize, chunkDelay, cutAfter }
// Returns the number of body bytes sent.
export async function deliver(request, response, reply, date, delivery = {}) {
  const { status, headers = {}, body = Buffer.alloc(0) } = reply
  const {
    contentLength = body.length,
    headDelay = 0,
    chunkSize = 1 << 18,
    chunkDelay = 0,
    cutAfter = Infinity,
  } = delivery
  const gone = new AbortController()
  response.on('close', () => gone.abort())
  const pause = (time) => sleep(time, undefined, { signal: gone.signal }).catch(() => {})

  if (headDelay) await pause(headDelay)
  const bodyless = request.method === 'HEAD' || status === 204 || status === 304
  const honest = (contentLength === null || contentLength === body.length) && cutAfter >= body.length
  const length = bodyless || contentLength === null ? {} : { 'Content-Length': contentLength }
  response.writeHead(status, {
    Date: date,
    ...sharing(request),
    ...headers,
    ...length,
    ...(!honest && { Connection: 'close' }),
  })
  response.flushHeaders()

  const end = bodyless ? 0 : Math.min(body.length, cutAfter)
  let at = 0
  while (at < end && !gone.signal.aborted) {
    if (at && chunkDelay) await pause(chunkDelay)
    const next = Math.min(at + chunkSize, end)
    if (!response.write(body.subarray(at, next))) await once(response, 'drain', { signal: gone.signal }).catch(() => {})
    at = next
  }
  if (honest || bodyless) response.end()
  else response.socket?.end() // a client that waits for more sees the connection close
  return at
}
