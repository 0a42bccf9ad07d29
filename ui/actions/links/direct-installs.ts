/** Installs that links start without a question: one at a time, each when no other work changes files. */
import { mayStart } from '../../state/busy'
import { type DirectInstall, hub } from '../../state/hub-state'
import { runBatchInstall } from '../install/batch'

/** False when the same link is still waiting or running. */
export const queueDirectInstall = (install: DirectInstall): boolean => {
  const { directInstalls } = hub.getState()
  if (directInstalls.some(({ request }) => request.rawUrl === install.request.rawUrl)) return false
  hub.setState({ directInstalls: [...directInstalls, install] })
  return true
}

export const watchDirectInstalls = (): (() => void) => {
  let isRunning = false
  return hub.subscribe(async () => {
    const { directInstalls, registryLoaded } = hub.getState()
    const [next] = directInstalls
    if (!next || isRunning || !registryLoaded || !mayStart('linkInstall')) return
    isRunning = true
    const { request, addon, catalog } = next
    await runBatchInstall({ addons: [addon], label: addon.name, linkToken: request.targetToken, catalog })
    isRunning = false
    hub.setState((state) => ({ directInstalls: state.directInstalls.slice(1) }))
  })
}
