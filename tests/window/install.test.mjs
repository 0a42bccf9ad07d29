// Installing, updating, repairing and removing add-ons, in the real window and against the service.
import assert from 'node:assert/strict'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { control, eventually, keys, makeProfile, openWindow, settings } from '../window.mjs'
import {
  communityOf,
  downloading,
  operationsEnded,
  packagesIn,
  pairAccount,
  slowDownloads,
  startInstalls,
  startSimulator,
} from './installing.mjs'
import { chooseSimulator, goTo, openAddon } from './steps.mjs'

let profile, hub
beforeEach(async () => {
  profile = makeProfile()
  hub = await openWindow({ profile, settings: settings() })
})
afterEach(async () => {
  await hub.close()
  await control('DELETE', '/switches')
  profile.remove()
})

const activate = async (name) => {
  await hub.tabTo(name)
  await hub.press(keys.enter)
}

test('by keyboard alone, a newcomer installs an add-on with its dependency and uninstalls it', async () => {
  await activate('Détecter mon simulateur')
  await hub.see('Microsoft Flight Simulator 2024', 'dialog')
  await activate('Enregistrer')
  await activate('Catalogue')
  await hub.tabTo('Rechercher')
  await hub.press('solenne')
  await activate('Livrée Solenne')
  await hub.see('Prérequis', '.detail')
  await activate('Installer')
  await operationsEnded(hub, 2)
  await hub.see('Installation terminée', '.toasts')
  const installed = packagesIn(profile)

  await activate('Add-ons installés')
  await hub.see('Livrée Solenne', '.install:first-child')
  await activate('Désinstaller')
  await hub.see(communityOf(profile), '.uninstall-dialog')
  await hub.press(keys.tab + keys.enter)
  await hub.see('Désinstallation terminée', 'dialog .toasts')
  await hub.press(keys.escape)
  await hub.see('1 installation', '.library-status')
  assert.deepEqual(
    packagesIn(profile),
    installed.filter((name) => name.includes('sterne')),
  )
})

test('a paused download outlives the program, and resumes where it stopped', async () => {
  await chooseSimulator(hub)
  const speedUp = await slowDownloads()
  await startInstalls(hub, ['Altiport de Valbrune'])
  await downloading(hub)
  await hub.choose('Pause')
  await hub.see('En pause', '.running-card')
  await hub.close()
  await speedUp()
  await control('DELETE', '/log')

  hub = await openWindow({ profile })
  await hub.see('Altiport de Valbrune', '.resume')
  await hub.choose('Reprendre')
  await operationsEnded(hub, 1)
  await hub.until(() => document.querySelector('.resume') === null)
  const requests = (await control('GET', '/log')).filter(({ path }) => path?.startsWith('/packages/'))
  assert.deepEqual(
    requests.map(({ status }) => status),
    [206],
  )
})

test('a page that is loaded anew follows the install that still runs, and then lists it', async () => {
  await chooseSimulator(hub)
  await control('POST', '/switches', { path: '/packages/*', hold: true })
  await startInstalls(hub, ['Altiport de Valbrune'])
  await eventually(async () => (await control('GET', '/log')).some(({ path }) => path?.startsWith('/packages/')))
  await hub.reload()
  await hub.see('Altiport de Valbrune', '.running-card')
  await control('DELETE', '/switches')
  await operationsEnded(hub, 1)
  await hub.press(keys.escape)
  await goTo(hub, 'Add-ons installés')
  await hub.see('1 installation', '.library-status')
})

test('an update and a repair keep the user’s own file; a revoked version is refused', async () => {
  const slug = 'horizon-de-secours'
  await chooseSimulator(hub)
  await startInstalls(hub, ['Horizon de secours'])
  await operationsEnded(hub, 1)
  const file = (name) => join(communityOf(profile), packagesIn(profile)[0], name)
  writeFileSync(file('mine.txt'), 'mine')
  const publish = async (version) => {
    await control('POST', '/catalog/releases', { slug, version })
    await goTo(hub, 'Add-ons installés')
    await hub.choose('Actualiser')
    await hub.see(version, '.install')
    return (await control('GET', '/catalog')).findLast((release) => release.slug === slug)
  }

  const placeOfRow = () => hub.script(() => document.querySelector('.install').getBoundingClientRect().top)
  await control('DELETE', `/catalog/publications/${(await publish('1.1.0')).publicationId}`)
  const place = await placeOfRow()
  await hub.choose('Mettre à jour')
  await hub.see('Cette version n’est plus disponible', '.strip')
  assert.equal(await placeOfRow(), place) // or a second click would meet another add-on

  await publish('1.2.0')
  await hub.choose('Mettre à jour')
  await hub.see('Mise à jour terminée', 'dialog .toasts')
  await hub.press(keys.escape)
  assert.match(readFileSync(file('manifest.json'), 'utf8'), /1\.2\.0/)

  rmSync(file('layout.json'))
  await hub.choose('Détecter les add-ons')
  await hub.click('.install.attention .button:not([aria-disabled])')
  await hub.see('Réparation terminée', 'dialog .toasts')
  assert.ok(existsSync(file('layout.json')))
  assert.equal(readFileSync(file('mine.txt'), 'utf8'), 'mine')
})

test('Korva downloads several at once, and a cancelled batch starts nothing more', async () => {
  await chooseSimulator(hub)
  await pairAccount(hub, 'korva')
  await slowDownloads()
  await startInstalls(hub, ['Altiport de Valbrune', 'Piste du Lac Rouge', 'Baie des Cormorans', 'Plateau de Corvanne'])
  await downloading(hub, 3)
  await hub.see('1 en attente')
  for (const cancelled of [1, 2, 3]) {
    await hub.choose('Annuler')
    await operationsEnded(hub, cancelled, 'cancelled')
  }
  await goTo(hub, 'Catalogue')
  await hub.see('Installer (4)', '.selection')
  assert.deepEqual(packagesIn(profile), [])
  await control('PATCH', '/account', { tier: 'member' })
})

test('a running simulator and a lost connection are explained, and the next try works', async () => {
  await chooseSimulator(hub)
  const install = async () => {
    await openAddon(hub, 'Masse et centrage')
    await hub.choose('Installer')
  }
  const simulator = await startSimulator()
  await install()
  await hub.see('Fermez Microsoft Flight Simulator', '.operation.error').finally(simulator.quit)

  await control('POST', '/switches', { path: '/packages/*', cutAfter: 1000 })
  await install()
  await hub.see('Vérifiez votre', '.operation.error')

  await control('DELETE', '/switches')
  await hub.choose('Reprendre')
  await operationsEnded(hub, 1)
})
