// Writes ZIP archives: Text is deflated. Binary data is stored, or deflated at level 0, which costs nothing here and
// still makes the reader inflate.

import { crc32, deflateRawSync } from 'node:zlib'

const stored = /\.(pdf|png|wasm)$/i
const date = 0x5a21 // 1 January 2025, midnight

function record(layout, ...parts) {
  const fields = Buffer.allocUnsafe(layout.reduce((size, [width]) => size + width, 0))
  let at = 0
  for (const [width, value] of layout) at = fields.writeUIntLE(value, at, width)
  return [fields, ...parts]
}

// entries: { path, data }, data a string or a Buffer; a path that ends in "/" is a folder. packed = false stores everything.
// Returns the archive in chunks, since most archives are only hashed.
export function zip(entries, packed = true) {
  const files = []
  const directory = []
  let offset = 0
  for (const { path, data } of entries) {
    const name = Buffer.from(path)
    const plain = typeof data === 'string' ? Buffer.from(data) : data
    const method = !packed || plain.length === 0 || stored.test(path) ? 0 : 8
    const content = method ? deflateRawSync(plain, { level: typeof data === 'string' ? 6 : 0 }) : plain
    const common = [
      [2, 20],
      [2, 0x0800],
      [2, method],
      [2, 0],
      [2, date],
      [4, crc32(plain)],
      [4, content.length],
      [4, plain.length],
      [2, name.length],
      [2, 0],
    ]
    const mode = path.endsWith('/') ? 0o40755 : 0o100644
    files.push(...record([[4, 0x04034b50], ...common], name, content))
    directory.push(
      ...record(
        [[4, 0x02014b50], [2, 0x0314], ...common, [2, 0], [2, 0], [2, 0], [2, 0], [2, mode], [4, offset]],
        name,
      ),
    )
    offset += 30 + name.length + content.length
  }
  const size = directory.reduce((sum, part) => sum + part.length, 0)
  const end = record([
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, size],
    [4, offset],
    [2, 0],
  ])
  return [...files, ...directory, ...end]
}
