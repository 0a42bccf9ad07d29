// How the program starts, starts again, and refuses to.
import assert from 'node:assert/strict'
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { eventually, makeProfile, openWindow } from '../window.mjs'
import { framesUntilPainted } from './screen.mjs'

const program = join(import.meta.dirname, '../../build/release/bin/talvena-hub')

let profile, environment, data, opened
beforeEach(() => {
  opened = []
  profile = makeProfile()
  environment = { ...process.env, ...profile.environment }
  data = join(profile.environment.LOCALAPPDATA, 'Talvena Hub')
})
afterEach(async () => {
  for (const hub of opened) await hub.close()
  profile.remove()
})

const open = async (options) => {
  const hub = await openWindow({ profile, ...options })
  opened.push(hub)
  return { ...hub, close: () => opened.splice(opened.indexOf(hub), 1)[0].close() }
}

/** Starts the program and waits for its end. */
const launch = (args = [], command = []) => {
  const [first, ...rest] = [...command, program, ...args]
  const { status, stdout, stderr } = spawnSync(first, rest, { env: environment, encoding: 'utf8', timeout: 20_000 })
  return { status, output: stdout + stderr }
}

const closeDialog = (dialog) => execFileSync('xdotool', ['windowactivate', '--sync', dialog, 'key', 'Return'])

/** Starts the program, waits for its error dialog, gets rid of that, and waits for the program's end. */
const failToStart = async (command = [], dismiss = closeDialog) => {
  const [first, ...rest] = [...command, program]
  const child = spawn(first, rest, { env: environment, timeout: 60_000 })
  const ended = once(child, 'close')
  let output = ''
  child.stderr.on('data', (text) => {
    output += text
  })
  // Not `search --sync`, which dies when the Hub's own window closes while it walks the tree.
  const search = ['search', '--onlyvisible', '--name', '^Talvena Hub could not start$']
  await dismiss(await eventually(() => spawnSync('xdotool', search, { encoding: 'utf8' }).stdout.trim()))
  const [status] = await ended
  return { status, output }
}

test('storage, language and appearance survive a restart and a move of the data folder; dark mode never shows a light frame', async () => {
  let hub = await open({ environment: { LANGUAGE: 'fr_FR:fr' } })
  assert.equal(await hub.script(() => navigator.language), 'fr-FR')
  const background = await hub.script(async () => {
    localStorage.setItem('talvena-hub-language', 'en')
    TalvenaHubAppearance.setPreference('dark')
    await hubCall('{"command":"shell:set_theme","args":{"theme":"dark"}}')
    return getComputedStyle(document.documentElement).getPropertyValue('--talv-page-bg')
  })
  await hub.close()
  const largerDisk = join(profile.folder, 'larger disk')
  renameSync(data, largerDisk)
  symlinkSync(largerDisk, data)

  const child = spawn(program, { env: environment, stdio: 'inherit', timeout: 30_000 })
  const frames = await framesUntilPainted()
  execFileSync('wmctrl', ['-F', '-c', 'Talvena Hub']) // not Alt+F4: the window manager can miss a screen's first key
  assert.deepEqual(await once(child, 'exit'), [0, null])
  assert.equal(`#${frames[0].colour.toString(16).padStart(6, '0')}`, background)
  assert.ok(Math.max(...frames.map(({ light }) => light)) < 0.5)

  hub = await open()
  assert.deepEqual(
    await hub.script(() => [localStorage.getItem('talvena-hub-language'), document.documentElement.dataset.talvMode]),
    ['en', 'dark'],
  )
})

test('the automatic appearance follows the desktop', async () => {
  const settings = join(profile.folder, 'glib-2.0/settings')
  const choose = (style) =>
    writeFileSync(join(settings, 'keyfile'), `[org/gnome/desktop/interface]\ncolor-scheme='${style}'\n`)
  mkdirSync(settings, { recursive: true })
  choose('prefer-dark')
  const hub = await open({ environment: { GSETTINGS_BACKEND: 'keyfile', XDG_CONFIG_HOME: profile.folder } })
  assert.equal(await hub.script(() => document.documentElement.dataset.talvMode), 'dark')
  choose('default')
  await hub.until(() => document.documentElement.dataset.talvMode === 'light')
})

test('on a scaled desktop, the smallest window fits the screen', async () => {
  const hub = await open({ width: 1, height: 1, environment: { GDK_SCALE: '2' } })
  await hub.until(() => innerWidth <= screen.width && innerHeight < screen.height)
})

