import { beforeEach, expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { isDocumentationPath, validateDocumentationListing } from './documentation'

const file = (changes: object = {}) => ({
  id: 'manual',
  path: 'docs/Manual.pdf',
  role: 'manual',
  title: 'Manual',
  sha256: 'a'.repeat(64),
  sizeBytes: 4 * 1024 ** 2,
  ...changes,
})
const many = (count: number) => Array.from({ length: count }, (_, i) => file({ id: `d${i}`, path: `${i}.pdf` }))
const [badAnswer, badFile, tooMuch] = [
  'Réponse de documentation invalide.',
  'Entrée de documentation invalide.',
  'Documentation dupliquée ou trop volumineuse.',
]

beforeEach(() => setLanguagePreference('fr'))

test.each([
  ['docs/Manual', true],
  ['console.pdf', true],
  ['page.HTML', false],
  ['CON.pdf', false],
  ['docs/lpt1', false],
  ['../x.pdf', false],
  ['/x.pdf', false],
  ['a//b.pdf', false],
  ['a\\b.pdf', false],
  ['', false],
])('the path %j: %s', (path, isAccepted) => expect(isDocumentationPath(path)).toBe(isAccepted))

test('an installation may have no documentation; what a listing says too much is left out', () => {
  expect(validateDocumentationListing(null)).toBeUndefined()
  const answer = { addonId: 'a', version: '1', files: [file({ extra: 1 })], more: 2 }
  expect(validateDocumentationListing(answer)).toEqual({ addonId: 'a', version: '1', files: [file()] })
})

test.each<[string, unknown, string]>([
  ['is a text', 'x', badAnswer],
  ['has no files', { files: [] }, badAnswer],
  ['has 65 files', { files: many(65) }, badAnswer],
  ['has a blank version', { version: ' ' }, badAnswer],
  ['has a title with a space before it', { files: [file({ title: ' x' })] }, badFile],
  ['has a program', { files: [file({ path: 'setup.exe' })] }, badFile],
  ['names one document twice', { files: [file(), file({ id: 'MANUAL', path: 'x.pdf' })] }, tooMuch],
  ['names one path twice', { files: [file(), file({ id: 'x', path: 'docs/manual.pdf' })] }, tooMuch],
  ['has 256 MiB', { files: many(64) }, tooMuch],
])('a listing that %s is refused', (_, changes, message) => {
  const answer = typeof changes === 'object' ? { addonId: 'a', version: '1', files: [file()], ...changes } : changes
  expect(() => validateDocumentationListing(answer)).toThrow(message)
})
