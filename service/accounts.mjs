// The demonstration account: device pairing, tokens, and the reports that devices upload.

import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto'
import { bodyOf, HttpError, json, membersOf, validate } from './responses.mjs'
import { route } from './routes.mjs'
import { origin } from './settings.mjs'
import { sha256 } from './signing.mjs'

export const api = '/api/index.php/v1/talvena-hub'
export const accountHosts = ['web', 'bare', 'staging']

const codeLifetime = 600_000
const secret = () => randomBytes(32).toString('base64url')
const letters = 'BCDFGHJKLMNPQRSTVWXZ'
const userCode = () =>
  `${Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')}-${randomInt(1000, 10000)}`

export const newAccount = () => ({
  user: { id: 4021, username: 'camille', name: 'Camille Aubrac', email: 'camille@example.org' },
  tier: 'member', // or "korva", without limits
  reviewer: true, // may see the versions under review
  tokenLifetime: 900, // seconds, of the access tokens issued from now on
  pairings: {}, // by device code
  devices: {}, // by device id
  tokens: {}, // by access token: { deviceId, expires }
  refreshTokens: {}, // by token: the device id
  saved: [], // add-on ids
  list: [], // items to install
  events: {}, // reported downloads, by event id
  reviews: {}, // by candidate id
})

// Returns the device that a request's bearer token belongs to.
function deviceOf(account, clock, request) {
  const token = account.tokens[request.headers.authorization?.replace(/^Bearer /, '')]
  if (!token || token.expires <= clock.now()) throw new HttpError(401, 'INVALID_DEVICE_TOKEN')
  return account.devices[token.deviceId]
}

export function activeDeviceOf(account, clock, request) {
  const device = deviceOf(account, clock, request)
  if (device.revoked) throw new HttpError(401, 'INVALID_DEVICE_TOKEN')
  if (request.deviceId && request.deviceId !== device.id) throw new HttpError(403, 'DEVICE_SCOPE_MISMATCH')
  return device
}

export function settlePairing(account, code, answer) {
  const pairing = Object.values(account.pairings).findLast((each) => !code || each.userCode === code.toUpperCase())
  if (!pairing) throw new Error('No pairing waits under this code.')
  pairing.answer = answer // "confirmed", "denied" or "expired"
  return pairing
}

