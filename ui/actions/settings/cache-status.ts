import { getDownloadCacheStatus, getInstallerCacheStatus } from '../../bridge/commands'
import { isNotBuiltYet } from '../../bridge/errors'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { mayStart } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { showNotice } from '../../state/navigation'

// A cache is not read while it is being cleared: the answer of the clearing is newer.
const refresher = (read: () => Promise<Partial<HubState>>, failed: string) => {
  const generation = new Generation()
  return async (): Promise<void> => {
    if (!mayStart('cacheStatus')) return
    const own = generation.next()
    try {
      const status = await read()
      if (generation.isCurrent(own)) hub.setState(status)
    } catch (failure) {
      if (generation.isCurrent(own) && !isNotBuiltYet(failure)) showNotice(translate(failed))
    }
  }
}

export const refreshDownloadCacheStatus = refresher(
  async () => ({ downloadCache: await getDownloadCacheStatus() }),
  'L’espace utilisé par les téléchargements n’a pas pu être actualisé.',
)
export const refreshInstallerCacheStatus = refresher(
  async () => ({ installerCache: await getInstallerCacheStatus() }),
  'L’espace utilisé par les mises à jour du Hub n’a pas pu être actualisé.',
)
