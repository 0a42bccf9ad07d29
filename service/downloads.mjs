// How fast an account may download, and the tickets for public packages.

import { accountHosts, activeDeviceOf, api } from './accounts.mjs'
import { document, HttpError, json } from './responses.mjs'
import { route } from './routes.mjs'
import { origin } from './settings.mjs'
import { checkSignedUrl, signUrl } from './signed-urls.mjs'
import { sha256 } from './signing.mjs'

const ticketLifetime = 110 // seconds; the Hub accepts 120, seen from its own clock
const policies = {
  guest: { tier: 'guest', maxBytesPerSecond: 1500000, maxConcurrentDownloads: 1 },
  member: { tier: 'member', maxBytesPerSecond: 3000000, maxConcurrentDownloads: 1 },
  korva: { tier: 'korva', maxBytesPerSecond: 0, maxConcurrentDownloads: 0 },
}

export function downloadRoutes(account, clock, catalog) {
  function policyOf(request) {
    if (!request.headers.authorization) return { downloadPolicy: policies.guest, downloadSubject: 'guest' }
    activeDeviceOf(account, clock, request)
    return { downloadPolicy: policies[account.tier], downloadSubject: `m-${sha256(String(account.user.id))}` }
  }

  function packageOf({ addonId, publicationId, digest }) {
    const entry = catalog.entries.get(publicationId)
    if (entry?.release.addonId !== addonId || entry.payload.packageSha256 !== digest)
      throw new HttpError(404, 'PACKAGE_NOT_FOUND')
    return entry
  }

  function ticket(request) {
    const { payload } = packageOf(request)
    const { downloadPolicy, downloadSubject } = policyOf(request)
    const Location = signUrl(origin.packages, request.path.replace('/hub-broker/api/v2/creator/objects', ''), {
      expires: Math.floor(clock.now() / 1000) + ticketLifetime,
      sha256: payload.packageSha256,
      bytes: payload.packageByteSize,
      subject: downloadSubject,
      ...downloadPolicy,
    })
    return { status: 307, headers: { Location } }
  }

  const send = (request) => {
    packageOf(request)
    return document(request, catalog.archive(request.publicationId), { type: 'application/octet-stream' })
  }

  function sendWithTicket(request) {
    checkSignedUrl(request, clock)
    return send(request)
  }

  const path = '/packages/:addonId/:publicationId/:digest.tvpkg'
  return [
    route('GET', accountHosts, `${api}/download-policy`, (request) =>
      json({ data: { schemaVersion: 'hub-download-policy-1', ...policyOf(request) } }),
    ),
    route('GET', accountHosts, `/hub-broker/api/v2/creator/objects${path}`, ticket),
    route('GET', ['packages'], path, sendWithTicket),
    route('GET', ['api'], `/api/v2/creator/objects${path}`, send),
  ]
}
