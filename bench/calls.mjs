// The real window: how long calls take. Run it on an idle machine as:
//   tests/on-screen node bench/calls.mjs
import { openWindow } from '../tests/window.mjs'

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1]
const say = (what, milliseconds) => console.log(`${what.padEnd(46)}${milliseconds.toFixed(2).padStart(9)} ms`)

const hub = await openWindow()
const times = await hub.script(async () => {
  const call = async (command, args) => JSON.parse(await hubCall(JSON.stringify({ command, args })))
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
