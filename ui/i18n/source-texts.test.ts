import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import ts from 'typescript'
import { expect, test } from 'vitest'
import native from './en/native'
import { englishTranslations } from './translate'

const root = join(import.meta.dirname, '..')
const sources = readdirSync(root, { recursive: true, encoding: 'utf8' })
  .filter((path) => /\.tsx?$/.test(path) && !/^(?:node_modules|dist|i18n\/en)|\.test\.|\/testing\//.test(path))
  .map((path) => ts.createSourceFile(path, readFileSync(join(root, path), 'utf8'), ts.ScriptTarget.Latest))

/** The translation keys that an expression can give. */
const keysOf = (node: ts.Node | undefined): string[] => {
  if (!node) return []
  if (ts.isStringLiteralLike(node)) return [node.text.trim()]
  if (ts.isConditionalExpression(node)) return [node.whenTrue, node.whenFalse].flatMap(keysOf)
  if (ts.isBinaryExpression(node)) return keysOf(node.right)
  if (!ts.isTemplateExpression(node)) return []
  return [
    node.templateSpans.reduce((key, { literal }, index) => `${key}{${index}}${literal.text}`, node.head.text).trim(),
  ]
}

const translated: string[] = []
/** Texts in tables reach `translate` through a variable, so any literal or property name counts as a use. */
const written = new Set<string>()

const isTranslate = (node: ts.Node) => ts.isIdentifier(node) && node.text === 'translate'
const visit = (node: ts.Node): void => {
  if (ts.isCallExpression(node) && isTranslate(node.expression)) translated.push(...keysOf(node.arguments[0]))
  if (ts.isTaggedTemplateExpression(node) && isTranslate(node.tag)) translated.push(...keysOf(node.template))
  if (ts.isPropertyAssignment(node) && ts.isIdentifier(node.name)) written.add(node.name.text)
  for (const key of keysOf(node)) written.add(key)
  ts.forEachChild(node, visit)
}
sources.forEach(visit)

test('every French text in the source has its English', () => {
  expect(translated.length).toBeGreaterThan(100)
  expect(translated.filter((key) => key !== '' && !englishTranslations.has(key))).toEqual([])
})

test('every English text has its French in the source', () => {
  expect([...englishTranslations.keys()].filter((key) => !written.has(key) && !(key in native))).toEqual([])
})
