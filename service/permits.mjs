// Signed, short-lived URLs: the query names what may be fetched and carries an HMAC.

import { createHmac, randomBytes } from 'node:crypto'
import { Refusal } from './answers.mjs'

const key = randomBytes(32)
const digest = (path, query) => `HS256HUB2-${createHmac('sha256', key).update(`${path}?${query}`).digest('base64url')}`

export function permit(origin, path, parameters) {
  const query = new URLSearchParams(parameters)
  query.append('signature', digest(path, query))
  return `${origin}${path}?${query}`
}

export function checkPermit({ path, query }, clock) {
  const rest = new URLSearchParams(query)
  rest.delete('signature')
  if (query.get('signature') !== digest(path, rest)) throw new Refusal(403, 'INVALID_TICKET')
  if (Number(query.get('expires')) * 1000 <= clock.now()) throw new Refusal(403, 'TICKET_EXPIRED')
}
