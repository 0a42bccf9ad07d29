import { expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { mayPass, queueReasonFromError } from './list-state'
import { problemText } from './list-texts'
import { nextRetry, type Retry } from './retry'

test('an item waits longer after each try, until its partial file has grown', () => {
  const waits: number[] = []
  let retry: Retry | undefined
  for (const received of [0, 0, 0, 0, 0, 0, 0, 700, 700, 0, 700, 800]) {
    retry = nextRetry(retry, received, 1000)
    waits.push((retry.dueAt - 1000) / 60_000)
  }
  expect(waits).toEqual([0.5, 1, 2, 4, 8, 10, 10, 0.5, 1, 2, 4, 0.5])
})

test.each([
  ['Unable to read package download: the package connection was interrupted.', ''],
  ['Package download returned an error: 503 Service Unavailable.', ''],
  ['The public package response does not match its signed size.', ''],
  ['Talvena account response is invalid JSON: syntax error at line 1 column 1', ''],
  ['Talvena returned an invalid public download ticket.', ''],
  ['hub-clock-out-of-sync: Windows time differs from Talvena by more than five minutes.', ''],
  ['Queue claim or destination expired.', ''],
  ['Talvena download broker returned HTTP 200.', ''],
  ['Creator document service returned a web page.', ''],
  ['Compact catalog changed; refresh before retrying.', ''],
  ['Talvena download broker returned HTTP 404.', 'addon_unavailable'],
  ['Package download returned an error: 410 Gone.', 'addon_unavailable'],
  ['Package download returned an error: 409 Conflict.', 'download_failed'],
  ['Package checksum mismatch. Expected 00, got 01.', 'installation_failed'],
  ['Unable to write package download: No space left on device (os error 28)', 'insufficient_space'],
  ['Blocking signed conflict detected: Offline Maps (v2) (offline-maps). Keep one.', 'conflict_detected'],
])('“%s” ends an item only if it cannot pass', (failure, reason) => {
  expect(mayPass(failure) ? '' : queueReasonFromError(failure)).toBe(reason)
})

test.each([
  ['Download ticket unavailable: network unavailable.', /^Le téléchargement n’a pas abouti/],
  ['hub-clock-out-of-sync: Windows time differs from Talvena by more than five minutes.', /^L’heure de cet ordinateur/],
  [
    'Unable to refresh the signed catalog before installing: Unable to save the catalog trust state: No space left on device',
    /plein/,
  ],
  ['A selected destination is no longer available.', /^Cet add-on n’a pas pu être préparé/],
])('an item that waits after “%s” says what helps', (failure, text) => {
  setLanguagePreference('fr')
  expect(problemText(failure)).toMatch(text)
  setLanguagePreference('auto')
})
