// The real window: how soon it stands and is painted, and how long calls take. Run it on an idle machine as:
//   tests/on-screen node bench/window.mjs
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { framesUntilPainted } from '../tests/window/screen.mjs'
import { makeProfile, openWindow } from '../tests/window.mjs'

const program = join(import.meta.dirname, '../build/release/bin/talvena-hub')
const median = (values) => values.sort((a, b) => a - b)[values.length >> 1]
const say = (what, milliseconds) => console.log(`${what.padEnd(46)}${milliseconds.toFixed(2).padStart(9)} ms`)

const profile = makeProfile()
const stands = []
const painted = []
for (let i = 0; i < 11; i++) {
  const start = Date.now()
  const hub = spawn(program, { env: { ...process.env, ...profile.environment }, stdio: 'inherit' })
  const frames = await framesUntilPainted()
  stands.push(frames[0].at - start)
  painted.push(frames.at(-1).at - start)
  hub.kill()
  await once(hub, 'exit')
}
say('from the start until the window stands', median(stands))
say('from the start until the page is painted', median(painted))

const hub = await openWindow({ profile })
const times = await hub.script(async () => {
  const call = async (command, args) => {
    const answer = JSON.parse(await webkit.messageHandlers.hub.postMessage(JSON.stringify({ command, args })))
    return answer.at ? JSON.parse(await (await fetch(answer.at)).text()) : answer
  }
  const short = []
  for (let i = 0; i < 20; i++) {
    const start = performance.now()
    for (let j = 0; j < 200; j++) await call('test_echo', { value: j })
    short.push((performance.now() - start) / 200)
  }
  const long = []
  const still = []
  for (let i = 0; i < 5; i++) {
    const start = performance.now()
    let ended = false
    const answer = call('test_answer', { size: 16 * 1024 * 1024 }).then(() => (ended = true))
    let longest = 0
    for (let last = start; !ended; ) {
      await call('test_echo', { value: 1 })
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
    await answer
    long.push(performance.now() - start)
    still.push(longest)
  }
  return { short, long, still }
})
say('a short call, there and back', median(times.short))
say('an answer of 16 MiB', median(times.long))
say('meanwhile, the longest wait of a short call', median(times.still))
await hub.close()
profile.remove()
