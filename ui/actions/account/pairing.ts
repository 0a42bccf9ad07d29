/** Device-code pairing. Every answer is dropped once `pairingGeneration` has moved: the user went on meanwhile. */
import { beginPairing, cancelPairing, getAccountStatus, openPairingPage, pollPairing } from '../../bridge/commands'
import type { PairingAuthorization } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { isConnected } from '../../rules/account/identity'
import { noPairing, type Pairing } from '../../rules/account/pairing'
import { during, setWork } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { accountStatusGeneration, applyAccountStatus, pairingGeneration, syncInstallations } from './account-state'

const minPollSeconds = 2

const pending = () => hub.getState().pairing.authorization
const update = (changes: Partial<Pairing>) => hub.setState(({ pairing }) => ({ pairing: { ...pairing, ...changes } }))
const fail = (failure: unknown, fallback: string) =>
  update({ phase: 'error', message: errorText(failure) || translate(fallback) })

/** Supersedes whatever pairing was under way, and keeps the account busy during `step`. */
const restart = async (failed: string, step: (isCurrent: () => boolean) => Promise<void>): Promise<void> => {
  const generation = pairingGeneration.next()
  const isCurrent = () => pairingGeneration.isCurrent(generation)
  setWork('account', true)
  try {
    await step(isCurrent)
  } catch (failure) {
    if (isCurrent()) fail(failure, failed)
  }
  if (isCurrent()) setWork('account', false)
}

const pollOnce = async (authorization: PairingAuthorization, isPending: () => boolean): Promise<void> => {
  if (Date.parse(authorization.expiresAt) <= Date.now()) {
    update({ authorization: null, phase: 'expired', message: translate('Le code d’appairage a expiré.') })
    cancelPairing(authorization).catch(() => undefined)
    return
  }
  const { status, message, account } = await pollPairing(authorization)
  if (!isPending()) return
  if (status === 'connected' && account) {
    accountStatusGeneration.next()
    hub.setState({ hubAccount: account, pairing: { authorization: null, phase: 'connected', message } })
    during(['accountSync'], () => syncInstallations('pairing'))
  } else if (status === 'expired' || status === 'denied') {
    update({ authorization: null, phase: status, message })
  } else {
    update({ phase: 'waiting', message })
  }
}

/** Polls until the pairing ends or is replaced. A failed round does not end it. */
const pairingPollLoop = async (authorization: PairingAuthorization, isCurrent: () => boolean): Promise<void> => {
  const isPending = () => isCurrent() && pending() === authorization
  const delayMs = Math.max(authorization.intervalSeconds, minPollSeconds) * 1000
  while (isPending()) {
    await new Promise((resolve) => setTimeout(resolve, delayMs))
    if (!isPending()) return
    await pollOnce(authorization, isPending).catch((failure) => {
      if (isPending()) fail(failure, 'La validation du code est momentanément indisponible.')
    })
  }
}

export const startPairing = (): Promise<void> =>
  restart('L’appairage n’a pas pu démarrer.', async (isCurrent) => {
    const previous = pending()
    update({ ...noPairing, phase: 'starting' })
    if (previous) await cancelPairing(previous)
    const authorization = await beginPairing()
    if (!isCurrent()) {
      await cancelPairing(authorization)
      return
    }
    update({ authorization, phase: 'waiting', message: translate('Validez ce code dans votre navigateur.') })
    pairingPollLoop(authorization, isCurrent)
    showPairingPage() // not awaited: only after five seconds does a silent xdg-open count as a success
  })

export const showPairingPage = async (): Promise<void> => {
  const authorization = pending()
  if (!authorization) return
  await openPairingPage(authorization).catch((failure) => {
    if (pending() === authorization) fail(failure, 'Le navigateur n’a pas pu être ouvert.')
  })
}

/** Reads the account again afterwards: the last poll may have completed the pairing before the cancel arrived. */
export const abandonPairing = (): Promise<void> =>
  restart('La connexion n’a pas pu être annulée.', async (isCurrent) => {
    const authorization = pending()
    update(noPairing)
    if (authorization) await cancelPairing(authorization)
    const generation = accountStatusGeneration.current
    const status = await getAccountStatus()
    if (!isCurrent()) return
    applyAccountStatus(status, generation)
    if (accountStatusGeneration.isCurrent(generation) && isConnected(status)) update({ phase: 'connected' })
  })
