// Detected Community folders, and add-ons signed for them; for tests.
import type { CommunityTarget, LogicalTarget, SelectedTarget } from '../../../bridge/records'
import { uuid } from '../../catalog/testing/documents'
import { targetOfFolder } from '../targets'

export const makeFolder = (
  logicalTarget: LogicalTarget,
  path: string,
  changes: Partial<CommunityTarget> = {},
): CommunityTarget => ({
  simulatorId: logicalTarget === 'msfs-2020-community' ? 'msfs-2020' : 'msfs-2024',
  logicalTarget,
  label: 'MSFS Steam UserCfg · Community',
  path,
  exists: true,
  source: 'user-cfg',
  targetToken: `token of ${path}`,
  ...changes,
})

export const msfs2020 = makeFolder('msfs-2020-community', '/sim/2020/Community')
/** Has the token of `makeEntry`. */
export const msfs2024 = makeFolder('msfs-2024-community', '/sim/2024/Community', { targetToken: 'token' })
export const community2024 = makeFolder('msfs-2024-community2024', '/sim/2024/Community2024')
export const allFolders = [msfs2020, msfs2024, community2024]

export const targetOf = (folder: CommunityTarget) => targetOfFolder(folder) as SelectedTarget

/** Contract members for `makeAddons` and `makeCards`. */
export const signedFor = (...folders: CommunityTarget[]) => ({
  targets: folders.map(({ logicalTarget }) => logicalTarget),
})
export const requiring = (...numbers: number[]) => ({
  dependencies: numbers.map((number) => ({
    id: `addon-${number}`,
    label: `Add-on ${number}`,
    kind: 'addon',
    required: true,
    note: '',
    addonId: uuid(number),
  })),
})
