// The maker's web site, reduced to the pages that the Hub opens. All links are relative, so that a browser may also read
// the pages at the control address, without the maker's host names.

import { settlePairing } from './accounts.mjs'
import { addToList, changeItem } from './install-list.mjs'
import { html, json } from './responses.mjs'
import { route } from './routes.mjs'
import { origin } from './settings.mjs'
import { asHtml, withFixedSpaces } from './world/texts.mjs'

const style = `
:root { color-scheme: light dark; --page: #dce8f5; --sheet: #fbfdff; --ink: #102e46; --text: #29465f; --action: #0864aa }
@media (prefers-color-scheme: dark) { :root { --page: #07111e; --sheet: #102033; --ink: #f4f8ff; --text: #dce9f6; --action: #6fb7e8 } }
body { margin: 0; background: var(--page); color: var(--text); font: 16px/1.5 system-ui, sans-serif }
header, main { max-width: 44rem; margin: auto; padding: 1.5rem }
header a { color: var(--ink); font-weight: 650; text-decoration: none }
main { background: var(--sheet); border-radius: 12px; padding: 2rem }
h1 { margin-top: 0; color: var(--ink); font-size: 1.75rem; line-height: 1.2 }
img { width: 100%; border-radius: 8px }
form { display: inline } a { color: var(--action) }
button, .button { display: inline-block; margin: 0 .5rem .5rem 0; padding: .6rem 1.1rem; border: 1px solid var(--action); border-radius: 6px;
  background: none; color: var(--action); font: inherit; font-weight: 650; text-decoration: none; cursor: pointer }
button.main, .button.main { background: var(--action); color: var(--sheet) }
code { font-size: 1.6rem; letter-spacing: .08em; color: var(--ink) }`

const escapeHtml = (text) => String(text).replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`)
const page = (title, content, status) =>
  html(
    `<!doctype html><html lang="fr"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)} · Talvena</title><style>${style}</style>
