import { hub, type Work } from './hub-state'

/** What keeps an action from starting. */
const refusedDuring = {
  setup: [
    'files',
    'run',
    'targetChoice',
    'scan',
    'cacheClearing',
    'account',
    'list',
    'releasePreparation',
    'releaseInstallation',
  ],
  recovery: [
    'files',
    'run',
    'targetChoice',
    'scan',
    'cacheClearing',
    'account',
    'catalogLoad',
    'releasePreparation',
    'releaseInstallation',
  ],
  releaseCheck: ['releaseCheck', 'releasePreparation', 'releaseInstallation'],
  cacheStatus: ['cacheClearing'],
} satisfies Record<string, Work[]>

/** Reads the state of this moment, so that two quick clicks cannot both start something. */
export const mayStart = (action: keyof typeof refusedDuring): boolean => {
  const { work } = hub.getState()
  return !refusedDuring[action].some((other) => work.has(other))
}

export const setWork = (kind: Work, underWay: boolean): void =>
  hub.setState(({ work }) => {
    const others = [...work].filter((other) => other !== kind)
    return { work: new Set(underWay ? [...others, kind] : others) }
  })
