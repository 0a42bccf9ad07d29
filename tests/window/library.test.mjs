// The library and the Community scan, in the real window and on real folders.
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { makeProfile, openWindow, settings } from '../window.mjs'
import { communityOf, operationsEnded, packagesIn, startInstalls } from './installing.mjs'
import { chooseSimulator, goTo, openAddon } from './steps.mjs'

let profile, hub
beforeEach(async () => {
  profile = makeProfile()
  hub = await openWindow({ profile, settings: settings() })
  await chooseSimulator(hub)
})
afterEach(async () => {
  await hub.close()
  profile.remove()
})

const copyByHand = (name) => {
  const folder = join(communityOf(profile), name)
  mkdirSync(folder)
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ title: name, package_version: '0.9.0' }))
  writeFileSync(join(folder, 'layout.json'), JSON.stringify({ content: [] }))
  writeFileSync(join(folder, 'notes.txt'), 'mine')
}

test('an installed add-on is in the library with its manual, also while its bundle is being swapped', async () => {
  await startInstalls(hub, ['Sterne 600'])
  await operationsEnded(hub, 1)
  await goTo(hub, 'Accueil')
  await hub.click('.entry:has(> .icon)')
  await hub.see('1 installation sur 1')
  await hub.choose('Voir la fiche')
  await hub.see('Ouvrir', '.documents ul')
  await openAddon(hub, 'Livrée Solenne pour Sterne 600')
  await hub.see('1 présent', '.prerequisites')

  // The listing fails for as long as a swap holds its lock and has a journal.
  const cwd = dirname(profile.findFile(/_bundles.*operation\.lock$/))
  const holdJournal = 'touch bundle-journal.json; echo swapping; cat; rm bundle-journal.json'
  const swap = spawn('flock', ['operation.lock', 'sh', '-c', holdJournal], { cwd })
  try {
    await once(swap.stdout, 'data')
    await hub.reload()
    await goTo(hub, 'Add-ons installés')
    await hub.see('Recherche des add-ons installés…')
  } finally {
    swap.stdin.end()
  }
  await hub.see('Sterne 600', '.installs')
  assert.equal(await hub.script(() => document.querySelector('.strip')), null)
})

test('a folder copied in by hand, even an older version, is adopted, and a conflict is set aside with all its files', async () => {
  copyByHand('aeroport-de-port-ambre')
  copyByHand('port-ambre-classique')
  await goTo(hub, 'Add-ons installés')
  await hub.choose('Détecter les add-ons')
  await hub.choose('Ajouter au Hub')
  await hub.see('Dans le Hub', '.scan')
  await hub.see('0.9.0', '.installs')
  assert.equal(readFileSync(join(communityOf(profile), 'aeroport-de-port-ambre/notes.txt'), 'utf8'), 'mine')

  await hub.choose('Mettre de côté')
  await hub.see('Port-Ambre classique', 'dialog')
  await hub.choose('Mettre de côté')
  await hub.until(() => document.querySelector('.scan .conflict') === null)
  assert.deepEqual(packagesIn(profile), ['aeroport-de-port-ambre'])
  assert.equal(readFileSync(profile.findFile(/quarantine.*port-ambre-classique.*notes\.txt$/), 'utf8'), 'mine')

  await hub.choose('Analyser aussi Community2024')
  await hub.see('MSFS 2024 · Community2024', '.scan')
  await hub.choose('Analyser aussi MSFS 2020 · Community')
  await hub.see('Dossier analysé : MSFS 2020', '.scan')

  const fitsDrawer = () =>
    hub.script(() => {
      const drawer = document.querySelector('.dialog-body')
      return drawer.scrollWidth <= drawer.clientWidth
    })
  const link = join(communityOf(profile), 'aeroport-de-port-ambre', 'long'.repeat(50))
  symlinkSync(profile.folder, link)
  await hub.choose('Mettre à jour')
  await hub.see('contient un lien', '.operation.error')
  assert.ok(await fitsDrawer())
  rmSync(link)
  await hub.choose('Fermer')

  await hub.choose('Mettre à jour')
  await hub.see('_talvena-quarantine/aeroport-de-port-ambre', '.operation.done')
  await hub.script(() => (document.querySelector('.operation.done .note').textContent = 'long'.repeat(100)))
  assert.ok(await fitsDrawer())
  assert.match(readFileSync(profile.findFile(/quarantine.*aeroport.*manifest\.json$/), 'utf8'), /0\.9\.0/)
})

test('a file of an add-on that the user has edited is set aside by a repair and an uninstall, which say where', async () => {
  await startInstalls(hub, ['Sterne 600'])
  await operationsEnded(hub, 1)
  const edited = profile.findFile(/Community\/.*\.cfg$/)
  for (const [action, count] of [
    ['Réparer', 2],
    ['Désinstaller', 3],
  ]) {
    writeFileSync(edited, `tuned before: ${action}`)
    await goTo(hub, 'Add-ons installés')
    if (action === 'Réparer') {
      await hub.choose('Détecter les add-ons')
      await hub.see('À réparer · 1')
    }
    await hub.choose(action)
    if (action === 'Désinstaller') await hub.choose(action) // in the dialog
    await operationsEnded(hub, count) // in the drawer
    await hub.see('_talvena-quarantine', '.operation.done')
    const kept = profile.findFile(new RegExp(`quarantine/[^/]*/.*${basename(edited)}$`))
    assert.equal(readFileSync(kept, 'utf8'), `tuned before: ${action}`)
    rmSync(join(communityOf(profile), '../_talvena-quarantine'), { recursive: true })
    await hub.choose('Fermer')
  }
})
