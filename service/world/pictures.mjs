// The add-ons' pictures: drawn from a seed, turned into PNG by rsvg-convert, and kept in the user's cache folder.

import { execFile } from 'node:child_process'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { availableParallelism, homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { sha256 } from '../signing.mjs'
import { artwork } from './art/artwork.mjs'

const run = promisify(execFile)
const folder = join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'talvena-hub-service')
let free = availableParallelism()
const waiting = []

async function convert(svg, width, file) {
  if (!free) await new Promise(turn => waiting.push(turn))
  else free--
  try {
    const part = `${file}.${process.pid}`
    await mkdir(folder, { recursive: true })
    await writeFile(`${part}.svg`, svg)
    await run('rsvg-convert', ['--width', String(width), '--output', part, `${part}.svg`])
    await rename(part, file)
  } finally {
    if (waiting.length) waiting.shift()()
    else free++
  }
}

// scene: "runway", or "above:glider" to choose the aircraft. Answers the bytes of a PNG, 16 to 9.
export async function picture({ scene, palette, seed }, width) {
  const svg = artwork(scene, palette, seed), file = join(folder, `${sha256(svg).slice(0, 32)}-${width}.png`)
  return readFile(file).catch(() => convert(svg, width, file).then(() => readFile(file)))
}
