// An older Hub updates itself with the installer that the build makes.
import assert from 'node:assert/strict'
import { execFileSync, spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, afterEach, test } from 'node:test'
import { builtProgram, control, eventually, installer, makeProfile, openWindow, settings, version } from '../window.mjs'
import { operationsEnded, packagesIn, pairAccount, startInstalls } from './installing.mjs'
import { chooseSimulator, goTo } from './steps.mjs'

const profile = makeProfile()
const home = join(profile.folder, 'my home')
const program = join(home, '.local/share/talvena-hub/talvena-hub')
const data = join(home, '.local/share/Talvena Hub')
// The Hub and its installer find their folders from the home alone; the stand-in browser becomes the system's.
const environment = {
  HOME: home,
  LOCALAPPDATA: undefined,
  XDG_DATA_HOME: undefined,
  XDG_DATA_DIRS: `${profile.environment.XDG_DATA_HOME}:/usr/share`,
}
const env = { ...process.env, ...profile.environment, ...environment }

/** The same build with another version in its ELF note. */
const installOlderHub = (older) => {
  mkdirSync(home)
  execFileSync('sh', [installer], { env })
  const bytes = readFileSync(builtProgram)
  bytes.write(older.padEnd(version.length, '\0'), bytes.indexOf(`Talvena\0${version}`) + 'Talvena\0'.length)
  writeFileSync(program, bytes)
}

/** The ids of the processes that run the installed file. */
const runningHubs = () =>
  spawnSync('find', ['-L', '/proc', '-maxdepth', '2', '-name', 'exe', '-samefile', program], { encoding: 'utf8' })
    .stdout.match(/\d+/g)
    ?.map(Number) ?? []
const stopHubs = async () => {
  for (const id of runningHubs()) spawnSync('sh', ['-c', `kill ${id}`]) // a second start may have ended since
  await eventually(() => runningHubs().length === 0)
}

let hub
afterEach(() => hub.close().catch(() => undefined)) // the update may have closed it
after(async () => {
  await stopHubs()
  profile.remove()
})

const cachedFiles = (ending) => {
  const cache = join(data, 'SignedUpdateCacheProduction')
  return readdirSync(cache, { recursive: true })
    .filter((name) => name.endsWith(ending))
    .map((name) => join(cache, name))
}
const record = (expected = version) =>
  cachedFiles('.json')
    .map((file) => JSON.parse(readFileSync(file)))
    .find(({ expectedVersion }) => expectedVersion === expected)

/** The user comes back an hour later, which makes the page look for an update by itself. */
const checkAutomatically = () =>
  hub.script(() => {
    const { now } = Date
    Date.now = () => now() + 3_600_000
    dispatchEvent(new Event('focus'))
    Date.now = now
  })

const shows = (text) => hub.script((wanted) => document.body.innerText.includes(wanted), text)

/**
 * The Hub refuses to update while it reloads its catalogue or its library, which it does by itself: so press the
 * notice's button until that has had its effect. The window may close under the last press.
 */
const pressUntil = (name, hasHappened) =>
  eventually(
    async () => {
      if (await hasHappened()) return true
      const press = (wanted) =>
        [...document.querySelectorAll('.update-notice button')]
          .find((each) => each.innerText.trim() === wanted)
          ?.click()
      await hub.script(press, name).catch(() => undefined)
    },
    () => `the effect of “${name}”`,
  )

