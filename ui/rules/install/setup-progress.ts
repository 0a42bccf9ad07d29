import { readStored, writeStored } from '../../lib/storage'

export const setupSteps = ['welcome', 'account', 'simulators', 'ready'] as const
const statuses = ['started', 'deferred', 'complete'] as const
export type SetupStep = (typeof setupSteps)[number]
type SetupStatus = (typeof statuses)[number]
export type SetupProgress = { status: SetupStatus; step: SetupStep }

const storageKey = 'talvena-hub-setup-v1'
let lastWritten: SetupProgress | undefined

/** How far the wizard got; what this run wrote when the storage holds nothing valid. */
export const readSetupProgress = (): SetupProgress | undefined => {
  try {
    const { schema, status, step } = JSON.parse(readStored(storageKey) ?? 'null')
    if (schema === 1 && statuses.includes(status) && setupSteps.includes(step)) return { status, step }
  } catch {
    // as if it was never stored
  }
  return lastWritten
}

export const writeSetupProgress = (status: SetupStatus, step: SetupStep): void => {
  lastWritten = { status, step }
  writeStored(storageKey, JSON.stringify({ schema: 1, status, step }))
}