export function accountRoutes(account, clock) {
  const device = (request) => activeDeviceOf(account, clock, request)
  const data = (value) => json({ data: value })

  function startPairing(request) {
    const given = membersOf(request, [
      'codeChallenge',
      'codeChallengeMethod',
      'deviceKeyId',
      'deviceName',
      'devicePublicId',
      'devicePublicKeySpki',
      'deviceSignatureAlgorithm',
      'hubVersion',
      'platform',
      'schemaVersion',
    ])
    const key = Buffer.from(given.devicePublicKeySpki, 'base64')
    validate(
      given.schemaVersion === 'hub-device-authorization-1' && given.codeChallengeMethod === 'S256',
      'schemaVersion or codeChallengeMethod',
    )
    validate(
      /^[\w-]{43}$/.test(given.codeChallenge) && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(given.devicePublicId),
      'codeChallenge or devicePublicId',
    )
    validate(
      key.length === 91 && sha256(key) === given.deviceKeyId && given.deviceSignatureAlgorithm === 'ecdsa-p256-sha256',
      'device key',
    )
    const deviceCode = secret()
    const code = userCode()
    const page = `${origin.web}/fr/hub/connect`
    account.pairings[deviceCode] = { ...given, userCode: code, expires: clock.now() + codeLifetime }
    return data({
      deviceCode,
      userCode: code,
      verificationUri: page,
      verificationUriComplete: `${page}?code=${code}`,
      expiresIn: codeLifetime / 1000,
      interval: 2,
    })
  }

  function tokensFor(deviceId) {
    const accessToken = secret()
    const refreshToken = secret()
    const { displayName } = account.devices[deviceId]
    account.tokens[accessToken] = { deviceId, expires: clock.now() + account.tokenLifetime * 1000 }
    account.refreshTokens[refreshToken] = deviceId
    return data({
      accessToken,
      refreshToken,
      expiresIn: account.tokenLifetime,
      device: { id: deviceId, displayName },
      user: account.user,
    })
  }

  function finishPairing({ deviceCode, codeVerifier }) {
    const pairing = account.pairings[deviceCode]
    if (!pairing) throw new HttpError(400, 'INVALID_DEVICE_CODE')
    if (createHash('sha256').update(codeVerifier).digest('base64url') !== pairing.codeChallenge)
      throw new HttpError(400, 'INVALID_CODE_VERIFIER')
    if (pairing.answer === 'expired' || pairing.expires <= clock.now()) throw new HttpError(410, 'EXPIRED_DEVICE_CODE')
    if (pairing.answer === 'denied') throw new HttpError(403, 'ACCESS_DENIED')
    if (pairing.answer !== 'confirmed') throw new HttpError(428, 'AUTHORIZATION_PENDING')
    delete account.pairings[deviceCode]
    const id = randomUUID()
    const { deviceName: displayName, deviceKeyId: keyId, devicePublicKeySpki: publicKey } = pairing
    account.devices[id] = { id, displayName, keyId, publicKey, simulatorIds: [], isPrimary: false }
    return tokensFor(id)
  }

  function renewTokens({ refreshToken }) {
    const deviceId = account.refreshTokens[refreshToken]
    if (!deviceId || account.devices[deviceId].revoked) throw new HttpError(401, 'INVALID_REFRESH_TOKEN')
    delete account.refreshTokens[refreshToken]
    for (const [token, { expires }] of Object.entries(account.tokens))
      if (expires <= clock.now()) delete account.tokens[token]
    return tokensFor(deviceId)
  }

  function token(request) {
    const { grantType } = bodyOf(request)
    if (grantType === 'device_code')
      return finishPairing(membersOf(request, ['codeVerifier', 'deviceCode', 'grantType']))
    if (grantType === 'refresh_token') return renewTokens(membersOf(request, ['grantType', 'refreshToken']))
    throw new HttpError(400, 'UNSUPPORTED_GRANT_TYPE')
  }

  function showDevice(request) {
    if (deviceOf(account, clock, request).revoked) throw new HttpError(410, 'DEVICE_REVOKED')
    const { id, displayName } = device(request)
    return data({ device: { id, displayName }, user: account.user })
  }

  function revokeDevice(request) {
    const { id } = device(request)
    Object.assign(account.devices[id], { revoked: true, isPrimary: false })
    return data({ status: 'revoked', deviceId: id })
  }

  function reportInstallations(request) {
    const own = device(request)
    const { sequence, deviceName, installations } = membersOf(request, ['sequence', 'deviceName?', 'installations'])
    validate(Number.isSafeInteger(sequence) && Array.isArray(installations), 'sequence or installations')
    if (sequence < (own.sequence ?? 0)) throw new HttpError(409, 'STALE_SEQUENCE')
    const replayed = sequence === own.sequence
    Object.assign(own, { sequence, installations }, deviceName && { displayName: deviceName })
    return data({ status: 'accepted', sequence, replayed, acceptedAt: new Date(clock.now()).toISOString() })
  }

  // The same event may come twice, since uploads may overlap; another event under its id is refused.
  const reportDownloads = (schemaVersion, member, time) => (request) => {
    const own = device(request)
    const given = membersOf(request, ['schemaVersion', member])
    validate(
      given.schemaVersion === schemaVersion && given[member].length >= 1 && given[member].length <= 100,
      'schemaVersion or number of events',
    )
    const accepted = []
    const rejected = []
    for (const event of given[member]) {
      const name = `${member} ${event.eventId}`
      const facts = JSON.stringify({ ...event, [time]: undefined, deviceId: own.id })
      account.events[name] ??= { ...event, facts }
      const list = account.events[name].facts === facts ? accepted : rejected
      list.push(event.eventId)
    }
    return data({ schemaVersion, accepted, rejected, acceptedAt: new Date(clock.now()).toISOString() })
  }

  const savedAddons = (addonIds) => data({ schemaVersion: 'hub-saved-addons-1', addonIds })
  function querySaved(request) {
    device(request)
    return savedAddons(membersOf(request, ['addonIds']).addonIds.filter((id) => account.saved.includes(id)))
  }
  function save(request) {
    device(request)
    const { addonId, enabled } = membersOf(request, ['addonId', 'enabled'])
    account.saved = account.saved.filter((id) => id !== addonId).concat(enabled ? addonId : [])
    return savedAddons(enabled ? [addonId] : [])
  }

  return [
    route('POST', accountHosts, `${api}/device-authorizations`, startPairing),
    route('POST', accountHosts, `${api}/token`, token),
    route('GET', accountHosts, `${api}/devices/:deviceId`, showDevice),
    route('DELETE', accountHosts, `${api}/devices/:deviceId`, revokeDevice),
    route('PUT', accountHosts, `${api}/devices/:deviceId/installations`, reportInstallations),
    route(
      'POST',
      accountHosts,
      `${api}/devices/:deviceId/download-starts`,
      reportDownloads('hub-download-start-1', 'starts', 'startedAt'),
    ),
    route(
      'POST',
      accountHosts,
      `${api}/devices/:deviceId/download-receipts`,
      reportDownloads('hub-download-receipt-1', 'receipts', 'completedAt'),
    ),
    route('POST', accountHosts, `${api}/saved-addons/query`, querySaved),
    route('PUT', accountHosts, `${api}/saved-addons`, save),
  ]
}
