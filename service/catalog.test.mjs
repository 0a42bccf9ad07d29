import assert from 'node:assert/strict'
import { execFile, execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { clientOf } from './client.mjs'
import { startService } from './service.mjs'
import { origin, settings } from './settings.mjs'
import { addons } from './world/addons.mjs'
import { release } from './world/release.mjs'

const folder = mkdtempSync(join(tmpdir(), 'talvena-catalog-test-'))
after(() => rmSync(folder, { recursive: true }))

const checker = new URL('check', import.meta.url).pathname
const check = (service, ...options) =>
  new Promise((done) =>
    execFile(
      checker,
      options,
      { env: { ...process.env, https_proxy: service.proxy, TALVENA_SERVICE_CA: service.caFile } },
      (error, stdout, stderr) => done({ passed: !error, report: stdout + stderr }),
    ),
  )

async function withService(options, use) {
  const service = await startService(options)
  try {
    await use(service, clientOf(service))
  } finally {
    service.close()
  }
}

test('everything published passes the checker', () =>
  withService({}, async (service) => {
    const { passed, report } = await check(service)
    assert.ok(passed, report)
    assert.match(report, /^42 publications .*, 39 add-ons: no broken rules/)
  }))

test('a dependency is signed for every folder of the add-on that needs it', () => {
  const releases = addons.map((addon) => release(addon))
  for (const { slug, targets, dependencies } of releases)
    for (const { addonId } of dependencies.filter(({ kind }) => kind === 'addon')) {
      const needed = releases.find((other) => other.addonId === addonId)
      for (const target of targets) assert.ok(needed.targets.includes(target), `${slug} on ${target}`)
    }
})

test('a catalogue of 10,000 add-ons keeps every limit', () =>
  withService({ addons: 10000 }, async (service, { control }) => {
    assert.equal((await control('GET', '/catalog')).length, 10000)
    const { passed, report } = await check(service, '5')
    assert.ok(passed, report)
  }))

test('changes are published, and the checker finds the wrong ones', () =>
  withService({ addons: 1 }, async (service, { control }) => {
    const [{ publicationId, version }] = await control('GET', '/catalog')
    const archiveFile = join(folder, 'package.zip')
    writeFileSync(archiveFile, 'This is no archive.')
    const index = (changes) => ['/catalog/index', changes]
    const publication = (changes) => [`/catalog/publications/${publicationId}`, changes]
    const { screenshots } = await control('PUT', ...publication({}))
    const screenshot = (changes) => publication({ payload: { screenshots: [{ ...screenshots[0], ...changes }] } })
    const thumbnail = (changes) =>
      screenshot({ publishedThumbnailArtifact: { ...screenshots[0].publishedThumbnailArtifact, ...changes } })
    const cases = [
      [index({ payload: { sequence: 0 } }), /compact index: sequence/],
      [index({ key: 'stranger' }), /compact index: signature contract/],
      [index({ key: 'stranger', signature: { keyId: settings.catalogKey.id } }), /compact index: signature verifies/],
      [index({}), /no broken rules/],
      [publication({ payload: { installation: { rootFolder: 'CON' } } }), /: rootFolder/],
      [
        publication({
          payload: { installation: { rootFolder: 'altiport-de-valbrune' }, canonicalManifestSha256: '0'.repeat(64) },
        }),
        /: canonicalManifestSha256/,
      ],
      [screenshot({ mimeType: 'image/webp' }), /: screenshot artifact/],
      [thumbnail({ width: 600 }), /: thumbnail size/],
      [thumbnail({ sha256: '0'.repeat(64) }), /: thumbnail artifact/],
      [publication({ payload: { screenshots } }), /^(?!.*(screenshot|thumbnail))/s],
      [publication({ archiveFile }), /BadZipFile/],
    ]
    for (const [[path, changes], expected] of cases) {
      await control('PUT', path, changes)
      assert.match((await check(service)).report, expected)
    }
    const { version: next } = await control('POST', '/catalog/releases', {
      slug: 'altiport-de-valbrune',
      version: '9.0.0',
    })
    assert.deepEqual([version, next], ['1.4.0', '9.0.0'])
    await control('DELETE', `/catalog/publications/${publicationId}`)
    assert.deepEqual(
      (await control('GET', '/catalog')).map((line) => [line.version, line.revoked]),
      [
        ['1.4.0', true],
        ['9.0.0', false],
      ],
    )
  }))

test('an offered update is signed with the update key', () =>
  withService({ addons: 0 }, async (_, { control, curl }) => {
    const installerFile = join(folder, 'installer')
    writeFileSync(installerFile, 'new Hub')
    await control('PUT', '/update', { version: '1.0.13', installerFile })
    const { signedPayload, signature } = JSON.parse(
      (await curl(`${origin.web}/media/talvena-hub/updates/production.json`)).body,
    )
    assert.equal((await curl(signedPayload.installer.downloadUrl)).body, 'new Hub')

    const sorted = (value) =>
      value && typeof value === 'object'
        ? Object.fromEntries(
            Object.entries(value)
              .sort()
              .map(([name, inner]) => [name, sorted(inner)]),
          )
        : value
    for (const [name, content] of [
      ['key', Buffer.from(settings.updateKey.publicKey, 'base64')],
      ['payload', JSON.stringify(sorted(signedPayload))],
      ['signature', Buffer.from(signature.value, 'base64')],
    ])
      writeFileSync(join(folder, name), content)
    const verified = execFileSync(
      'openssl',
      [
        'pkeyutl',
        '-verify',
        '-pubin',
        '-keyform',
        'DER',
        '-inkey',
        'key',
        '-rawin',
        '-in',
        'payload',
        '-sigfile',
        'signature',
      ],
      { cwd: folder },
    )
    assert.match(String(verified), /Successfully/)
  }))
