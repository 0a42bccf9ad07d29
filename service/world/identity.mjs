// Identities that stay the same from start to start, and the bytes of invented files.

import { createCipheriv, createHash } from 'node:crypto'
import { crc32 } from 'node:zlib'

const namespace = createHash('sha1').update('Talvena Hub demonstration').digest().subarray(0, 16)

// A name-based UUID, version 5.
export function uuid(...names) {
  const bytes = createHash('sha1').update(namespace).update(names.join('\n')).digest().subarray(0, 16)
  bytes[6] = (bytes[6] & 0x0f) | 0x50
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

const noise = createCipheriv('aes-128-ctr', namespace, Buffer.alloc(16)).update(Buffer.alloc(1 << 20))

// Bytes that look packed, begin with a harmless mark, and differ from name to name.
export function invented(name, size, mark = 'DDS ') {
  const bytes = Buffer.alloc(size, noise.subarray(crc32(name) % (1 << 19)))
  bytes.write(mark)
  return bytes
}
