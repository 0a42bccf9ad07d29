// How soon the page is painted, beside an empty web view: at the first start, and with 500 add-ons installed. Run it on
// an idle machine as:
//   service/with tests/on-screen node bench/start.mjs
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { communityOf } from '../tests/window/installing.mjs'
import { framesUntilPainted } from '../tests/window/screen.mjs'
import { chooseSimulator, goTo } from '../tests/window/steps.mjs'
import { makeProfile, openWindow, settings } from '../tests/window.mjs'

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1]

/** A profile whose Hub lists 500 add-ons of 400 files each. Only their manifests are on the disk. */
const filledProfile = async () => {
  const profile = makeProfile()
  for (let addon = 0; addon < 500; addon++) {
    const packageName = `example-scenery-${addon}`
    const paths = Array.from({ length: 400 }, (_, file) => `${packageName}/texture/EXTERIOR_${file}_ALBD.PNG.DDS`)
    const manifest = {
      id: `addon-${addon}`,
      version: '1.0',
      packageName,
      managedFiles: [`${packageName}/talvena-install.json`, ...paths],
      managedFileInventory: paths.map((path) => ({ path, sha256: '0'.repeat(64), sizeBytes: 4_194_304 })),
    }
    mkdirSync(join(communityOf(profile), packageName))
    writeFileSync(join(communityOf(profile), packageName, 'talvena-install.json'), JSON.stringify(manifest))
  }
  const hub = await openWindow({ profile, settings: settings() })
  await chooseSimulator(hub)
  await goTo(hub, 'Add-ons installés')
  await hub.see('500 installations')
  await hub.close()
  return profile
}

const timeToPaint = async (program, { environment }) => {
  await wait(1000) // the last start's web processes have ended
  const start = Date.now()
  const child = spawn(join(import.meta.dirname, '../build/release/bin', program), {
    env: { ...process.env, ...environment },
    stdio: 'inherit',
  })
  const frames = await framesUntilPainted()
  child.kill()
  await once(child, 'exit')
  return frames.at(-1).at - start
}

const filled = await filledProfile()
const times = { empty: [], first: [], filled: [] }
for (let round = 0; round < 11; round++) {
  const fresh = makeProfile()
  times.empty.push(await timeToPaint('bench-empty-view', fresh))
  times.first.push(await timeToPaint('talvena-hub', fresh))
  times.filled.push(await timeToPaint('talvena-hub', filled))
  fresh.remove()
}
filled.remove()

const rival = median(times.empty)
const say = (what, own) =>
  console.log(`${what}: painted in ${(own / rival).toFixed(2)} of an empty web view's time (${own} ms, ${rival} ms)`)
say('the first start', median(times.first))
say('a start with 500 add-ons', median(times.filled))
