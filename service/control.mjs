// The service's plain HTTP side for tests: switches, the log, the clock, hosts and the catalogue. README.md has the list.

import http from 'node:http'
import { text } from 'node:stream/consumers'

export async function openControl({ switches, log, clock, gateway, certificates, catalog }) {
  function setHost(name, { certificate, connect }) {
    const state = gateway.states.get(name)
    if (!state) throw new Error(`Unknown host ${name}.`)
    if (certificate) certificates.context(certificate)
    Object.assign(state, certificate && { certificate }, connect && { connect })
    return state
  }

  const actions = {
    'GET /switches': () => switches.list(),
    'POST /switches': rule => switches.add(rule),
    'DELETE /switches': (_, id) => (id ? switches.remove(id) : switches.clear()),
    'GET /log': () => log,
    'DELETE /log': () => { log.length = 0 },
    'PUT /clock': ({ offsetSeconds }) => { clock.offset = offsetSeconds * 1000 },
    'PUT /hosts': (state, name) => setHost(name, state),
    'GET /catalog': () => [...catalog.entries.values()].map(({ release, descriptor }) =>
      ({ slug: release.slug, ...descriptor, revoked: catalog.revoked.has(descriptor.publicationId) })),
    'POST /catalog/revoke': ({ publicationId }) => catalog.revoke(publicationId),
  }

  // The action of the longest known path; what follows it names one thing.
  function find(method, path) {
    for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1)) {
      const action = actions[`${method} ${path.slice(0, end)}`]
      if (action) return input => action(input, decodeURIComponent(path.slice(end + 1)))
    }
  }

  const server = http.createServer(async (request, response) => {
    const send = (status, value) => response.writeHead(status, { 'Content-Type': 'application/json' }).end(`${JSON.stringify(value ?? null, null, 2)}\n`)
    try {
      const body = await text(request), action = find(request.method, request.url)
      if (action) send(200, await action(body ? JSON.parse(body) : {}))
      else send(404, { error: `There is no ${request.method} ${request.url}.` })
    } catch (error) {
      send(400, { error: error.message })
    }
  })
  await new Promise(ready => server.listen(0, '127.0.0.1', ready))
  return {
    address: `http://127.0.0.1:${server.address().port}`,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
