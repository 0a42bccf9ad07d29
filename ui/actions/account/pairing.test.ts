import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { hub, initialState } from '../../state/hub-state'
import { accountStatusGeneration, applyAccountStatus } from './account-state'
import { abandonPairing, startPairing } from './pairing'

const connected = { status: 'connected', message: '' }
const code = (changes: object = {}) => ({
  deviceCode: 'first',
  userCode: 'ABCD-1234',
  verificationUri: 'https://www.talvena.example.com/hub',
  expiresAt: new Date(Date.now() + 600_000).toISOString(),
  intervalSeconds: 5,
  ...changes,
})
const refuse = () => Promise.reject(new Error('No network.'))
const pairing = () => hub.getState().pairing

let native: FakeNative
const polls = () => native.requests('poll_hub_pairing').length

beforeEach(() => {
  vi.useFakeTimers()
  hub.setState(initialState(), true)
  native = fakeNative({
    begin_hub_pairing: code(),
    open_hub_pairing_browser: null,
    cancel_hub_pairing: null,
    poll_hub_pairing: { status: 'pending', message: '' },
    get_hub_account_status: { status: 'disconnected', message: '' },
  })
})
afterEach(() => vi.useRealTimers())

test.each([
  [0, 2000],
  [5, 5000],
])('an interval of %i s polls every %i ms, and not at once', async (intervalSeconds, delayMs) => {
  native.answers.begin_hub_pairing = code({ intervalSeconds })
  await startPairing()
  await vi.advanceTimersByTimeAsync(delayMs - 1)
  expect(polls()).toBe(0)
  await vi.advanceTimersByTimeAsync(delayMs + 1)
  expect(polls()).toBe(2)
})

test('a pairing survives a browser that does not open and a failed poll, then links and syncs', async () => {
  fakeNative({ open_hub_pairing_browser: refuse, poll_hub_pairing: refuse })
  await startPairing()
  await vi.advanceTimersByTimeAsync(5000)
  expect(pairing()).toMatchObject({ phase: 'error', message: 'No network.', authorization: { deviceCode: 'first' } })
  expect(hub.getState().work.size).toBe(0)

  native.answers.poll_hub_pairing = { status: 'connected', message: '', account: connected }
  native.answers.sync_hub_installations = () => new Promise(() => undefined)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hub.getState()).toMatchObject({ hubAccount: connected, pairing: { phase: 'connected', authorization: null } })
  expect(polls()).toBe(2)
  expect(native.requests('sync_hub_installations')).toEqual([{ reason: 'pairing' }])
  expect(hub.getState().work).toContain('accountSync')
})

test('a browser that takes its time keeps nobody from cancelling', async () => {
  native.answers.open_hub_pairing_browser = () => new Promise(() => undefined)
  await startPairing()
  expect(hub.getState().work.size).toBe(0)
})

test('a status that was asked for before the pairing succeeded does not undo it', async () => {
  native.answers.poll_hub_pairing = { status: 'connected', message: '', account: { ...connected, deviceId: 'pc' } }
  await startPairing()
  const asked = accountStatusGeneration.current
  await vi.advanceTimersByTimeAsync(5000)
  applyAccountStatus({ status: 'disconnected', message: '' }, asked)
  expect(hub.getState().hubAccount.status).toBe('connected')
})

test('a code that has run out ends without a poll and is cancelled', async () => {
  native.answers.begin_hub_pairing = code({ expiresAt: new Date(Date.now() + 5000).toISOString() })
  await startPairing()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(pairing()).toMatchObject({ phase: 'expired', authorization: null })
  expect(native.commands().slice(2)).toEqual(['cancel_hub_pairing'])
})

test('a poll that answers after the cancel changes nothing', async () => {
  native.answers.poll_hub_pairing = () =>
    new Promise((resolve) => setTimeout(resolve, 1000, { status: 'connected', message: '', account: connected }))
  await startPairing()
  await vi.advanceTimersByTimeAsync(5000)
  await abandonPairing()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hub.getState()).toMatchObject({ hubAccount: { status: 'disconnected' }, pairing: { phase: 'idle' } })
  expect(polls()).toBe(1)
})

test('a cancel that comes too late shows the account as linked', async () => {
  await startPairing()
  native.answers.get_hub_account_status = connected
  await abandonPairing()
  expect(hub.getState()).toMatchObject({ hubAccount: connected, pairing: { phase: 'connected' } })
})

test('a code that arrives after the cancel is cancelled and never opened', async () => {
  await Promise.all([startPairing(), abandonPairing()])
  expect(native.requests('cancel_hub_pairing')).toMatchObject([{ deviceCode: 'first' }])
  expect(native.commands()).not.toContain('open_hub_pairing_browser')
  expect(pairing().authorization).toBeNull()
  expect(hub.getState().work.size).toBe(0)
})

test('a new pairing cancels the pending one and stops its polls', async () => {
  await startPairing()
  native.answers.begin_hub_pairing = code({ deviceCode: 'second' })
  await startPairing()
  await vi.advanceTimersByTimeAsync(5000)
  expect(native.requests('cancel_hub_pairing')).toMatchObject([{ deviceCode: 'first' }])
  expect(native.requests('poll_hub_pairing')).toMatchObject([{ deviceCode: 'second' }])
})
