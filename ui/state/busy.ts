import { hub, type Work } from './hub-state'

const changesFiles: Work[] = ['files', 'run', 'targetChoice', 'scan', 'cacheClearing', 'account']
const replacesHub: Work[] = ['releasePreparation', 'releaseInstallation']

/** What keeps an action from starting. */
const refusedDuring = {
  setup: [...changesFiles, ...replacesHub, 'list'],
  recovery: [...changesFiles, ...replacesHub, 'catalogLoad'],
  releaseCheck: [...replacesHub, 'releaseCheck'],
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
