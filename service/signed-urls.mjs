// Signed, short-lived URLs: the query names what may be fetched and carries an HMAC.

import { createHmac, randomBytes } from 'node:crypto'
import { HttpError } from './responses.mjs'

const key = randomBytes(32)
const hmac = (path, query) => `HS256HUB2-${createHmac('sha256', key).update(`${path}?${query}`).digest('base64url')}`

export function signUrl(origin, path, parameters) {
  const query = new URLSearchParams(parameters)
  query.append('signature', hmac(path, query))
  return `${origin}${path}?${query}`
}

export function checkSignedUrl({ path, query }, clock) {
  const rest = new URLSearchParams(query)
  rest.delete('signature')
  if (query.get('signature') !== hmac(path, rest)) throw new HttpError(403, 'INVALID_TICKET')
  if (Number(query.get('expires')) * 1000 <= clock.now()) throw new HttpError(403, 'TICKET_EXPIRED')
}
