// Links from the maker's site, given to the real program as a desktop would give them.
import assert from 'node:assert/strict'
import { afterEach, beforeEach, test } from 'node:test'
import { control, eventually, keys, makeProfile, openWindow, settings } from '../window.mjs'
import { noneRunning, operationsEnded, packagesIn } from './installing.mjs'
import { chooseSimulator, goTo, sendLink, siteLink } from './steps.mjs'

let profile, hub
beforeEach(async () => {
  profile = makeProfile()
  hub = await openWindow({ profile, settings: settings() })
  await chooseSimulator(hub)
  await control('DELETE', '/log')
})
afterEach(async () => {
  await hub.close()
  await control('DELETE', '/switches')
  profile.remove()
})

const requests = async (method, path) =>
  (await control('GET', '/log')).filter((entry) => entry.method === method && entry.path?.startsWith(path)).length
const acknowledgements = () => requests('POST', '/api/hub-links/')
const installed = (count) => eventually(() => packagesIn(profile).filter((name) => name[0] !== '.').length === count)

test('a direct link installs once for each click, in a closed Hub too, and never after a reload', async () => {
  const [first, second] = [await siteLink('Sterne 600'), await siteLink('Altiport de Valbrune')]
  const download = await control('POST', '/switches', { path: '/packages/*', hold: true })
  await hub.close()
  hub = await openWindow({ profile, args: [first] })
  await hub.see('Téléchargement', '.running-card')
  await sendLink(profile, second)
  await hub.see('En attente\n', '.running-card')
  await control('DELETE', `/switches/${download.id}`)
  await installed(2)
  await noneRunning(hub)
  assert.deepEqual([await acknowledgements(), await requests('GET', '/packages/')], [2, 2])

  await sendLink(profile, `talvena-hub://uninstall?addonId=${new URL(second).searchParams.get('addonId')}`)
  await hub.see('Désinstallation demandée', '.dock')
  assert.equal(packagesIn(profile).length, 2)
  await hub.click('.dock .button.danger')
  await hub.see('Altiport de Valbrune', '.uninstall-dialog')
  await hub.press(keys.tab + keys.enter)
  await installed(1)
  await hub.see('Désinstallation terminée')
  await sendLink(profile, second)
  await installed(2)
  await noneRunning(hub)

  await hub.reload()
  await goTo(hub, 'Catalogue')
  await hub.see('Sterne 600', '.addon-list')
  assert.equal(await acknowledgements(), 3)
})

test('a link to what the site has just published acts at once, and is acknowledged once', async () => {
  await control('POST', '/catalog/releases', { slug: 'altiport-de-valbrune', version: '9.0.0' })
  await control('DELETE', '/log')
  await sendLink(profile, await siteLink('Altiport de Valbrune'))
  await installed(1)
  await noneRunning(hub)
  assert.deepEqual([await acknowledgements(), await requests('GET', '/api/catalog-index.json')], [1, 1])
})

test('a link shows the sheet, and its question, where large text puts them below the list', async () => {
  await hub.close()
  hub = await openWindow({ profile, environment: { GDK_DPI_SCALE: '2' } })
  await hub.tabTo('Catalogue')
  await hub.press(keys.enter)
  await hub.see('1–24 sur 39')
  await sendLink(profile, 'talvena-hub://open?slug=vent-de-travers')
  await hub.see('25–39 sur 39') // so the list has followed
  await hub.until(() => document.querySelector('.detail h2').getBoundingClientRect().top < innerHeight)
  await sendLink(profile, await siteLink('Sterne 600', { source: 'elsewhere' }))
  await hub.see('Installation demandée', '.dock')
  await hub.until(() => {
    const [title, button] = ['#addon-title', '.dock .button'].map((css) => document.querySelector(css))
    const { top, bottom } = button.getBoundingClientRect()
    return title.getBoundingClientRect().top >= 0 && top > 0 && bottom <= innerHeight
  })
})

