import { getAccountStatus, syncHubInstallations } from '../../bridge/commands'
import type { HubAccountStatus, InstallationSyncResult, SyncReason } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import { hub } from '../../state/hub-state'

/** Moves with every pairing that starts or ends: older answers belong to another link. */
export const pairingGeneration = new Generation()
/** Moves with every synchronisation or pairing that was applied: a status asked for before it is out of date. */
export const accountStatusGeneration = new Generation()

/** `generation` is the account status generation of the moment when the status was asked for. */
export const applyAccountStatus = (status: HubAccountStatus, generation: number): void =>
  hub.setState(({ hubAccount: current }) => {
    if (accountStatusGeneration.isCurrent(generation)) return { hubAccount: status }
    if (current.deviceId || !status.deviceId) return {}
    // At the start, the synchronisation may have ended first: what it said stays, but it doesn't know the account.
    const known = Object.fromEntries(Object.entries(current).filter(([, value]) => value != null))
    return { hubAccount: { ...status, ...known, ...(current.status === 'disconnected' && { status: status.status }) } }
  })

export const readAccount = async (): Promise<void> => {
  const pairing = pairingGeneration.current
  const generation = accountStatusGeneration.current
  try {
    const status = await getAccountStatus()
    if (pairingGeneration.isCurrent(pairing)) applyAccountStatus(status, generation)
  } catch (failure) {
    if (pairingGeneration.isCurrent(pairing) && accountStatusGeneration.isCurrent(generation)) {
      const message = errorText(failure) || translate('Le compte Talvena n’a pas pu être inspecté.')
      hub.setState({ hubAccount: { status: 'error', message } })
    }
  } finally {
    hub.setState({ accountLoaded: true })
  }
}

const afterSync = (account: HubAccountStatus, result: InstallationSyncResult): HubAccountStatus => {
  const { status, message, acceptedAt, sequence } = result
  if (status === 'synced') {
    return {
      ...account,
      status: 'connected',
      message,
      lastSyncAt: acceptedAt ?? account.lastSyncAt,
      lastSyncStatus: 'ok',
      nextSequence: sequence ? sequence + 1 : account.nextSequence,
    }
  }
  return {
    ...account,
    status: status === 'unauthorized' ? 'error' : account.status,
    message,
    lastSyncStatus: status === 'unauthorized' || status === 'offline' ? status : 'error',
  }
}

/** Tells the account what is installed here. After an install or a scan, a call that fails shows nothing. */
export const syncInstallations = async (reason: SyncReason): Promise<void> => {
  const pairing = pairingGeneration.current
  const isForAccount = reason === 'startup' || reason === 'pairing'
  const result = await syncHubInstallations(reason).catch(() => undefined)
  if (result?.status === 'disconnected' || !pairingGeneration.isCurrent(pairing)) return
  if (!result) {
    if (isForAccount) hub.setState(({ hubAccount }) => ({ hubAccount: { ...hubAccount, lastSyncStatus: 'error' } }))
    return
  }
  const generation = accountStatusGeneration.next()

  if (result.status === 'synced' && isForAccount) {
    const status = await getAccountStatus().catch(() => undefined)
    if (!pairingGeneration.isCurrent(pairing)) return
    if (status) return applyAccountStatus(status, generation)
    if (!accountStatusGeneration.isCurrent(generation)) return
  }
  hub.setState(({ hubAccount }) => ({ hubAccount: afterSync(hubAccount, result) }))
}
