// Starts the whole service in this process.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { deliver, json } from './answers.mjs'
import { createCatalog } from './catalog.mjs'
import { catalogRoutes } from './catalog-routes.mjs'
import { createCertificates } from './certificates.mjs'
import { openControl } from './control.mjs'
import { openGateway } from './gateway.mjs'
import { findRoute } from './routes.mjs'
import { hosts } from './settings.mjs'
import { createSwitches, switchedAnswer } from './switches.mjs'
import { addons as demonstration } from './world/addons.mjs'
import { moreAddons } from './world/more-addons.mjs'

// addons: how many the catalogue offers; left out, those of the demonstration.
export async function startService({ addons = demonstration.length } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'talvena-service-'))
  const certificates = createCertificates(folder, Object.values(hosts))
  const clock = { offset: 0, now: () => Date.now() + clock.offset }
  const switches = createSwitches(), log = []
  const catalog = await createCatalog([...demonstration.slice(0, addons), ...moreAddons(Math.max(0, addons - demonstration.length))])
  const routes = [...catalogRoutes(catalog)]

  async function ownAnswer(request) {
    if (request.method === 'OPTIONS') return { status: 204 }
    try {
      return await (findRoute(routes, request)?.(request) ?? json({ error: 'not_found' }, 404))
    } catch (error) {
      if (!error.answer) console.error(error)
      return error.answer ?? json({ error: 'service_failure', message: error.message }, 500)
    }
  }

  async function answer(incoming, response) {
    const { method, headers } = incoming, url = new URL(incoming.url, `https://${headers.host}`)
    const entry = { at: new Date().toISOString(), method, host: url.host, path: url.pathname, query: url.search, headers: { ...headers } }
    log.push(entry)
    try {
      entry.body = await text(incoming)
    } catch {
      return                                                     // the client went away
    }
    const request = { method, host: url.host, path: url.pathname, query: url.searchParams, headers, body: entry.body }
    const rule = method === 'OPTIONS' ? undefined : switches.take(request)
    const reply = rule ? await switchedAnswer(rule, request, () => ownAnswer(request)) : await ownAnswer(request)
    entry.status = reply.status
    entry.bytesSent = await deliver(incoming, response, reply, new Date(clock.now()).toUTCString(), rule)
  }

  const gateway = await openGateway({
    hostNames: Object.values(hosts), certificates, answer,
    onRefusedHost: host => log.push({ at: new Date().toISOString(), method: 'CONNECT', host, refused: true }),
  })
  const control = await openControl({ switches, log, clock, gateway, certificates, catalog })
  return {
    proxy: gateway.address,
    caFile: certificates.authorityFile,
    control: control.address,
    close() {
      gateway.close()
      control.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
