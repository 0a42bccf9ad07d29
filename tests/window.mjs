// The Hub's real window, driven through WebDriver by pointer and keyboard. Run it inside `service/with`, on a display.
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const root = join(import.meta.dirname, '..')
export const builtProgram = join(root, 'build/release/bin/talvena-hub-e2e')
export const { version } = JSON.parse(readFileSync(join(root, 'config/settings.json')))
export const installer = join(root, `build/release/Talvena-Hub-${version}-x64-setup.exe`)

export const keys = { tab: '\uE004', enter: '\uE007', escape: '\uE00C', space: ' ', down: '\uE015', home: '\uE011' }
const elementKey = 'element-6066-11e4-a52e-4f735466cecf'

/** On a random loopback address, so that no other test takes the port before the driver listens on it. */
const freeEndpoint = () =>
  new Promise((resolve) => {
    const host = `127.1.${randomBytes(2).join('.')}`
    const server = createServer().listen(0, host, () => {
      const { port } = server.address()
      server.close(() => resolve({ host, port }))
    })
  })

/** A request to the local service's control port (see service/README.md). */
export const control = async (method, path, body) => {
  const answer = await fetch(process.env.TALVENA_SERVICE_CONTROL + path, { method, body: body && JSON.stringify(body) })
  const text = await answer.text()
  if (!answer.ok) throw new Error(`${method} ${path}: ${text}`)
  return text && JSON.parse(text)
}

/** Polls `read` until its result is truthy, and returns that. `explain` adds to the message of a timeout. */
export const eventually = async (read, explain = () => read) => {
  const end = Date.now() + 20_000
  for (;;) {
    const value = await read()
    if (value) return value
    if (Date.now() > end) throw new Error(`Timed out waiting for ${await explain()}`)
    await wait(20)
  }
}

/** Page storage for `openWindow` of a user who has been through the setup wizard. */
export const settings = (language = 'fr', appearance = 'light') => ({
  'talvena-hub-language': language,
  'talvena.hub.appearance': appearance,
  'talvena-hub-setup-v1': JSON.stringify({ schema: 1, status: 'complete', step: 'ready' }),
})

/** Registers a default browser below `desktop` that only records its URLs, and returns a function that reads them. */
const installBrowser = (desktop) => {
  const log = join(desktop, 'opened')
  mkdirSync(join(desktop, 'applications'), { recursive: true })
  writeFileSync(log, '')
  writeFileSync(join(desktop, 'browser'), `#!/bin/sh\necho "$1" >> '${log}'\n`, { mode: 0o755 })
  writeFileSync(
    join(desktop, 'applications/browser.desktop'),
    `[Desktop Entry]\nType=Application\nName=Browser\nExec=${desktop}/browser %u\n`,
  )
  writeFileSync(join(desktop, 'mimeapps.list'), '[Default Applications]\nx-scheme-handler/https=browser.desktop\n')
  return () => readFileSync(log, 'utf8').split('\n').slice(0, -1)
}

/** An invented PC with both simulators, and a Hub that was never started on it. */
export const makeProfile = () => {
  const folder = mkdtempSync(join(tmpdir(), 'hub-window-'))
  execFileSync(join(root, 'scripts/demo-profile'), [folder])
  const desktop = join(folder, 'desktop')
  const environment = {
    LOCALAPPDATA: join(folder, 'local'),
    APPDATA: join(folder, 'roaming'),
    XDG_CONFIG_HOME: desktop,
    XDG_DATA_HOME: desktop,
  }
  return {
    folder,
    environment,
    openedPages: installBrowser(desktop),
    /** The first path that matches. Unlike a recursive readdir, find(1) goes on when a folder vanishes meanwhile. */
    findFile: (pattern) =>
      spawnSync('find', [folder], { encoding: 'utf8' })
        .stdout.split('\n')
        .find((path) => pattern.test(path)),
    remove: () => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }),
  }
}

/**
 * Runs in the page. WebDriver clicks a position, so a layout shift or a button that turns disabled would lose the click
 * in silence: such a click is swallowed, and `clickHasHit` stays false. Returns whether the element is enabled now.
 */
