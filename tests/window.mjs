// The Hub's real window, driven through WebDriver by pointer and keyboard. Run it inside `service/with`, on a display.
import { execFileSync, spawn, spawnSync } from 'node:child_process'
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

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address()
      server.close(() => resolve(port))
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
  const until = (code, ...args) =>
    eventually(
      () => script(code, ...args),
      async () => `${code} ${args}.\n${await script(() => document.body.innerText)}`,
    )
  const find = (selector) => until((css) => document.querySelector(css), selector)

  /** A button with `aria-disabled` would swallow a click in silence; this way WebDriver reports it as intercepted. */
  const shieldDisabledButtons = () =>
    script(() => {
      if (document.adoptedStyleSheets.length > 0) return
      const sheet = new CSSStyleSheet()
      sheet.replaceSync('[aria-disabled] { pointer-events: none }')
      document.adoptedStyleSheets = [sheet]
    })

  /** Waits, as a user would, until nothing floats over the element; looks for it again if the page has replaced it. */
  const clickWhenFree = (locate) =>
    eventually(
      async () => {
        const element = await locate()
        await shieldDisabledButtons()
        return post(`/element/${element[elementKey]}/click`).then(
          () => true,
          (failure) => {
            if (!/click intercepted|stale element/.test(failure.message)) throw failure
          },
        )
      },
      async () => `a covered element.\n${await script(() => document.body.innerText)}`,
    )

  const findButton = (name) =>
    until(
      (wanted) =>
        [...(document.querySelector('dialog[open]') ?? document).querySelectorAll('button, summary')].find(
          (each) =>
            each.checkVisibility() &&
            !each.matches(':disabled, [aria-disabled=true]') &&
            [each.innerText.trim().split('\n')[0], each.ariaLabel].includes(wanted),
        ),
      name,
    )

  const hub = {
    script,
    until,
    click: (selector) => clickWhenFree(() => find(selector)),
    /** Clicks the first visible, enabled button or summary with this text or accessible name; in a dialog, its own. */
    choose: (name) => clickWhenFree(() => findButton(name)),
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
    /** Presses Tab until the control whose name or first line starts with `name` has the focus. */
    tabTo: async (name) => {
      const hasFocus = (wanted) => {
        const { ariaLabel, innerText, tabIndex } = document.activeElement
        return tabIndex >= 0 && (ariaLabel ?? innerText).trim().startsWith(wanted)
      }
      for (let presses = 0; !(await script(hasFocus, name)); presses++) {
        if (presses === 60) throw new Error(`The Tab key never reaches “${name}”.`)
        await hub.press(keys.tab)
      }
    },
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
