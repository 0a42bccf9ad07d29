/** Which actions must not overlap. The flags are read and set synchronously, so two quick clicks cannot both start. */
import { translate } from '../i18n/translate'
import { isRunning } from '../rules/install/operation-record'
import { type HubState, hub, useHub, type Work } from './hub-state'
import { showNotice } from './navigation'

const replacesHub: Work[] = ['releasePreparation', 'releaseInstallation']
/** An open question about simulators counts as work under way. */
type Obstacle = Work | 'targetChoice'
/** Each of these excludes all the others. */
const exclusive: Work[] = ['files', 'run', 'scan', 'review', 'cacheClearing', ...replacesHub]
const exclusiveOrChoice: Obstacle[] = [...exclusive, 'targetChoice']
const anyChange: Obstacle[] = [...exclusiveOrChoice, 'account', 'list']

/** What keeps an action from starting. */
const refusedDuring = {
  install: exclusive,
  /** Whatever else changes Community, or must not meet such a change: batches, scans, adoptions, a reviewer's test. */
  folderChange: exclusiveOrChoice,
  uninstall: anyChange,
  /** The library's buttons. */
  maintenance: anyChange,
  linkInstall: anyChange,
  resume: [...anyChange, 'resume'],
  chooseSimulators: [...exclusive, 'listRequest'],
  listTargets: [...exclusiveOrChoice, 'listRequest'],
  listRun: [...exclusiveOrChoice, 'listRequest'],
  disconnect: [...anyChange, 'accountSync'],
  hubFileChange: [...exclusiveOrChoice, 'releaseCheck'],
  setup: [...anyChange, 'listRequest'],
  recovery: [...anyChange, 'catalogLoad'],
  releaseCheck: [...replacesHub, 'releaseCheck'],
  cacheStatus: ['cacheClearing'],
} satisfies Record<string, Obstacle[]>

type Action = keyof typeof refusedDuring

export const mayStart = (action: Action, state: Pick<HubState, 'work' | 'targetChoice'> = hub.getState()): boolean =>
  !refusedDuring[action].some((other: Obstacle) =>
    other === 'targetChoice' ? state.targetChoice !== null : state.work.has(other),
  )

export const useMayStart = (action: Action): boolean => useHub((state) => mayStart(action, state))

export const setWork = (kind: Work, underWay: boolean): void =>
  hub.setState(({ work }) => {
    const others = [...work].filter((other) => other !== kind)
    return { work: new Set(underWay ? [...others, kind] : others) }
  })

/** Holds the flags while the job runs, however it ends. */
export const during = async <Answer>(kinds: readonly Work[], job: () => Promise<Answer>): Promise<Answer> => {
  for (const kind of kinds) setWork(kind, true)
  try {
    return await job()
  } finally {
    for (const kind of kinds) setWork(kind, false)
  }
}

export const blockedNotice = (): string =>
  translate('Une opération est en cours. Attendez sa fin pour lancer une autre installation.')

/** An operation on this add-on is running. Several add-ons can be busy at once. */
export const isAddonBusy = ({ operations }: Pick<HubState, 'operations'>, addonId: string): boolean =>
  operations.some((record) => record.addonId === addonId && isRunning(record))

/** The settings offer no change of simulators, account or caches meanwhile. */
export const isInstallationBusy = (state: HubState): boolean =>
  !mayStart('setup', state) || state.operations.some(isRunning)

/** The account was just linked: what the service has not told yet is no failure. */
export const isFirstSync = ({ hubAccount, work }: HubState): boolean =>
  work.has('accountSync') && !hubAccount.lastSyncStatus

/** Before clearing a cache or updating the Hub. True when other work forbids it; the user was told why. */
export const refuseHubFileChange = (): boolean => {
  if (mayStart('hubFileChange') && !hub.getState().operations.some(isRunning)) return false
  showNotice(translate('Attendez la fin de l’opération en cours avant de modifier les fichiers du Hub.'))
  return true
}
