import type { HubAccountStatus } from '../../bridge/records'
import { resolveLanguage } from '../../i18n/language'

export const isConnected = ({ status }: HubAccountStatus): boolean => status === 'connected'

/** The session is over, or out of reach in a locked keyring. */
export const mustReconnect = ({ status, deviceId }: HubAccountStatus): boolean =>
  status === 'error' && Boolean(deviceId)

/** Only a session that is over makes this PC a guest, until the account is linked anew. */
export const reconnectText = ({ lastSyncStatus, message }: HubAccountStatus): string =>
  lastSyncStatus === 'unauthorized'
    ? 'Le compte doit être reconnecté. En attendant, ce PC télécharge sans compte.'
    : message

const firstText = (...texts: (string | null | undefined)[]) => texts.map((text) => text?.trim()).find(Boolean) ?? ''

/** "" when no account is linked or its identity is unknown. */
export const accountDisplayName = (account: HubAccountStatus): string => {
  const { user } = account
  return isConnected(account) ? firstText(user?.username, user?.email, user?.name) : ''
}

/** Differs for every account, device and pairing; "" without a linked account. Tags data that belongs to one link. */
export const accountScope = (account: HubAccountStatus): string => {
  const { baseUrl, deviceId, pairedAt, user } = account
  return isConnected(account) ? JSON.stringify([baseUrl, deviceId, pairedAt, user?.id]) : ''
}

const frenchDeviceTexts = (name: string, device: string) => {
  const subject = name || 'le compte Talvena'
  const location = device ? `sur ${device}` : 'sur ce PC'
  return {
    deviceLabel: 'PC associé',
    deviceName: device || 'Nom du PC indisponible',
    action: `Déconnecter ${subject} ${location}`,
    question: `Déconnecter ${name ? `${name} de Talvena` : subject} ${location} ?`,
    consequence: 'Les add-ons installés seront conservés. Les autres PC resteront connectés.',
    success: `${name || 'Le compte Talvena'} a été déconnecté ${location}. Les add-ons installés sont conservés.`,
  }
}

const englishDeviceTexts: typeof frenchDeviceTexts = (name, device) => {
  const subject = name || 'the Talvena account'
  const location = device ? `on ${device}` : 'on this PC'
  return {
    deviceLabel: 'Linked PC',
    deviceName: device || 'PC name unavailable',
    action: `Disconnect ${subject} ${location}`,
    question: `Disconnect ${name ? `${name} from Talvena` : subject} ${location}?`,
    consequence: 'Installed add-ons will be kept. Other PCs will remain connected.',
    success: `${name || 'The Talvena account'} has been disconnected ${location}. Installed add-ons are kept.`,
  }
}

/** The texts about a linked PC and its disconnection, built per language because their grammar differs. */
export const accountDeviceTexts = ({ user, deviceLabel }: HubAccountStatus, language = resolveLanguage()) =>
  (language === 'fr' ? frenchDeviceTexts : englishDeviceTexts)(
    firstText(user?.name, user?.username),
    firstText(deviceLabel),
  )
