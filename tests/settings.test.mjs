// The build refuses settings with which an installed Hub could not install or update.
import assert from 'node:assert/strict'
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'

const root = join(import.meta.dirname, '..')
const folder = mkdtempSync(join(tmpdir(), 'hub-settings-'))
after(() => rmSync(folder, { recursive: true }))

const pem = execFileSync('openssl', ['genpkey', '-algorithm', 'ed25519'])
const keyLine = (...options) => String(execFileSync('openssl', ['pkey', ...options], { input: pem })).split('\n')[1]
const publicKey = keyLine('-pubout')
const publicBytes = Buffer.from(publicKey, 'base64').subarray(-32)

const script = join(folder, 'check.cmake')
writeFileSync(script, `cmake_minimum_required(VERSION 3.25)\ninclude(${root}/cmake/settings.cmake)\n`)

/** What the build says to a release's settings, changed by `change`. */
const refusal = (change = () => {}) => {
  const settings = JSON.parse(readFileSync(join(root, 'config/settings.json')))
  for (const name in settings.hosts) settings.hosts[name] = `${name}.maker-1.test`
  settings.catalogKey.publicKey = settings.updateKey.publicKey = publicKey
  change(settings)
  const values = {
    settings: JSON.stringify(settings),
    hub_version: settings.version,
    PROJECT_SOURCE_DIR: root,
    PROJECT_BINARY_DIR: folder,
  }
  const definitions = Object.entries(values).map(([name, value]) => `-D${name}=${value}`)
  const { status, stderr } = spawnSync('cmake', [...definitions, '-P', script])
  return status === 0 ? '' : String(stderr).replace(/\s+/g, ' ')
}

test("a maker's own hosts and keys are accepted, and the program gets the key's 32 bytes", () => {
  assert.equal(refusal(), '')
  const header = readFileSync(join(folder, 'generated/base/settings.hpp'), 'utf8')
  assert.ok(header.includes(`update_public_key = "${publicBytes.toString('base64')}"`))
})

const hosts = [
  ...['', 'localhost', 'WWW.maker.test', 'www.maker.test/', 'www.maker.test.', 'www.maker.test:443', 'www..test'],
  ...['https://www.maker.test', 'www.maker.test ', '-www.maker.test', 'www-.maker.test', 'www.maker.1', 'é.maker.test'],
]
test('only plain lower-case host names are accepted', () => {
  for (const host of hosts)
    assert.match(
      refusal((settings) => (settings.hosts.downloads = host)),
      /must be a plain name in lower case/,
      host,
    )
})

test('a private key is refused, and so are bytes that may be one', () => {
  for (const key of [keyLine(), publicBytes.toString('base64'), `${publicKey.slice(0, -5)}=`])
    assert.match(
      refusal(({ updateKey }) => (updateKey.publicKey = key)),
      /a publicKey must be/,
      key,
    )
})
