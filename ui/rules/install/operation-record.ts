import type { InstallProgressEvent } from '../../bridge/records'
import type { PendingTransfer } from './pending-transfers'

export type OperationAction =
  'install' | 'update' | 'repair' | 'uninstall' | 'review' | 'adopt' | 'queue' | 'scan' | 'resolve' | 'link' | 'release'

export type OperationRecord = {
  /** For installs also the id of the native operation. */
  id: string
  parentOperationId?: string
  addonId: string
  addonName: string
  simulatorLabel?: string
  action: OperationAction
  channel?: 'public' | 'private'
  candidateId?: string
  accountScopeKey?: string
  /** An 'uninstall' that ends a reviewer's test and brings the previous version back. */
  isAbandon?: boolean
  status: 'running' | 'done' | 'error' | 'cancelled'
  canCancel?: boolean
  cancelRequested?: boolean
  paused?: boolean
  pausePending?: boolean
  message: string
  /** Technical, for support. */
  detail?: string
  /** Where it has set files aside. */
  quarantinePaths?: readonly string[]
  transfer?: InstallProgressEvent
  /** Listed among the downloads to resume if this install is cut off while it downloads. */
  pendingTransfer?: PendingTransfer
  startedAt: number
  completedAt?: number
  notifyOnSuccess?: boolean
}

export type NewOperation = Omit<OperationRecord, 'startedAt' | 'completedAt'>

const installKinds = new Set<OperationAction>(['install', 'update', 'repair', 'uninstall', 'review'])

/** Only these have a channel, steps, a percentage and a pause. */
export const isInstallKind = ({ action }: Pick<OperationRecord, 'action'>): boolean => installKinds.has(action)

export const isRunning = ({ status }: OperationRecord): boolean => status === 'running'

export const canCancel = (record: OperationRecord): boolean =>
  isRunning(record) && record.canCancel === true && !record.cancelRequested

/** Whether the download can be paused, or resumed, right now. */
export const canPause = (record: OperationRecord): boolean =>
  canCancel(record) &&
  isInstallKind(record) &&
  !record.pausePending &&
  (record.paused === true || record.transfer?.stage === 'download')

/** A batch stands for its installs: it shows when it left something out, or failed and none of them tells why. */
export const shownOperations = (operations: readonly OperationRecord[]): OperationRecord[] =>
  operations.filter(({ id, action, addonId, status, notifyOnSuccess }) => {
    if (action !== 'queue' || addonId !== 'queue' || notifyOnSuccess) return true
    return status === 'error' && !operations.some((other) => other.parentOperationId === id && other.status === 'error')
  })
