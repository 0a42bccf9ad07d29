import assert from 'node:assert/strict'
import { createHash, generateKeyPairSync, randomBytes, randomUUID, sign } from 'node:crypto'
import { after, before, test } from 'node:test'
import { clientOf } from './client.mjs'
import { startService } from './service.mjs'
import { origin } from './settings.mjs'

let service
let control
let curl
let api
before(async () => {
  service = await startService()
  ;({ control, curl, api } = clientOf(service))
})
after(() => service.close())

const sha256 = (data) => createHash('sha256').update(data).digest('hex')

// A device that asks to be paired, with the key that its receipts are signed with.
async function newComputer(name = 'PC de Camille') {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const spki = publicKey.export({ format: 'der', type: 'spki' })
  const codeVerifier = randomBytes(32).toString('hex')
  const started = await api('POST', 'device-authorizations', {
    codeChallenge: createHash('sha256').update(codeVerifier).digest('base64url'),
    codeChallengeMethod: 'S256',
    deviceKeyId: sha256(spki),
    deviceName: name,
    devicePublicId: randomUUID(),
    devicePublicKeySpki: spki.toString('base64'),
    deviceSignatureAlgorithm: 'ecdsa-p256-sha256',
    hubVersion: '1.0.12',
    platform: 'windows',
    schemaVersion: 'hub-device-authorization-1',
  })
  const poll = (verifier = codeVerifier) =>
    api('POST', 'token', { codeVerifier: verifier, deviceCode: started.deviceCode, grantType: 'device_code' })
  return { started, poll, privateKey, keyId: sha256(spki) }
}

async function pairedComputer(name) {
  const computer = await newComputer(name)
  await control('POST', '/account/pairings', { userCode: computer.started.userCode })
  const { accessToken, refreshToken, device } = await computer.poll()
  return { ...computer, accessToken, refreshToken, id: device.id }
}

test('a device is paired once its code is confirmed', async () => {
  const { started, poll } = await newComputer()
  assert.match(started.verificationUriComplete, new RegExp(`^${origin.web}/.*${started.userCode}$`))
  assert.deepEqual(await poll(), { http: 428, code: 'AUTHORIZATION_PENDING', detail: 'AUTHORIZATION_PENDING' })
  assert.equal((await poll('0'.repeat(64))).code, 'INVALID_CODE_VERIFIER')

  const page = await curl(started.verificationUriComplete)
  assert.ok(page.body.includes(started.userCode))
  await curl(started.verificationUri, '-d', `code=${started.userCode}&answer=confirmed`)
  const { http, accessToken, device, user } = await poll()
  assert.deepEqual([http, device.displayName, user.name], [200, 'PC de Camille', 'Camille Aubrac'])
  assert.equal((await poll()).code, 'INVALID_DEVICE_CODE')
  assert.equal((await api('GET', `devices/${device.id}`, undefined, accessToken)).device.id, device.id)

  for (const [answer, code] of [
    ['denied', 'ACCESS_DENIED'],
    ['expired', 'EXPIRED_DEVICE_CODE'],
  ]) {
    const other = await newComputer()
    await control('POST', '/account/pairings', { answer })
    assert.equal((await other.poll()).code, code)
  }
})

test('tokens rotate, belong to one device, and are revoked with it', async () => {
  const { id, accessToken, refreshToken } = await pairedComputer()
  const renew = (token) => api('POST', 'token', { grantType: 'refresh_token', refreshToken: token })
  const renewed = await renew(refreshToken)
  const show = (token, device = id) => api('GET', `devices/${device}`, undefined, token)
  assert.equal((await renew(refreshToken)).http, 401)
  assert.deepEqual([(await show(accessToken)).http, (await show(renewed.accessToken)).http], [200, 200])
  assert.equal((await show(renewed.accessToken, (await pairedComputer()).id)).http, 403)

  await control('PUT', '/clock', { offsetSeconds: 901 })
  assert.equal((await show(renewed.accessToken)).http, 401)
  await control('PUT', '/clock', { offsetSeconds: 0 })
  const { status, deviceId } = await api('DELETE', `devices/${id}`, undefined, renewed.accessToken)
  assert.deepEqual([status, deviceId], ['revoked', id])
  assert.equal((await show(renewed.accessToken)).http, 410)
  assert.equal((await api('GET', 'install-queue', undefined, renewed.accessToken)).http, 401)
})

