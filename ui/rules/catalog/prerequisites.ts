// Whether this PC has what an add-on depends on. The native side inspects; its report informs and never blocks.
import * as v from 'valibot'
import { inspectPrerequisites } from '../../bridge/commands'
import type {
  LogicalTarget,
  PrerequisiteItem,
  InstallPrerequisitesReport as PrerequisiteReport,
  PrerequisitesRequest,
  SelectedTarget,
  SimulatorId,
} from '../../bridge/records'
import { resolveLanguage, resolveLocale } from '../../i18n/language'
import { translate } from '../../i18n/translate'
import { Gate, shareRunning } from '../../lib/gate'
import { groupBy } from '../../lib/group-by'
import { LruCache } from '../../lib/lru'
import { isNative } from '../../lib/settings'
import type { CatalogAddon } from './addon'
import { verifiedIdentity } from './presentation'
import { isUnique, list, read } from './values'

type PrerequisiteRequest = {
  /** Identifies the request and the signed content that it is about. */
  key: string
  payload: Readonly<PrerequisitesRequest>
  simulatorId: SimulatorId
  logicalTarget: LogicalTarget
}
type Status = PrerequisiteItem['status']

/** In the order in which they are listed and counted. */
const statusLabels: Record<Status, string> = {
  missing: 'Manquant',
  incomplete: 'Incomplet',
  unverifiable: 'Non vérifiable',
  present: 'Présent',
}
const statuses = Object.keys(statusLabels) as Status[]

// ---- request and answer --------------------------------------------------------------------------------------------

const isToken = (text: string | undefined): text is string => Boolean(text?.trim()) && (text?.length ?? 0) <= 4096

/** Nothing unless the add-on's verified publication is signed for this folder. */
export const buildPrerequisiteRequest = (
  addon: CatalogAddon,
  target: SelectedTarget,
): PrerequisiteRequest | undefined => {
  const { publicationEnvelope: envelope, catalogTrustId } = addon.package
  const { targetToken, simulatorId, logicalTarget } = target
  const identity = verifiedIdentity(addon)
  if (!envelope || !identity || !isToken(catalogTrustId) || !isNative(target) || !isToken(targetToken)) return undefined
  const { installation, packageSha256 } = envelope.signedPayload
  if (!logicalTarget?.startsWith(`${simulatorId}-`) || !installation.targets.includes(logicalTarget)) return undefined

  const { publicationId, addonId, addonVersionId } = identity
  const payload = Object.freeze({ catalogTrustId, publicationId, addonId, addonVersionId, targetToken })
  const key = JSON.stringify([
    payload,
    simulatorId,
    logicalTarget,
    packageSha256,
    envelope.signature.signedPayloadSha256,
  ])
  return { key, payload, simulatorId, logicalTarget }
}

/** At most `max` UTF-16 units; of the control characters only tab, line feed and carriage return. */
const plainText = (max: number) =>
  v.pipe(v.string(), v.maxLength(max), v.regex(/^[^\u0000-\u0008\u000b\u000c\u000e-\u001f]*$/))
const name = (max: number) => v.pipe(plainText(max), v.regex(/\S/))

const item = v.object({
  id: name(256),
  label: name(512),
  kind: v.picklist(['addon', 'sim-content', 'system']),
  required: v.boolean(),
  status: v.picklist(statuses),
  message: plainText(2000),
})

const validatePrerequisiteReport = (answer: unknown, request: PrerequisiteRequest): PrerequisiteReport => {
  const { payload, simulatorId, logicalTarget } = request
  const schema = v.object({
    publicationId: v.literal(payload.publicationId),
    addonId: v.literal(payload.addonId),
    addonVersionId: v.literal(payload.addonVersionId),
    targetToken: v.literal(payload.targetToken),
    simulatorId: v.literal(simulatorId),
    logicalTarget: v.literal(logicalTarget),
    checkedAt: v.pipe(
      plainText(64),
      v.check((text) => !Number.isNaN(Date.parse(text))),
    ),
    items: v.pipe(
      list(item, 0, 128),
      v.check((items) => isUnique(items.map(({ id }) => id))),
    ),
  })
  const report = read(schema, answer)
  if (!report) throw new Error(translate('La vérification des prérequis est indisponible pour le moment.'))
  return report
}

/** What was found while the page held this listing of the installed add-ons. */
const newKnowledge = (installed?: object) => ({
  installed,
  reports: new LruCache<PrerequisiteReport>(32, Infinity, 30_000),
  share: shareRunning<PrerequisiteReport>(),
})
let knowledge = newKnowledge()
const inspections = new Gate(8)

type LoadOptions = { refresh?: boolean; installed?: object }

/**
 * Returns a recent report unless `refresh` is set or the installed add-ons have changed. Beyond eight inspections at once
 * it fails instead of waiting.
 */
export const loadPrerequisites = async (
  request: PrerequisiteRequest,
  { refresh = false, installed }: LoadOptions = {},
): Promise<PrerequisiteReport> => {
  if (knowledge.installed !== installed) knowledge = newKnowledge(installed)
  const { reports, share } = knowledge
  const inspect = async () => {
    const report = validatePrerequisiteReport(await inspectPrerequisites(request.payload), request)
    reports.set(request.key, report)
    return report
  }
  return (
    (refresh ? undefined : reports.get(request.key)) ??
    share(request.key, async () => {
      if (inspections.running < inspections.limit) return inspections.run(inspect)
      throw new Error(translate('La vérification des prérequis est momentanément occupée. Réessayez.'))
    })
  )
}

// ---- how a report is shown -------------------------------------------------------------------------------------------

const friendlyLabels = new Map([
  ['asobo-vcockpits-instruments-airliners', 'Instruments des avions de ligne MSFS'],
  ['fs-base-aircraft-common', 'Fichiers communs des avions MSFS'],
])

/** A readable name for the simulator's own packages; nothing for any other label. */
export const friendlyLabel = (label: string): string | undefined => {
  const friendly = friendlyLabels.get(label)
  return friendly && translate(friendly)
}

const countText = (status: Status, count: number): string =>
  resolveLanguage() === 'en'
    ? `${count} ${status}`
    : `${count} ${statusLabels[status].toLocaleLowerCase(resolveLocale())}${count > 1 ? 's' : ''}`

/** The statuses that occur, each with its items grouped by message. What is present needs no message. */
export const groupByStatus = ({ items }: PrerequisiteReport) =>
  statuses.flatMap((status) => {
    const found = items.filter((each) => each.status === status)
    if (found.length === 0) return []
    const byMessage = groupBy(found, ({ message }) => (status === 'present' ? '' : message))
    return { status, label: translate(statusLabels[status]), count: countText(status, found.length), byMessage }
  })
