// The first start, the account and the help menu, in the real window and against the service.
import assert from 'node:assert/strict'
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { control, eventually, keys, makeProfile, openWindow, settings } from '../window.mjs'
import { downloading, operationsEnded, packagesIn, pairAccount, slowDownloads, startInstalls } from './installing.mjs'
import { chooseSimulator, finishWizard, goTo } from './steps.mjs'

const program = join(import.meta.dirname, '../../build/release/bin/talvena-hub')

let profile, hub
beforeEach(() => {
  profile = makeProfile()
})
afterEach(async () => {
  await hub.close()
  await control('DELETE', '/switches')
  profile.remove()
})

const start = async (options) => {
  hub = await openWindow({ profile, environment: { LANGUAGE: 'fr_FR:fr' }, ...options })
}
const restart = async () => {
  await hub.close()
  await start()
}
const focusOn = (name) =>
  hub.until((text) => (document.activeElement.ariaLabel ?? document.activeElement.innerText).trim() === text, name)
const shownCode = () => hub.until(() => document.querySelector('.user-code')?.innerText)
const answerPairing = async (answer) => control('POST', '/account/pairings', { userCode: await shownCode(), answer })
const newestDevice = async () => Object.entries((await control('GET', '/account')).devices).at(-1)
const reported = (count) => eventually(async () => (await newestDevice())[1].installations?.length === count)

const installFirstAddon = async () => {
  await startInstalls(hub, ['Masse et centrage'])
  await operationsEnded(hub, 1)
}

test('the wizard resumes after a restart, and links an account that then learns of every install', async () => {
  await start()
  await hub.doubleClick('.wizard .button.primary:not([aria-disabled])') // as many do with everything
  await hub.see('Connecter mon compte', '.wizard .button.primary')
  await restart()
  await hub.choose('Connecter mon compte')
  const code = await shownCode()
  await hub.see('/fr/hub/connect')
  await eventually(() => profile.openedPages().some((url) => url.includes(code)))
  await answerPairing('confirmed')
  await hub.choose('Continuer')
  await finishWizard(hub)
  await installFirstAddon()
  await reported(1)

  await control('DELETE', '/log')
  await control('POST', '/switches', { method: 'PUT', path: '/api/*', status: 500, times: 1 })
  await goTo(hub, 'Add-ons installés')
  await hub.choose('Désinstaller')
  await hub.choose('Désinstaller')
  await hub.see('Désinstallation terminée')
  await hub.press(keys.escape)
  await eventually(async () => (await control('GET', '/log')).some(({ status }) => status === 500))
  await reported(1)
  await restart()
  await reported(0)
})

test('without an account the first install works, and its download is counted and cleared', async () => {
  const cache = join(profile.environment.LOCALAPPDATA, 'Talvena Hub/PackageCache')
  const cachedBytes = () =>
    readdirSync(cache, { recursive: true })
      .filter((path) => path.endsWith('.zip') || path.endsWith('.tvpkg'))
      .reduce((sum, path) => sum + statSync(join(cache, path)).size, 0)
  const openDiskSpace = async () => {
    for (const name of ['Paramètres', 'Application', 'Espace disque']) await hub.choose(name)
  }
  await start()
  await hub.choose('Commencer')
  await hub.choose('Continuer sans compte')
  await finishWizard(hub)
  await installFirstAddon()
  await openDiskSpace()
  await hub.see(`${(cachedBytes() / 1024).toLocaleString('fr', { maximumFractionDigits: 1 })} Ko utilisés sur 10 Go`)

  await slowDownloads()
  await startInstalls(hub, ['Altiport de Valbrune'])
  await downloading(hub)
  await openDiskSpace()
  await hub.see('Le nettoyage sera disponible')
  await hub.see('Supprimer les téléchargements d’add-ons', '.setting-fold:last-child [aria-disabled=true]')
  await goTo(hub, 'Activité')
  await hub.choose('Annuler')
  await operationsEnded(hub, 1, 'cancelled')

  await openDiskSpace()
  await hub.choose('Supprimer les téléchargements d’add-ons')
  await hub.see('0 o utilisés sur 10 Go')
  assert.equal(cachedBytes(), 0)
  assert.equal(packagesIn(profile).length, 1)
})

test('without a simulator the wizard can only be postponed, and then only the help menu reopens it', async () => {
  rmSync(profile.environment.APPDATA, { recursive: true })
  await start()
  await hub.choose('Commencer')
  await hub.choose('Continuer sans compte')
  await hub.choose('Détecter mes simulateurs')
  await hub.see('Aucun', 'dialog')
  await hub.press(keys.escape)
  await focusOn('Détecter mes simulateurs')
  await hub.see('Continuer', '.wizard-actions [aria-disabled=true]')
  await hub.choose('Terminer plus tard')
  await restart()
  await hub.choose('Aide')
  await hub.choose('Assistant de démarrage')
  await focusOn('Choisissez vos simulateurs')
})

