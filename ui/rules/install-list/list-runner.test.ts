import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QueueItem, QueueTarget } from '../../bridge/records'
import type { CatalogAddon } from '../catalog/addon'
import type { InstallRoot } from '../install/destinations'
import { msfs2020, msfs2024, targetOf } from '../install/testing/folders'
import { type RunnerContext, type RunTotals, runInstallListItem } from './list-runner'
import { toQueueTarget } from './list-state'

const item = { id: 'item', status: 'pending' } as QueueItem
const folders = [msfs2020, msfs2024]
const targets: QueueTarget[] = folders.map(targetOf).map(toQueueTarget)
const done: RunTotals = { completed: 1, failed: 0, cancelled: false }
const cancelled: RunTotals = { completed: 0, failed: 0, cancelled: true }
const failed: RunTotals = { completed: 0, failed: 1, cancelled: false, reasonCode: 'insufficient_space' }
const simulatorRuns = () => Promise.reject(new Error('simulator_running: Close it.'))

type Changes = Partial<Omit<RunnerContext, 'queue'>> & { queue?: Partial<RunnerContext['queue']> }

/** A run into both simulators. `events` holds its installs and reports, in order. */
const start = ({ queue, execute = async () => done, ...changes }: Changes = {}, installed: string[] = []) => {
  const events: string[] = []
  const holds = new Set(installed)
  const end = runInstallListItem(item, {
    loadAddon: async () => ({}) as CatalogAddon,
    confirmTargets: async (_addon, offered) => offered,
    candidates: async () => folders,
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
    { execute: async ({ target }) => (target.simulatorId === 'msfs-2020' ? done : failed) },
    'downloading msfs-2020 msfs-2024 blocked:insufficient_space',
  ],
  ['the user cancels', { execute: async () => cancelled }, 'downloading msfs-2020 cancelled:cancelled_by_user'],
  [
    'the registry does not confirm an install',
    { queue: { check: async () => false } },
    'downloading msfs-2020 blocked:installation_failed',
  ],
  ['a folder is gone', { candidates: async () => [msfs2024] }, 'blocked:target_unavailable'],
  ['the version is no longer offered', { loadAddon: async () => undefined }, 'blocked:addon_unavailable'],
  ['the user postpones it', { confirmTargets: async () => undefined }, 'deferred'],
  ['the simulator runs at the claim', { queue: { claim: simulatorRuns } }, 'waiting-simulator'],
  ['the simulator starts after the claim', { queue: { check: simulatorRuns } }, 'waiting-simulator'],
])('the service hears what became of an item when %s', async (_name, changes, expected, installed) => {
  const { events, end } = start(changes, installed)
  const result = await end
  expect([...events, result].join(' ').trim()).toBe(expected)
  expect(vi.getTimerCount()).toBe(0)
})

test.each([
  ['is answered with another status', async () => ({ ...item, status: 'cancelled' }) as QueueItem],
  ['fails', () => Promise.reject(new Error('offline'))],
])('a heartbeat that %s cancels the install, which ends as an expired lease', async (_name, badAnswer) => {
  let cancel = () => {}
  const status = vi.fn<RunnerContext['queue']['status']>()
  const { events, end } = start({
    queue: { status },
    execute: () =>
      new Promise((resolve) => {
        cancel = () => resolve(cancelled)
      }),
    cancel: () => cancel(),
  })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(events).toEqual(['downloading', 'msfs-2020', 'downloading'])
  status.mockImplementationOnce(badAnswer)
  await vi.advanceTimersByTimeAsync(120_000)
  await end
  expect(events.slice(3)).toEqual(['downloading', 'blocked:lease_expired'])
})

test('a report that fails goes to the caller, and no other follows it', async () => {
  const { events, end } = start({ queue: { status: () => Promise.reject(new Error('offline')) } })
  await expect(end).rejects.toThrow()
  expect(events).toEqual(['downloading'])
})
