// The simulators, and the folders of theirs that a publication can be signed for.
import * as v from 'valibot'
import type { LogicalTarget, SimulatorId } from '../../bridge/records'
import { list } from './values'

export const simulatorIds = ['msfs-2020', 'msfs-2024'] as const satisfies SimulatorId[]
export const simulatorNames = { 'msfs-2020': 'MSFS 2020', 'msfs-2024': 'MSFS 2024' } as const
export const logicalTargets = [
  'msfs-2020-community',
  'msfs-2024-community',
  'msfs-2024-community2024',
] as const satisfies LogicalTarget[]

const family = v.literal('microsoft-flight-simulator')
const simulator = v.variant('release', [
  v.object({ family, release: v.literal('2020'), installationRoot: v.literal('community') }),
  v.object({ family, release: v.literal('2024'), installationRoot: v.picklist(['community', 'community2024']) }),
])

/** What a signed document says an add-on runs in. */
export const compatibility = v.object({
  schemaVersion: v.literal('compatibility-1'),
  simulators: list(simulator, 1, 2),
})
export type Compatibility = v.InferOutput<typeof compatibility>

export const simulatorsOf = ({ simulators }: Compatibility): SimulatorId[] => [
  ...new Set(simulators.map(({ release }): SimulatorId => `msfs-${release}`)),
]

export const logicalTargetsOf = ({ simulators }: Compatibility): LogicalTarget[] =>
  simulators.map(({ release, installationRoot }) => `msfs-${release}-${installationRoot}` as LogicalTarget)

export const hasSameMembers = (left: readonly string[], right: readonly string[]): boolean =>
  new Set(left).size === new Set(right).size && left.every((value) => right.includes(value))
