/** Which of the links that arrive are processed: one click acts once. */
import { currentLinks, isNativeRuntime } from '../../bridge/host'
import { subscribeDeepLinks } from '../../bridge/links'
import { endAll } from '../../lib/ticker'
import { hub } from '../../state/hub-state'
import { watchDirectInstalls } from './direct-installs'
import { watchPrivateLink } from './private-link'
import { linkGeneration, processDeepLink } from './process-link'

const catalogSettled = (): Promise<void> =>
  new Promise((resolve) => {
    const check = () => {
      if (hub.getState().catalogStatus.status === 'loading') return
      stop()
      resolve()
    }
    const stop = hub.subscribe(check)
    check()
  })

const openLink = async (link: string): Promise<void> => {
  hub.setState(({ openingLinks }) => ({ openingLinks: [...openingLinks, link] }))
  try {
    if (await processDeepLink(link)) return
    const generation = linkGeneration.current
    await catalogSettled()
    if (linkGeneration.isCurrent(generation)) await processDeepLink(link)
  } finally {
    hub.setState(({ openingLinks }) => ({ openingLinks: openingLinks.filter((other) => other !== link) }))
  }
}

/** `listening` settles once the native side sends events; only then has it forgotten an earlier page's links. */
export const startLinkIntake = (listening: Promise<unknown>): (() => void) => {
  const seen = new Set<string>()
  const take = async (links: readonly string[], isNewClick: boolean) => {
    for (const link of links) {
      if (hub.getState().openingLinks.includes(link) || (seen.has(link) && !isNewClick)) continue
      seen.add(link)
      await openLink(link)
    }
  }
  const startLinks = isNativeRuntime() ? listening.then(currentLinks).catch(() => []) : Promise.resolve([])
  startLinks.then((links) => take(links ?? [], false))
  // An event from before the page listened is a later click than that which started the Hub, so it goes second.
  const takeClick = (links: readonly string[]) => startLinks.then(() => take(links, true))
  return endAll([subscribeDeepLinks(takeClick), watchDirectInstalls(), watchPrivateLink()])
}
