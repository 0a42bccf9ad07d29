import { expect, test, vi } from 'vitest'
import type { InstallStage, QueueItem } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { makeAddons } from '../../rules/catalog/testing/addons'
import { buildDestinationOptions, type InstallRoot, installRootsFor } from '../../rules/install/destinations'
import { operationMessage } from '../../rules/install/progress'
import { msfs2024, signedFor } from '../../rules/install/testing/folders'
import { hub, initialState } from '../../state/hub-state'
import { receiveProgress } from '../install/operations'
import { duringRun } from '../install/run'
import { runInstallListPass } from './install-list'
import { runnerContextFor } from './list-context'
import type { RunnerContext } from './list-runner'

/** A context for an item whose install ends as given. */
const prepare = async (install: (request: { operationId: string }) => unknown) => {
  hub.setState(initialState(), true)
  const addons = await makeAddons(signedFor(msfs2024))
  const [root] = installRootsFor(buildDestinationOptions(addons, [msfs2024], new Map())) as [InstallRoot]
  hub.setState({ catalogItems: addons })
  fakeNative({
    detect_msfs_community_folders: [msfs2024],
    cancel_install_operation: true,
    install_addon_package: install,
  })
  const context = runnerContextFor({ id: 'i', addonId: root.addon.id } as QueueItem, () => true)
  return { context, execute: (isInstalling = () => {}) => duringRun(() => context.execute(root, isInstalling)) }
}

test('a new try counts as installing only once its own download is over', async () => {
  const isInstalling = vi.fn()
  const seen: number[] = []
  const { execute } = await prepare(({ operationId }) => {
    for (const stage of ['download', 'extract'] satisfies InstallStage[]) {
      receiveProgress({ operationId, packageName: '', stage, progress: 1, message: stage })
      seen.push(isInstalling.mock.calls.length)
    }
    throw new Error('network unavailable')
  })
  await execute(isInstalling)
  await execute(isInstalling)
  expect(seen).toEqual([0, 1, 1, 2])
})

const cancelled = 'Operation cancelled by user.'
test.each<[string, (context: RunnerContext) => void, string, RegExp]>([
  ['the simulator was started', () => {}, 'simulator_running: Close it.', /^Waiting for Microsoft Flight Simulator/],
  ['its lease was lost', ({ cancel }) => cancel(false), cancelled, /^The Hub will resume/],
  ['it was cancelled on the site', ({ cancel }) => cancel(true), cancelled, /^Operation cancelled/],
])('the activity says what becomes of an install that ended because %s', async (_, interrupt, failure, message) => {
  const { context, execute } = await prepare(() => {
    interrupt(context)
    throw new Error(failure)
  })
  await execute()
  expect(hub.getState().operations.map(operationMessage)).toEqual([expect.stringMatching(message)])
  expect(hub.getState().notice).toBeNull()
})

test.each([
  ['cancelled', [{ id: 'i', status: 'cancelled' }]],
  ['removed', []],
])('an install that waits for the simulator has ended once its item is %s on the site', async (_, items) => {
  const { execute } = await prepare(() => Promise.reject('simulator_running: Close it.'))
  await execute()
  const hubAccount = { status: 'connected', message: '', deviceId: 'd' } as const
  hub.setState({ hubAccount, firstStartDecided: true, view: 'library' })
  fakeNative({ get_hub_install_queue: { device: {}, items, localTargets: [] } })
  await runInstallListPass()
  expect(hub.getState().operations.map(operationMessage)).toEqual([expect.stringMatching(/^Operation cancelled/)])
})
