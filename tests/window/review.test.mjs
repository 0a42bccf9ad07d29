// A reviewer tests a version before it is published.
import assert from 'node:assert/strict'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { control, eventually, makeProfile, openWindow, settings } from '../window.mjs'
import {
  communityOf,
  noneRunning,
  operationsEnded,
  packagesIn,
  pairAccount,
  startInstalls,
  startSimulator,
} from './installing.mjs'
import { chooseSimulator, goTo } from './steps.mjs'

const title = 'Refuge de la Dent Creuse'

let profile, hub
beforeEach(async () => {
  profile = makeProfile()
  hub = await openWindow({ profile, settings: settings(), pictures: true })
  await chooseSimulator(hub)
})
afterEach(async () => {
  await hub.close()
  await control('DELETE', '/switches')
  await control('PATCH', '/account', { reviewer: true })
  profile.remove()
})

const openCandidate = async (query = 'refuge', name = title) => {
  await goTo(hub, 'Catalogue')
  await hub.choose('Privé')
  await hub.click('input[type=search]')
  await hub.script(() => document.activeElement.select())
  await hub.press(query)
  await hub.until(() => document.querySelectorAll('.addon-card').length === 1)
  await hub.click('.addon-open')
  await hub.see(name, '.detail h2')
}
const restart = async () => {
  await hub.close()
  hub = await openWindow({ profile, pictures: true })
  await openCandidate()
}
const stepEnded = async () => {
  await hub.see('', '.transfer-dialog')
  await noneRunning(hub)
  await hub.choose('Fermer')
}
/** Chooses an action, and confirms it. */
const runStep = async (name) => {
  await hub.choose(name)
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await stepEnded()
}
const receiptsSent = async () => (await control('GET', '/log')).filter(({ path }) => path?.endsWith('/receipt')).length
const fly = async () => {
  const evidence = profile.findFile(/simulator-process\.json$/)
  const noticed = (moment) => eventually(() => JSON.parse(readFileSync(evidence))[moment])
  const simulator = await startSimulator()
  await noticed('startedAt').finally(simulator.quit)
  await noticed('stoppedAt')
}

test('a test is finalised only after a flight, and its receipt outlives a lost answer and a restart', async () => {
  await pairAccount(hub, 'korva')
  await openCandidate()
  await hub.until(() => document.querySelector('.detail img')?.naturalWidth > 0)
  await runStep('Installer')
  assert.equal(packagesIn(profile).length, 1)

  await restart()
  await hub.see('Installé', '.addon-card')
  await runStep('Finaliser après mon essai')
  await hub.see('', '.strip')
  assert.equal(packagesIn(profile).length, 1)

  await fly()
  const { path } = (await control('GET', '/log')).findLast((request) => request.path?.endsWith('/download-ticket'))
  await control('POST', '/switches', { path: path.replace('download-ticket', 'receipt'), cutAfter: 0 })
  await runStep('Finaliser après mon essai')
  await control('DELETE', '/switches')
  await restart()
  await hub.see('Le test est terminé, mais Talvena n’a pas encore reçu sa validation.', '.detail')
  await runStep('Finaliser après mon essai')
  await hub.see('Contrôles effectués', '.validation')
  assert.equal(await receiptsSent(), 2)
  assert.deepEqual(packagesIn(profile), [])
})

test('only a reviewer sees the private channel, and a test that is abandoned leaves nothing', async () => {
  await control('PATCH', '/account', { reviewer: false })
  await pairAccount(hub, 'korva')
  await goTo(hub, 'Catalogue')
  await hub.see('', '.addon-card')
  assert.equal(await hub.script(() => document.querySelector('.channels')), null)

  await control('PATCH', '/account', { reviewer: true })
  await restart()
  await runStep('Installer')
  await hub.choose('Réparer')
  await stepEnded()
  await runStep('Abandonner et restaurer l’état précédent')
  await hub.see('Disponible', '.addon-card')
  assert.deepEqual(packagesIn(profile), [])
})

test('a corrected version replaces the one under test, and then gives way to the published one', async () => {
  const name = 'Masse et centrage'
  await pairAccount(hub, 'korva')
  await startInstalls(hub, [name])
  await operationsEnded(hub, 1)
  const folder = join(communityOf(profile), packagesIn(profile)[0])
  const notes = join(folder, 'settings.cfg')
  const version = () => JSON.parse(readFileSync(join(folder, 'manifest.json'))).package_version
  const published = version()
  writeFileSync(notes, 'before')
  const { slug } = (await control('GET', '/catalog')).findLast((line) => line.name === name)
  const offer = async (number) => (await control('POST', '/reviews/candidates', { slug, version: number })).candidateId
  const openVersion = async (number) => {
    await goTo(hub, 'Catalogue')
    await hub.choose('Privé')
    await hub.choose('Actualiser')
    await openCandidate(`masse ${number}`, name)
  }

  const first = await offer('8.0.0')
  await openVersion('8.0.0')
  await runStep('Installer')
  writeFileSync(notes, 'tuned in flight')
  await control('PATCH', '/account', { reviews: { [first]: { withdrawn: true } } })
  await offer('8.0.1')
  await openVersion('8.0.1')
  await hub.choose('Installer')
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await hub.see('La version 8.0.0 de cet add-on est en test dans ce dossier.', '.strip')
  await hub.choose('Abandonner et restaurer l’état précédent')
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await hub.see('_talvena-quarantine', '.operation.done')
  assert.equal(version(), published)
  assert.equal(readFileSync(notes, 'utf8'), 'before')
  await stepEnded()

  await runStep('Installer')
  assert.equal(version(), '8.0.1')
  await fly()
  await runStep('Finaliser après mon essai')
  await hub.see('contrôles validés', '.validation')
  assert.equal(version(), published)
})
