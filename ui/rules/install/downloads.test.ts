import { expect, test } from 'vitest'
import type { HubAccountStatus } from '../../bridge/records'
import { uuid } from '../catalog/testing/documents'
import {
  downloadPlans,
  downloadPlanUnavailable,
  effectiveDownloadConcurrency,
  effectiveDownloadPlan,
  parseConcurrency,
} from './download-plan'
import { parsePendingTransfers } from './pending-transfers'

const { korva, member } = downloadPlans

test.each<[string, Partial<HubAccountStatus>, string, number, boolean]>([
  ['Korva', { downloadPolicy: korva }, 'korva', 5, false],
  ['a member', { downloadPolicy: member }, 'member', 1, false],
  ['Korva with a rate', { downloadPolicy: { ...korva, maxBytesPerSecond: 1 } }, 'guest', 1, true],
  ['no policy', {}, 'guest', 1, true],
  ['a revoked PC', { downloadPolicy: korva, lastSyncStatus: 'unauthorized' }, 'guest', 1, false],
  ['disconnected', { downloadPolicy: korva, status: 'disconnected' }, 'guest', 1, false],
  ['policies off', { downloadPolicy: korva, downloadPolicyEnabled: false }, 'guest', 1, false],
])('the plan of %s, with a preference of 5', (_, changes, tier, concurrency, unavailable) => {
  const account: HubAccountStatus = { status: 'connected', message: '', downloadPolicyEnabled: true, ...changes }
  expect(effectiveDownloadPlan(account).tier).toBe(tier)
  expect(effectiveDownloadConcurrency(account, 5)).toBe(concurrency)
  expect(downloadPlanUnavailable(account)).toBe(unavailable)
})

test('a concurrency is a whole number of at least 1', () => {
  expect([' 12 ', 1].map(parseConcurrency)).toEqual([12, 1])
  expect(['0', '2.5', '-1', '1e3', '', null, '9'.repeat(20)].filter(parseConcurrency)).toEqual([])
})

const day = 24 * 60 * 60_000
const now = 100 * day
const transfer = (number: number, changes = {}) => ({
  key: `${uuid(number)}:msfs-2024:msfs-2024-community`,
  addonId: uuid(number),
  addonVersionId: uuid(2),
  publicationId: uuid(3),
  name: 'Altiport',
  version: '1.0.0',
  simulatorId: 'msfs-2024',
  logicalTarget: 'msfs-2024-community',
  savedAt: now,
  ...changes,
})

test.each([
  { savedAt: now - 31 * day },
  { savedAt: now + 301_000 },
  { key: 'another' },
  { publicationId: 'none' },
  { name: 'Two\nlines' },
  { simulatorId: 'msfs-2020', key: `${uuid(1)}:msfs-2020:msfs-2024-community` },
])('a stored transfer with %o is dropped, and the others stay', (wrong) => {
  expect(parsePendingTransfers([transfer(1, wrong), null, transfer(4)], now)).toEqual([transfer(4)])
})

test('only the first 64 stored transfers are read, one for each key', () => {
  const later = transfer(0, { version: '2' })
  const read = parsePendingTransfers(
    [transfer(0), later, ...Array.from({ length: 70 }, (_, index) => transfer(index + 1))],
    now,
  )
  expect([read.length, read[0]]).toEqual([63, later])
})
