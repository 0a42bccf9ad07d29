/** What the Hub does to its own files is recorded in the activity like the work on an add-on. */
import type { OperationRecord } from '../../rules/install/operation-record'
import { addOperation } from '../install/operations'

export const releaseRecord = (idPrefix: string) =>
  ({ id: `${idPrefix}-${Date.now()}`, addonId: 'hub-release', addonName: 'Talvena Hub', action: 'release' }) as const

/** A step that has already ended. */
export const recordReleaseStep = (
  idPrefix: string,
  outcome: Pick<OperationRecord, 'status' | 'message' | 'detail' | 'notifyOnSuccess'> & { addonName?: string },
): void => addOperation({ ...releaseRecord(idPrefix), ...outcome })
