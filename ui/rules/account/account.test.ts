import { expect, test } from 'vitest'
import type { HubAccountStatus, HubAccountUser } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { accountDeviceTexts, accountDisplayName } from './identity'
import { pairingCountdown, pairingErrorText } from './pairing'

const linked = (user: Partial<HubAccountUser>, deviceLabel?: string): HubAccountStatus => ({
  status: 'connected',
  message: '',
  deviceLabel,
  user: { id: 1, username: '', name: '', email: '', ...user },
})

test.each([
  [linked({ username: ' cam ', email: 'c@example.com', name: 'Camille' }), 'cam'],
  [linked({ username: ' ', email: 'c@example.com', name: 'Camille' }), 'c@example.com'],
  [linked({ name: 'Camille' }), 'Camille'],
  [{ ...linked({ name: 'Camille' }), status: 'error' as const }, ''],
])('the display name prefers username, then e-mail, then name: %#', (account, name) => {
  expect(accountDisplayName(account)).toBe(name)
})

test('the disconnection names the person and the PC, or says it without them', () => {
  expect(accountDeviceTexts(linked({ username: 'cam', name: 'Camille' }, ' COCKPIT '), 'en')).toMatchObject({
    question: 'Disconnect Camille from Talvena on COCKPIT?',
    success: 'Camille has been disconnected on COCKPIT. Installed add-ons are kept.',
  })
  expect(accountDeviceTexts(linked({}), 'fr')).toMatchObject({
    deviceName: 'Nom du PC indisponible',
    question: 'Déconnecter le compte Talvena sur ce PC ?',
    success: 'Le compte Talvena a été déconnecté sur ce PC. Les add-ons installés sont conservés.',
  })
})

test.each([
  ['1970-01-01T00:00:59.200Z', '1:00'],
  ['1970-01-01T00:02:05Z', '2:05'],
  ['1970-01-01T01:30:00Z', '90:00'],
  ['1969-12-31T23:59:00Z', '0:00'],
  ['soon', undefined],
])('the countdown to %s reads %s', (expiresAt, text) => {
  expect(pairingCountdown(expiresAt, 0)).toBe(text)
})

test.each([
  ['RATE_LIMIT: unauthorized', /^Too many attempts/],
  ['Talvena device token returned HTTP 401.', /^The connection was refused/],
  ['access_denied', /^This account cannot/],
  ['La connexion au navigateur est indisponible', /temporarily unreachable/],
  ['Talvena account response is invalid JSON: syntax error at line 1 column 1', /temporarily unreachable/],
  ['Unable to open the browser', /^The browser could not/],
  ['HTTP 500', /^The connection could not be completed/],
])('the pairing failure "%s" is explained by the first rule that fits', (message, text) => {
  setLanguagePreference('en')
  expect(pairingErrorText(message)).toMatch(text)
})
