// The page's time per frame while ten downloads run beside 500 installed add-ons. Run it on an idle machine as:
//   service/with --addons 1000 tests/on-screen node bench/installs.mjs
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import { pairAccount } from '../tests/window/installing.mjs'
import { chooseSimulator, goTo } from '../tests/window/steps.mjs'
import { control, openWindow, settings } from '../tests/window.mjs'

const hub = await openWindow({ settings: { ...settings(), 'talvena-hub-download-concurrency': '10' } })

/** The cards of a page come two in each frame; until then, the others are those of the page before. */
const cardsDrawn = () =>
  hub.script(async () => {
    for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame)
  })

/** Starts one batch of the next generated add-ons for MSFS 2024 that are not installed yet. */
const install = async (count) => {
  await goTo(hub, 'Catalogue')
  await hub.click('input[type=search]')
  await hub.script(() => document.activeElement.select())
  await hub.press('parmi 2024')
  await hub.see('608 add-ons sur 1000')
  for (let left = count; left > 0; await hub.choose('Page suivante')) {
    await cardsDrawn()
    left -= await hub.script((wanted) => {
      const boxes = [...document.querySelectorAll('.addon-card:not(:has(.state)) .check:not(:checked)')].slice(
        0,
        wanted,
      )
      for (const box of boxes) box.click()
      return boxes.length
    }, left)
  }
  await hub.choose(`Installer (${count})`)
}

/** For each frame of five seconds, the sum of the main thread's turns: script, style, layout and painting. */
const measure = async (what) => {
  await wait(1000)
  const frames = await hub.script(async () => {
    const { port1, port2 } = new MessageChannel()
    const busy = [0]
    let last = performance.now()
    port1.onmessage = () => {
      const now = performance.now()
      if (now - last > 1) busy.push(busy.pop() + now - last) // shorter turns are this loop's own
      last = now
      port2.postMessage(null)
    }
    port2.postMessage(null)
    for (const end = last + 5000; last < end; busy.push(0)) await new Promise(requestAnimationFrame)
    port1.close()
    return busy.sort((a, b) => a - b)
  })
  const at = (part) => frames[Math.floor(part * (frames.length - 1))].toFixed(1).padStart(6)
  console.log(`${what.padEnd(24)}median${at(0.5)} ms   nine of ten under${at(0.9)} ms   the longest${at(1)} ms`)
}

const count = (selector) => hub.script((css) => document.querySelectorAll(css).length, selector)

await pairAccount(hub, 'korva')
await chooseSimulator(hub)
await install(500)
await hub.see('MSFS 2024', '.history') // the first install would open the drawer over any other view
await measure('activity, filling')
await goTo(hub, 'Add-ons installés')
await measure('library, filling')
assert.deepEqual([await count('.library-status .busy'), await count('dialog')], [1, 0])
while (await count('.library-status .busy')) await wait(500)
await hub.see('500 installations')

// a few bytes at a time keep these small packages downloading for minutes
await control('POST', '/switches', { path: '/packages/*', chunkSize: 8, chunkDelay: 100 })
await install(12)
await hub.until(() => document.querySelectorAll('.running [data-leg="1"]').length === 10)
await hub.see('2 en attente')
await measure('activity')
await goTo(hub, 'Add-ons installés')
await measure('library')
assert.equal(await count('.install .state.ok'), 24)
await hub.choose('10 opérations en cours')
await measure('drawer over the library')
assert.equal(await count('dialog [data-leg="1"]'), 10)
await hub.close()
