/** Versions under review: which are shown, and where the test of each stands. */
import type { HubReviewCandidate, NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { normalizeSearchText, wordMatcher } from '../../lib/text-rules'
import { friendlyOperationError } from '../install/friendly-errors'
import { privateCandidateIdOf } from '../install/installations'
import type { OperationRecord } from '../install/operation-record'
import { stageLabel, stagePercent } from '../install/progress'
import { matchesTarget, simulatorLabel, targetOfInstallation } from '../install/targets'

/** The answer of a test phase, or the state of a test that was read back. */
export type CandidateResult = { status: string; message: string; lifecycleChecks: string[]; repairNeeded?: boolean }

export type CandidateFilters = { query: string; type: string; simulator: string }
export const noCandidateFilters: CandidateFilters = { query: '', type: 'all', simulator: 'all' }

export const filterPrivateCandidates = (
  candidates: readonly HubReviewCandidate[],
  { query, type, simulator }: CandidateFilters,
): HubReviewCandidate[] => {
  const matches = wordMatcher(query)
  return candidates.filter(({ addon, presentation }) => {
    const simulators: string[] = presentation?.compatibility ?? []
    const longNames = simulators.map((id) => id.replace('msfs-', 'Microsoft Flight Simulator '))
    const words = [addon.title, addon.version, presentation?.summary, presentation?.author, ...simulators, ...longNames]
    return (
      matches(normalizeSearchText(words.join(' '))) &&
      (type === 'all' || presentation?.type === type) &&
      (simulator === 'all' || simulators.includes(simulator))
    )
  })
}

const identityOf = ({ candidateId, revisionId, addon, package: { sha256 } }: HubReviewCandidate) =>
  JSON.stringify([candidateId, revisionId, addon.id, addon.versionId, addon.version, sha256])

export const isSameCandidate = (a: HubReviewCandidate, b: HubReviewCandidate): boolean =>
  identityOf(a) === identityOf(b)

/** The entry is an installation of exactly this candidate, in a known folder. */
export const isInstallationOf = (candidate: HubReviewCandidate, entry: NativeRegistryEntry): boolean =>
  privateCandidateIdOf(entry) === candidate.candidateId &&
  entry.addonId === candidate.addon.id &&
  entry.creatorAddonVersionId === candidate.addon.versionId &&
  entry.version === candidate.addon.version &&
  entry.sourceChecksum === `sha256-${candidate.package.sha256}` &&
  targetOfInstallation(entry) !== undefined

const isOn = (entry: NativeRegistryEntry, target: SelectedTarget | null): boolean => {
  const own = targetOfInstallation(entry)
  return own !== undefined && target !== null && matchesTarget(target, own)
}

const runningLabels: Partial<Record<OperationRecord['action'], string>> = {
  uninstall: 'Désinstallation en cours',
  repair: 'Réparation en cours',
  review: 'Validation en cours',
}

const badgeOfOperation = (operation: OperationRecord | undefined) => {
  if (operation?.status === 'error') return { tone: 'error', label: translate('Opération interrompue') }
  if (operation?.status === 'cancelled') return { tone: 'warning', label: translate('Opération annulée') }
  if (operation?.status !== 'running') return undefined
  const own = operation.cancelRequested ? 'Annulation en cours…' : runningLabels[operation.action]
  return { tone: 'moving', label: own ? translate(own) : stageLabel(operation.transfer?.stage) }
}

/** What a test that is neither installed nor over waits for. */
const waitOf = ({ status, message }: CandidateResult): string => {
  if (status === 'receipt-pending')
    return translate('Le test est terminé, mais Talvena n’a pas encore reçu sa validation.')
  if (status !== 'recovery-pending') return ''
  // Nothing is in its way: it is under way, or its disk was away when the Hub started.
  const advice = translate('Si elle ne reprend pas, choisissez « Abandonner et restaurer l’état précédent ».')
  return `${translate('Restauration interrompue.')} ${friendlyOperationError(message) ?? advice}`
}

type Known = {
  result?: CandidateResult
  /** Newest first. */
  operations: readonly OperationRecord[]
  target: SelectedTarget | null
  installations: Iterable<NativeRegistryEntry>
}

export const privateCatalogState = (
  candidate: HubReviewCandidate,
  { result, operations, target, installations }: Known,
) => {
  const operation = operations.find(({ candidateId }) => candidateId === candidate.candidateId)
  const entries = [...installations].filter((entry) => isInstallationOf(candidate, entry))
  const onTarget = entries.find((entry) => isOn(entry, target))
  const registered = onTarget ?? entries[0]
  const installed = result?.status === 'installed-for-test'
  const repairNeeded = installed && result.repairNeeded === true
  const wait = result ? waitOf(result) : ''
  /** The registry has it, but no test on the selected target is known. */
  const unverified = installed || wait ? undefined : registered
  const installedLabel = translate`Installé dans ${simulatorLabel(registered?.simulatorId)}`

  const restingBadge = () => {
    if (wait) return { tone: 'warning', label: translate('En attente') }
    if (unverified) return { tone: '', label: onTarget ? translate('Vérification nécessaire') : installedLabel }
    if (repairNeeded) return { tone: 'warning', label: translate('À réparer') }
    return installed ? { tone: 'ok', label: translate('Installé') } : { tone: '', label: translate('Disponible') }
  }
  const running = operation?.status === 'running'
  return {
    ...(badgeOfOperation(operation) ?? restingBadge()),
    percent: running ? stagePercent(operation) : undefined,
    result,
    operation,
    running,
    interrupted: operation?.status === 'error' || operation?.status === 'cancelled',
    installed,
    wait,
    passed: candidate.testStatus === 'passed' || result?.status === 'passed',
    unverified,
    onTarget,
    installedLabel,
  }
}

export type CandidateState = ReturnType<typeof privateCatalogState>

export const statusText = ({ label, percent }: CandidateState): string =>
  percent === undefined ? label : `${label} · ${translate`${percent} %`}`

export const primaryScreenshot = ({ presentation }: HubReviewCandidate) =>
  presentation?.screenshots.find(({ isPrimary }) => isPrimary) ?? presentation?.screenshots[0]

export const isImageDataUrl = (url: string): boolean =>
  /^data:image\/(?:png|jpeg|webp);base64,[A-Za-z0-9+/]+=*$/.test(url)
