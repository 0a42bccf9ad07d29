/** What happens when the page has appeared: every load begins at once, and none waits for another. */
import {
  accountStatusGeneration,
  applyAccountStatus,
  pairingGeneration,
  readAccount,
} from '../actions/account/account-state'
import { watchSavedAddons } from '../actions/account/saved-addons'
import { applyCatalog, catalogGeneration, loadCatalog } from '../actions/catalog/catalog-loading'
import { waitForEarlierOperations } from '../actions/install/earlier-operations'
import { receiveProgress } from '../actions/install/operations'
import { loadRegistryAtStart } from '../actions/install/registry'
import { watchInstallList } from '../actions/install-list/install-list'
import { startLinkIntake } from '../actions/links/intake'
import { watchReviewerChannel } from '../actions/review/channel'
import { refreshDownloadCacheStatus, refreshInstallerCacheStatus } from '../actions/settings/cache-status'
import { watchFirstStart } from '../actions/setup/first-start'
import { checkForHubUpdate } from '../actions/update/hub-release'
import { getAccountStatus, subscribeInstallProgress } from '../bridge/commands'
import { receiveEvents } from '../bridge/host'
import { resolveLanguage, subscribeLanguage } from '../i18n/language'
import { endAll } from '../lib/ticker'
import { fetchDisplayCatalog } from '../rules/catalog/load-catalog'
import { mayStart } from '../state/busy'
import { hub } from '../state/hub-state'
import { showFailure } from '../state/navigation'
import { startRecoveryTicker, startUpdateTicker } from './tickers'

const keepPageLanguage = (): (() => void) => {
  const mark = () => {
    document.documentElement.lang = resolveLanguage()
  }
  mark()
  return subscribeLanguage(mark)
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
  const listening = receiveEvents()
  listening.then(waitForEarlierOperations).catch(showFailure)
  const language = keepPageLanguage()
  loadCatalog()
  const updates = startUpdateTicker(checkForHubUpdate)
  refreshDownloadCacheStatus()
  refreshInstallerCacheStatus()
  readAccount()
  const recovery = startRecoveryTicker({
    isEligible: mayRecover,
    isFailing: () => hub.getState().catalogStatus.status === 'fallback',
    recover,
  })
  loadRegistryAtStart()
  const progress = subscribeInstallProgress(receiveProgress)
  const firstStart = watchFirstStart()
  const savedAddons = watchSavedAddons()
  const reviewerChannel = watchReviewerChannel()
  const installList = watchInstallList()
  const links = startLinkIntake(listening)
  return endAll([language, updates, recovery, progress, firstStart, savedAddons, reviewerChannel, installList, links])
}
