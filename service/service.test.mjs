import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import { clientOf } from './client.mjs'
import { startService } from './service.mjs'
import { hosts, origin } from './settings.mjs'

let service
let control
let curl
before(async () => {
  service = await startService()
  ;({ control, curl } = clientOf(service))
})
after(() => service.close())
beforeEach(() => control('DELETE', '/switches'))

const index = `${origin.api}/api/v2/creator/catalog-index.json`
const path = new URL(index).pathname

test('switches change status, headers, body and delivery', async (t) => {
  const whole = (await curl(index)).body.length
  const cases = [
    ['status', { status: 503, body: { error: 'down' } }, { exit: 0, status: 503, body: '{"error":"down"}' }],
    ['redirect', { redirect: 'https://example.org/' }, { exit: 0, status: 302 }],
    ['wait', { status: 429, headers: { 'Retry-After': '7' } }, { exit: 0, status: 429, 'retry-after': '7' }],
    ['length too great', { contentLength: whole + 10 }, { exit: 18, received: whole }],
    ['length too small', { contentLength: 100 }, { exit: 0, received: 100 }],
    ['no length', { contentLength: null }, { exit: 0, received: whole, 'content-length': undefined }],
    ['cut', { cutAfter: 500 }, { exit: 18, received: 500 }],
    ['cut without length', { cutAfter: 500, contentLength: null }, { exit: 18, received: 500 }],
    ['filler', { bytes: 5_000_000 }, { exit: 0, received: 5_000_000 }],
    ['silent head', { headDelay: 60_000 }, { exit: 28 }, 1],
    ['silent body', { chunkSize: 300, chunkDelay: 60_000 }, { exit: 28, received: 300 }, 4],
    ['other path', { path: '/elsewhere*', status: 500 }, { exit: 0, status: 200 }],
  ]
  for (const [name, rule, expected, seconds = 60] of cases)
    await t.test(name, async () => {
      await control('POST', '/switches', { path, ...rule })
      const { exit, status, headers, body } = await curl(index, '--max-time', String(seconds))
      const seen = { exit, status, body, received: body.length, ...headers }
      assert.deepEqual(Object.fromEntries(Object.keys(expected).map((key) => [key, seen[key]])), expected)
      await control('DELETE', '/switches')
    })
})

test('a switch honours skip and times', async () => {
  await control('POST', '/switches', { path, status: 503, skip: 1, times: 1 })
  const statuses = []
  for (let i = 0; i < 3; i++) statuses.push((await curl(index)).status)
  assert.deepEqual(statuses, [200, 503, 200])
})

test('hosts can present wrong certificates or be unreachable', async () => {
  const exitWith = async (state) => {
    await control('PUT', `/hosts/${hosts.api}`, state)
    return (await curl(index, '--max-time', state.connect === 'silent' ? '1' : '60')).exit
  }
  assert.equal(await exitWith({ certificate: 'other-host' }), 60)
  assert.equal(await exitWith({ certificate: 'unknown-authority' }), 60)
  assert.equal(await exitWith({ certificate: 'valid', connect: 'refused' }), 56)
  assert.equal(await exitWith({ connect: 'silent' }), 28)
  assert.equal(await exitWith({ connect: 'open' }), 0)
  assert.equal((await curl('https://example.org/')).exit, 56)
})

test('the control API refuses requests from web pages', async () => {
  const request = { method: 'POST', headers: { Origin: 'https://example.org' }, body: '{"status": 500}' }
  assert.equal((await fetch(`${service.control}/switches`, request)).status, 403)
  assert.deepEqual(await control('GET', '/switches'), [])
})

test('the clock can run ahead and the log records each request', async () => {
  await control('PUT', '/clock', { offsetSeconds: 400 })
  await control('DELETE', '/log')
  const { headers } = await curl(`${index}?x=1`, '-X', 'POST', '-d', 'hello')
  await control('PUT', '/clock', { offsetSeconds: 0 })
  assert.ok(Math.abs(Date.parse(headers.date) - Date.now() - 400_000) < 5000)
  const [entry] = await control('GET', '/log')
  assert.deepEqual(
    [entry.method, entry.host, entry.path, entry.query, entry.body, entry.status],
    ['POST', hosts.api, path, '?x=1', 'hello', 404],
  )
})
