// Makes the built page ready to be embedded: dist/ → dist-packed/ (every file compressed with Brotli, and assets.json).
// The page's script tags get the digest of their file. The policy alone would let a changed script of the same origin run.
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'

const contentTypes = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
}

const here = import.meta.dirname
const built = join(here, 'dist')
const packed = join(here, 'dist-packed')

const paths = readdirSync(built, { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile())
  .map((entry) => join(entry.parentPath, entry.name).slice(built.length))
  .filter((path) => path !== '/THIRD-PARTY-NOTICES.md') // installed beside the program, not embedded
  .sort()
const files = new Map(paths.map((path) => [path, readFileSync(join(built, path))]))

const scriptDigest = (path) => {
  const script = files.get(path)
  if (!script) throw new Error(`The page names the script ${path}, which was not built.`)
  return `sha256-${createHash('sha256').update(script).digest('base64')}`
}

const page = files
  .get('/index.html')
  .toString()
  .replace(/<script\b([^>]*?)\ssrc="([^"]+)"/g, (_, others, path) => {
    return `<script${others} src="${path}" integrity="${scriptDigest(path)}"`
  })
files.set('/index.html', Buffer.from(page))

rmSync(packed, { recursive: true, force: true })
const assets = []
for (const [path, bytes] of files) {
  const contentType = contentTypes[extname(path)]
  if (!contentType) throw new Error(`No content type is known for ${path}.`)
  const file = `${path.slice(1)}.br`
  mkdirSync(dirname(join(packed, file)), { recursive: true })
  writeFileSync(
    join(packed, file),
    brotliCompressSync(bytes, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: bytes.length } }),
  )
  assets.push({
    path,
    contentType,
    file,
    ...(extname(path) === '.js' && { scriptSha256: scriptDigest(path).slice(7) }),
  })
}
writeFileSync(join(packed, 'assets.json'), `${JSON.stringify(assets, null, 2)}\n`)
