// Memory use of the window while one add-on after another is opened. Run it as:
//   service/with --addons 10000 tests/on-screen node bench/browsing.mjs
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { openWindow } from '../tests/window.mjs'

const hub = await openWindow({ settings: { 'talvena-hub-language': 'fr' } })
await hub.click('nav button[aria-label^="Catalogue"]')
await hub.until(() => document.querySelector('.addon-card') !== null)

/** The web process: the newest one of that name. */
const page = execFileSync('pgrep', ['-n', 'WebKitWebProces']).toString().trim()
const mebibytes = () => Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${page}/smaps_rollup`, 'utf8'))[1]) / 1024

let opened = 0
const openNext = async () => {
  if (opened > 0 && opened % 24 === 0) {
    await hub.click('.pager button[aria-label="Page suivante"]')
    await wait(500) // the cards come a few at a time
  }
  const name = await hub.script((place) => {
    const card = document.querySelectorAll('.addon-open')[place]
    card.click()
    return card.querySelector('.addon-name').textContent
  }, opened++ % 24)
  await hub.see(name, '.detail h2')
  await hub.until(() => document.querySelector('.detail-visual img')?.complete !== false)
}
for (const rest of [1, 25, 50, 100, 150, 200, 300, 400]) {
  while (opened < rest) await openNext()
  await wait(1000)
  console.log(`${String(rest).padStart(4)} opened ${mebibytes().toFixed(0).padStart(6)} MiB`)
}
await hub.close()
