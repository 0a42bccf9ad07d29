import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  formatDownloadSize,
  formatDuration,
  formatFileSize,
  formatShortDate,
  formatTransferBytes,
  formatTransferRate,
} from './format'
import { resolveLanguage, setLanguagePreference } from './language'
import { englishTranslations, translate } from './translate'

// Intl separates thousands and units with several kinds of space
const plain = (text: string) => text.replace(/\s/g, ' ')
const inBoth = (format: () => string) =>
  (['fr', 'en'] as const).map((language) => {
    setLanguagePreference(language)
    return plain(format())
  })

describe('language', () => {
  test.each([
    ['fr', 'fr'],
    ['FR-ca', 'fr'],
    ['frc', 'en'],
    ['en-US', 'en'],
    ['', 'en'],
  ])('the system language %j means %s', (system, language) => {
    vi.stubGlobal('navigator', { language: system })
    setLanguagePreference('auto')
    setLanguagePreference('de')
    expect(resolveLanguage()).toBe(language)
  })
})

describe('translate', () => {
  beforeEach(() => setLanguagePreference('en'))
  afterEach(() => setLanguagePreference('auto'))

  test('finds the English of a text or template, and keeps the spaces around it', () => {
    const [count, plural] = [2, 's']
    expect(translate`${count} erreur${plural}`).toBe('2 errors')
    expect(translate('{0} annulé{1}', 3, 's')).toBe('3 cancelled')
    expect(translate(' Tout ')).toBe(' All ')
    expect(translate('Texte sans traduction')).toBe('Texte sans traduction')
  })

  test('leaves a placeholder without value, and empties one whose value is missing', () => {
    setLanguagePreference('fr')
    expect(translate('{0}, {1}, {2}', 'a', null)).toBe('a, , {2}')
  })

  test('keeps the spaces around a text, and never begins a line with a colon', async () => {
    expect(inBoth(() => translate(' Installé '))).toEqual([' Installé ', ' Installed '])
    const { withFixedSpaces } = await vi.importActual<typeof import('./typography')>('./typography')
    expect(withFixedSpaces('Le dossier « {0} » : fermé !')).toBe('Le dossier «\u00a0{0}\u00a0»\u00a0: fermé\u00a0!')
  })

  test('rewords what would be false on Linux, in both languages', () => {
    expect(inBoth(() => translate('État Windows'))).toEqual(['État du système', 'System status'])
  })

  test('has one English text for each key, with no placeholder that French lacks', () => {
    for (const [french, english] of englishTranslations) {
      expect(french).toBe(french.trim())
      for (const placeholder of english.match(/\{\d+\}/g) ?? []) expect(french).toContain(placeholder)
    }
  })
})

test.each([
  [() => formatFileSize(0), '0 o', '0 B'],
  [() => formatFileSize(1023), '1 023 o', '1,023 B'],
  [() => formatFileSize(1536), '1,5 Ko', '1.5 kB'],
  [() => formatFileSize(5 * 1024 ** 4), '5 120 Go', '5,120 GB'],
  [() => formatTransferBytes(1000 ** 3), '1 Go', '1 GB'],
  [() => formatTransferBytes(Number.NaN), '0 o', '0 B'],
  [() => formatTransferRate(1_500_000), '1,5 Mo/s', '1.5 MB/s'],
  [() => formatTransferRate(999_999), '999,999 ko/s', '999.999 kB/s'],
  [() => formatDownloadSize({ size: '?', package: { downloadSizeMb: 1536 } }), '1,5 Go', '1.5 GB'],
  [() => formatDownloadSize({ size: '?', package: { downloadSizeMb: 0 } }), '?', '?'],
  [() => formatDownloadSize({ package: { downloadSizeMb: 1 / 64 } }), '16 Ko', '16 kB'],
  [() => formatDuration(3725), '1 h 2 min', '1 h 2 min'],
  [() => formatShortDate('2026-03-05T12:00:00Z'), '05 mars 2026', '05 Mar 2026'],
])('format %s', (format, french, english) => {
  expect(inBoth(format)).toEqual([french, english])
})
