// Fault injection: a switch is a rule that changes the responses to matching requests. README.md lists its members.

import { EventEmitter, once } from 'node:events'
import { filler, json } from './responses.mjs'

const members = [
  ...['method', 'host', 'path', 'skip', 'times'],
  ...['status', 'headers', 'body', 'text', 'base64', 'bytes', 'redirect', 'ignoreRange'],
  ...['hold', 'contentLength', 'headDelay', 'chunkSize', 'chunkDelay', 'cutAfter', 'trailers'],
]

const matches = (pattern, text) =>
  pattern === undefined || (pattern.endsWith('*') ? text.startsWith(pattern.slice(0, -1)) : text === pattern)

export function createSwitches() {
  const active = new Map()
  const removals = new EventEmitter().setMaxListeners(0)
  let lastId = 0

  function remove(id) {
    removals.emit(id)
    return active.delete(id)
  }

  return {
    list: () => [...active.values()],
    remove,
    clear: () => [...active.keys()].forEach(remove),
    untilRemoved: async ({ id }) => active.has(id) && once(removals, id),

    add(rule) {
      const unknown = Object.keys(rule).filter((member) => !members.includes(member))
      if (unknown.length) throw new Error(`A switch has no member ${unknown.join(', ')}.`)
      const id = String(++lastId)
      active.set(id, { id, used: 0, ...rule })
      return active.get(id)
    },

    // The newest switch that matches the request, counted as used.
    take({ method, host, path }) {
      for (const rule of [...active.values()].reverse()) {
        if (!matches(rule.method, method) || !matches(rule.host, host) || !matches(rule.path, path)) continue
        rule.used++
        const turn = rule.used - (rule.skip ?? 0)
        if (turn >= 1 && turn <= (rule.times ?? Infinity)) return rule
      }
    },
  }
}

function replacedBody({ body, text, base64, bytes }) {
  if (body !== undefined) return json(body).body
  if (text !== undefined) return Buffer.from(text)
  if (base64 !== undefined) return Buffer.from(base64, 'base64')
  if (bytes !== undefined) return filler(bytes)
}

// The response under a switch. A null header is omitted.
export async function switchedResponse(rule, request, normalResponse) {
  if (rule.ignoreRange) delete request.headers.range
  const body = replacedBody(rule)
  const status = rule.status ?? (rule.redirect ? 302 : undefined)
  const own =
    body === undefined && (status === undefined || status < 300) ? await normalResponse() : { status: 200, headers: {} }
  const headers = {
    ...own.headers,
    ...(rule.body !== undefined && json(null).headers),
    ...(rule.redirect && { Location: rule.redirect }),
    ...rule.headers,
  }
  return {
    status: status ?? own.status,
    headers: Object.fromEntries(Object.entries(headers).filter(([, value]) => value !== null)),
    body: body ?? own.body,
  }
}
