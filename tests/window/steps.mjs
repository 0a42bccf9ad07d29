// What a user does in many journeys and benchmarks. The window must be in French.

export const goTo = (hub, view) => hub.click(`nav button[aria-label^="${view}"]`)

/** Chooses the newest simulator, which the dialog proposes. */
export const chooseSimulator = async (hub) => {
  await goTo(hub, 'Accueil')
  await hub.choose('Détecter mon simulateur')
  await hub.click('dialog .button.primary:not([aria-disabled])')
  await hub.see('MSFS 2024', '.destination')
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
