// What the page may do in the real window, and what reaches it.
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { openWindow } from '../window.mjs'

let hub
before(async () => {
  hub = await openWindow()
  await hub.script(() => {
    window.call = async (command, args = {}) => JSON.parse(await hubCall(JSON.stringify({ command, args })))
  })
})
after(() => hub.close())

test('only the embedded scripts run', async () => {
  const policy = await hub.script(async () => (await fetch('/')).headers.get('content-security-policy'))
  assert.match(policy, /^default-src 'self'; .*; script-src 'self'( 'sha256-[\w+/]{43}=')+; style-src 'self'; /)

  const ran = await hub.script(async () => {
    window.ran = []
    const add = async (properties) => {
      const script = Object.assign(document.createElement('script'), properties)
      document.head.append(script)
      if (script.src) await new Promise((resolve) => (script.onload = script.onerror = resolve))
    }
    await add({ textContent: 'ran.push("inline")' })
    await add({ src: 'data:text/javascript,ran.push("data")' })
    await add({ src: URL.createObjectURL(new Blob(['ran.push("blob")'])) })
    document.body.insertAdjacentHTML('beforeend', `<img src="data:," onerror="ran.push('attribute')">`)
    await new Promise((resolve) => setTimeout(resolve, 100))
    return ran
  })
  assert.deepEqual(ran, [])

  // 'self' alone would let a changed file run: each script of the page names its digest.
  const digests = await hub.script(() =>
    [...document.querySelectorAll('head script[src^="/"]')].map((script) => script.integrity),
  )
  assert.ok(digests.length >= 2 && digests.every((digest) => policy.includes(`'${digest}'`)), digests.join())
})

test('the page stays on its origin, in one window', async () => {
  await hub.script(() => (window.stillHere = true))
  const opened = await hub.script(async () => {
    const windows = [window.open('/'), window.open('https://www.talvena.example.com/', 'other')]
    for (const target of ['', '_blank'])
      for (const href of [
        'https://www.talvena.example.com/',
        'about:blank',
        'data:text/html,x',
        'file:///etc/passwd',
        'talvena://other/',
      ]) {
        const link = Object.assign(document.createElement('a'), { href, target })
        document.body.append(link)
        link.click()
        await new Promise((resolve) => setTimeout(resolve, 30))
      }
    location.href = 'https://www.talvena.example.com/'
    await new Promise((resolve) => setTimeout(resolve, 300))
    return windows.filter(Boolean).length
  })
  assert.equal(opened, 0)
  assert.deepEqual(await hub.script(() => [location.href, window.stillHere]), ['talvena://localhost/', true])
})

test('calls answer a value or an error; the window itself is closed to the page', async () => {
  const answers = await hub.script(async () => [
    await call('test_echo', { value: [1, null, 'é\u0000😀'] }),
    await call('shell:current_links'),
    await call('test_break'),
    await call('shell:set_theme', { theme: 'blue' }),
    await call('shell:close'),
    JSON.parse(await hubCall('no call')),
  ])
  assert.deepEqual(answers.slice(0, 3), [
    { ok: [1, null, 'é\u0000😀'] },
    { ok: [] },
    { error: 'Broken: as the test wanted' },
  ])
  assert.deepEqual(
    answers.slice(3).map(({ error }) => typeof error),
    ['string', 'string', 'string'],
  )
})

test('events come in their order, and before the answer of their command', async () => {
  const got = await hub.script(async () => {
    const events = []
    const before = window.hubEvent
    window.hubEvent = (name, payload) => name === 'test' && events.push(payload)
    await call('shell:ready')
    await call('test_emit', { events: 1000 })
    window.hubEvent = before
    return events
  })
  assert.deepEqual(
    got,
    Array.from({ length: 1000 }, (_, i) => i),
  )
})

test('an answer of 16 MiB arrives whole', async () => {
  const size = 16 * 1024 * 1024
  assert.equal(await hub.script(async (size) => (await call('test_answer', { size })).ok.length, size), size)
})

test('blocked jobs do not hold up a short call', async () => {
  const blocked = await hub.script(async () => {
    let waiting = 100
    for (let i = 0; i < waiting; i++) call('test_wait', { milliseconds: 600_000 }).then(() => waiting--)
    await call('test_echo', { value: 1 })
    return waiting
  })
  assert.equal(blocked, 100)
})