test('an older Hub downloads the installer, is replaced by it and comes back with everything kept', async () => {
  installOlderHub('1.0.10')
  await control('PUT', '/update', { version: '1.0.11' })
  hub = await openWindow({ profile, program, environment, settings: settings('fr', 'dark') })
  await hub.see('La version 1.0.11 est disponible.', '.update-notice')
  await hub.choose('Plus tard')
  await pairAccount(hub)
  await chooseSimulator(hub)
  await startInstalls(hub, ['Masse et centrage'])
  await operationsEnded(hub, 1)
  const packages = packagesIn(profile)
  assert.equal(await hub.script(() => document.querySelector('.update-notice')), null)

  await control('PUT', '/update', { version, installerFile: installer })
  await checkAutomatically()
  await hub.see(`La version ${version} est disponible.`, '.update-notice')

  await control('POST', '/switches', {
    path: '/media/com_talvena_hub/downloads/*',
    times: 1,
    chunkSize: 16384,
    chunkDelay: 200,
  })
  await pressUntil('Télécharger', () => hub.script(() => document.querySelector('.update-notice progress')?.value > 0))
  await hub.choose('Annuler l’opération pour Talvena Hub')
  await hub.see('Le téléchargement n’a pas abouti.', '.update-notice')
  assert.deepEqual([...cachedFiles('.download'), ...cachedFiles('.exe')], [])
  await pressUntil('Réessayer', () => shows('La mise à jour est prête'))

  const [oldHub] = runningHubs()
  await control('DELETE', '/log')
  await pressUntil('Installer et redémarrer', record)
  await eventually(() => record().outcome)
  assert.deepEqual([record().outcome, record().observedVersion], ['completed', version])
  assert.ok(!runningHubs().includes(oldHub))

  // The new Hub is the real program, which no driver can control: the link log shows that its page runs.
  const linkLog = join(data, 'Diagnostics/deep-link-handoffs-v2.jsonl')
  const publicationRequests = async () =>
    (await control('GET', '/log')).filter(({ path }) => path?.endsWith('/production.json')).length
  await eventually(async () => (await publicationRequests()) >= 3) // the old Hub's, the helper's, the new page's
  execFileSync('gio', ['open', 'talvena-hub:open'], { env, stdio: 'ignore' })
  for (const source of ['single-instance', 'frontend'])
    await eventually(() => existsSync(linkLog) && readFileSync(linkLog, 'utf8').includes(source))
  await stopHubs()

  hub = await openWindow({ profile, environment })
  await goTo(hub, 'Accueil')
  await hub.see('MSFS 2024', '.destination')
  assert.equal(await hub.script(() => localStorage.getItem('talvena.hub.appearance')), 'dark')
  await goTo(hub, 'Add-ons installés')
  await hub.see('Masse et centrage')
  await hub.choose('Paramètres')
  await hub.see('Connecté', '.account .badge')
  assert.deepEqual(packagesIn(profile), packages)
})

/** Opens the Hub again after an update with this installer has failed. */
const failUpdate = async (version, installerFile) => {
  await control('PUT', '/update', { version, installerFile })
  copyFileSync(builtProgram, program)
  hub = await openWindow({ profile, program, environment })
  await pressUntil('Télécharger', () => shows('La mise à jour est prête'))
  await pressUntil('Installer et redémarrer', () => record(version))
  await eventually(() => record(version).outcome === 'failed')
  await stopHubs()
  hub = await openWindow({ profile, program, environment })
}

/** The Hub that returned may have told why already. */
const forgetTold = () => hub.script(() => localStorage.removeItem('talvena-hub-told-update-failure'))

test('after a failed update the old Hub returns, says once why, and offers it again', async () => {
  const failing = join(profile.folder, 'failing-setup')
  writeFileSync(failing, '#!/bin/sh\necho "tar: No space left on device" >&2\nexit 1\n')
  await failUpdate('9.0.0', failing)
  await hub.see('La mise à jour est prête', '.update-notice')
  await forgetTold()
  await hub.reload()
  const failure = 'Le Hub n’a pas pu être mis à jour vers la version 9.0.0.'
  await hub.see(failure, '.strip')
  await hub.see('L’espace disponible est insuffisant.', '.strip')
  await goTo(hub, 'Activité')
  await hub.see(failure, '.operation.error')
  await hub.see('La mise à jour est prête', '.update-notice')
  await hub.reload()
  await hub.see('La mise à jour est prête', '.update-notice')
  assert.equal(await hub.script(() => document.querySelector('.strip')), null)
})

test('an update that was built on a newer system says so, and is offered only on request', async () => {
  const unpack = `sed '1,/^}$/d' "$0" | tar -xz && sed -i s/GLIBC_2.34/GLIBC_2.99/ talvena-hub`
  const pack = `{ sed '/^}$/q' "$0"; tar -cz talvena-hub* libraries *.md; } >newer-setup`
  execFileSync('sh', ['-c', `${unpack} && ${pack}`, installer], { cwd: profile.folder })
  await failUpdate('9.1.0', join(profile.folder, 'newer-setup'))
  const advice = 'Cette version demande une distribution Linux plus récente.'
  await hub.choose('Paramètres')
  await hub.choose('Application')
  await hub.see(advice, 'details[open]')
  assert.equal(await hub.script(() => document.querySelector('.update-notice')), null)
  await forgetTold()
  await hub.choose('Rechercher une mise à jour')
  await hub.see(advice, '.strip')
  await hub.see(advice, '.update-notice')

  // The same version, built again on an older system.
  await control('PUT', '/update', { version: '9.1.0', installerFile: installer })
  await hub.reload()
  await hub.see('La version 9.1.0 est disponible.', '.update-notice')
})

test('a Hub that runs from elsewhere stays open, and says why', async () => {
  await control('PUT', '/update', { version: '9.0.0', installerFile: installer })
  hub = await openWindow({ settings: settings() })
  await pressUntil('Télécharger', () => shows('La mise à jour est prête'))
  await pressUntil('Installer et redémarrer', () =>
    shows('Cette version du Hub se met à jour avec un nouvel installateur Talvena.'),
  )
})
