// The account's install list: filled on the service's site, worked through by the real window.
import assert from 'node:assert/strict'
import { readdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { control, eventually, keys, makeProfile, openWindow, settings } from '../window.mjs'
import { communityOf, packagesIn, pairAccount, startSimulator } from './installing.mjs'
import { addToList, chooseSimulator, goTo } from './steps.mjs'

/** The PC of an earlier journey would still be the primary one. */
const resetAccount = async () => {
  const ids = Object.keys((await control('GET', '/account')).devices)
  await control('PATCH', '/account', {
    list: [],
    devices: Object.fromEntries(ids.map((id) => [id, { revoked: true }])),
  })
}

let profile, hub
const startPc = async () => {
  profile = makeProfile()
  hub = await openWindow({ profile, settings: settings() })
  await control('DELETE', '/log')
}
const removePc = async () => {
  await hub.close()
  profile.remove()
}
beforeEach(() => resetAccount().then(startPc))
afterEach(removePc)

const requests = async (pattern) => (await control('GET', '/log')).filter(({ path }) => pattern.test(path))
const reportsOf = async (id) => (await requests(new RegExp(`${id}/status$`))).map(({ body }) => JSON.parse(body).status)
const itemOf = async (id) => (await control('GET', '/account')).list.find((item) => item.id === id)
const reaches = (id, status) => eventually(async () => (await itemOf(id)).status === status)
const openList = async () => {
  await hub.choose('Paramètres')
  await hub.click('#settings-tab-installations')
}

test('the primary PC installs an item without a click, and only once; a second PC claims nothing', async () => {
  await chooseSimulator(hub)
  const first = await addToList('masse-et-centrage')
  await pairAccount(hub)
  await reaches(first, 'completed')
  assert.deepEqual([...new Set(await reportsOf(first))], ['downloading', 'installing', 'completed'])
  assert.equal(packagesIn(profile).length, 1)

  // Added while the Hub is closed: a reload could end the page just after it has claimed the item.
  await openList()
  await hub.see('Historique (1)', '.install-list')
  await hub.close()
  const again = await addToList('masse-et-centrage')
  hub = await openWindow({ profile })
  await reaches(again, 'completed')
  assert.equal((await requests(/^\/packages\//)).length, 1)

  await removePc()
  await startPc()
  await addToList('sterne-600')
  await chooseSimulator(hub)
  await pairAccount(hub)
  await openList()
  await hub.see('Votre liste est traitée sur un autre PC', '.install-list')
  await hub.see('Sterne 600', '.site-queue-item.status-pending')
  await hub.reload()
  await openList()
  await hub.see('Historique (2)', '.install-list')
  assert.deepEqual(await requests(/install-queue\/(claim|preferences)$/), [])
})

test('with two simulators the user is asked once, and an item that he postpones holds up no other', async () => {
  await pairAccount(hub)
  const single = await addToList('plateau-de-corvanne')
  const both = await addToList('aeroport-de-saint-aurel')
  await goTo(hub, 'Accueil')
  await hub.see('Où installer les add-ons de votre liste')
  await hub.click('.notice.panel .button.primary')
  await hub.click('dialog input:not(:checked)')
  await hub.choose('Enregistrer')
  await hub.see('Saint-Aurel', '.install-target-dialog-compact')
  await hub.press(`texte ${keys.enter}${keys.escape}`) // meant for something else
  await hub.see('Saint-Aurel', '.install-target-dialog-compact')
  await wait(1000) // the dialog takes a pause as the end of typing
  await hub.press(keys.escape)
  await reaches(single, 'completed')

  const simulator = await startSimulator()
  await control('DELETE', '/log')
  try {
    await openList()
    await hub.choose('Choisir et installer')
    await hub.choose('Installer dans 2 simulateurs')
    await hub.see('En attente de la fermeture', '.install-list')
    assert.deepEqual(await requests(/claim$/), [])
  } finally {
    await simulator.quit()
  }
  await hub.choose('Actualiser la liste')
  await reaches(both, 'completed')
  for (const folder of ['2020/Community', '2024/Community2024'])
    assert.match(readdirSync(join(profile.folder, 'simulators', folder)).join(), /saint-aurel/)
})

test('what cannot be claimed says why and holds up nothing, and neither a synchronisation nor the simulator ends an install', async () => {
  await control('PUT', '/clock', { offsetSeconds: -180 }) // more than a lease lasts
  await chooseSimulator(hub)
  const download = await control('POST', '/switches', { path: '/packages/*', hold: true })
  const good = await addToList('plateau-de-corvanne')
  const unreadable = await addToList('masse-et-centrage')
  const { publicationId } = await itemOf(unreadable)
  await control('POST', '/switches', { path: `/api/v2/creator/publications/${publicationId}.json`, text: '{}' })
  await addToList('gerfaut-300') // for a later version of the Hub; the last item comes first
  await control('POST', '/switches', {
    path: '/api/index.php/v1/talvena-hub/install-queue/claim',
    cutAfter: 1,
    times: 1,
  })
  try {
    await pairAccount(hub)
    await reaches(good, 'claimed')
    await openList()
    await hub.see('Mettez le Hub à jour', '.install-list')
    await hub.see('n’a pas pu être préparé', '.install-list')
    assert.equal(packagesIn(profile).length, 0)

    await hub.click('#settings-tab-account')
    await hub.choose('Synchroniser')
    await reaches(good, 'downloading')
    await hub.see('Synchroniser', '.account')
    assert.equal((await itemOf(good)).status, 'downloading')

    const simulator = await startSimulator()
    try {
      await control('DELETE', `/switches/${download.id}`)
      await hub.click('#settings-tab-installations')
      await hub.see('En attente de la fermeture', '.install-list')
      assert.notEqual((await itemOf(good)).status, 'blocked')
    } finally {
      await simulator.quit()
    }
    await hub.choose('Actualiser la liste')
    await reaches(good, 'completed')
  } finally {
    await control('DELETE', '/switches')
    await control('PUT', '/clock', { offsetSeconds: 0 })
  }
})

test('an item is installed once where two simulators share a folder', async () => {
  const shared = join(profile.folder, 'simulators/2020/Community')
  rmSync(shared, { recursive: true })
  symlinkSync(communityOf(profile), shared)
  const item = await addToList('milane-18')
  await pairAccount(hub)
  await goTo(hub, 'Accueil')
  await hub.click('.notice.panel .button.primary')
  await hub.click('dialog input:not(:checked)')
  await hub.choose('Enregistrer')
  await hub.choose('Installer dans 2 simulateurs')
  await reaches(item, 'completed')
  const receipts = () => requests(/download-receipts$/)
  await eventually(async () => (await receipts()).length > 0) // sent in the background
  assert.equal((await receipts()).length, 1)
})

test('an item whose installation the registry has lost is installed again', async () => {
  await chooseSimulator(hub)
  const first = await addToList('masse-et-centrage')
  await pairAccount(hub)
  await reaches(first, 'completed')
  await hub.close()
  const registry = profile.findFile(/installed\.json$/)
  for (const file of [registry, `${registry}.bak`]) rmSync(file, { force: true })
  const again = await addToList('masse-et-centrage')
  hub = await openWindow({ profile })
  await reaches(again, 'completed')
  assert.equal(packagesIn(profile).length, 1)
  assert.equal((await requests(/\/status$/)).filter(({ body }) => JSON.parse(body).status === 'completed').length, 2)
})
