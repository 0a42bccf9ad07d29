// The add-ons' pictures: drawn from a seed, turned into PNG by rsvg-convert and from there into WebP by cwebp, and kept
// in the user's cache folder.

import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { availableParallelism, homedir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { sha256 } from '../signing.mjs'
import { artwork } from './art/artwork.mjs'

const folder = join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'talvena-hub-service')
let free = availableParallelism()
const waiting = []

async function convert(program, options, input) {
  if (free) free--
  else await new Promise((turn) => waiting.push(turn))
  try {
    const converter = spawn(program, options, { stdio: ['pipe', 'pipe', 'inherit'] })
    converter.stdin.end(input)
    const [output, [status]] = await Promise.all([buffer(converter.stdout), once(converter, 'exit')])
    if (status !== 0) throw new Error(`${program} could not make a picture.`)
    return output
  } finally {
    if (waiting.length) waiting.shift()()
    else free++
  }
}

async function keep(file, bytes) {
  const part = `${file}.${randomUUID()}`
  await mkdir(folder, { recursive: true })
  await writeFile(part, bytes)
  await rename(part, file)
  return bytes
}

// scene: "runway", or "above:glider" to choose the aircraft. format: "png" or "webp". Returns the bytes, 16 to 9.
export async function picture({ scene, palette, seed }, width, format) {
  const svg = artwork(scene, palette, seed)
  const file = join(folder, `${sha256(svg).slice(0, 32)}-${width}.${format}`)
  return readFile(file).catch(async () => {
    const png = await convert('rsvg-convert', ['--width', String(width)], svg)
    return keep(file, format === 'png' ? png : await convert('cwebp', ['-quiet', '-o', '-', '--', '-'], png))
  })
}