<header><a href="/">Talvena</a></header><main><h1>${escapeHtml(title)}</h1>${withFixedSpaces(content)}</main></html>`,
    status,
  )
function button(path, label, fields, kind = '') {
  const inputs = Object.entries(fields).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
  )
  return `<form method="post" action="${path}">${inputs.join('')}<button class="${kind}">${escapeHtml(label)}</button></form>`
}
const back = (Location) => ({ status: 303, headers: { Location } })

const statuses = {
  pending: 'En attente',
  claimed: 'Pris en charge',
  downloading: 'Téléchargement',
  installing: 'Installation',
  completed: 'Installé',
  blocked: 'Arrêté',
  cancelled: 'Annulé',
}
// The demonstration can be tried in English too.
const changes = { retry: 'Relancer · Retry', cancel: 'Annuler · Cancel', remove: 'Retirer · Remove' }
const list = '/fr/ma-bibliotheque'
const connect = '/fr/hub/connect'
const korva = '/fr/more/subscribe-the-korva-plan'

export function siteRoutes(account, catalog) {
  const fields = (request) => Object.fromEntries(new URLSearchParams(request.body))

  const start = () =>
    page(
      'Talvena',
      `<p>Le site de démonstration : les pages que Talvena Hub ouvre dans votre navigateur.</p>
    <p><a href="${connect}">Relier un ordinateur</a><br><a href="${list}">Ma liste d’installation</a><br><a href="${korva}">Offre Korva</a></p>`,
    )

  function showPairing({ query }) {
    const code = query.get('code') ?? Object.values(account.pairings).findLast((pairing) => !pairing.answer)?.userCode
    const pairing = Object.values(account.pairings).find(({ userCode, answer }) => userCode === code && !answer)
    if (!pairing)
      return page(
        'Relier un ordinateur',
        '<p>Aucune demande n’attend. Commencez dans Talvena Hub, puis revenez ici.</p>',
      )
    return page(
      'Relier un ordinateur',
      `<p>« ${escapeHtml(pairing.deviceName)} » demande à rejoindre le compte de ${escapeHtml(account.user.name)}.
      Le Hub doit montrer ce code :</p><p><code>${escapeHtml(code)}</code></p>
      ${button(connect, 'Relier cet ordinateur · Link this computer', { code, answer: 'confirmed' }, 'main')}
      ${button(connect, 'Refuser · Refuse', { code, answer: 'denied' })}`,
    )
  }

  function settle(request) {
    const { code, answer } = fields(request)
    const { deviceName } = settlePairing(account, code, answer)
    return page(
      answer === 'confirmed' ? 'Ordinateur relié' : 'Demande refusée',
      `<p>« ${escapeHtml(deviceName)} » : retournez dans Talvena Hub.</p>`,
    )
  }

  function showAddon({ addonId, language }) {
    const { release, payload } = catalog.offered(addonId) ?? {}
    if (!release) return page('Add-on introuvable', '', 404)
    const [{ altText, publishedArtifact }] = payload.screenshots
    const link = new URLSearchParams({
      addonId,
      addonVersionId: release.addonVersionId,
      publicationId: release.publicationId,
      catalogUrl: `${origin.web}/api/catalog-index.json`,
      ackUrl: `${origin.web}/api/hub-links/${release.slug}`,
      requestId: release.slug,
      source: 'public-catalog',
    })
    return page(
      release.name,
      `<p>${escapeHtml(release.author)} · ${escapeHtml(release.version)}</p>
      <p><img src="${new URL(publishedArtifact.publicUrl).pathname}" alt="${escapeHtml(altText)}"></p>
      <div><a class="button main" href="talvena-hub://install?${escapeHtml(link)}">Installer avec Talvena Hub · Install with Talvena Hub</a>
      ${button(list, 'Ajouter à ma liste · Add to my list', { publicationId: release.publicationId })}</div>
      ${asHtml(language === 'fr' ? release.fr : release.en)}`,
    )
  }

  const showList = () =>
    page(
      'Ma liste d’installation',
      account.list
        .map(({ id, title, status }) => {
          const buttons = Object.entries(changes).map(([change, label]) => button(list, label, { id, change }))
          return `<h2>${escapeHtml(title)}</h2><p>${statuses[status]}</p><div>${buttons.join('')}</div>`
        })
        .join('') || '<p>Elle est vide. Ouvrez une fiche depuis le catalogue du Hub pour y ajouter un add-on.</p>',
    )

  function changeList(request) {
    const { publicationId, id, change } = fields(request)
    if (publicationId) addToList(account, catalog.entries.get(publicationId).release)
    else changeItem(account, id, change)
    return back(list)
  }

  const showKorva = () =>
    page(
      'Offre Korva',
      account.tier === 'korva'
        ? `<p>Vos téléchargements sont sans limite.</p>${button(korva, 'Revenir à l’offre gratuite · Back to the free plan', { tier: 'member' })}`
        : `<p>Télécharger sans limite de débit ni de nombre. Ici, cela ne coûte rien.</p>
          ${button(korva, 'Choisir Korva · Choose Korva', { tier: 'korva' }, 'main')}`,
    )

  function chooseTier(request) {
    account.tier = fields(request).tier
    return back(korva)
  }

  return [
    route('GET', ['web'], '/', start),
    route('GET', ['web'], connect, showPairing),
    route('POST', ['web'], connect, settle),
    route('GET', ['web', 'bare'], '/:language/addons-msfs/:addonId', showAddon),
    route('GET', ['web', 'bare'], list, showList),
    route('POST', ['web', 'bare'], list, changeList),
    route('GET', ['web', 'bare'], korva, showKorva),
    route('POST', ['web', 'bare'], korva, chooseTier),
    route('POST', ['web'], '/api/hub-links/:requestId', () => json({ status: 'received' })),
  ]
}