test('a pairing is denied, expires, is cancelled, succeeds, is revoked on the site, and is ended here', async () => {
  await start({ settings: settings() })
  await hub.choose('Associer mon compte Talvena')
  await hub.choose('Se connecter à Talvena')
  await hub.see('/fr/hub/connect') // for when no browser opens
  await answerPairing('denied')
  await hub.see('La connexion n’a pas été autorisée.')
  await hub.choose('Demander un nouveau code')
  await answerPairing('expired')
  await hub.see('Ce code a expiré.')
  await hub.choose('Demander un nouveau code')
  await hub.choose('Annuler la connexion')

  const pair = async () => {
    await hub.choose('Se connecter à Talvena')
    await answerPairing('confirmed')
    await hub.until(() => /\d/.test(document.querySelector('.account > footer dd')?.innerText))
    return (await newestDevice())[0]
  }
  await control('PATCH', '/account', { devices: { [await pair()]: { revoked: true } } })
  await hub.choose('Synchroniser')
  await hub.see('Non connecté')

  await pair()
  await hub.choose('Déconnecter Talvena')
  await focusOn('Annuler')
  await hub.press(keys.tab + keys.enter)
  await hub.see('a été déconnecté')
  assert.equal((await newestDevice())[1].revoked, true)
})

const tokenPath = '/api/index.php/v1/talvena-hub/token'
const expireTokens = async () => {
  const { tokens } = await control('GET', '/account')
  await control('PATCH', '/account', { tokens: Object.fromEntries(Object.keys(tokens).map((token) => [token, null])) })
}
const lastSync = () => hub.until(() => /\d/.test(document.querySelector('.account > footer dd')?.innerText))

test('a window that closes during a renewal vanishes at once, and the account stays linked', async () => {
  await start({ settings: settings() })
  await pairAccount(hub)
  await lastSync()
  await hub.close()

  await expireTokens()
  await control('DELETE', '/log')
  const { id } = await control('POST', '/switches', { path: tokenPath, hold: true })
  const first = spawn(program, { env: { ...process.env, ...profile.environment }, stdio: 'inherit' })
  const ended = once(first, 'exit')
  await eventually(async () => (await control('GET', '/log')).some(({ path, status }) => path === tokenPath && status))
  execFileSync('wmctrl', ['-F', '-c', 'Talvena Hub'])
  await eventually(() => !spawnSync('wmctrl', ['-l'], { encoding: 'utf8' }).stdout.includes('Talvena Hub'))
  assert.equal(first.exitCode, null)
  const reopened = start()
  await control('DELETE', `/switches/${id}`)
  assert.deepEqual(await ended, [0, null])
  await reopened
  await hub.choose('Compte associé : camille')
  await hub.choose('Synchroniser')
  await hub.see('Connecté', '.account .badge')
  assert.equal((await control('GET', '/log')).filter(({ path }) => path === tokenPath).length, 1)
})

test('an account survives one refusal; once its session is lost, this PC installs as a guest and can forget it', async () => {
  await start({ settings: settings() })
  await pairAccount(hub)
  await lastSync()
  for (const status of [401, 403]) {
    await control('POST', '/switches', { path: '/api/index.php/v1/talvena-hub/devices/*', status, body: {}, times: 1 })
    await hub.choose('Synchroniser')
    await eventually(async () => (await control('GET', '/switches')).at(-1).used > 1)
    await hub.see('Connecté', '.account .badge')
  }

  await expireTokens()
  const lost = await control('POST', '/switches', { path: tokenPath, cutAfter: 0, times: 1 })
  await hub.choose('Synchroniser')
  await eventually(async () => (await control('GET', '/switches')).find(({ id }) => id === lost.id).used > 0)
  await restart()
  await hub.choose('Reconnecter mon compte Talvena')
  await hub.see('Le compte doit être reconnecté.')

  await chooseSimulator(hub)
  await installFirstAddon()
  await hub.choose('Reconnecter mon compte Talvena')
  await hub.choose('Déconnecter Talvena')
  await hub.press(keys.tab + keys.enter)
  await hub.see('« Ma bibliothèque » peut encore l’afficher')
  await hub.choose('Associer mon compte Talvena')
})

test('an account that is linked during a download does not break it when it reconnects', async () => {
  await start({ settings: settings() })
  await chooseSimulator(hub)
  const { id } = await control('POST', '/switches', { path: '/packages/*', hold: true, cutAfter: 1000, times: 1 })
  await startInstalls(hub, ['Altiport de Valbrune'])
  await eventually(async () => (await control('GET', '/switches'))[0].used)
  await pairAccount(hub)
  await control('DELETE', `/switches/${id}`)
  await goTo(hub, 'Activité')
  await operationsEnded(hub, 1)
})

test('the help menu and its dialogs work by keyboard alone and give the focus back', async () => {
  await start({ settings: settings() })
  await hub.script(() => document.querySelector('[aria-haspopup=menu]').focus())
  await hub.press(keys.enter + keys.down + keys.enter)
  await hub.see('Une application Talvena pour Linux.', 'dialog')
  await focusOn('Fermer')
  await hub.press(keys.escape)
  await focusOn('Aide')

  await hub.press(keys.down + keys.tab)
  await focusOn('Paramètres')
  assert.equal(await hub.script(() => document.querySelector('[role=menu]')), null)

  await hub.choose('Aide')
  await hub.press(keys.down.repeat(4) + keys.enter)
  const page = await eventually(() => profile.openedPages()[0])
  assert.equal(page, 'https://www.talvena.example.com/fr/centre-aide?contact=1#talv-help-contact')

  await hub.press(keys.enter + keys.down.repeat(5) + keys.enter)
  await focusOn('Copier le rapport pour le support')
  await hub.press(keys.enter)
  await hub.see('Rapport copié.')
})
