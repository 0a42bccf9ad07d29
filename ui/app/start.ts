/** What happens when the page has appeared: every load begins at once, and none waits for another. */
import {
  accountStatusGeneration,
  applyAccountStatus,
  pairingGeneration,
  readAccountAtStart,
  syncInstallations,
} from '../actions/account/account-state'
import { applyCatalog, catalogGeneration, loadCatalog } from '../actions/catalog/catalog-loading'
import { receiveProgress } from '../actions/install/operations'
import { refreshDownloadCacheStatus, refreshInstallerCacheStatus } from '../actions/settings/cache-status'
import { watchFirstStart } from '../actions/settings/first-start'
import { checkForHubUpdate } from '../actions/update/hub-release'
import { getAccountStatus, getInstalledAddons, subscribeInstallProgress } from '../bridge/commands'
import { isNativeRuntime, receiveEvents } from '../bridge/host'
import { resolveLanguage, subscribeLanguage } from '../i18n/language'
import { translate } from '../i18n/translate'
import { errorText } from '../lib/text-rules'
import { endAll } from '../lib/ticker'
import { fetchDisplayCatalog } from '../rules/catalog/load-catalog'
import { indexRegistryEntries } from '../rules/install/installations'
import { mayStart } from '../state/busy'
import { hub } from '../state/hub-state'
import { showNotice } from '../state/navigation'
import { startRecoveryTicker, startUpdateTicker } from './tickers'

const keepPageLanguage = (): (() => void) => {
  const mark = () => {
    document.documentElement.lang = resolveLanguage()
  }
  mark()
  return subscribeLanguage(mark)
}

const loadRegistry = async (): Promise<void> => {
  if (!isNativeRuntime()) return
  try {
    hub.setState({ installedRegistry: indexRegistryEntries(await getInstalledAddons()) })
    syncInstallations('startup')
  } catch (failure) {
    showNotice(translate`Le registre natif des installations n'a pas pu être chargé : ${errorText(failure)}`)
  } finally {
    hub.setState({ registryLoaded: true })
  }
}

const mayRecover = () => mayStart('recovery') && hub.getState().view !== 'review'

/** Reads catalogue and account again. Nothing is applied when the user did something meanwhile. */
const recover = async (): Promise<boolean> => {
  const catalogLoad = catalogGeneration.current
  const pairing = pairingGeneration.current
  const accountStatus = accountStatusGeneration.current
  const [catalog, account] = await Promise.allSettled([
    fetchDisplayCatalog(hub.getState().catalogStatus.url),
    getAccountStatus(),
  ])
  const isCurrent = catalogGeneration.isCurrent(catalogLoad) && pairingGeneration.isCurrent(pairing) && mayRecover()
  if (!isCurrent) return false
  if (account.status === 'fulfilled') applyAccountStatus(account.value, accountStatus)
  if (catalog.status === 'rejected' || catalog.value.status !== 'ready') return false
  applyCatalog(catalog.value)
  return true
}

export const startHub = (): (() => void) => {
  const language = keepPageLanguage()
  loadCatalog()
  const updates = startUpdateTicker(checkForHubUpdate)
  refreshDownloadCacheStatus()
  refreshInstallerCacheStatus()
  readAccountAtStart()
  const recovery = startRecoveryTicker({
    isEligible: mayRecover,
    isFailing: () => hub.getState().catalogStatus.status === 'fallback',
    recover,
  })
  loadRegistry()
  const progress = subscribeInstallProgress(receiveProgress)
  const firstStart = watchFirstStart()
  receiveEvents()
  return endAll([language, updates, recovery, progress, firstStart])
}
