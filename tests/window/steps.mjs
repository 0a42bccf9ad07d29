// What a user does in many journeys and benchmarks. The window must be in French.
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { control } from '../window.mjs'

export const goTo = (hub, view) => hub.click(`nav button[aria-label^="${view}"]`)

/** Chooses the newest simulator, which the dialog proposes. */
export const chooseSimulator = async (hub) => {
  await goTo(hub, 'Accueil')
  await hub.choose('Détecter mon simulateur')
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await hub.see('MSFS 2024', '.destination')
}

/** From the wizard's simulator step to the catalogue. */
export const finishWizard = async (hub) => {
  await hub.choose('Détecter mes simulateurs')
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await hub.choose('Continuer')
  await hub.choose('Ouvrir le catalogue')
  await hub.see('', '.addon-card')
}

/** Opens an add-on's sheet and waits until its publication is verified. */
export const openAddon = async (hub, name) => {
  await goTo(hub, 'Catalogue')
  await hub.click('input[type=search]')
  await hub.script(() => document.activeElement.select())
  await hub.press(name)
  const card = `.addon-card:first-child .addon-open:has([title="${name}"])`
  await hub.click(card)
  await hub.see(name, '.detail h2')
  await hub.until(() => document.querySelector('.verification') === null)
}

/** The install link on the service's own page of an add-on, with some of its parameters changed. */
export const siteLink = async (name, changes = {}) => {
  const { addonId } = (await control('GET', '/catalog')).findLast((line) => line.name.startsWith(name))
  const page = await (await fetch(`${process.env.TALVENA_SERVICE_CONTROL}/fr/addons-msfs/${addonId}`)).text()
  const link = new URL(/href="(talvena-hub:[^"]*)"/.exec(page)[1].replaceAll('&#38;', '&'))
  for (const [parameter, value] of Object.entries(changes)) link.searchParams.set(parameter, value)
  return link.href
}

/** A second start of the program, which hands the link to the running Hub. */
export const sendLink = (profile, link) =>
  promisify(execFile)(join(import.meta.dirname, '../../build/release/bin/talvena-hub'), [link], {
    env: { ...process.env, ...profile.environment },
  })

/** Presses "Ajouter à ma liste" on the service's site. Returns the id of the new item. */
export const addToList = async (slug) => {
  const { publicationId } = (await control('GET', '/catalog')).findLast((line) => line.slug === slug)
  const body = new URLSearchParams({ publicationId })
  await fetch(`${process.env.TALVENA_SERVICE_CONTROL}/fr/ma-bibliotheque`, { method: 'POST', body })
  return (await control('GET', '/account')).list.at(-1).id
}
