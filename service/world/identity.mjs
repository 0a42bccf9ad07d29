// Ids that are the same in every run, and the bytes of invented files.

import { createCipheriv, hash } from 'node:crypto'
import { crc32 } from 'node:zlib'

const namespace = hash('sha1', 'Talvena Hub demonstration', 'buffer').subarray(0, 16)

// A name-based UUID, version 5.
export function uuid(...names) {
  const bytes = hash('sha1', Buffer.concat([namespace, Buffer.from(names.join('\n'))]), 'buffer').subarray(0, 16)
  bytes[6] = (bytes[6] & 0x0f) | 0x50
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

// Noise with a DDS signature every 64 bytes, so that no slice starts with the magic bytes of an executable.
const noise = createCipheriv('aes-128-ctr', namespace, Buffer.alloc(16)).update(Buffer.alloc(1 << 20))
for (let at = 0; at < noise.length; at += 64) noise.write('DDS ', at)

// Incompressible bytes that depend on the name.
export function noiseBytes(name, size) {
  const from = (crc32(name) % (1 << 13)) * 64
  const bytes = noise.subarray(from, from + size)
  return bytes.length < Math.floor(size) ? Buffer.alloc(size, bytes) : bytes
}
