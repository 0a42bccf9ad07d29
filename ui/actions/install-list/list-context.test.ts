import { expect, test, vi } from 'vitest'
import type { InstallStage, QueueItem } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { makeAddons } from '../../rules/catalog/testing/addons'
import { buildDestinationOptions, type InstallRoot, installRootsFor } from '../../rules/install/destinations'
import { msfs2024, signedFor } from '../../rules/install/testing/folders'
import { hub } from '../../state/hub-state'
import { receiveProgress } from '../install/operations'
import { duringRun } from '../install/run'
import { runnerContextFor } from './list-context'

test('a new try counts as installing only once its own download is over', async () => {
  const addons = await makeAddons(signedFor(msfs2024))
  const [root] = installRootsFor(buildDestinationOptions(addons, [msfs2024], new Map())) as [InstallRoot]
  hub.setState({ catalogItems: addons })
  const isInstalling = vi.fn()
  const seen: number[] = []
  fakeNative({
    detect_msfs_community_folders: [msfs2024],
    install_addon_package: ({ operationId }: { operationId: string }) => {
      for (const stage of ['download', 'extract'] satisfies InstallStage[]) {
        receiveProgress({ operationId, packageName: '', stage, progress: 1, message: stage })
        seen.push(isInstalling.mock.calls.length)
      }
      throw new Error('network unavailable')
    },
  })
  const context = runnerContextFor({ id: 'i', addonId: root.addon.id } as QueueItem, () => true)
  await duringRun(() => context.execute(root, isInstalling))
  await duringRun(() => context.execute(root, isInstalling))
  expect(seen).toEqual([0, 1, 1, 2])
})
