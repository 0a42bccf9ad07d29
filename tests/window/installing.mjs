// Steps of journeys that install add-ons. The window must be in French, and a simulator chosen.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { control } from '../window.mjs'
import { openAddon } from './steps.mjs'

/** A Community folder of the invented MSFS 2024. */
export const communityOf = (profile, name = 'Community') => join(profile.folder, 'simulators/2024', name)
export const packagesIn = (profile, name) => readdirSync(communityOf(profile, name)).sort()

/** Starts one batch, which opens the activity view. */
export const startInstalls = async (hub, names) => {
  for (const name of names) {
    await openAddon(hub, name)
    await hub.choose('Ajouter à la sélection')
  }
  await hub.choose(`Installer (${names.length})`)
  await hub.see('Activité', 'h1')
}

/** Waits until the activity view, or the drawer, shows this many operations on add-ons that ended with `status`. */
export const operationsEnded = (hub, count, status = 'done') =>
  hub.until(
    (css, wanted) =>
      [...document.querySelectorAll(css)].filter(({ innerText }) => !/^\s*Talvena Hub/.test(innerText)).length ===
      wanted,
    `.operation.${status}`,
    count,
  )

export const noneRunning = (hub) => hub.until(() => document.querySelector('.running-card:not(.error)') === null)

/** Packages arrive at about 20 KB/s, until the returned function is called. Running downloads stay slow. */
export const slowDownloads = async () => {
  const { id } = await control('POST', '/switches', { path: '/packages/*', chunkSize: 2048, chunkDelay: 100 })
  return () => control('DELETE', `/switches/${id}`)
}

/** Waits until this many downloads have received their first bytes. */
export const downloading = (hub, count = 1) =>
  hub.until(
    (wanted) =>
      [...document.querySelectorAll('.running-card progress')].filter((bar) => bar.value > 0).length === wanted,
    count,
  )

/** Links the account, and leaves the window on its settings. */
export const pairAccount = async (hub, tier = 'member') => {
  await control('PATCH', '/account', { tier })
  await hub.choose('Associer mon compte Talvena')
  await hub.choose('Se connecter à Talvena')
  await hub.see('', '.user-code')
  await control('POST', '/account/pairings', {})
  await hub.see('Connecté', '.account .badge')
}

/** A process with the simulator's name. Only a Hub in the same PID namespace sees it. */
export const startSimulator = async () => {
  const simulator = spawn('sleep', ['600'], { argv0: 'FlightSimulator2024.exe' })
  await once(simulator, 'spawn')
  return { quit: () => Promise.all([once(simulator, 'exit'), simulator.kill()]) }
}
