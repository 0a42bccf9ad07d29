// The control API, over plain HTTP; README.md documents it. Any other path is a page of the maker's web site.

import http from 'node:http'
import { text } from 'node:stream/consumers'
import { settlePairing } from './accounts.mjs'
import { addToList, changeItem } from './install-list.mjs'
import { merge } from './merge.mjs'
import { signature } from './signing.mjs'

export async function openControl({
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
  site,
}) {
  function setHost(name, { certificate, connect }) {
    const state = gateway.states.get(name)
    if (!state) throw new Error(`Unknown host ${name}.`)
    if (certificate) certificates.context(certificate)
    return Object.assign(state, certificate && { certificate }, connect && { connect })
  }

  function listed({ slug, publicationId }) {
    const found = catalog.list().findLast((line) => line.slug === slug || line.publicationId === publicationId)
    if (!found) throw new Error('No such add-on.')
    return found
  }

  const actions = {
    'GET /log': () => log,
    'DELETE /log': () => {
      log.length = 0
    },
    'GET /switches': () => switches.list(),
    'POST /switches': (rule) => switches.add(rule),
    'DELETE /switches': (_, id) => (id ? switches.remove(id) : switches.clear()),
    'PUT /clock': ({ offsetSeconds }) => {
      clock.offset = offsetSeconds * 1000
    },
    'PUT /hosts': (state, name) => setHost(name, state),

    'GET /catalog': () => catalog.list(),
    'PUT /catalog/index': (changes) => catalog.changeIndex(changes),
    'POST /catalog/releases': async (changes) => listed(await catalog.release(changes)),
    'PUT /catalog/publications': (changes, id) => catalog.change(id, changes),
    'DELETE /catalog/publications': (_, id) => catalog.revoke(id),
    'POST /signatures': ({ payload, key, signature: changes }) => signature(payload, key, changes),
    'PUT /update': (offer) => updates.offer(offer),
    'POST /reviews/candidates': (changes) => reviews.offer(changes),

    'GET /account': () => account,
    'PATCH /account': (changes) => Object.assign(account, merge(account, changes)),
    'POST /account/pairings': ({ userCode, answer = 'confirmed' }) => settlePairing(account, userCode, answer),
    'POST /account/list': (addon) => addToList(account, listed(addon)),
    'PUT /account/list': ({ change }, id) => changeItem(account, id, change),
  }

  // The action with the longest matching path; the rest of the path is its id argument.
  function find(method, path) {
    for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1)) {
      const action = actions[`${method} ${path.slice(0, end)}`]
      if (action) return (input) => action(input, decodeURIComponent(path.slice(end + 1)))
    }
  }

  const server = http.createServer(async (request, response) => {
    const action = find(request.method, request.url)
    if (!action) return site(request, response)
    const send = (status, value) =>
      response
        .writeHead(status, { 'Content-Type': 'application/json' })
        .end(`${JSON.stringify(value ?? null, null, 2)}\n`)
    // The API reads local files (installerFile, archiveFile), so no web page in the user's browser may call it.
    if (request.headers.origin) return send(403, { error: 'The control API does not serve web pages.' })
    try {
      const body = await text(request)
      const result = await action(body ? JSON.parse(body) : {})
      if (request.method !== 'GET') saveAccount()
      send(200, result)
    } catch (error) {
      send(400, { error: error.message })
    }
  })
  server.keepAliveTimeout = 0 // else a client may send on an idle connection just as the server closes it
  await new Promise((ready) => server.listen(0, '127.0.0.1', ready))
  return {
    address: `http://127.0.0.1:${server.address().port}`,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
