// The page goes by the words of native messages: it matches them to choose its advice, and translates them by their text.
// Whoever rewords one in src/ learns here that the page must follow.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import ts from 'typescript'
import { expect, test } from 'vitest'
import native from './en/native'
import { linuxTexts, linuxWording } from './linux'
import { englishTranslations } from './translate'

const filesBelow = (folder: string, name: RegExp, leftOut: RegExp) => {
  const root = join(import.meta.dirname, folder)
  const paths = readdirSync(root, { recursive: true, encoding: 'utf8' })
  return paths.filter((path) => name.test(path) && !leftOut.test(path)).map((path) => join(root, path))
}

/** Numbers and the native side's placeholders look alike here, since a message is composed of both. */
const withoutValues = (text: string) => text.replace(/\{[^}]*\}|\d+/g, '#')

const stringLiteral = /"((?:[^"\\\n]|\\.)*)"/g
const nativeTexts = filesBelow('../../src', /\.[ch]pp$/, /_test\.cpp$/).flatMap((path) => {
  const code = readFileSync(path, 'utf8').replace(/(?<=^|\s)(?:\/\/ |\/\/\/ |#include).*$/gm, '')
  return [...code.matchAll(/"(?:[^"\\\n]|\\.)*"(?:\s*"(?:[^"\\\n]|\\.)*")*/g)].map(([literals]) =>
    [...literals.matchAll(stringLiteral)].map(([, text]) => text?.replace(/\\(.)/g, '$1')).join(''),
  )
})

/** The texts that a regular expression finds. "\0" stands for what can be anything. */
const foundBy = (pattern: string): string[] => {
  let rest = pattern
  const take = (token: RegExp): string | undefined => {
    const found = token.exec(rest)?.[0]
    rest = rest.slice(found?.length ?? 0)
    return found
  }
  const atom = (): string[] => {
    const group = take(/^\((?:\?:|\?<?[=!])?/)
    if (group) {
      const inside = alternatives()
      take(/^\)/)
      return /[=!]$/.test(group) ? [''] : inside
    }
    const set = take(/^\[(?:\\.|[^\]\\])*\]/)?.slice(1, -1)
    if (set !== undefined) return /^\^|\\|.-./.test(set) ? ['\0'] : [...set]
    if (take(/^(?:\\b|\^|\$)/)) return ['']
    if (take(/^\\d/)) return ['0']
    if (take(/^(?:\\[DsSwW]|\.)/)) return ['\0']
    return [take(/^\\?./s)?.slice(-1) ?? '']
  }
  const alternatives = (): string[] => {
    let texts = ['']
    while (rest !== '' && !/^[|)]/.test(rest)) {
      const next = atom()
      const isOptional = /^[?*]|^\{0/.test(take(/^(?:[?*+]|\{[\d,]+\})\??/) ?? '')
      if (isOptional && next[0] !== '\0') next.push('')
      texts = texts.flatMap((text) => next.map((more) => text + more))
    }
    return take(/^\|/) ? [...texts, ...alternatives()] : texts
  }
  return alternatives()
}

/** What the native side composes, with its pieces. A colon always separates two of them. */
const composed: Record<string, string[]> = {
  'community subdirectory must be a real directory': ['community subdirectory', '# must be a real directory'],
  'unable to open file': ['unable to open #'],
}

/** What the page looks for in texts that others write. */
const notNative = [
  // the operating system and network libraries
  ...['no space', 'no space left', 'not enough', 'not enough space', 'not enough disk space', 'insufficient space'],
  ...['disk full', 'quota exceeded', 'read-only file system', 'operation not permitted', 'espace disque insuffisant'],
  ...['access is denied', 'permission denied', 'accès refusé', 'time out', 'timed out', 'connexion internet'],
  ...['connection reset', 'error sending request', 'failed to fetch', 'network error', 'network unreachable'],
  // the service
  ...['expired token', 'expired access token', 'expired refresh token', 'hash mismatch', 'installation contract'],
  ...['invalid token', 'invalid access token', 'invalid refresh token'],
  ...['signature invalid', 'signature is invalid', 'signature invalide'],
  // the browser engine
  ...['is not an object', 'is not a function'],
  // the Hub's installer
  ...['on debian and ubuntu', 'sudo apt install', "' not found", 'undefined symbol'],
  // the page itself
  ...['logical-target-incompatible', 'diagnostic bloquant', 'reçu de validation'],
  ...['catalogue dépasse la taille autorisée', 'catalogue exceeds the allowed size'],
  ...['· community (compatibilité #)', '· community# (compatibilité #)'],
]