const guardNextClick = (element) => {
  const isEnabled = () => !element.matches('[aria-disabled]')
  removeEventListener('click', window.clickGuard, true)
  window.clickHasHit = false
  window.clickGuard = (event) => {
    window.clickHasHit = element.contains(event.target) && isEnabled()
    if (window.clickHasHit) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', window.clickGuard, { capture: true, once: true })
  return isEnabled()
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
  program = builtProgram,
  args = [],
  environment,
  pictures,
} = {}) => {
  const { environment: folders, remove } = profile ?? makeProfile()
  const { host, port } = await freeEndpoint()
  const drawing = pictures ? {} : { WEBKIT_DISABLE_COMPOSITING_MODE: '1' }
  const env = { ...process.env, ...drawing, ...folders, ...environment }
  const stdio = ['ignore', 'inherit', 'pipe']
  const driver = spawn('WebKitWebDriver', [`--host=${host}`, `--port=${port}`], { env, stdio })
  driver.stderr.on('data', (text) => process.stderr.write(text))
  process.once('exit', () => driver.kill())
  // The pipe closes when the Hub and WebKit's processes have ended too, so have freed the lock and saved the storage.
  const ended = new Promise((resolve) => driver.on('close', resolve))

  const call = async (method, path, body) => {
    const headers = { 'Content-Type': 'application/json' } // WebKitWebDriver 2.54 insists on it
    const options = { method, headers, body: body && JSON.stringify(body) }
    const response = await fetch(`http://${host}:${port}${path}`, options)
    const { value } = await response.json()
    if (!response.ok) throw new Error(`${method} ${path}: ${value.error}: ${value.message}`)
    return value
  }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': { binary: program, args } } }
  const { sessionId } = await eventually(
    () =>
      call('POST', '/session', { capabilities }).catch((failure) => {
        if (failure.cause?.code !== 'ECONNREFUSED') throw failure
      }),
    () => 'WebKitWebDriver',
  )
  const session = `/session/${sessionId}`
  const post = (path, body = {}) => call('POST', session + path, body)

  /** Runs a function in the page. */
  const script = (code, ...args) => post('/execute/sync', { script: `return (${code})(...arguments)`, args })

  /** Polls a function in the page until its result is truthy, and returns that. */
  const until = (code, ...args) =>
    eventually(
      () => script(code, ...args),
      async () => `${code} ${args}.\n${await script(() => document.body.innerText)}`,
    )
  const find = (selector) => until((css) => document.querySelector(css), selector)

  const movePointerAway = () =>
    post('/actions', { actions: [{ type: 'pointer', id: 'mouse', actions: [{ type: 'pointerMove', x: 1, y: 1 }] }] })

  /** False when the element is disabled, covered or replaced, or has moved from under the pointer. */
  const tryClick = async (element) => {
    try {
      if (!(await script(guardNextClick, element))) return false
      await post(`/element/${element[elementKey]}/click`)
      return await script(() => window.clickHasHit)
    } catch (failure) {
      if (!/click intercepted|not interactable|stale element/.test(failure.message)) throw failure
      await movePointerAway() // a toast stays for as long as the pointer rests on it
      return false
    }
  }

  const clickWhenFree = (locate) =>
    eventually(
      async () => tryClick(await locate()),
      async () => `a disabled or covered element.\n${await script(() => document.body.innerText)}`,
    )

  /** Names may hold no-break spaces. */
  const findButton = (name) =>
    until(
      (wanted) =>
        [...(document.querySelector('dialog[open]') ?? document).querySelectorAll('button, summary')].find(
          (each) =>
            each.checkVisibility() &&
            !each.matches(':disabled, [aria-disabled=true]') &&
            [each.innerText.trim().split('\n')[0], each.ariaLabel].some(
              (name) => name?.replaceAll('\u00a0', ' ') === wanted,
            ),
        ),
      name,
    )

  const hub = {
    script,
    until,
    click: (selector) => clickWhenFree(() => find(selector)),
    /** Clicks the first visible, enabled button or summary with this text or accessible name; in a dialog, its own. */
    choose: (name) => clickWhenFree(() => findButton(name)),
    doubleClick: async (selector) => {
      const click = ['pointerDown', 'pointerUp'].map((type) => ({ type, button: 0 }))
      const move = { type: 'pointerMove', origin: await find(selector), x: 0, y: 0 }
      await post('/actions', { actions: [{ type: 'pointer', id: 'mouse', actions: [move, ...click, ...click] }] })
    },
    /** Waits for an element that shows this text, whose spaces may be no-break ones. */
    see: (text, selector = 'body') =>
      until(
        (wanted, css) => document.querySelector(css)?.innerText.replaceAll('\u00a0', ' ').includes(wanted),
        text,
        selector,
      ),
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
    /** Waits for an enabled control whose name or first line starts with `name`, and presses Tab until it has the focus. */
    tabTo: async (name) => {
      const isThere = (wanted, withFocus) =>
        [...document.querySelectorAll(':enabled:not([aria-disabled])')].some(
          (each) =>
            (each.ariaLabel ?? each.innerText).trim().startsWith(wanted) &&
            (!withFocus || each === document.activeElement),
        )
      await until(isThere, name, false)
      for (let presses = 0; !(await script(isThere, name, true)); presses++) {
        if (presses === 200) throw new Error(`The Tab key never reaches “${name}”.`)
        await hub.press(keys.tab)
      }
    },
    resize: (size) => post('/window/rect', size),
    reload: () => post('/refresh'),
    picture: async (path) => writeFileSync(path, Buffer.from(await call('GET', `${session}/screenshot`), 'base64')),
    close: async () => {
      await call('DELETE', `${session}/window`)
      driver.kill()
      // A daemon that the Hub has started may hold the pipe for good.
      await Promise.race([ended, wait(10_000, undefined, { ref: false })])
      driver.stderr.destroy()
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