test('any other form waits on the sheet for each click until it is confirmed, also when its acknowledgement stays silent', async () => {
  await control('POST', '/switches', { method: 'POST', path: '/api/hub-links/*', headDelay: 60_000 })
  await sendLink(profile, await siteLink('Sterne 600', { intent: 'update' }))
  await hub.click('.dock .button.primary')
  await hub.see('L’installation demandée n’existe pas ou la cible est ambiguë.', '.strip')
  await hub.see('Mise à jour demandée', '.dock')

  const link = await siteLink('Sterne 600', { source: 'elsewhere', ackUrl: 'https://evil.example/ack' })
  await sendLink(profile, link)
  await hub.see('Installation demandée', '.dock')
  await hub.choose('Ignorer')
  await sendLink(profile, link)
  await hub.see('Installation demandée', '.dock')
  assert.deepEqual(packagesIn(profile), [])
  await hub.tabTo('Confirmer l’installation')
  await hub.press(keys.enter)
  await installed(1)
  assert.ok(!JSON.stringify(await control('GET', '/log')).includes('evil.example'))
})

test('a link that cannot be followed installs nothing, and says why, also when a newer one is clicked', async () => {
  const other = new URL(await siteLink('Altiport de Valbrune')).searchParams
  const cases = [
    [{ addonVersionId: other.get('addonVersionId') }, 'La version signée ciblée par ce lien ne correspond plus'],
    [{ publicationId: other.get('publicationId') }, 'La publication signée ciblée par ce lien ne correspond plus'],
    [{ catalogVersion: '<b>bold</b>' }, 'ciblée par ce lien (<b>bold</b>) ne correspond pas'],
    [{ publicationId: 'NO-UUID' }, 'Lien Talvena Hub non reconnu.'],
    [{ catalogUrl: 'https://evil.example/api/catalog-index.json' }, 'Le catalogue lié n’a pas pu être chargé.'],
  ]
  for (const [changes, reason] of cases) {
    await sendLink(profile, await siteLink('Sterne 600', changes))
    await hub.see(reason, '.strip')
  }
  await goTo(hub, 'Catalogue')
  await hub.see('Sterne 600', '.addon-list')

  const revoked = await siteLink('Compas')
  await control('DELETE', `/catalog/publications/${new URL(revoked).searchParams.get('publicationId')}`)
  await sendLink(profile, revoked)
  await hub.see('Cet add-on a été retiré du catalogue', '.strip')
  await sendLink(profile, await siteLink('Gerfaut 300'))
  await hub.see('Mettez à jour le Hub', '.strip')

  await control('POST', '/switches', { path: '/api/v2/creator/publications/*', status: 503 })
  const links = await Promise.all(['Milane 18', 'Hirondelle', 'Vent de travers'].map((name) => siteLink(name)))
  await Promise.all(links.map((link) => sendLink(profile, link)))
  await operationsEnded(hub, 9, 'error')
  assert.deepEqual(packagesIn(profile), [])
})

test('a private link waits through pairing, then opens its candidate or says why it cannot', async () => {
  const { candidateId } = await control('POST', '/reviews/candidates', { slug: 'sterne-600', version: '9.0.0' })
  const link = `talvena-hub://open?channel=private&candidateId=${candidateId}`
  await sendLink(profile, link)
  await hub.see('Le lien est conservé pendant la connexion.', '.notice')
  await control('PATCH', '/account', { tier: 'korva' })
  await hub.choose('Se connecter à Talvena')
  await hub.see('', '.user-code')
  await control('POST', '/account/pairings', {})
  await hub.see('version de test sélectionnée.', '.notice')
  await hub.see('Sterne 600', '.detail h2')
  assert.deepEqual(packagesIn(profile), [])

  await control('PATCH', '/account', { reviewer: false })
  await sendLink(profile, link)
  await hub.see('Ce compte n’est pas autorisé à accéder au canal privé.', '.notice')

  await control('PATCH', '/account', { reviewer: true, reviews: { [candidateId]: { withdrawn: true } } })
  await sendLink(profile, link)
  await hub.see('Cette version de test n’est plus disponible', '.notice')
  await control('PATCH', '/account', { reviews: { [candidateId]: { withdrawn: false } } })
  await hub.choose('Réessayer l’ouverture')
  await hub.see('version de test sélectionnée.', '.notice')
})
