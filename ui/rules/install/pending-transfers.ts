// Downloads that were cut off. The native package cache keeps their partial files; this list only remembers them.
import * as v from 'valibot'
import type { SelectedTarget } from '../../bridge/records'
import { readStoredJson, writeStored } from '../../lib/storage'
import { isUuidAnyCase } from '../../lib/uuid'
import type { CatalogAddon } from '../catalog/addon'
import { logicalTargets, simulatorIds } from '../catalog/simulators'
import { belongsTo } from './targets'

const storageKey = 'talvena-hub-pending-transfers-v1'
const maxStoredLength = 128_000
const maxEntries = 64
const maxAgeMs = 30 * 24 * 60 * 60_000
const maxClockSkewMs = 5 * 60_000

const transferKey = (...parts: (string | undefined)[]) => parts.join(':')

const uuid = v.custom<string>(isUuidAnyCase)
const pendingTransfer = v.pipe(
  v.object({
    key: v.string(),
    addonId: uuid,
    addonVersionId: uuid,
    publicationId: uuid,
    name: v.pipe(v.string(), v.regex(/^[^\u0000-\u001f]{1,256}$/), v.regex(/\S/)),
    version: v.pipe(v.string(), v.maxLength(128)),
    simulatorId: v.picklist(simulatorIds),
    logicalTarget: v.picklist(logicalTargets),
    savedAt: v.number(),
    /** Names the partial file. */
    sha256: v.optional(v.string()),
  }),
  v.check(
    ({ key, addonId, simulatorId, logicalTarget }) =>
      belongsTo(logicalTarget, simulatorId) && key === transferKey(addonId, simulatorId, logicalTarget),
  ),
)
export type PendingTransfer = v.InferOutput<typeof pendingTransfer>

const validTransfer = (value: unknown): PendingTransfer | undefined => {
  const parsed = v.safeParse(pendingTransfer, value)
  return parsed.success ? parsed.output : undefined
}

export const pendingTransferFor = (addon: CatalogAddon, { simulatorId, logicalTarget }: SelectedTarget, now: number) =>
  validTransfer({
    key: transferKey(addon.id, simulatorId, logicalTarget),
    addonId: addon.id,
    addonVersionId: addon.creatorAddonVersionId,
    publicationId: addon.creatorPublicationId,
    name: addon.name,
    version: addon.version,
    simulatorId,
    logicalTarget,
    savedAt: now,
    sha256: addon.package.sha256,
  })

export const parsePendingTransfers = (list: unknown, now: number): PendingTransfer[] => {
  const entries = (Array.isArray(list) ? list.slice(0, maxEntries) : [])
    .flatMap((item) => validTransfer(item) ?? [])
    .filter(({ savedAt }) => savedAt >= now - maxAgeMs && savedAt <= now + maxClockSkewMs)
  return [...new Map(entries.map((entry) => [entry.key, entry])).values()]
}

export const readPendingTransfers = (): PendingTransfer[] =>
  parsePendingTransfers(readStoredJson(storageKey, maxStoredLength), Date.now())

export const writePendingTransfers = (list: readonly PendingTransfer[]): boolean =>
  writeStored(storageKey, JSON.stringify(parsePendingTransfers(list, Date.now())))

export const rememberPendingTransfer = (list: readonly PendingTransfer[], entry: PendingTransfer): PendingTransfer[] =>
  [entry, ...list.filter(({ key }) => key !== entry.key)].slice(0, maxEntries)

/** Only the very publication that was being downloaded can be resumed. */
export const matchPendingTransfer = (entry: PendingTransfer, catalog: readonly CatalogAddon[]) =>
  catalog.find(
    ({ id, version, creatorAddonVersionId, creatorPublicationId }) =>
      id === entry.addonId &&
      version === entry.version &&
      creatorAddonVersionId === entry.addonVersionId &&
      creatorPublicationId === entry.publicationId,
  )
