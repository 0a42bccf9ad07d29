/** After a crash of the web process: what the page before this one had started still runs on the native side. */
import { installQueueBridge } from '../../bridge/commands'
import { runningOperations } from '../../bridge/host'
import { translate } from '../../i18n/translate'
import { isInProgress, nextInstallListItem } from '../../rules/install-list/list-state'
import { hub } from '../../state/hub-state'
import { startOperation, updateOperation } from './operations'
import { forgetTransfer } from './pending-transfers'
import { reloadRegistry } from './registry'
import { duringRun } from './run'

const pollMs = 1000
const pollsPerReport = 30

/** As `execute` in install.ts names its operations. */
const installId = /^(install|update|repair)-(.+)-\d+-[\da-f-]{36}$/

/** Lists an install in the activity, where its progress events find it, once its add-on's name is known. */
const show = (id: string): void => {
  const { operations, pendingTransfers, catalogItems } = hub.getState()
  const [, action, addonId] = installId.exec(id) ?? []
  if (!addonId || operations.some((record) => record.id === id)) return
  const pendingTransfer = pendingTransfers.find(
    (entry) => entry.addonId === addonId && !operations.some((record) => record.pendingTransfer?.key === entry.key),
  )
  const addonName = pendingTransfer?.name ?? catalogItems.find((addon) => addon.id === addonId)?.name
  if (!addonName) return
  const message = translate('Installation')
  startOperation({
    id,
    addonId,
    addonName,
    action: action as 'install' | 'update' | 'repair',
    message,
    canCancel: true,
    pendingTransfer,
  })
}

/** The answer went to the page before, so the last stage tells how it ended. */
const end = (id: string): void => {
  const stage = hub.getState().operations.find((record) => record.id === id)?.transfer?.stage
  if (stage === 'done') updateOperation(id, { status: 'done', message: translate('Installé') })
  else if (stage === 'cancelled') updateOperation(id, { status: 'cancelled', message: 'Annule' })
  else updateOperation(id, { status: 'error', message: translate('Installation interrompue') })
}

/** Keeps the lease of the list's item that such an install serves. */
const reportListItem = (): void => {
  const item = nextInstallListItem(hub.getState().installList?.items ?? [])
  if (!item?.ownedByDevice || !isInProgress(item)) return
  installQueueBridge.status(item.id, item.status === 'installing' ? 'installing' : 'downloading').catch(() => {})
}

/** The page counts as busy until all have ended. Only then the registry tells what became of them. */
export const waitForEarlierOperations = async (earlier: readonly string[]): Promise<void> => {
  if (earlier.length === 0) return
  await duringRun(async () => {
    let running = earlier
    for (let polls = 0; running.length > 0; polls++) {
      running.forEach(show)
      if (polls % pollsPerReport === 1) reportListItem()
      await new Promise((resume) => setTimeout(resume, pollMs))
      const now = await runningOperations()
      running = running.filter((id) => now.includes(id))
    }
    await reloadRegistry()
    const { installedRegistry, pendingTransfers } = hub.getState()
    const isInstalled = ({ addonId, version }: { addonId: string; version: string }) =>
      [...installedRegistry.values()].some((entry) => entry.addonId === addonId && entry.version === version)
    pendingTransfers.filter(isInstalled).forEach(forgetTransfer)
    earlier.forEach(end)
  })
}
