/** Everything the user starts is a record in one list, the newest first. Progress events are merged into it. */
import type { InstallProgressEvent } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isInstallKind, isRunning, type NewOperation, type OperationRecord } from '../../rules/install/operation-record'
import { progressSummary } from '../../rules/install/progress'
import { hub } from '../../state/hub-state'

const keptPositions = 20
const isTime = (time: number | undefined): time is number => time !== undefined && Number.isFinite(time) && time > 0
const firstTime = (...times: (number | undefined)[]) => times.find(isTime)

export const addOperation = (operation: NewOperation): void => {
  const record: OperationRecord = {
    ...operation,
    ...(isInstallKind(operation) && {
      channel: operation.action === 'review' ? 'private' : (operation.channel ?? 'public'),
    }),
    startedAt: firstTime(operation.startedAt) ?? Date.now(),
    completedAt: firstTime(operation.completedAt, operation.status === 'running' ? undefined : Date.now()),
  }
  hub.setState(({ operations }) => ({
    operations: [record, ...operations].filter((kept, position) => isRunning(kept) || position < keptPositions),
  }))
}

const changed = (record: OperationRecord, changes: Partial<OperationRecord>): OperationRecord => {
  const ends = changes.status !== undefined && changes.status !== 'running'
  return {
    ...record,
    ...changes,
    ...(ends && { canCancel: false, cancelRequested: false }),
    startedAt: firstTime(record.startedAt, changes.startedAt) ?? Date.now(),
    completedAt: firstTime(
      record.completedAt,
      changes.completedAt,
      ends && record.status === 'running' ? Date.now() : undefined,
    ),
  }
}

export const updateOperation = (id: string, changes: Partial<OperationRecord>): void =>
  hub.setState(({ operations }) => ({
    operations: operations.map((record) => (record.id === id ? changed(record, changes) : record)),
  }))

export const clearFinishedOperations = (): void =>
  hub.setState(({ operations }) => ({ operations: operations.filter(isRunning) }))

/** The same record when the event is not for it. */
export const applyProgressEvent = (record: OperationRecord, event: InstallProgressEvent): OperationRecord => {
  if (record.id !== event.operationId || !isRunning(record)) return record
  const mayPause = event.stage === 'download' || event.stage === 'queued'
  return {
    ...record,
    progress: Number.isFinite(event.progress) ? Math.min(100, Math.max(0, event.progress)) : 0,
    transfer: event,
    message: record.cancelRequested ? translate('Annulation en cours…') : event.message,
    paused: mayPause && record.paused,
    pausePending: mayPause && record.pausePending,
  }
}

export const receiveProgress = (event: InstallProgressEvent): void =>
  hub.setState(({ operations }) => ({
    operations: operations.map((record) => {
      const merged = applyProgressEvent(record, event)
      return merged === record ? record : { ...merged, detail: progressSummary(event) }
    }),
  }))

/** A batch stands for its installs: it shows only when it failed and none of them tells why. */
export const shownOperations = (operations: readonly OperationRecord[]): OperationRecord[] =>
  operations.filter(({ id, action, addonId, status }) => {
    if (action !== 'queue' || addonId !== 'queue') return true
    return status === 'error' && !operations.some((other) => other.parentOperationId === id && other.status === 'error')
  })
