/** The two caches on disk: reading their size, and clearing them. */
import {
  clearDownloadCache,
  clearInstallerCache,
  clearInstallerPartials,
  getDownloadCacheStatus,
  getInstallerCacheStatus,
} from '../../bridge/commands'
import type { InstallerCacheStatus } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import { during, mayStart, refuseHubFileChange } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { clearNotice, showNotice } from '../../state/navigation'
import { recordReleaseStep } from '../update/release-record'

// Each moves with every read and clearing of its cache, so that a slow read cannot overwrite a newer answer.
const downloadStatus = new Generation()
const installerStatus = new Generation()

const refresh = async (generation: Generation, failed: string, read: () => Promise<Partial<HubState>>) => {
  if (!mayStart('cacheStatus')) return
  const own = generation.next()
  try {
    const status = await read()
    if (generation.isCurrent(own)) hub.setState(status)
  } catch {
    if (generation.isCurrent(own)) showNotice(failed)
  }
}

export const refreshDownloadCacheStatus = (): Promise<void> =>
  refresh(
    downloadStatus,
    translate('L’espace utilisé par les téléchargements n’a pas pu être actualisé.'),
    async () => ({
      downloadCache: await getDownloadCacheStatus(),
    }),
  )

export const refreshInstallerCacheStatus = (): Promise<void> =>
  refresh(
    installerStatus,
    translate('L’espace utilisé par les mises à jour du Hub n’a pas pu être actualisé.'),
    async () => ({
      installerCache: await getInstallerCacheStatus(),
    }),
  )

/** No file operation can start while `clear` runs. */
const clearCache = async (generation: Generation, failed: string, clear: () => Promise<void>) => {
  if (refuseHubFileChange()) return
  generation.next()
  clearNotice()
  await during(['cacheClearing'], clear).catch(() => showNotice(failed))
}

type InstallerClearing = { id: string; done: string; failed: string }

/** Clearing update files is also recorded in the activity. */
const clearInstallers = async (clear: () => Promise<InstallerCacheStatus>, { id, done, failed }: InstallerClearing) => {
  try {
    const installerCache = await clear()
    hub.setState({ installerCache })
    recordReleaseStep(id, { status: 'done', message: done, detail: installerCache.path })
  } catch (failure) {
    const detail = errorText(failure) || translate('erreur inconnue')
    recordReleaseStep(`${id}-error`, { status: 'error', message: failed, detail })
    throw failure
  }
}

export const deleteDownloads = (): Promise<void> =>
  clearCache(downloadStatus, translate('Le cache de téléchargement n’a pas pu être vidé.'), async () =>
    hub.setState({ downloadCache: await clearDownloadCache() }),
  )

export const deleteUpdateFiles = (): Promise<void> =>
  clearCache(installerStatus, translate('Le cache installeur du Hub n’a pas pu être vidé.'), async () => {
    await clearInstallers(clearInstallerCache, {
      id: 'release-installer-cache-clear',
      done: translate('Cache installeur Hub vide.'),
      failed: translate('Vidage du cache installeur impossible.'),
    })
    hub.setState(({ hubRelease }) => ({
      hubRelease: { ...hubRelease, integrityCheck: undefined, checkedAt: new Date().toISOString() },
    }))
  })

export const deletePartialUpdates = (): Promise<void> =>
  clearCache(installerStatus, translate('Les préparations incomplètes du Hub n’ont pas pu être supprimées.'), () =>
    clearInstallers(clearInstallerPartials, {
      id: 'release-installer-partials-clear',
      done: translate('Préparations incomplètes supprimées.'),
      failed: translate('Nettoyage des préparations incomplètes impossible.'),
    }),
  )
