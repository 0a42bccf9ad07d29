// The catalogue as the Hub and its page fetch it: indexes, publications, presentations and pictures.

import { api } from './accounts.mjs'
import { document, json } from './responses.mjs'
import { route } from './routes.mjs'
import { origin } from './settings.mjs'
import { asHtml, withFixedSpaces } from './world/texts.mjs'

const screenshots = '/api/v2/creator/objects/screenshots/:publicationId'
const unknown = json({ error: 'not_found' }, 404)

export function catalogRoutes(catalog) {
  async function picture(request) {
    const file = catalog.pictureFile(origin.web + request.path)
    if (!file) return unknown
    return document(request, await catalog.picture(file.sha256), { type: file.mimeType, tag: file.sha256 })
  }

  function displayIndex(request) {
    const { display, displayTag } = catalog.documents()
    return document(request, display, { tag: displayTag })
  }

  function compactIndex(request) {
    const { index, indexTag } = catalog.documents()
    return document(request, index, { tag: indexTag })
  }

  function publication(request) {
    const entry = catalog.entries.get(request.publicationId)
    return entry ? document(request, entry.bytes, { tag: entry.descriptor.envelopeSha256 }) : unknown
  }

  function presentation({ addonId, query }) {
    const { release } = catalog.entries.get(query.get('publicationId')) ?? {}
    const language = query.get('language')
    const text = { 'fr-FR': release?.fr, 'en-GB': release?.en }[language]
    if (!text || release.addonId !== addonId || release.addonVersionId !== query.get('addonVersionId')) return unknown
    return json({
      schemaVersion: 'talvena-addon-presentation-1',
      addonId,
      addonVersionId: release.addonVersionId,
      publicationId: release.publicationId,
      language,
      description: withFixedSpaces(text),
      descriptionHtml: asHtml(withFixedSpaces(text)),
    })
  }

  return [
    route('GET', ['web', 'bare'], '/api/catalog-index.json', displayIndex),
    route('GET', ['api', 'web', 'bare'], '/api/v2/creator/catalog-index.json', compactIndex),
    route('GET', ['api', 'web', 'bare'], '/api/v2/creator/publications/:publicationId.json', publication),
    route('GET', ['api', 'web', 'bare'], `${api}/public-addons/:addonId/presentation`, presentation),
    route('GET', ['web'], `${screenshots}/:file`, picture),
    route('GET', ['web'], `${screenshots}/thumbnails/:file`, picture),
  ]
}
