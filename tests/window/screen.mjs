// Reads pixels directly over the X11 protocol: a screenshot program would be too slow to catch the first frame.

import { once } from 'node:events'
import { connect } from 'node:net'

/** A display whose server needs no authorisation (-ac). */
const openScreen = async () => {
  const socket = connect(`/tmp/.X11-unix/X${/:(\d+)/.exec(process.env.DISPLAY)[1]}`)
  let bytes = Buffer.alloc(0)
  const read = async (size) => {
    while (bytes.length < size) bytes = Buffer.concat([bytes, (await once(socket, 'data'))[0]])
    const block = bytes.subarray(0, size)
    bytes = bytes.subarray(size)
    return block
  }
  socket.write(Buffer.from([0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0])) // little-endian, protocol 11
  const head = await read(8)
  if (head[0] !== 1) throw new Error('The X server refused the connection.')
  const setup = await read(head.readUInt16LE(6) * 4)
  const root = setup.readUInt32LE(32 + ((setup.readUInt16LE(16) + 3) & ~3) + setup[21] * 8)

  return {
    /** The colours of a row of pixels, as numbers 0xrrggbb. */
    row: async (x, y, width) => {
      const request = Buffer.alloc(20)
      request.set([73, 2]) // GetImage, by pixels
      request.writeUInt16LE(5, 2)
      request.writeUInt32LE(root, 4)
      request.writeInt16LE(x, 8)
      request.writeInt16LE(y, 10)
      request.writeUInt16LE(width, 12)
      request.writeUInt16LE(1, 14)
      request.writeUInt32LE(0xffffffff, 16)
      socket.write(request)
      const answer = await read(32)
      const pixels = await read(answer.readUInt32LE(4) * 4)
      return Array.from({ length: width }, (_, i) => pixels.readUInt32LE(i * 4) & 0xffffff)
    },
    close: () => socket.destroy(),
  }
}

const isLight = (colour) => ((colour >> 16) & 255) + ((colour >> 8) & 255) + (colour & 255) > 384

/**
 * Watches the empty screen until a window stands there with a page in it. Returns what was seen from the window's first
 * moment on: when, the first colour, and how much of the window was light.
 */
export const framesUntilPainted = async () => {
  const screen = await openScreen()
  const rows = [113, 130, 200, 300, 400, 500, 700]
  const [empty] = await screen.row(0, 0, 1)
  const frames = []
  for (const end = Date.now() + 20_000; Date.now() < end; ) {
    const pixels = []
    for (const y of rows) pixels.push(...(await screen.row(300, y, 1000)).filter((colour) => colour !== empty))
    if (pixels.length)
      frames.push({ at: Date.now(), colour: pixels[0], light: pixels.filter(isLight).length / pixels.length })
    if (new Set(pixels).size > 8) break
  }
  screen.close()
  return frames
}
