// The download conditions of the account, as shown. The native side enforces them.
import type { HubAccountStatus } from '../../bridge/records'
import { formatTransferRate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { readStored, writeStored } from '../../lib/storage'

/** 0 means no limit. */
type DownloadPlan = {
  tier: 'guest' | 'member' | 'korva'
  maxBytesPerSecond: number
  maxConcurrentDownloads: number
}

export const downloadPlans = {
  guest: { tier: 'guest', maxBytesPerSecond: 1_500_000, maxConcurrentDownloads: 1 },
  member: { tier: 'member', maxBytesPerSecond: 3_000_000, maxConcurrentDownloads: 1 },
  korva: { tier: 'korva', maxBytesPerSecond: 0, maxConcurrentDownloads: 0 },
} satisfies Record<string, DownloadPlan>

export const isDownloadPolicyEnabled = (account: HubAccountStatus): boolean => account.downloadPolicyEnabled === true

const isAuthorized = ({ status, lastSyncStatus }: HubAccountStatus) =>
  status === 'connected' && lastSyncStatus !== 'unauthorized'

/** A policy that is not exactly one of the known plans counts as the guest's. */
export const effectiveDownloadPlan = (account: HubAccountStatus): DownloadPlan => {
  if (!isDownloadPolicyEnabled(account)) return { ...downloadPlans.guest, maxBytesPerSecond: 0 }
  const policy = isAuthorized(account) ? account.downloadPolicy : undefined
  const known = Object.values(downloadPlans).find(
    (plan) =>
      plan.tier === policy?.tier &&
      plan.maxBytesPerSecond === policy.maxBytesPerSecond &&
      plan.maxConcurrentDownloads === policy.maxConcurrentDownloads,
  )
  return known ?? downloadPlans.guest
}

export const downloadPlanUnavailable = (account: HubAccountStatus): boolean =>
  isDownloadPolicyEnabled(account) && isAuthorized(account) && effectiveDownloadPlan(account).tier === 'guest'

export const planTexts = ({ tier, maxBytesPerSecond }: DownloadPlan) => ({
  label: translate({ korva: 'Korva', member: 'Membre gratuit', guest: 'Visiteur' }[tier]),
  rate: maxBytesPerSecond
    ? translate`${formatTransferRate(maxBytesPerSecond)} maximum au total`
    : translate('Sans bridage de débit Talvena'),
  concurrency: tier === 'korva' ? translate('Sans quota de téléchargements') : translate('1 téléchargement à la fois'),
})

// ---- simultaneous downloads -----------------------------------------------------------------------------------------

const concurrencyKey = 'talvena-hub-download-concurrency'
const defaultConcurrency = 3

/** A whole number of at least 1, or undefined. */
export const parseConcurrency = (value: string | number | null): number | undefined => {
  const count = /^\d+$/.test(String(value).trim()) ? Number(value) : 0
  return Number.isSafeInteger(count) && count >= 1 ? count : undefined
}

export const effectiveDownloadConcurrency = (account: HubAccountStatus, preference: number): number =>
  effectiveDownloadPlan(account).tier === 'korva' ? (parseConcurrency(preference) ?? defaultConcurrency) : 1

export const readConcurrencyPreference = (): number =>
  parseConcurrency(readStored(concurrencyKey)) ?? defaultConcurrency

/** False when the value is invalid or the storage refused it. */
export const writeConcurrencyPreference = (value: number): boolean =>
  parseConcurrency(value) !== undefined && writeStored(concurrencyKey, String(value))
