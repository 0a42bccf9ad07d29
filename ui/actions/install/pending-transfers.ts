import { discardPartialDownload } from '../../bridge/commands'
import type { InstallStage } from '../../bridge/records'
import {
  type PendingTransfer,
  rememberPendingTransfer,
  writePendingTransfers,
} from '../../rules/install/pending-transfers'
import { hub } from '../../state/hub-state'

const isListed = ({ key }: PendingTransfer) => hub.getState().pendingTransfers.some((entry) => entry.key === key)

const store = (pendingTransfers: readonly PendingTransfer[]) => {
  hub.setState({ pendingTransfers })
  writePendingTransfers(pendingTransfers)
}

export const forgetTransfer = (entry: PendingTransfer): void => {
  if (isListed(entry)) store(hub.getState().pendingTransfers.filter(({ key }) => key !== entry.key))
}

/** Deletes the partial file too, unless another simulator's install would go on with it. */
export const giveUpTransfer = async (entry: PendingTransfer): Promise<void> => {
  forgetTransfer(entry)
  const isShared = hub.getState().pendingTransfers.some(({ sha256 }) => sha256 === entry.sha256)
  if (!entry.sha256 || isShared) return
  const downloadCache = await discardPartialDownload(entry.sha256).catch(() => undefined) // it is deleted after a day
  if (downloadCache) hub.setState({ downloadCache })
}

const pastDownload: InstallStage[] = ['verify', 'extract', 'manifest', 'deploy', 'done', 'cancelled']

/** An install is listed for as long as it downloads, so that it is still listed if it fails or the Hub is closed. */
export const trackTransfer = (entry: PendingTransfer, stage: InstallStage): void => {
  const { pendingTransfers } = hub.getState()
  // Compared by publication too: the entry of an older version would no longer be resumable.
  const isKnown = pendingTransfers.some(
    ({ key, publicationId }) => key === entry.key && publicationId === entry.publicationId,
  )
  if (stage === 'download' && !isKnown) store(rememberPendingTransfer(pendingTransfers, entry))
  else if (pastDownload.includes(stage)) forgetTransfer(entry)
}
