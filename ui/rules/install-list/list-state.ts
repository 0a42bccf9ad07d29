/** Whether this PC may work on the account's install list, and on which item. */
import type {
  QueueItem,
  QueueSimulatorId,
  QueueState,
  QueueTarget,
  SelectedTarget,
  SimulatorId,
} from '../../bridge/records'
import { errorText } from '../../lib/text-rules'
import type { CatalogAddon } from '../catalog/addon'
import type { Retry } from './retry'

/** What this PC keeps of an item until the list starts over. */
export type ItemNotes = {
  /** The user has postponed the choice of simulators. */
  isDeferred?: boolean
  /** Why the last pass could not go on with it, for the user. */
  problem?: string
  /** What the user chose, so that the question is not repeated while the item waits for the simulator to close. */
  confirmed?: { fingerprint: string; targets: readonly QueueTarget[] }
  retry?: Retry
  /** The record of its last install says that the Hub will go on with it. */
  willResume?: boolean
}

/** By item id. */
export type ListNotes = Readonly<Record<string, ItemNotes>>

export const toQueueTarget = ({ simulatorId, targetToken }: SelectedTarget): QueueTarget => ({
  simulatorId: simulatorId === 'msfs-2024' ? 'msfs2024' : 'msfs2020',
  targetToken,
})

export const fromQueueSimulator = (id: QueueSimulatorId): SimulatorId => (id === 'msfs2024' ? 'msfs-2024' : 'msfs-2020')

export const isSameDestination = (a: QueueTarget, b: QueueTarget): boolean =>
  a.simulatorId === b.simulatorId && a.targetToken === b.targetToken

/** Equal for the same destinations in any order. */
export const destinationsKey = (targets: readonly QueueTarget[]): string =>
  JSON.stringify(targets.map(({ simulatorId, targetToken }) => `${simulatorId}:${targetToken}`).sort())

export const isInProgress = ({ status }: QueueItem): boolean =>
  ['claimed', 'downloading', 'installing'].includes(status)

export const installListReady = ({ device, localTargets, localResumeIds }: QueueState, item?: QueueItem): boolean =>
  device.isPrimary && (localTargets.length > 0 || (item ? localResumeIds.includes(item.id) : localResumeIds.length > 0))

export const installListSetupNeeded = ({ device, localSetupRequired, localTargets }: QueueState): boolean =>
  !device.hasOtherPrimary && localSetupRequired && localTargets.length === 0

export const isHandledElsewhere = ({ device }: QueueState): boolean => device.hasOtherPrimary && !device.isPrimary

/** What this PC has begun comes first. */
export const nextInstallListItem = (items: readonly QueueItem[]): QueueItem | undefined =>
  items.find((item) => item.ownedByDevice && isInProgress(item)) ??
  items.find((item) => item.ownedByDevice && item.status === 'pending' && item.reasonCode === 'lease_expired') ??
  items.findLast(({ status }) => status === 'pending')

export const findQueuedAddon = (addons: readonly CatalogAddon[], item: QueueItem): CatalogAddon | undefined =>
  addons.find(
    ({ id, creatorAddonVersionId, creatorPublicationId }) =>
      id === item.addonId &&
      creatorAddonVersionId === item.addonVersionId &&
      creatorPublicationId === item.publicationId,
  )

/** The service has taken the item away, or the lease has run out without an answer. */
export const isClaimLost = (failure: unknown): boolean =>
  /Installation list changed|Queue claim or destination expired|claim (?:is )?unavailable/.test(errorText(failure))

const passing = [
  // no answer
  /network unavailable|list is unavailable offline|temporarily unavailable|connection was interrupted|before a response was received|ended before its expected size|returned an error: 5|HTTP (?:[235]\d\d|40[13]|429)|authorization-expired|Unable to (?:refresh the signed catalog|fetch the Creator document|read Talvena account response)|Catalogue indisponible/i,
  // an unreadable one, such as the login page of a network
  /unexpected redirect|match its signed size|resume range|refused partial resume|account response (?:is invalid|exceeds)|returned a web page|Compact catalog changed/i,
  // no ticket for the download
  /public download ticket|download (?:broker returned no|ticket unavailable|policy)|invalid download identity|connected download account|hub-clock-out-of-sync|hub-download-ticket-/i,
]

/** Trying again later may be enough. */
export const mayPass = (failure: unknown): boolean =>
  isClaimLost(failure) || passing.some((words) => words.test(errorText(failure)))

/** For a failure that does not pass by itself. */
const reasonRules: [RegExp, string][] = [
  [/(?:Package download returned an error:|download broker returned HTTP) (?:404|410)/, 'addon_unavailable'],
  [/Package download returned an error|download broker/, 'download_failed'],
  [/insufficient|espace|no space left/i, 'insufficient_space'],
  [/conflict|conflit/i, 'conflict_detected'],
  [/simulator_running/i, 'simulator_running'],
  [/target|destination/i, 'target_unavailable'],
  [/publication|catalog/i, 'addon_unavailable'],
]

export const queueReasonFromError = (failure: unknown): string =>
  reasonRules.find(([words]) => words.test(errorText(failure)))?.[1] ?? 'installation_failed'
