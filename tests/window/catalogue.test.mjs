// The catalogue as a user meets it: found, read and chosen, while the service behaves and while it doesn't.
import assert from 'node:assert/strict'
import { after, afterEach, before, describe, test } from 'node:test'
import { control, keys, openWindow, settings } from '../window.mjs'

const card = '.addon-card .addon-open'

const openCatalogue = async (options) => {
  const hub = await openWindow(options)
  await hub.click('nav button[aria-label^="Catalogue"]')
  await hub.see('39 add-ons')
  return hub
}

describe('a newcomer', () => {
  let hub
  afterEach(() => hub.close())

  test('types three letters, opens an add-on, and reads what it is and what it needs', async () => {
    hub = await openCatalogue({ width: 960, height: 640, settings: settings('en', 'dark') })
    await hub.script(() => document.querySelector('.addon-list').scrollTo(0, 900))
    await hub.click('input[type=search]')
    await hub.press('a')
    await hub.until(() => document.querySelector('.addon-list').scrollTop === 0)
    await hub.press('ur')
    await hub.see('2 add-ons of 39')
    await hub.see('Livrée Aurore', card)
    await hub.click(card)
    for (const text of ['Livrée Aurore pour Courlis 21', 'MSFS 2020', 'MSFS 2024', 'Install', 'A private livery']) {
      await hub.see(text, '.detail')
    }
    await hub.see('MSFS 2024', '.prerequisites')
  })

  test('does the same by keyboard alone', async () => {
    hub = await openCatalogue({ settings: settings('fr', 'light') })
    await hub.tabTo('Rechercher')
    await hub.press('aur')
    await hub.see('2 add-ons sur 39')
    await hub.tabTo('Livrée Aurore')
    await hub.press(keys.enter)
    await hub.see('Livrée Aurore', '.detail h2')
    await hub.tabTo('Installer')
    await hub.press(keys.enter)
    await hub.see('Installer Livrée Aurore', '.install-target-dialog')
    await hub.press(keys.escape)
    await hub.click('input[type=search]')
    await hub.press(keys.escape)
    await hub.see('1–24 sur 39')
  })

  test('types and ticks add-ons in a row: the list and its cards stay where they are', async () => {
    hub = await openCatalogue({ settings: settings('fr', 'light') })
    const topOfList = () => hub.script(() => document.querySelector('.addon-list').getBoundingClientRect().top)
    const top = await topOfList()
    for (const isOpen of [true, false]) {
      await hub.choose('Recherche avancée')
      await hub.until((wanted) => document.querySelector('.catalog-tools .fold').open === wanted, isOpen)
    }
    const placeOf = (name) =>
      hub.script((title) => document.querySelector(`[title="${title}"]`).getBoundingClientRect().top, name)
    for (const query of ['', 'sterne']) {
      await hub.click('input[type=search]')
      await hub.press(query)
      await hub.see(query ? '2 add-ons sur 39' : '39 add-ons')
      await hub.until((count) => document.querySelectorAll('.addon-card').length === count, query ? 2 : 24)
      assert.equal(await topOfList(), top)
      const place = await placeOf('Livrée Solenne pour Sterne 600')
      for (const button of ['.addon-card:nth-child(2) .check', '.selection .icon-button']) {
        await hub.click(button)
        await hub.until((isShown) => (document.querySelector('.selection') !== null) === isShown, button[1] === 'a')
        assert.equal(await placeOf('Livrée Solenne pour Sterne 600'), place)
      }
    }
  })

  test('ticks the first add-on by mouse or keyboard: it stays in its place, in sight', async () => {
    hub = await openCatalogue({ settings: settings('fr', 'light') })
    const first = '.addon-card:first-child .check'
    const { x, y } = await hub.script((css) => document.querySelector(css).getBoundingClientRect(), first)
    const isInPlace = () =>
      hub.script((css, ...at) => document.elementFromPoint(...at).matches(css), first, x + 9, y + 9)
    await hub.click(first)
    await hub.see('1 add-on sélectionné')
    assert.ok(await isInPlace())
    await hub.click('.selection .icon-button')
    await hub.tabTo('Sélectionner')
    await hub.press(keys.space)
    await hub.see('1 add-on sélectionné')
    assert.ok(await isInPlace())
  })

  test('never loses the keyboard focus', async () => {
    hub = await openCatalogue({ settings: settings('fr', 'light') })
    await hub.click('.addon-card .check')
    for (const [pressed, focused] of [
      ['.addon-open[aria-pressed=true]', '#addon-title'],
      ['.detail > .back', '#catalog-search'],
      ['.selection .icon-button', '#catalog-search'],
      ['.pager button:last-child', '.pager button:last-child'],
      ['.topbar .actions button', '.topbar .actions button'],
    ]) {
      await hub.script((css) => document.querySelector(css).focus(), pressed)
      await hub.press(keys.enter)
      await hub.until((css) => document.activeElement.matches(css), focused)
    }
  })
})

