/** Tells the maker's site that its link has arrived. */
import { translate } from '../../i18n/translate'
import { resolveAgainstPage } from '../../lib/url'
import { type CatalogStatus, isVerified } from '../catalog/load-catalog'
import type { DeepLinkRequest } from './parse-link'

const timeoutMs = 2500

/** Only the origin of a verified catalogue is ever asked. Never fails; returns a label for support. */
export const acknowledgeDeepLink = async (request: DeepLinkRequest, catalog: CatalogStatus): Promise<string> => {
  const { ackUrl, ...link } = request
  if (!ackUrl) return 'Ack absent'
  if (!isVerified(catalog)) return translate('Ack refusé : catalogue non vérifié')
  if (!link.requestId) return 'Ack absent'
  if (new URL(ackUrl).origin !== resolveAgainstPage(catalog.url)?.origin) return 'Ack refuse'
  try {
    const response = await fetch(ackUrl, {
      method: 'POST',
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      body: JSON.stringify({ ...link, receivedAt: new Date().toISOString(), status: 'received' }),
      signal: AbortSignal.timeout(timeoutMs),
    })
    return response.ok ? 'Ack envoye' : `Ack HTTP ${response.status}`
  } catch {
    return 'Ack echec'
  }
}
