// The add-ons' pictures: drawn from a seed, turned into PNG by rsvg-convert, and kept in the user's cache folder.

import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, readFile, rename } from 'node:fs/promises'
import { availableParallelism, homedir } from 'node:os'
import { join } from 'node:path'
import { sha256 } from '../signing.mjs'
import { artwork } from './art/artwork.mjs'

const folder = join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'talvena-hub-service')
let free = availableParallelism()
const waiting = []

async function convert(svg, width, file) {
  if (free) free--
  else await new Promise(turn => waiting.push(turn))
  try {
    const part = `${file}.${randomUUID()}`
    await mkdir(folder, { recursive: true })
    const converter = spawn('rsvg-convert', ['--width', String(width), '--output', part], {
      stdio: ['pipe', 'inherit', 'inherit'],
    })
    converter.stdin.end(svg)
    const [status] = await once(converter, 'exit')
    if (status !== 0) throw new Error('rsvg-convert (Debian package librsvg2-bin) could not draw a picture.')
    await rename(part, file)
  } finally {
    if (waiting.length) waiting.shift()()
    else free++
  }
}

// scene: "runway", or "above:glider" to choose the aircraft. Answers the bytes of a PNG, 16 to 9.
export async function picture({ scene, palette, seed }, width) {
  const svg = artwork(scene, palette, seed)
  const file = join(folder, `${sha256(svg).slice(0, 32)}-${width}.png`)
  return readFile(file).catch(() => convert(svg, width, file).then(() => readFile(file)))
}
