import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { englishTranslations } from './translate'

const root = join(import.meta.dirname, '..')
const sources = readdirSync(root, { recursive: true, encoding: 'utf8' })
  .filter((path) => /\.tsx?$/.test(path) && !/^(?:node_modules|dist)|\.test\./.test(path))
  .map((path) => readFileSync(join(root, path), 'utf8'))

const unquoted = (literal: string) => literal.slice(1, -1).replace(/\\(.)/gs, (_, c: string) => (c === 'n' ? '\n' : c))
const asKey = (template: string) => {
  let count = 0
  return template.replace(/\$\{(?:[^{}]|\{[^{}]*\})*\}/g, () => `{${count++}}`)
}

test('every French text in the source has its English', () => {
  const calls = sources.flatMap((source) => [
    ...source.matchAll(/\btranslate\(\s*('(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*")/g),
  ])
  const templates = sources.flatMap((source) => [...source.matchAll(/\btranslate`([^`]*)`/g)])
  const texts = [...calls.map(([, text]) => unquoted(text ?? '')), ...templates.map(([, text]) => asKey(text ?? ''))]
  expect(texts.length).toBeGreaterThan(100)
  expect(texts.filter((text) => !englishTranslations.has(text.trim()))).toEqual([])
})
