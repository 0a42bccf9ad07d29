// A reviewer tests a version before it is published.
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, test } from 'node:test'
import { control, eventually, makeProfile, openWindow, settings } from '../window.mjs'
import { noneRunning, packagesIn, pairAccount, startSimulator } from './installing.mjs'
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

const openCandidate = async () => {
  await goTo(hub, 'Catalogue')
  await hub.choose('Privé')
  await hub.click('input[type=search]')
  await hub.press('refuge')
  await hub.click('.addon-open')
  await hub.see(title, '.detail h2')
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
  await hub.click('.validation summary')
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
