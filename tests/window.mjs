// The Hub's real window, driven through WebDriver by pointer and keyboard. Run it inside `service/with`, on a display.
import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const root = join(import.meta.dirname, '..')
const program = join(root, 'build/release/bin/talvena-hub-e2e')

export const keys = { tab: '\uE004', enter: '\uE007', escape: '\uE00C', space: ' ', down: '\uE015', home: '\uE011' }
const elementKey = 'element-6066-11e4-a52e-4f735466cecf'

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address()
      server.close(() => resolve(port))
    })
  })

/** An invented PC with both simulators, and a Hub that was never started on it. */
export const makeProfile = () => {
  const folder = mkdtempSync(join(tmpdir(), 'hub-window-'))
  execFileSync(join(root, 'scripts/demo-profile'), [folder])
  const environment = { LOCALAPPDATA: join(folder, 'local'), APPDATA: join(folder, 'roaming') }
  return {
    folder,
    environment,
    remove: () => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }),
  }
}

/**
 * Opens the window on a new profile, or on a given one, which then stays. `settings` go to the page's storage before it
 * is used. The Hub draws without the graphics driver, and so does its window here, unless `pictures` are to be taken.
 */
export const openWindow = async ({
  width = 1280,
  height = 820,
  settings,
  profile,
  args = [],
  environment,
  pictures,
} = {}) => {
  const { environment: folders, remove } = profile ?? makeProfile()
  const port = await freePort()
  const drawing = pictures ? {} : { WEBKIT_DISABLE_COMPOSITING_MODE: '1' }
  const env = { ...process.env, ...drawing, ...folders, ...environment }
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { env, stdio: 'inherit' })
  process.once('exit', () => driver.kill())
  const ended = new Promise((resolve) => driver.on('exit', resolve))

  const call = async (method, path, body) => {
    const options = { method, body: body && JSON.stringify(body) }
    const response = await fetch(`http://127.0.0.1:${port}${path}`, options)
    const { value } = await response.json()
    if (!response.ok) throw new Error(`${method} ${path}: ${value.error}: ${value.message}`)
    return value
  }
  const start = async () => {
    const browser = { binary: program, args }
    const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browser } }
    for (let attempt = 0; ; attempt++) {
      try {
        return (await call('POST', '/session', { capabilities })).sessionId
      } catch (failure) {
        if (attempt === 50 || failure.cause?.code !== 'ECONNREFUSED') throw failure
        await wait(100)
      }
    }
  }
  const session = `/session/${await start()}`
  const post = (path, body = {}) => call('POST', session + path, body)

  /** Runs a function in the page. */
  const script = (code, ...args) => post('/execute/sync', { script: `return (${code})(...arguments)`, args })

  /** Polls a function in the page until its result is truthy, and returns that. */
  const until = async (code, ...args) => {
    const end = Date.now() + 10_000
    for (;;) {
      const value = await script(code, ...args)
      if (value) return value
      if (Date.now() > end)
        throw new Error(`Waited in vain for ${code} ${args}.\n${await script(() => document.body.innerText)}`)
      await wait(20)
    }
  }
  const find = async (selector) => {
    await until((css) => document.querySelector(css) !== null, selector)
    return (await post('/element', { using: 'css selector', value: selector }))[elementKey]
  }

  const hub = {
    script,
    until,
    click: async (selector) => post(`/element/${await find(selector)}/click`),
    /** Waits for an element that shows this text. */
    see: (text, selector = 'body') =>
      until((wanted, css) => document.querySelector(css)?.innerText.includes(wanted), text, selector),
    press: (text) =>
      post('/actions', {
        actions: [
          {
            type: 'key',
            id: 'keyboard',
            actions: [...text].flatMap((value) => [
              { type: 'keyDown', value },
              { type: 'keyUp', value },
            ]),
          },
        ],
      }),
    resize: (size) => post('/window/rect', size),
    reload: () => post('/refresh'),
    picture: async (path) => writeFileSync(path, Buffer.from(await call('GET', `${session}/screenshot`), 'base64')),
    close: async () => {
      await call('DELETE', `${session}/window`)
      driver.kill()
      await ended
      if (!profile) remove()
    },
  }
  await hub.resize({ width, height })
  if (settings) {
    await script((entries) => {
      for (const [key, value] of entries) localStorage.setItem(key, value)
    }, Object.entries(settings))
    await hub.reload()
  }
  await find('nav button')
  return hub
}
