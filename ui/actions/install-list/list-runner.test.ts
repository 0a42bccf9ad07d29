import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QueueItem, QueueTarget } from '../../bridge/records'
import type { CatalogAddon } from '../../rules/catalog/addon'
import type { InstallRoot } from '../../rules/install/destinations'
import { msfs2020, msfs2024, targetOf } from '../../rules/install/testing/folders'
import { toQueueTarget } from '../../rules/install-list/list-state'
import { type RunnerContext, type RunTotals, runInstallListItem } from './list-runner'

const item = { id: 'item', status: 'pending' } as QueueItem
const folders = [msfs2020, msfs2024]
const targets: QueueTarget[] = folders.map(targetOf).map(toQueueTarget)
const done: RunTotals = { completed: 1, failed: 0, cancelled: false }
const cancelled: RunTotals = { completed: 0, failed: 0, cancelled: true }
const failedFor = (message: string): RunTotals => ({ completed: 0, failed: 1, cancelled: false, failure: message })
const diskFull = failedFor('Insufficient disk space.')
const offline = failedFor('Download policy unavailable: network unavailable.')
const refused = new Error('Installation list changed. Refresh it before continuing.')
const simulatorRuns = () => Promise.reject(new Error('simulator_running: Close it.'))

type Changes = Partial<Omit<RunnerContext, 'queue'>> & { queue?: Partial<RunnerContext['queue']> }

/** A run into both simulators. `events` holds its installs and reports, in order. */
const start = (
  { queue, execute = async () => done, ...changes }: Changes = {},
  installed: string[] = [],
  listed = item,
) => {
  const events: string[] = []
  const holds = new Set(installed)
  const end = runInstallListItem(listed, {
    loadAddon: async () => ({}) as CatalogAddon,
    confirmTargets: async (_addon, offered) => offered,
    detectFolders: async () => folders,
    select: (_addon, folder) => ({ target: targetOf(folder) }) as InstallRoot,
    isCurrent: () => true,
    cancel: () => {},
    ...changes,
    execute: async (root, onInstalling) => {
      events.push(root.target.simulatorId)
      const totals = await execute(root, onInstalling)
      if (totals.completed) holds.add(root.target.simulatorId)
      return totals
    },
    queue: {
      preview: async () => ({ targets, requiresConfirmation: true, resumed: false }),
      claim: async () => ({ ...item, status: 'claimed', localTargets: targets }) as QueueItem,
      check: async (_id, token) =>
        folders.every(({ simulatorId, targetToken }) => holds.has(simulatorId) || (token && token !== targetToken)),
      ...queue,
      status: async (id, status, reasonCode) => {
        events.push(reasonCode ? `${status}:${reasonCode}` : status)
        return (await queue?.status?.(id, status, reasonCode)) ?? { ...item, status }
      },
    },
  })
  return { events, end }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each<[string, Changes, string, string[]?]>([
  ['both installs succeed', {}, 'downloading msfs-2020 msfs-2024 installing completed'],
  ['one folder holds it', {}, 'downloading msfs-2024 installing completed', ['msfs-2020']],
  ['both folders hold it', {}, 'completed', ['msfs-2020', 'msfs-2024']],
  [
    'the second install fails',
    { execute: async ({ target }) => (target.simulatorId === 'msfs-2020' ? done : diskFull) },
    'downloading msfs-2020 msfs-2024 blocked:insufficient_space',
  ],
  [
    'both simulators use one folder',
    { queue: { check: vi.fn().mockResolvedValue(true).mockResolvedValueOnce(false).mockResolvedValueOnce(false) } },
    'downloading msfs-2020 installing completed',
  ],
  [
    'a heartbeat gets no answer',
    {
      execute: async (_root, onInstalling) => {
        onInstalling()
        return done
      },
      queue: { status: vi.fn().mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('offline')) },
    },
    'downloading msfs-2020 installing msfs-2024 installing completed',
  ],
  ['the connection fails', { execute: async () => offline }, 'downloading msfs-2020 failed'],
  ['the user cancels', { execute: async () => cancelled }, 'downloading msfs-2020 cancelled:cancelled_by_user'],
  [
    'the registry does not confirm an install',
    { queue: { check: async () => false } },
    'downloading msfs-2020 blocked:installation_failed',
  ],
  ['a folder is gone', { detectFolders: async () => [msfs2024] }, 'blocked:target_unavailable'],
  ['a version under test is in the way', { select: () => 'conflict_detected' }, 'blocked:conflict_detected'],
  ['the version is no longer offered', { loadAddon: async () => undefined }, 'blocked:addon_unavailable'],
  ['the user postpones it', { confirmTargets: async () => undefined }, 'deferred'],
  ['the simulator runs at the claim', { queue: { claim: simulatorRuns } }, 'waiting-simulator'],
  ['the simulator starts after the claim', { queue: { check: simulatorRuns } }, 'waiting-simulator'],
  [
    'the simulator starts during the download',
    { execute: async () => failedFor('simulator_running: Close it.') },
    'downloading msfs-2020 waiting-simulator',
  ],
])('the service hears what became of an item when %s', async (_name, changes, expected, installed) => {
  const { events, end } = start(changes, installed)
  const result = await end.catch(() => 'failed')
  expect([...events, result].join(' ').trim()).toBe(expected)
  expect(vi.getTimerCount()).toBe(0)
})

test.each<[string, () => Promise<QueueItem>, isByUser: boolean]>([
  ['answered with another status', async () => ({ ...item, status: 'cancelled' }), true],
  ['refused', () => Promise.reject(refused), false],
  [
    'sent after a reading gave the claim up',
    () => Promise.reject(new Error('Installation claim is unavailable on this PC.')),
    false,
  ],
])(
  'a heartbeat that is %s cancels the install; one that gets no answer does not',
  async (_name, badAnswer, isByUser) => {
    const cancel = vi.fn()
    const status = vi.fn<RunnerContext['queue']['status']>()
    const { events, end } = start({
      queue: { status },
      execute: () => new Promise((resolve) => cancel.mockImplementation(() => resolve(cancelled))),
      cancel,
    })
    await vi.advanceTimersByTimeAsync(0)
    status.mockRejectedValueOnce(new Error('Installation list is unavailable offline.'))
    await vi.advanceTimersByTimeAsync(60_000)
    expect(cancel).not.toHaveBeenCalled()
    status.mockImplementationOnce(badAnswer)
    await vi.advanceTimersByTimeAsync(120_000)
    expect(await end).toBeUndefined()
    expect(cancel).toHaveBeenCalledExactlyOnceWith(isByUser)
    expect(events).toEqual(['downloading', 'msfs-2020', 'downloading', 'downloading', 'downloading'])
  },
)

test('a report that fails goes to the caller, and no other follows it', async () => {
  const { events, end } = start({ queue: { status: () => Promise.reject(new Error('offline')) } })
  await expect(end).rejects.toThrow()
  expect(events).toEqual(['downloading'])
})

test.each([
  [true, ['installing']], // the lease of what this PC has begun
  [false, []],
])('while the simulator runs, only a begun item keeps its lease (%s)', async (ownedByDevice, expected) => {
  const begun: QueueItem = { ...item, status: 'installing', ownedByDevice }
  const { events, end } = start({ queue: { claim: simulatorRuns } }, [], begun)
  expect([await end, events]).toEqual(['waiting-simulator', expected])
})