test('an item of the install list is leased to one device at a time', async () => {
  const { accessToken: token } = await pairedComputer()
  const other = await pairedComputer('Autre PC')
  const { id } = await control('POST', '/account/list', { slug: 'sterne-600' })
  const list = (who = token) => api('GET', 'install-queue', undefined, who)
  const claim = (who = token) => api('POST', 'install-queue/claim', { id }, who)
  const report = (leaseToken, status, reasonCode = null) =>
    api('POST', `install-queue/${id}/status`, { leaseToken, reasonCode, status }, token)

  const preferred = await api('PUT', 'install-queue/preferences', { simulatorIds: ['msfs2024'] }, token)
  assert.deepEqual([preferred.device.isPrimary, (await list(other.accessToken)).device.hasOtherPrimary], [true, true])
  const { item } = await claim()
  assert.deepEqual([item.status, item.ownedByDevice, item.title], ['claimed', true, 'Sterne 600'])
  assert.equal((await claim(other.accessToken)).http, 409)

  await control('PUT', `/account/list/${id}`, { change: 'lapse' })
  const [lapsed] = (await list()).items
  assert.deepEqual([lapsed.status, lapsed.reasonCode, lapsed.ownedByDevice], ['pending', 'lease_expired', true])
  const { leaseToken } = (await claim()).item
  assert.equal((await report(item.leaseToken, 'installing')).http, 409)
  assert.equal((await report(leaseToken, 'installing')).item.status, 'installing')

  await control('PUT', `/account/list/${id}`, { change: 'retry' })
  assert.equal((await report(leaseToken, 'completed')).http, 409)
  const last = (await claim()).item.leaseToken
  for (let i = 0; i < 2; i++) assert.equal((await report(last, 'completed')).item.status, 'completed')
})

test('a revoked device is no longer the primary one, and the list keeps 100 items', async () => {
  const { accessToken: token } = await pairedComputer()
  const { devices } = await control('GET', '/account')
  const primaries = Object.values(devices).filter(({ isPrimary }) => isPrimary)
  await control('PATCH', '/account', {
    devices: Object.fromEntries(primaries.map(({ id }) => [id, { revoked: true }])),
    list: [],
  })
  const preferred = await api('PUT', 'install-queue/preferences', { simulatorIds: ['msfs2020'] }, token)
  assert.equal(preferred.device.isPrimary, true)

  const ids = []
  const add = async () => ids.push((await control('POST', '/account/list', { slug: 'sterne-600' })).id)
  while (ids.length < 100) await add()
  await control('PUT', `/account/list/${ids[7]}`, { change: 'cancel' })
  await add()
  const { items } = await api('GET', 'install-queue', undefined, token)
  assert.deepEqual(
    items.map(({ id }) => id),
    ids.toSpliced(7, 1),
  )
})

