// Starts the whole service in this process.

import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { accountRoutes, newAccount } from './accounts.mjs'
import { createCatalog } from './catalog.mjs'
import { catalogRoutes } from './catalog-routes.mjs'
import { createCertificates } from './certificates.mjs'
import { openControl } from './control.mjs'
import { downloadRoutes } from './downloads.mjs'
import { openGateway } from './gateway.mjs'
import { installListRoutes } from './install-list.mjs'
import { deliver, json } from './responses.mjs'
import { createReviews } from './reviews.mjs'
import { findRoute } from './routes.mjs'
import { hosts } from './settings.mjs'
import { siteRoutes } from './site.mjs'
import { createSwitches, switchedResponse } from './switches.mjs'
import { createUpdates } from './updates.mjs'
import { addons as demonstration } from './world/addons.mjs'
import { moreAddons } from './world/more-addons.mjs'

function readAccount(file) {
  try {
    return { ...newAccount(), ...JSON.parse(readFileSync(file, 'utf8')) }
  } catch (error) {
    if (error.code === 'ENOENT') return newAccount()
    throw error
  }
}

// A larger catalogue has one version of each add-on, since an index lists 10,000 at most.
function catalogOf(count) {
  if (count <= demonstration.length) return demonstration.slice(0, count)
  const latest = demonstration.map((addon) => ({ ...addon, earlier: [], revoked: [] }))
  return [...latest, ...moreAddons(count - latest.length)]
}

// addons: how many the catalogue offers; by default, those of the demonstration.
// accountFile: keeps the account from one run to the next.
export async function startService({ addons = demonstration.length, accountFile } = {}) {
  const catalog = await createCatalog(catalogOf(addons))
  const clock = { offset: 0, now: () => Date.now() + clock.offset }
  const account = accountFile ? readAccount(accountFile) : newAccount()
  const updates = createUpdates(clock)
  const reviews = createReviews(account, clock, catalog)
  const switches = createSwitches()
  const log = []
  const routes = [
    ...catalogRoutes(catalog),
    ...accountRoutes(account, clock),
    ...installListRoutes(account, clock),
    ...downloadRoutes(account, clock, catalog),
    ...reviews.routes,
    ...updates.routes,
    ...siteRoutes(account, catalog),
  ]

  function saveAccount() {
    if (!accountFile) return
    writeFileSync(`${accountFile}.tmp`, JSON.stringify(account), { mode: 0o600 })
    renameSync(`${accountFile}.tmp`, accountFile)
  }

  async function normalResponse(request) {
    if (request.method === 'OPTIONS') return { status: 204 }
    const handler = findRoute(routes, request)
    try {
      return handler ? await handler(request) : json({ code: 'NOT_FOUND', detail: 'There is nothing here.' }, 404)
    } catch (error) {
      if (!error.response) console.error(error)
      return error.response ?? json({ code: 'SERVICE_FAILURE', detail: error.message }, 500)
    } finally {
      if (request.method !== 'GET') saveAccount()
    }
  }

  // A malformed request or switch ends its connection, not the service.
  const handle = (incoming, response, host) =>
    respond(incoming, response, host).catch((error) => {
      console.error(error)
      response.destroy()
    })

  async function respond(incoming, response, host = incoming.headers.host) {
    const { method, headers } = incoming
    const url = new URL(incoming.url, `https://${host}`)
    const entry = {
      at: new Date().toISOString(),
      method,
      host: url.host,
      path: url.pathname,
      query: url.search,
      headers: { ...headers },
    }
    log.push(entry)
    try {
      entry.body = await text(incoming)
    } catch {
      return // the client went away
    }
    const request = { method, host: url.host, path: url.pathname, query: url.searchParams, headers, body: entry.body }
    const rule = method === 'OPTIONS' ? undefined : switches.take(request)
    const reply = rule
      ? await switchedResponse(rule, request, () => normalResponse(request))
      : await normalResponse(request)
    entry.status = reply.status
    if (rule?.hold) await switches.untilRemoved(rule)
    entry.bytesSent = await deliver(incoming, response, reply, new Date(clock.now()).toUTCString(), rule)
  }

  const folder = mkdtempSync(join(tmpdir(), 'talvena-service-'))
  const certificates = createCertificates(folder, Object.values(hosts))
  const gateway = await openGateway({
    hostNames: Object.values(hosts),
    certificates,
    handle,
    onRefusedHost: (host) => log.push({ at: new Date().toISOString(), method: 'CONNECT', host, refused: true }),
  })
  const control = await openControl({
    switches,
    log,
    clock,
    gateway,
    certificates,
    catalog,
    account,
    saveAccount,
    updates,
    reviews,
    site: (incoming, response) => handle(incoming, response, hosts.web),
  })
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
