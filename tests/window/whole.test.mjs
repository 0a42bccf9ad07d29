// Everything that one user does, in one profile: the features must also work after one another.
import assert from 'node:assert/strict'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { control, eventually, keys, makeProfile, openWindow } from '../window.mjs'
import { communityOf, noneRunning, operationsEnded, packagesIn, startInstalls } from './installing.mjs'
import { finishWizard, goTo, sendLink, siteLink } from './steps.mjs'

/** Empty while the file is missing, as it is between the two renames of an update. */
const textOf = (path) => {
  try {
    return readFileSync(path, 'utf8')
  } catch (failure) {
    if (failure.code === 'ENOENT') return ''
    throw failure
  }
}

const reported = (count) =>
  eventually(async () => Object.values((await control('GET', '/account')).devices)[0].installations?.length === count)

test('from the first start to an uninstall: by click, by link and by list, updated, repaired, restarted', async (t) => {
  const profile = makeProfile()
  const start = () => openWindow({ profile, environment: { LANGUAGE: 'fr_FR:fr' } })
  let hub = await start()
  t.after(() => hub.close().finally(profile.remove))

  await hub.choose('Commencer')
  await hub.choose('Connecter mon compte')
  await hub.see('', '.user-code')
  await control('POST', '/account/pairings', {})
  await hub.choose('Continuer')
  await finishWizard(hub)

  await startInstalls(hub, ['Horizon de secours'])
  await operationsEnded(hub, 1)
  const [folder] = packagesIn(profile)
  const file = (name) => join(communityOf(profile), folder, name)
  writeFileSync(file('mine.txt'), 'mine')
  await sendLink(profile, await siteLink('Masse et centrage'))
  await reported(2)
  await noneRunning(hub)

  await control('POST', '/account/list', { slug: 'sterne-600' })
  await hub.choose('Paramètres')
  await hub.choose('Actualiser la liste')
  await hub.see('Historique (1)', '.install-list')
  await reported(3)

  await control('POST', '/catalog/releases', { slug: 'horizon-de-secours', version: '2.0.0' })
  await goTo(hub, 'Add-ons installés')
  await hub.choose('Actualiser')
  await hub.choose('Mettre à jour')
  await eventually(() => textOf(file('manifest.json')).includes('2.0.0'))
  await noneRunning(hub)
  await hub.see('2.0.0', '.install')
  await hub.choose('Fermer')

  rmSync(file('layout.json'))
  await hub.choose('Détecter les add-ons')
  await hub.choose('Réparer')
  await eventually(() => existsSync(file('layout.json')))
  await noneRunning(hub)

  await hub.close()
  hub = await start()
  await goTo(hub, 'Add-ons installés')
  await hub.see('3 installations', '.library-status')
  await hub.click('input[type=search]')
  await hub.press('horizon')
  await hub.see('Horizon de secours', '.install:only-child')
  await hub.choose('Désinstaller')
  await hub.see('Horizon de secours', '.uninstall-dialog')
  await hub.press(keys.tab + keys.enter)
  await reported(2)
  assert.deepEqual(readdirSync(file('.')), ['mine.txt'])
})
