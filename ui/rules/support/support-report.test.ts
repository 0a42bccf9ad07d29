import { expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { buildSupportReport } from './support-report'
import { recordTiming } from './timings'

test('the report says what helps, and nothing personal', () => {
  setLanguagePreference('en')
  for (let i = 1; i <= 45; i++) recordTiming('catalogue', i)
  const report = buildSupportReport(
    {
      version: '1.0.12',
      catalogVersion: '7',
      catalogStatus: 'ready',
      account: {
        status: 'connected',
        message: 'Read by a@b.example.',
        user: { id: 1, username: 'u', name: 'n', email: 'a@b.example' },
      },
      lastError: 'PUT https://me:pw@h.example/x?token=abc; failed in /home/me/x for a@b.example',
      addon: { id: 'i', name: 'n'.repeat(300), version: '2' },
    },
    new Date(0),
  )
  expect(report.split('\n')).toEqual([
    'Talvena Hub diagnostic report',
    'UTC: 1970-01-01T00:00:00.000Z',
    'Version: 1.0.12',
    'Catalogue: 7 (ready)',
    'Account: connected (Read by [adresse e-mail masquée].)',
    'Download plan: unknown',
    'Simulator: unknown / unknown',
    `Add-on: ${'n'.repeat(256)} / 2 (i)`,
    'Last error: PUT https://h.example/[adresse masquée] failed in [dossier masqué]',
    'catalogue: n=40; last=45 ms; median=26 ms; max=45 ms',
    '',
    'This report contains no credentials, email address or personal file path.',
  ])
})
