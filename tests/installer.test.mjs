// The installer that the build makes: whatever stops it, the installed Hub stays whole.
import assert from 'node:assert/strict'
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { installer } from './window.mjs'

const installedFiles = ['THIRD-PARTY-NOTICES.md', 'talvena-hub']
const oldHub = Buffer.from('the old Hub')

let home, env, folder, program, newHub
const run = ([first, ...rest]) => spawnSync(first, rest, { env }).status
const assertUntouched = () => {
  assert.ok(readFileSync(program).equals(oldHub))
  assert.deepEqual(readdirSync(folder).sort(), installedFiles)
}

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'hub "$home '))
  env = { PATH: process.env.PATH, HOME: home }
  folder = join(home, '.local/share/talvena-hub')
  program = join(folder, 'talvena-hub')
  assert.equal(run(['sh', installer, '/UPDATE']), 3)
  assert.ok(!existsSync(folder))
  assert.equal(run(['sh', installer]), 0)
  newHub = readFileSync(program)
  writeFileSync(program, oldHub)
})
afterEach(() => rmSync(home, { recursive: true, maxRetries: 20 }))

const assertOpensLinks = () => {
  writeFileSync(program, '#!/bin/sh\necho "$1"\n')
  assert.equal(execFileSync('gio', ['open', 'talvena-hub:open'], { env, encoding: 'utf8' }), 'talvena-hub:open\n')
}
test('the desktop entry starts the installed program, whatever its path', assertOpensLinks)

test('links open also where update-desktop-database is missing, as on KDE', () => {
  rmSync(join(home, '.local/share/applications/mimeinfo.cache'))
  mkdirSync(join(home, '.config'), { recursive: true }) // KDE has made it, and xdg-mime 1.2 needs it
  const noProgram = ['--ro-bind', '/dev/null', '/usr/bin/update-desktop-database']
  const installed = spawnSync('bwrap', ['--dev-bind', '/', '/', ...noProgram, 'sh', installer, '/S'], { env })
  assert.equal(installed.status, 0)
  assert.equal(String(installed.stderr), '')
  assertOpensLinks()
})

test('whatever the umask, others cannot replace the program', () => {
  rmSync(folder, { recursive: true })
  assert.equal(run(['sh', '-c', 'umask 0; sh "$1"', 'sh', installer]), 0)
  for (const path of [folder, program]) assert.equal(statSync(path).mode & 0o777, 0o755)
})

test('killed at any moment, it leaves the old Hub or the new one, and the next run cleans up', async () => {
  const start = performance.now()
  run(['sh', installer, '/UPDATE'])
  const duration = performance.now() - start
  for (let round = 0; round < 15; round++) {
    writeFileSync(program, oldHub)
    const child = spawn('sh', [installer, '/S', '/UPDATE'], { env, detached: true, stdio: 'pipe' })
    const ended = once(child, 'close') // of its children too, which share the pipes
    await wait(Math.random() * duration * 1.2)
    if (child.exitCode === null) process.kill(-child.pid, 'SIGKILL')
    await ended
    const found = readFileSync(program)
    assert.ok(found.equals(oldHub) || found.equals(newHub))
  }
  assert.equal(run(['sh', installer, '/UPDATE']), 0)
  assert.ok(readFileSync(program).equals(newHub))
  assert.deepEqual(readdirSync(folder).sort(), installedFiles)
})

test('cut short, it fails and changes nothing', () => {
  const whole = readFileSync(installer)
  const afterRemoveFolder = whole.indexOf('/.new.*') // would leave `rm -rf "$folder"`
  for (const size of [afterRemoveFolder, whole.indexOf('\n}\n') + 3, whole.length >> 1, whole.length - 1]) {
    writeFileSync(join(home, 'cut'), whole.subarray(0, size))
    assert.notEqual(run(['sh', join(home, 'cut'), '/UPDATE']), 0)
    assertUntouched()
  }
})

test('on a full disk, it fails and changes nothing', () => {
  const smallDisk = ['bwrap', '--dev-bind', '/', '/', '--size', '1000000', '--tmpfs', folder]
  const check = 'echo old >"$1/talvena-hub"; ! sh "$2" /UPDATE && [ "$(cat "$1/talvena-hub"; ls -A "$1")" = "$3" ]'
  assert.equal(run([...smallDisk, 'sh', '-c', check, 'sh', folder, installer, 'old\ntalvena-hub']), 0)
})

test('where libraries are missing, it names their packages, fails and changes nothing', () => {
  const unreadable = join(home, 'unreadable')
  writeFileSync(unreadable, '', { mode: 0 })
  const known = execFileSync('/sbin/ldconfig', ['-p'], { encoding: 'utf8' })
  const hide = (name) => ['--ro-bind', unreadable, realpathSync(known.match(`${name} .* => (.*)`)[1])]
  const hidden = [...hide('libcurl.so.4'), ...hide('libwebkit2gtk-4.1.so.0')]
  const bwrap = ['--dev-bind', '/', '/', ...hidden, '--cap-drop', 'ALL', 'sh', installer]
  const install = () => spawnSync('bwrap', bwrap, { env, encoding: 'utf8' })
  const { status, stderr } = install()
  assert.equal(status, 1)
  assert.match(stderr, /sudo apt install libcurl4 libwebkit2gtk-4\.1-0 *\n$/)
  assertUntouched()

  rmSync(folder, { recursive: true })
  assert.equal(install().status, 1)
  assert.ok(!existsSync(folder))
})
