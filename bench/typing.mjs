// How long the page is busy with each key that somebody types into the search field. Run it on an idle machine as:
//   service/with --addons 10000 tests/on-screen node bench/typing.mjs
import { setTimeout as wait } from 'node:timers/promises'
import { openWindow } from '../tests/window.mjs'

const backspace = '\uE003'

const hub = await openWindow({ settings: { 'talvena-hub-language': 'fr' } })
await hub.click('nav button[aria-label^="Catalogue"]')
await hub.until(() => document.querySelector('.addon-card') !== null)
await hub.click('input[type=search]')
await wait(3000)

// the longest event-loop turn between two keys is how long the second one would wait
await hub.script(() => {
  const { port1, port2 } = new MessageChannel()
  let last = performance.now()
  window.longest = []
  addEventListener('keydown', () => longest.push(0), true)
  port1.onmessage = () => {
    const now = performance.now()
    if (longest.length > 0) longest.push(Math.max(longest.pop(), now - last))
    last = now
    port2.postMessage(null)
  }
  port2.postMessage(null)
})
for (const word of ['sterne', 'élan', 'milane', 'aéro', 'fjord', 'livrée', 'hélice']) {
  for (const key of word) {
    await hub.press(key)
    await wait(120) // nobody types faster
  }
  await wait(600) // a pause after each word
  for (const _ of word) {
    await hub.press(backspace)
    await wait(120)
  }
}
const longest = (await hub.script(() => window.longest)).sort((a, b) => a - b)
const say = (what, part) =>
  console.log(`${what.padEnd(20)}${longest[Math.floor(part * (longest.length - 1))].toFixed(1).padStart(8)} ms`)
say('median', 0.5)
say('nine of ten under', 0.9)
say('the longest', 1)
await hub.close()
