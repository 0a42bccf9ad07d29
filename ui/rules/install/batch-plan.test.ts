import { beforeEach, expect, test } from 'vitest'
import type { CommunityTarget } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { type CatalogAddon, isUnhydratedCard } from '../catalog/addon'
import { makeCards, makeEntry } from '../catalog/testing/addons'
import type { Contract } from '../catalog/testing/documents'
import { type DownloadQueue, runHydratingPlan } from './batch-plan'
import { indexRegistryEntries } from './installations'
import { targetKey } from './targets'
import { msfs2020, msfs2024, requiring, signedFor, targetOf } from './testing/folders'

beforeEach(() => setLanguagePreference('fr'))

/** Add-ons are named by their position in `contracts`, from 1. */
type Scenario = {
  contracts: Partial<Contract>[]
  asked: number[]
  folders?: CommunityTarget[]
  installed?: number[]
  concurrency?: number | ((started: number) => number)
  failing?: number
  throwing?: number
  stoppedBy?: number
  unverifiable?: number
}

/** The log has "+1" for the start of add-on 1, "-1" for its end and "!1" for its refusal. Installs end in order. */
const play = async (scenario: Scenario) => {
  const { contracts, asked, folders = [msfs2024], installed = [], concurrency = 1 } = scenario
  const catalog = await makeCards(...contracts)
  const card = (number: number) => catalog[number - 1] as CatalogAddon
  if (scenario.unverifiable) Object.assign(card(scenario.unverifiable).catalogEntry ?? {}, { eligible: false })
  const entries = installed.map((number) => makeEntry(card(number)))
  const log: string[] = []
  const queues: DownloadQueue[] = []
  let started = 0
  let stopped = false
  const numberOf = ({ name }: CatalogAddon) => Number(name.split(' ')[1])
  const roots = folders.map(targetOf).flatMap((target) =>
    asked.map((number) => ({
      addon: card(number),
      target,
      targetKey: targetKey(target),
    })),
  )
  const totals = await runHydratingPlan(roots, {
    catalog,
    registry: () => indexRegistryEntries(entries),
    concurrency: () => (typeof concurrency === 'number' ? concurrency : concurrency(started)),
    isCancelled: () => stopped,
    onHydrated: () => undefined,
    onQueueChange: (queue) => queues.push(queue),
    onBlocked: (addon) => log.push(`!${numberOf(addon)}`),
    run: async ({ addon, target: { targetToken, simulatorId } }) => {
      const number = numberOf(addon)
      expect(isUnhydratedCard(addon)).toBe(false)
      started++
      log.push(`+${number}`)
      await new Promise(setImmediate)
      log.push(`-${number}`)
      if (number === scenario.throwing) throw new Error('Broken.')
      if (number === scenario.stoppedBy) stopped = true
      const ok = number !== scenario.failing && number !== scenario.stoppedBy
      if (ok) entries.push(makeEntry(addon, { targetToken, simulatorId }))
      return { ok, cancelled: number === scenario.stoppedBy }
    },
  })
  return { log: log.join(' '), totals, queues }
}

const plain = (count: number) => Array.from({ length: count }, () => ({}))
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
const three = { contracts: plain(3), asked: [1, 2, 3] }
const livery = { contracts: [requiring(2), {}, {}], asked: [1, 3] }

test.each<[string, Scenario, string, [completed: number, failed: number, cancelled?: true]]>([
  ['one at a time', three, '+1 -1 +2 -2 +3 -3', [3, 0]],
  ['two at a time', { ...three, concurrency: 2 }, '+1 +2 -1 +3 -2 -3', [3, 0]],
  ['a senseless limit means one', { ...three, concurrency: 2.5 }, '+1 -1 +2 -2 +3 -3', [3, 0]],
  [
    'a lowered limit applies to the next start',
    { ...three, concurrency: (started) => (started < 2 ? 2 : 1) },
    '+1 +2 -1 -2 +3 -3',
    [3, 0],
  ],
  ['a dependency is added and ends first', { ...livery, concurrency: 3 }, '+2 +3 -2 +1 -3 -1', [3, 0]],
  ['an installed dependency is left alone', { ...livery, installed: [2] }, '+1 -1 +3 -3', [2, 0]],
  ['a failed dependency does not block', { ...livery, failing: 2 }, '+2 -2 +1 -1 +3 -3', [2, 1]],
  [
    'an incompatible dependency does not block',
    { contracts: [requiring(2), signedFor(msfs2020)], asked: [1] },
    '!2 +1 -1',
    [1, 1],
  ],
  [
    'a refused add-on counts once',
    { contracts: [requiring(2), signedFor(msfs2020)], asked: [1, 2] },
    '!2 +1 -1',
    [1, 1],
  ],
  ['a cycle', { contracts: [requiring(2), requiring(1)], asked: [1], concurrency: 2 }, '+2 -2 +1 -1', [2, 0]],
  ['an installed add-on counts without running', { ...three, installed: [2] }, '+1 -1 +3 -3', [3, 0]],
  ['an exception is a refusal', { ...three, throwing: 1 }, '+1 -1 !1 +2 -2 +3 -3', [2, 1]],
  ['an unverifiable add-on', { ...three, unverifiable: 2 }, '!2 +1 -1 +3 -3', [2, 1]],
  ['a cancellation stops the rest', { ...three, stoppedBy: 2 }, '+1 -1 +2 -2', [1, 0, true]],
  ['what runs at a cancellation still counts', { ...three, concurrency: 2, stoppedBy: 1 }, '+1 +2 -1 -2', [1, 0, true]],
  ['a cancellation stops later chunks', { contracts: plain(10), asked: upTo(10), stoppedBy: 1 }, '+1 -1', [0, 0, true]],
  [
    'one add-on never runs on two targets at once',
    { contracts: [signedFor(msfs2020, msfs2024)], asked: [1], folders: [msfs2020, msfs2024], concurrency: 2 },
    '+1 -1 +1 -1',
    [2, 0],
  ],
])('%s', async (_, scenario, log, [completed, failed, cancelled = false]) => {
  expect(await play(scenario)).toMatchObject({ log, totals: { completed, failed, cancelled } })
})

test('ten downloads run at once although publications are loaded in chunks', async () => {
  const { queues } = await play({ contracts: plain(12), asked: upTo(12), concurrency: 10 })
  expect(queues.find(({ active }) => active === 10)?.pending.map(({ addonName }) => addonName)).toEqual([
    'Add-on 11',
    'Add-on 12',
  ])
  expect(queues.at(-1)).toEqual({ active: 0, pending: [] })
})
