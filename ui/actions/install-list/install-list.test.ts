import { expect, test, vi } from 'vitest'
import type { QueueItem, QueueState } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { msfs2024, targetOf } from '../../rules/install/testing/folders'
import { hub } from '../../state/hub-state'
import { isDiskMissing } from '../../state/library'
import { showNotice } from '../../state/navigation'
import { refreshInstallList, runInstallListPass } from './install-list'

const item: QueueItem = {
  id: 'i',
  addonId: 'a',
  addonVersionId: 'v',
  publicationId: 'p',
  title: 'Sterne 600',
  status: 'claimed',
  reasonCode: null,
  ownedByDevice: true,
  localTargets: [{ simulatorId: 'msfs2024', targetToken: 't' }],
}

test('an item that waits for a connection leaves an earlier error in place, and is tried at once when the user asks', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 500 }))
  const list = {
    device: { isPrimary: true, hasOtherPrimary: false },
    items: [item],
    localTargets: item.localTargets,
    localResumeIds: [],
  } as unknown as QueueState
  const native = fakeNative({
    get_hub_install_queue: list,
    preview_hub_install_queue_targets: { targets: [], requiresConfirmation: false, resumed: true },
    claim_hub_install_queue: item,
    check_hub_install_queue_target: false,
  })
  hub.setState({
    hubAccount: { status: 'connected', message: '', deviceId: 'd' },
    firstStartDecided: true,
    view: 'library',
  })
  showNotice('Le disque est plein.')
  await runInstallListPass()
  await vi.waitFor(() => expect(hub.getState().listNotes[item.id]?.problem).toBeTruthy())
  expect(hub.getState().notice?.message).toBe('Le disque est plein.')

  const claims = () => native.requests('claim_hub_install_queue').length
  await vi.waitFor(() => expect(hub.getState().work.size).toBe(0))
  await runInstallListPass()
  expect([claims(), hub.getState().work.size]).toEqual([1, 0])
  await refreshInstallList()
  await vi.waitFor(() => expect(claims()).toBe(2))

  await vi.waitFor(() => expect(hub.getState().work.size).toBe(0))
  const restarted = { ...item, status: 'pending', ownedByDevice: false }
  fakeNative({ get_hub_install_queue: { ...list, items: [restarted] } })
  await runInstallListPass()
  await vi.waitFor(() => expect(claims()).toBe(3))
})

test('a PC that was removed on the site says that its account must be reconnected', async () => {
  hub.setState({
    hubAccount: { status: 'connected', message: '', deviceId: 'd' },
    firstStartDecided: true,
    view: 'library',
    listError: '',
  })
  fakeNative({
    get_hub_install_queue: () => Promise.reject('hub-account-authorization-expired'),
    get_hub_account_status: { status: 'error', message: '', deviceId: 'd', lastSyncStatus: 'unauthorized' },
  })
  await runInstallListPass()
  expect(hub.getState()).toMatchObject({ hubAccount: { status: 'error' }, listError: '' })
  expect(hub.getState().notice?.message).toMatch(/^The account must be reconnected/)
})

test('refreshing the list finds out that the disk of its destination is missing', async () => {
  hub.setState({ selectedTargets: [targetOf(msfs2024)] })
  fakeNative({ get_installed_addons: [], detect_msfs_community_folders: [{ ...msfs2024, exists: false }] })
  await refreshInstallList()
  await vi.waitFor(() => expect(isDiskMissing(hub.getState())).toBe(true))
})
