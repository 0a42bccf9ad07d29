#!/usr/bin/env node
// layers.mjs [BUILD_FOLDER]: checks the layer order of src/ and ui/ against the tables in ARCHITECTURE.md, and, given a
// build, that only platform/file_changes changes the disk. Prints each offending place.
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const build = process.argv[2] && resolve(process.argv[2])
process.chdir(join(import.meta.dirname, '..'))

const filesBelow = (folder, pattern) =>
  readdirSync(folder, { withFileTypes: true })
    .filter((entry) => !/^(node_modules|dist|dist-packed|public)$/.test(entry.name))
    .flatMap((entry) =>
      entry.isDirectory() ? filesBelow(join(folder, entry.name), pattern) : join(folder, entry.name),
    )
    .filter((path) => pattern.test(path))

/** "src/base/json.hpp" lies in the layer "src/base/". Files directly below src/ and ui/ are entry points: no layer. */
const layerOf = (path) => /^(src|ui)\/[^/]+\//.exec(path)?.[0]

const layers = [...readFileSync('ARCHITECTURE.md', 'utf8').matchAll(/^\| `((?:src|ui)\/\w+\/)`/gm)].map((row) => row[1])

function* upwardImports(files, importPattern, resolveImport) {
  for (const file of files.filter(layerOf)) {
    const own = layers.indexOf(layerOf(file))
    if (own < 0) yield `${file}: ARCHITECTURE.md lists no layer ${layerOf(file)}`
    for (const [index, line] of readFileSync(file, 'utf8').split('\n').entries()) {
      const name = importPattern.exec(line)?.[1]
      const used = name && layerOf(resolveImport(file, name))
      if (own >= 0 && layers.indexOf(used) > own) yield `${file}:${index + 1}: ${layers[own]} must not use ${used}`
    }
  }
}

const changesDisk = new RegExp(
  `^(${[
    '(rename|unlink|mkdir|link|symlink|mknod|mkfifo)(at2?)?|rmdir|remove|creat|mk(d|o?s)temps?',
    'f?truncate|(posix_)?fallocate|pwritev?|copy_file_range|sendfile|[fl]?(chmod|chown)(at)?|[fl]?(set|remove)xattr',
    '[fl]?utime(s|ns|nsat)?|f(re)?open|g_(mkdir|file_(set_contents|replace|create|delete|move|copy|make_)).*',
    'std::filesystem::(rename|remove|copy|create_|resize_file|permissions|last_write_time).*',
    'std::basic_(o?fstream|filebuf)<.*',
  ].join('|')})(64)?$`,
)
/** A symbol does not tell the flags of open(), so it stays inside the platform layer. */
const mayChangeDisk = /^(__)?(open(at)?(64)?(_2)?)$/

function* strayDiskChanges(sources) {
  for (const source of sources.filter((path) => path !== 'src/platform/file_changes.cpp')) {
    const isForbidden = (symbol) =>
      changesDisk.test(symbol) || (mayChangeDisk.test(symbol) && layerOf(source) !== 'src/platform/')
    const undefinedSymbols = (...options) =>
      execFileSync('nm', ['-uC', ...options, join(build, 'CMakeFiles/hub.dir', `${source}.o`)], { encoding: 'utf8' })
        .split('\n')
        .map((line) => line.replace(/^\s*\w /, '').split('\t'))
        .filter(([symbol]) => isForbidden(symbol))
    if (undefinedSymbols().length === 0) continue // finding line numbers is slow
    for (const [symbol, place] of undefinedSymbols('--line-numbers'))
      yield `${place?.includes(source) ? relative('.', place) : source}: only platform/file_changes may call ${symbol}`
  }
}

const native = filesBelow('src', /\.[ch]pp$/)
const page = filesBelow('ui', /\.(tsx?|css)$/)
const library = native.filter((path) => layerOf(path) && /(?<!_test)\.cpp$/.test(path))
const faults = [
  ...upwardImports(native, /^#include "(.+)"/, (_, name) => join('src', name)),
  ...upwardImports(page, /(?:from |import[ (]|url\()['"](\.[^'"]*)/, (file, name) => join(dirname(file), name)),
  ...(build ? strayDiskChanges(library) : []),
]
console.log(faults.join('\n') || `The ${layers.length} layers keep their order.`)
process.exit(faults.length ? 1 : 0)
