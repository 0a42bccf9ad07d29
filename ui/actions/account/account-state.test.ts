import { beforeEach, expect, test } from 'vitest'
import type { HubAccountStatus } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { hub, initialState } from '../../state/hub-state'
import {
  accountStatusGeneration,
  applyAccountStatus,
  pairingGeneration,
  readAccount,
  syncInstallations,
} from './account-state'

const connected: HubAccountStatus = { status: 'connected', message: 'Lié.', deviceId: 'd' }
const account = () => hub.getState().hubAccount

beforeEach(() => hub.setState(initialState(), true))

test('a status asked for before a synchronisation gives way, but may complete the account', () => {
  const before = accountStatusGeneration.current
  applyAccountStatus({ status: 'connected', message: 'Nouveau.', deviceId: null }, before)
  accountStatusGeneration.next()
  applyAccountStatus({ ...connected, message: 'Ancien.' }, before)
  expect(account()).toEqual({ status: 'connected', message: 'Nouveau.', deviceId: 'd' })
  applyAccountStatus({ status: 'disconnected', message: 'Ancien.' }, before)
  expect(account().message).toBe('Nouveau.')
})

test.each([
  ['unauthorized', 'error'],
  ['offline', 'connected'],
])('a first synchronisation that ends as %s before the account was read leaves it linked', async (answer, status) => {
  let read = (_: HubAccountStatus) => {}
  fakeNative({
    get_hub_account_status: () => new Promise((resolve) => (read = resolve)),
    sync_hub_installations: { status: answer, message: 'Synchronisé ?' },
  })
  const reading = readAccount()
  await syncInstallations('startup')
  read(connected)
  await reading
  expect(account()).toMatchObject({ status, deviceId: 'd', lastSyncStatus: answer })
})

test('an account that cannot be read at the start says why', async () => {
  fakeNative({ get_hub_account_status: () => Promise.reject('Refusé.') })
  await readAccount()
  expect(hub.getState()).toMatchObject({ accountLoaded: true, hubAccount: { status: 'error', message: 'Refusé.' } })
})

test.each([
  [
    { status: 'synced', message: 'À jour.', sequence: 7, acceptedAt: 't' },
    { lastSyncStatus: 'ok', lastSyncAt: 't', nextSequence: 8 },
  ],
  [
    { status: 'unauthorized', message: 'Reconnectez.' },
    { status: 'error', lastSyncStatus: 'unauthorized' },
  ],
  [
    { status: 'offline', message: 'Hors ligne.' },
    { status: 'connected', lastSyncStatus: 'offline' },
  ],
  [
    { status: 'strange', message: '?' },
    { status: 'connected', lastSyncStatus: 'error' },
  ],
  [{ status: 'disconnected', message: 'Aucun.' }, connected],
])('after an install, the answer %j shows in the account', async (result, shown) => {
  hub.setState({ hubAccount: connected })
  fakeNative({ sync_hub_installations: result })
  await syncInstallations('install')
  expect(account()).toMatchObject(shown)
})

test.each([
  ['startup', 'error'], // also what the user asks for
  ['install', undefined],
] as const)(
  'a synchronisation for “%s” that the service fails leaves the status %s',
  async (reason, lastSyncStatus) => {
    hub.setState({ hubAccount: connected })
    fakeNative({ sync_hub_installations: () => Promise.reject('Talvena installation snapshot returned HTTP 503.') })
    await syncInstallations(reason)
    expect(account()).toEqual({ ...connected, lastSyncStatus })
  },
)

test('drops the answer when a pairing began meanwhile', async () => {
  hub.setState({ hubAccount: connected })
  fakeNative({ sync_hub_installations: { status: 'unauthorized', message: 'Ancien.' } })
  const sync = syncInstallations('install')
  pairingGeneration.next()
  await sync
  expect(account()).toEqual(connected)
})