test('a second start hands its links to the first, brings it forward and ends', async () => {
  const hub = await open()
  await hub.until(() => window.hubEvent)
  await hub.script(() => {
    window.events = []
    window.hubEvent = (name, payload) => events.push([name, payload])
    return hubCall('{"command":"shell:ready","args":{}}')
  })
  execFileSync('xdotool', ['search', '--name', '^Talvena Hub$', 'windowminimize'])
  await hub.until(() => document.hidden)

  const link = 'talvena-hub:install?id=a&ackToken=secret'
  assert.deepEqual(launch([link]), { status: 0, output: '' })
  assert.deepEqual(launch(['--other', ` ${link}`]), { status: 0, output: '' })
  await hub.until(() => !document.hidden && document.hasFocus())
  const payload = (args) => ({ urls: [link], args: [program, ...args], cwd: process.cwd() })
  await hub.until(() => events.length === 3)
  assert.deepEqual(await hub.script(() => events), [
    ['deep-link://new-url', [link]],
    ['talvena-hub-deep-link', payload([link])],
    ['talvena-hub-deep-link', payload(['--other', ` ${link}`])],
  ])
  const log = readFileSync(join(data, 'Diagnostics/deep-link-handoffs-v2.jsonl'), 'utf8')
  assert.equal(log.match(/"action":"install"/g).length, 2)
  assert.ok(!log.includes('secret'))
})

test('a link that comes while the first window still opens is not lost', async () => {
  const opening = open({ args: ['talvena-hub:open'] })
  while (!existsSync(join(data, 'Window/instance.lock'))) await wait(1)
  const second = spawn(program, ['talvena-hub:install?id=a'], { env: environment, stdio: 'inherit' })
  assert.deepEqual(await once(second, 'exit'), [0, null])
  const hub = await opening
  const startLinks = async () =>
    JSON.parse(await hub.script(() => hubCall('{"command":"shell:current_links","args":{}}'))).ok
  const links = ['talvena-hub:open', 'talvena-hub:install?id=a']
  assert.deepEqual(await startLinks(), links)
  launch(['talvena-hub:open?id=b']) // its event must not take them from a page that has yet to ask
  assert.deepEqual(await startLinks(), links)
})

test('no window opens while an update is installed, nor for the helper that installs it', () => {
  const cache = join(data, 'SignedUpdateCacheProduction')
  mkdirSync(cache, { recursive: true, mode: 0o700 })
  assert.deepEqual(launch([], ['flock', join(cache, 'application.lock')]), { status: 0, output: '' })
  assert.deepEqual(launch(['--talvena-verified-update-helper', 'x']), { status: 0, output: '' })
  assert.ok(!existsSync(join(data, 'Window')))
})

test('an unwritable data folder is reported', async () => {
  const { LOCALAPPDATA } = profile.environment
  const readOnly = ['bwrap', '--dev-bind', '/', '/', '--ro-bind', LOCALAPPDATA, LOCALAPPDATA]
  const cache = join(data, 'SignedUpdateCacheProduction')
  const told = {
    status: 1,
    output: `Unable to create Hub update cache (${cache}): Read-only file system (os error 30)\n`,
  }
  assert.deepEqual(await failToStart(readOnly), told)
  mkdirSync(cache, { recursive: true })
  assert.deepEqual(await failToStart(readOnly), {
    ...told,
    output: `Unable to coordinate Hub restart (${cache}): Read-only file system (os error 30)\n`,
  })
  rmSync(data, { recursive: true })
  writeFileSync(data, '')
  assert.deepEqual(await failToStart(), {
    ...told,
    output: `Hub update cache must be a real directory, not a link or reparse point. (${cache})\n`,
  })
  assert.deepEqual(await failToStart(['sh', '-c', 'exec "$@" 2>/dev/full', 'sh']), { ...told, output: '' })
  assert.equal(launch([], ['env', '-u', 'DISPLAY', '-u', 'WAYLAND_DISPLAY']).status, 1)
})

test('a failed recovery is shown with the folder of its journal, until the Hub is started again', async () => {
  const community = realpathSync(join(profile.folder, 'simulators/2024/Community'))
  const target = createHash('sha256').update(community).digest('hex')
  const state = join(data, 'Operations', target, '_bundles', randomUUID())
  mkdirSync(join(state, 'bundle-journal.json'), { recursive: true })
  const { status, output } = await failToStart([], async () => {
    rmSync(state, { recursive: true })
    await open()
  })
  assert.equal(status, 1)
  const reason = 'Unable to recover interrupted bundle operations: Interrupted bundle journal must be a regular file.'
  assert.ok(output.includes(`${reason}\nThe journal is in ${state}\n`), output)
})
