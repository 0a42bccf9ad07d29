// How long the page is busy with each key that somebody types into the search field. Run it on an idle machine as:
//   service/with --addons 10000 tests/on-screen node bench/typing.mjs
import { openWindow } from '../tests/window.mjs'

const hub = await openWindow({ settings: { 'talvena-hub-language': 'fr' } })
await hub.click('nav button[aria-label^="Catalogue"]')
await hub.until(() => document.querySelector('.addon-card') !== null)
await new Promise((settled) => setTimeout(settled, 3000))

const keys = await hub.script(async () => {
  const field = document.querySelector('input[type=search]')
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set
  const { port1, port2 } = new MessageChannel()
  const turn = () =>
    new Promise((next) => {
      port1.onmessage = next
      port2.postMessage(null)
    })
  const busy = []
  for (const word of ['sterne', 'élan', 'milane', 'aéro', 'fjord', 'livrée', 'hélice']) {
    for (let typed = 1; typed <= word.length; typed++) {
      const start = performance.now()
      setValue.call(field, word.slice(0, typed))
      field.dispatchEvent(new Event('input', { bubbles: true }))
      // nobody types faster than this; the longest turn in between is what a next key would have to wait for
      let longest = performance.now() - start
      for (let last = performance.now(); last < start + 120; ) {
        await turn()
        const now = performance.now()
        longest = Math.max(longest, now - last)
        last = now
      }
      busy.push(longest)
    }
  }
  return busy.sort((a, b) => a - b)
})
const say = (what, part) => console.log(`${what.padEnd(20)}${keys[Math.floor(part * (keys.length - 1))].toFixed(1).padStart(8)} ms`)
say('median', 0.5)
say('nine of ten under', 0.9)
say('the longest', 1)
await hub.close()
