import type { PairingAuthorization } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { type ErrorRules, firstMatch, localCause } from '../install/friendly-errors'

type PairingPhase = 'idle' | 'starting' | 'waiting' | 'connected' | 'expired' | 'denied' | 'error'

export type Pairing = {
  /** The pending pairing. It outlives the phase "error": polling goes on. */
  authorization: PairingAuthorization | null
  phase: PairingPhase
  /** The last text of a pairing, a cancellation or a disconnection. */
  message: string
}

export const noPairing: Pairing = { authorization: null, phase: 'idle', message: '' }

export const hasPairingFailed = ({ phase }: Pairing): boolean =>
  phase === 'expired' || phase === 'denied' || phase === 'error'

/** The time left as "2:05"; undefined when `expiresAt` is no date. */
export const pairingCountdown = (expiresAt: string, now: number): string | undefined => {
  const seconds = Math.max(0, Math.ceil((Date.parse(expiresAt) - now) / 1000))
  if (Number.isNaN(seconds)) return undefined
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

const errorTexts: ErrorRules = [
  [/HTTP 429|rate.limit|too many/i, 'Trop de tentatives rapprochées. Attendez un instant avant de réessayer.'],
  [
    /HTTP 401|unauthorized/i,
    'La connexion a été refusée. Demandez un nouveau code pour relier cet appareil à Talvena.',
  ],
  [
    /HTTP 403|access.denied|forbidden/i,
    'Ce compte n’est pas autorisé à effectuer cette action. Vérifiez le compte utilisé sur Talvena.',
  ],
  [
    /network|timeout|réseau|connexion.*indisponible|account response is invalid JSON|HTTP 3\d\d/i,
    'Le service de connexion est momentanément inaccessible. Vérifiez votre connexion Internet.',
  ],
  [/browser|navigateur/i, 'Le navigateur n’a pas pu être ouvert. Vous pouvez réessayer avec le bouton ci-dessous.'],
]

/** A native failure in plain words. */
export const pairingErrorText = (message: string): string =>
  localCause(message) ??
  firstMatch(errorTexts, message) ??
  translate('La connexion n’a pas pu être terminée. Réessayez dans un instant.')

/** Why the pairing failed; "" when it did not. */
export const pairingWarning = ({ phase, message }: Pairing): string => {
  if (phase === 'expired') return translate('Ce code a expiré. Demandez un nouveau code pour relier cet appareil.')
  if (phase === 'denied') {
    return translate('La connexion n’a pas été autorisée. Vous pouvez recommencer lorsque vous êtes prêt.')
  }
  return phase === 'error' ? pairingErrorText(message) : ''
}