/** Words that some messages share, and how many do: the page treats them alike. */
const inSeveral = {
  'account response is invalid': 2,
  'another operation is already running': 2,
  'before a response was received': 2,
  'catalog trust state': 3,
  'community subdirectory': 2,
  'connection was interrupted': 2,
  'creator document service returned': 2,
  'creator documentation file is unavailable': 2,
  'download broker': 4,
  'download policy': 4,
  'failed before a response was received': 2,
  'hub-download-ticket-': 3,
  'inspect creator documentation': 4,
  'install this candidate in community before': 2,
  'launch and then fully close microsoft flight simulator': 2,
  'network unavailable': 2,
  'package cache': 3,
  'package connection was interrupted': 2,
  'requested installation identity does not match': 2,
  'returned a web page': 4,
  'reviewer snapshot': 4,
  'rollback also failed': 3,
  simulator_running: 2,
  'temporarily unavailable': 3,
  'unable to open #': 2,
  'unable to read native install registry "': 2,
}
const general = 5

/** Whether it reads as part of a message, or as the code that one begins with. */
const isMessage = (text: string) => /[a-zà-ÿ’]{2}.*[ _-].*[a-zà-ÿ’]{2}/.test(text)

/** Links, descriptions and what a support report masks are no native messages. */
const otherSubjects = /^(?:node_modules|dist|lib|i18n|rules\/(?:links|support|catalog\/sanitize))|\.test\.|\/testing\//
const pageFiles = filesBelow('..', /\.tsx?$/, otherSubjects)

test('every native message that the page looks for is in the native source', () => {
  const lookedFor = pageFiles.flatMap((path) => {
    const texts: string[] = []
    const visit = (node: ts.Node): void => {
      if (ts.isRegularExpressionLiteral(node)) texts.push(...foundBy(node.text.slice(1, node.text.lastIndexOf('/'))))
      ts.forEachChild(node, visit)
    }
    visit(ts.createSourceFile(path, readFileSync(path, 'utf8'), ts.ScriptTarget.Latest))
    return texts
  })
  const pieces = lookedFor
    .flatMap((text) =>
      withoutValues(text)
        .toLowerCase()
        .split(/\0|: ?/),
    )
    .flatMap((text) => composed[text.trim()] ?? text.trim())
    .filter(isMessage)
  expect(pieces.length).toBeGreaterThan(100)
  const inSource = [...new Set(nativeTexts.map((text) => withoutValues(text).toLowerCase()))]
  const counts = new Map(pieces.map((piece) => [piece, inSource.filter((text) => text.includes(piece)).length]))
  expect([...counts].flatMap(([piece, count]) => (count === 0 ? piece : [])).sort()).toEqual(notNative.sort())
  expect(Object.fromEntries([...counts].filter(([, count]) => count > 1 && count < general))).toEqual(inSeveral)
})

test('every native message that the page translates is in the native source', () => {
  const texts = new Set(nativeTexts.map(withoutValues))
  const ofPage = pageFiles.map((path) => readFileSync(path, 'utf8')).join('\n')
  const isWritten = (key: string) => texts.has(withoutValues(key)) || ofPage.includes(key)
  expect(Object.keys(native).filter((key) => !texts.has(withoutValues(key)))).toEqual([])
  expect([...linuxTexts.keys()].filter((key) => !isWritten(key))).toEqual([])
})

test('every French text in the native source has its English', () => {
  const translated = new Set([...englishTranslations.keys()].map(withoutValues))
  const isTranslated = (text: string) => translated.has(withoutValues(text)) || linuxWording(text) !== undefined
  const missing = nativeTexts.filter((text) => /[à-ÿœ’]/i.test(text) && !isTranslated(text))
  expect(missing.sort()).toEqual([
    'Community (compatibilité 2020)', // a folder's label, for which the page has words of its own
    expect.stringContaining('ÇüéâäàåçêëèïîìÄÅ'), // the names in old archives
    expect.stringContaining('αßΓπΣσµτΦΘΩδ'),
  ])
})