test('a package is sent only for a valid ticket', async () => {
  const { accessToken } = await pairedComputer()
  const [{ publicationId }] = await control('GET', '/catalog')
  const {
    signedPayload: { publishedArtifact, packageSha256 },
  } = JSON.parse((await curl(`${origin.api}/api/v2/creator/publications/${publicationId}.json`)).body)
  const broker = origin.web + new URL(publishedArtifact.publicUrl).pathname.replace('/api/', '/hub-broker/api/')
  const ask = async (...options) => new URL((await curl(broker, ...options)).headers.location)

  assert.equal((await ask()).searchParams.get('tier'), 'guest')
  const ticket = await ask('-H', `Authorization: Bearer ${accessToken}`)
  const policy = await api('GET', 'download-policy', undefined, accessToken)
  assert.deepEqual(
    [ticket.searchParams.get('subject'), ticket.searchParams.get('maxBytesPerSecond')],
    [policy.downloadSubject, '3000000'],
  )

  const first = await curl(ticket, '-r', '0-99999')
  const rest = await curl(ticket, '-r', '100000-')
  assert.deepEqual([first.status, rest.status], [206, 206])
  assert.equal(sha256(Buffer.from(first.body + rest.body, 'latin1')), packageSha256)
  assert.equal((await curl(ticket, '-r', '999999999-')).status, 416)

  const altered = new URL(ticket)
  altered.searchParams.set('tier', 'korva')
  assert.equal((await curl(altered)).status, 403)
  await control('PUT', '/clock', { offsetSeconds: 120 })
  assert.equal((await curl(ticket)).status, 403)
  await control('PUT', '/clock', { offsetSeconds: 0 })
})

test('a reviewer fetches a version under review and signs a receipt', async () => {
  const { accessToken, privateKey, keyId, id: deviceId } = await pairedComputer()
  const {
    candidates: [candidate],
  } = await api('GET', 'reviewer-candidates?presentation=1', undefined, accessToken)
  const path = `reviewer-candidates/${candidate.candidateId}`
  const { dataUrl } = await api(
    'GET',
    `${path}/images/${candidate.presentation.screenshots[0].id}`,
    undefined,
    accessToken,
  )
  assert.match(dataUrl, /^data:image\/png;base64,iVBOR/)

  const nativeRunId = randomUUID()
  const request = { schemaVersion: 'hub-reviewer-ticket-request-2', nativeRunId, deviceKeyId: keyId }
  const ask = (changes = {}) => api('POST', `${path}/download-ticket`, { ...request, ...changes }, accessToken)
  const ticket = await ask()
  const renewed = await ask()
  assert.deepEqual([renewed.receiptNonce, renewed.reviewTicketId], [ticket.receiptNonce, ticket.reviewTicketId])
  assert.equal((await ask({ deviceKeyId: '0'.repeat(64) })).code, 'REVIEW_DEVICE_KEY_MISMATCH')
  assert.equal(sha256(Buffer.from((await curl(ticket.downloadUrl)).body, 'latin1')), candidate.package.sha256)

  const { candidateId, submissionId, revisionId, addon, reviewTicketId, receiptNonce } = ticket
  const { package: files } = candidate
  const receipt = {
    // in byte order, as it is signed
    addonId: addon.id,
    addonVersionId: addon.versionId,
    artifactId: files.artifactId,
    byteSize: files.byteSize,
    candidateId,
    deviceId,
    deviceKeyId: keyId,
    manifestArtifactId: files.manifestArtifactId,
    manifestByteSize: files.manifestByteSize,
    manifestSha256: files.manifestSha256,
    nativeRunId,
    nativeSignatureAlgorithm: 'ecdsa-p256-sha256',
    profile: files.profile,
    receiptNonce,
    reviewTicketId,
    revisionId,
    sha256: files.sha256,
    submissionId,
    version: addon.version,
  }
  const seal = async (content = receipt) =>
    api(
      'POST',
      `${path}/receipt`,
      {
        ...receipt,
        nativeSignature: sign('sha256', JSON.stringify(content), {
          key: privateKey,
          dsaEncoding: 'ieee-p1363',
        }).toString('base64url'),
      },
      accessToken,
    )
  assert.equal((await seal({ ...receipt, version: '9' })).detail, 'signature')
  const sealed = await seal()
  assert.deepEqual([sealed.status, sealed.nativeRunId, sealed.approvalEligible], ['recorded', nativeRunId, true])
  assert.deepEqual(await seal(), sealed)
  assert.equal((await ask()).code, 'REVIEW_NATIVE_RUN_ALREADY_USED')
  await control('PATCH', '/account', { reviewer: false })
  assert.equal((await api('GET', 'reviewer-candidates', undefined, accessToken)).http, 403)
})
