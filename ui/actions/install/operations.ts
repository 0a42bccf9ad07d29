/** Everything the user starts is a record in one list, the newest first. Progress events are merged into it. */
import { cancelInstallOperation, setDownloadPaused } from '../../bridge/commands'
import type { InstallProgressEvent } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import {
  canCancel,
  canPause,
  isInstallKind,
  isRunning,
  type NewOperation,
  type OperationRecord,
} from '../../rules/install/operation-record'
import { progressSummary } from '../../rules/install/progress'
import { hub } from '../../state/hub-state'
import { showNotice } from '../../state/navigation'
import { trackTransfer } from './pending-transfers'
import { stopRun } from './run'

const keptOfEachStatus = 20

/**
 * Successes never push out a failure, and what names the user's own files stays. So do all failures of a batch for as
 * long as it runs, and the records of a reviewer's tests: the newest tells how a test went, not an older failure.
 */
const trimmed = (operations: readonly OperationRecord[]): OperationRecord[] => {
  const running = new Set<string | undefined>(operations.filter(isRunning).map(({ id }) => id))
  const counts = { running: 0, done: 0, error: 0, cancelled: 0 }
  return operations.filter(
    ({ id, status, parentOperationId, candidateId, quarantinePaths }) =>
      ++counts[status] <= keptOfEachStatus ||
      running.has(id) ||
      candidateId !== undefined ||
      quarantinePaths !== undefined ||
      (status === 'error' && running.has(parentOperationId)),
  )
}

export const addOperation = (operation: NewOperation, opensDrawer = true): void => {
  const now = Date.now()
  const record: OperationRecord = {
    ...operation,
    ...(isInstallKind(operation) && {
      channel: operation.action === 'review' ? 'private' : (operation.channel ?? 'public'),
    }),
    startedAt: now,
    completedAt: operation.status === 'running' ? undefined : now,
  }
  const isFollowed = opensDrawer && isRunning(record) && isInstallKind(record)
  hub.setState(({ operations, drawerOpen, view }) => ({
    operations: trimmed([record, ...operations]),
    drawerOpen: drawerOpen || (isFollowed && view !== 'downloads'),
  }))
}

/** Adds a running record. */
export const startOperation = (operation: Omit<NewOperation, 'status'>, opensDrawer = true) => {
  addOperation({ ...operation, status: 'running' }, opensDrawer)
  return {
    id: operation.id,
    update: (changes: Partial<NewOperation>) => updateOperation(operation.id, changes),
    setAside: (quarantinePaths: readonly string[]) => updateOperation(operation.id, { quarantinePaths }),
    finish: (status: Exclude<OperationRecord['status'], 'running'>, message: string, detail?: string) =>
      updateOperation(operation.id, { status, message, detail }),
  }
}

export type StartedOperation = ReturnType<typeof startOperation>

const runningOperation = (id: string) =>
  hub.getState().operations.find((record) => record.id === id && isRunning(record))

const changed = (record: OperationRecord, changes: Partial<NewOperation>): OperationRecord => {
  const ends = changes.status !== undefined && changes.status !== 'running'
  return {
    ...record,
    ...changes,
    ...(ends && { canCancel: false, cancelRequested: false, completedAt: record.completedAt ?? Date.now() }),
  }
}

export const updateOperation = (id: string, changes: Partial<NewOperation>): void =>
  hub.setState(({ operations }) => ({
    operations: operations.map((record) => (record.id === id ? changed(record, changes) : record)),
  }))

export const clearFinishedOperations = (): void =>
  hub.setState(({ operations }) => ({ operations: operations.filter(isRunning) }))

const applyProgressEvent = (record: OperationRecord, event: InstallProgressEvent): Partial<NewOperation> => {
  const mayPause = event.stage === 'download' || event.stage === 'queued'
  return {
    transfer: event,
    message: record.cancelRequested ? translate('Annulation en cours…') : event.message,
    detail: isInstallKind(record) ? progressSummary(event) : record.detail,
    paused: mayPause && record.paused,
    pausePending: mayPause && record.pausePending,
  }
}

export const receiveProgress = (event: InstallProgressEvent): void => {
  const record = runningOperation(event.operationId)
  if (!record) return
  updateOperation(record.id, applyProgressEvent(record, event))
  if (record.pendingTransfer) trackTransfer(record.pendingTransfer, event.stage)
  // A cancellation sent before the first event may have arrived before the native operation existed.
  if (record.cancelRequested && !record.transfer) sendCancellation(record)
}

const sendCancellation = async ({ id, message }: OperationRecord): Promise<void> => {
  try {
    await cancelInstallOperation(id)
  } catch {
    const record = runningOperation(id)
    if (!record?.cancelRequested) return
    updateOperation(id, { canCancel: true, cancelRequested: false, message: record.transfer?.message ?? message })
    showNotice(translate('L’annulation n’a pas pu être envoyée. Réessayez.'))
  }
}

/** The install that a link asks for has not begun. */
const withdrawLink = (id: string): void => {
  hub.setState(({ directInstalls }) => ({ directInstalls: directInstalls.filter((each) => each.operationId !== id) }))
  updateOperation(id, { status: 'cancelled' })
}

/** Also stops the run that is under way. The record ends when the operation's own command answers. */
export const cancelOperation = async ({ id }: Pick<OperationRecord, 'id'>): Promise<void> => {
  const record = runningOperation(id)
  if (!record || !canCancel(record)) return
  if (record.action === 'link') return withdrawLink(id)
  stopRun()
  updateOperation(id, { canCancel: false, cancelRequested: true, message: translate('Annulation en cours…') })
  await sendCancellation(record)
}

export const togglePause = async ({ id }: Pick<OperationRecord, 'id'>): Promise<void> => {
  const record = runningOperation(id)
  if (!record || !canPause(record)) return
  const stage = () => runningOperation(id)?.transfer?.stage
  updateOperation(id, { pausePending: true })
  try {
    const { operationId, paused } = await setDownloadPaused(id, !record.paused)
    if (operationId === id && (stage() === 'download' || stage() === 'queued')) updateOperation(id, { paused })
  } catch {
    if (stage() !== 'download') return
    showNotice(
      translate('La commande de pause n’a pas pu être appliquée. Le transfert reste accessible dans Activité.'),
    )
  } finally {
    updateOperation(id, { pausePending: false })
  }
}
