/** The links that the native side hands over. */
import { listen } from './host'

/**
 * A launch whose only argument is a link sends both events, one right after the other; the handler gets that link
 * once.
 */
export const subscribeDeepLinks = (handler: (links: readonly string[]) => void): (() => void) => {
  let announced: string[] = []
  const stopOpened = listen<string[]>('deep-link://new-url', (links) => {
    announced = links.map((link) => link.trim())
    handler(links)
  })
  const stopHandedOver = listen<{ urls: string[] }>('talvena-hub-deep-link', ({ urls }) => {
    handler(urls.filter((link) => !announced.includes(link)))
    announced = []
  })
  return () => {
    stopOpened()
    stopHandedOver()
  }
}
