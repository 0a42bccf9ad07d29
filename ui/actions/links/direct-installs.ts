/** Installs that links start without a question: one at a time, each when no other work changes files. */
import type { NewOperation } from '../../rules/install/operation-record'
import { mayStart } from '../../state/busy'
import { type DirectInstall, hub } from '../../state/hub-state'
import { runBatchInstall } from '../install/batch'
import { addOperation, updateOperation } from '../install/operations'

/** Does nothing while the same link is still waiting or running. */
export const queueDirectInstall = (install: Omit<DirectInstall, 'operationId'>, record: NewOperation): void => {
  if (hub.getState().directInstalls.some(({ request }) => request.rawUrl === install.request.rawUrl)) return
  addOperation({ ...record, canCancel: true })
  hub.setState(({ directInstalls }) => ({
    directInstalls: [...directInstalls, { ...install, operationId: record.id }],
  }))
}

export const watchDirectInstalls = (): (() => void) => {
  let isRunning = false
  return hub.subscribe(async () => {
    const { directInstalls, registryLoaded } = hub.getState()
    const [next] = directInstalls
    if (!next || isRunning || !registryLoaded || !mayStart('linkInstall')) return
    isRunning = true
    const { request, addon, catalog, operationId } = next
    updateOperation(operationId, { status: 'done' })
    await runBatchInstall({ addons: [addon], label: addon.name, linkToken: request.targetToken, catalog })
    isRunning = false
    hub.setState((state) => ({ directInstalls: state.directInstalls.slice(1) }))
  })
}