describe('a service that misbehaves', () => {
  const switchOn = (path, answer) => control('POST', '/switches', { path, ...answer })
  const published = async (title) => (await control('GET', '/catalog')).find(({ name }) => name === title)
  const refresh = () => hub.click('.topbar .actions .text-button:not([aria-disabled])')
  const open = async (name) => {
    await hub.click('input[type=search]')
    await hub.press(keys.escape + name)
    await hub.see(name, '.addon-card:only-child')
    await hub.click(card)
  }
  let hub
  before(async () => {
    hub = await openCatalogue({ settings: settings('fr', 'light') })
  })
  afterEach(() => control('DELETE', '/switches'))
  after(() => hub.close())

  const index = '/api/catalog-index.json'
  test('an unreachable service is reported and takes nothing away; a restart waits for its return', async () => {
    await switchOn(index, { bytes: 1000, cutAfter: 100 })
    await refresh()
    await hub.see('Le catalogue est indisponible', '.strip')
    await hub.see('39 add-ons')
    await hub.reload()
    await hub.click('nav button[aria-label^="Catalogue"]')
    await hub.see('Catalogue indisponible')
    await control('DELETE', '/switches')
    await hub.script(() => window.dispatchEvent(new Event('online')))
    await hub.see('39 add-ons')
  })

  for (const [trouble, text, answer] of [
    [
      'without a catalogue',
      'Aucun catalogue n’est disponible',
      { status: 503, body: { error: 'creator_catalog_not_committed', message: 'Later.' } },
    ],
    ['with more than a catalogue may hold', 'Mettez le Hub à jour.', { bytes: 17 * 1024 ** 2 }],
    ['that leads elsewhere', 'Le catalogue est indisponible', { redirect: 'https://talvena.example.com/' }],
  ]) {
    test(`an answer ${trouble} is reported, and the next refresh works`, async () => {
      await switchOn(index, answer)
      await refresh()
      await hub.see(text, '.strip')
      await hub.see('39 add-ons')
      await control('DELETE', '/switches')
      await refresh()
      await hub.until(() => !document.querySelector('.strip, .topbar .actions [aria-disabled]'))
    })
  }

  test('a catalogue that changes between its two documents is asked for again', async () => {
    const older = await hub.script(
      async (path) => (await fetch(`https://www.talvena.example.com${path}`)).json(),
      index,
    )
    await control('PUT', '/catalog/index', {})
    await switchOn(index, { times: 1, body: older })
    await control('DELETE', '/log')
    await refresh()
    await hub.until(() => document.querySelector('.topbar .actions .text-button:not([aria-disabled])') !== null)
    await hub.see('39 add-ons')
    const asked = (await control('GET', '/log')).filter(({ path }) => path === index)
    assert.equal(asked.length, 2)
  })

  test('a hostile description is read, and does nothing', async () => {
    const { addonId, addonVersionId, publicationId } = await published('Horizon de secours')
    const descriptionHtml = `<style>.detail { display: none }</style><script>window.hacked = 1</script>
      <img src="x" onerror="window.hacked = 2"><form name="body" action="https://example.com"><input name="nodeName"></form>
      <p id="root" onclick="window.hacked = 3" style="position: fixed">Un <b>horizon</b> hostile.
      <a href="javascript:window.hacked=4">un</a> <a href="http://example.com">deux</a> <a href="https://example.com/x">trois</a>
      ${'long'.repeat(99)}</p>`
    const schemaVersion = 'talvena-addon-presentation-1'
    const body = {
      schemaVersion,
      addonId,
      addonVersionId,
      publicationId,
      language: 'fr-FR',
      description: 'Texte.',
      descriptionHtml,
    }
    await switchOn(`/api/index.php/v1/talvena-hub/public-addons/${addonId}/presentation`, { body })
    await hub.script(() => {
      window.refused = 0
      document.addEventListener('securitypolicyviolation', () => window.refused++)
    })
    await open('Horizon de secours')
    await hub.see('Un horizon hostile.', '.detail-text')
    await hub.click('.detail-text b')
    const left = await hub.script(() => ({
      elements: [...document.querySelectorAll('.rich-text *')].map(
        ({ localName, attributes }) => localName + attributes.length,
      ),
      links: [...document.querySelectorAll('.rich-text [role=link]')].map(
        ({ title, innerText }) => `${innerText}: ${title}`,
      ),
      hacked: window.hacked ?? 0,
      refused: window.refused,
      wider: document.querySelector('.detail').scrollWidth - document.querySelector('.detail').clientWidth,
    }))
    assert.deepEqual(left, {
      elements: ['p0', 'b0', 'button4'],
      links: ['trois: https://example.com/x'],
      hacked: 0,
      refused: 0,
      wider: 0,
    })
  })

  test('an add-on revoked meanwhile says so when it is opened', async () => {
    const { publicationId } = await published('Archipel de Kerlune')
    await control('DELETE', `/catalog/publications/${publicationId}`)
    await open('Archipel de Kerlune')
    await hub.see('Cette publication n’est plus disponible.', '.detail')
    await hub.see('Indisponible', '.addon-card')
  })
})

test('without its pictures the catalogue is all there', async () => {
  await control('POST', '/switches', { path: '/api/v2/creator/objects/screenshots/*', hold: true })
  const hub = await openWindow({ settings: settings('fr', 'light') })
  try {
    await hub.click('nav button[aria-label^="Catalogue"]')
    await hub.see('Altiport de Valbrune', '.detail h2')
    await hub.see('Installer', '.detail')
    assert.equal(await hub.script(() => document.querySelector('.detail-visual img').complete), false)
  } finally {
    await hub.close()
    await control('DELETE', '/switches')
  }
})
