import { expect, test } from 'vitest'
import { maskReportText, redactDiagnosticText } from './redact'

const jwt = 'eyJhbGciOiJub25lIn0.eyJzdWIiOiIxIn0.c2ln'

test.each([
  ['{"accessToken":"abc","name":"x"}', '{"accessToken":"[masqué]","name":"x"}'],
  ['["Cookie","a=1","b=2"]', '["Cookie","[masqué]","[masqué]"]'],
  [
    '{"keyId":"k","sessions":2,"nested":[{"phpSessId":"s"}]}',
    '{"keyId":"k","sessions":2,"nested":[{"phpSessId":"[masqué]"}]}',
  ],
  ['{"note":"token=abc"}', '{"note":"token=[masqué]"}'],
  ['Authorization: Bearer abc def, more', 'Authorization: [masqué]'],
  ['X-Api-Key: a, b\nnext line', 'X-Api-Key: [masqué]\nnext line'],
  ['error: token=abc', 'error: token=[masqué]'],
  ['token=abc&page=2', 'token=[masqué]&[masqué]'],
  ["{ password: 'it\\'s', b: 1", '{ password: "[masqué]", b: 1'],
  ['sent Basic dXNlcg== today', 'sent Basic [masqué] today'],
  [
    'https://me:pw@host.example:8080/api/tokens/abc/x?a=1#b',
    'https://host.example:8080/api/tokens/[masqué]/x?[masqué]#[masqué]',
  ],
  ['https://[broken/x', '[adresse masquée]'],
  ['GET /sessions/abc/files', 'GET /sessions/[masqué]/files'],
  [`got ${jwt}.`, 'got [jeton masqué].'],
  ['\\\\?\\C:\\Users\\a&b', '\\\\?\\C:\\Users\\a&b'],
  ['write to some.one+x@mail.example.org now', 'write to [adresse e-mail masquée] now'],
  ['-----BEGIN EC PRIVATE KEY-----\nabc\n-----END EC PRIVATE KEY----- after', '[clé masquée] after'],
  ['-----BEGIN PRIVATE KEY-----\nabc', '[clé masquée]'],
  ['{'.repeat(40), `${'{'.repeat(32)}[masqué]`],
  ['a\u0007b\tc', 'ab\tc'],
  [undefined, ''],
])('%j', (text, masked) => {
  expect(redactDiagnosticText(text)).toBe(masked)
  expect(redactDiagnosticText(masked)).toBe(masked)
})

test('excessive nesting is masked', () => {
  expect(redactDiagnosticText(`${'['.repeat(40)}"password"${']'.repeat(40)}`)).not.toContain('password')
})

test.each([
  ['see https://host.example/a/b?c=d', 'see https://host.example/[adresse masquée]'],
  ['in C:\\Users\\me\\x "quoted"', 'in [dossier masqué]"quoted"'],
  ['\\\\?\\C:\\Users\\me', '[dossier masqué]'],
  ['open /home/me/file: denied', 'open [dossier masqué]'],
  ['open /run/media/me/Disk/Community: denied', 'open [dossier masqué]'],
  ["open /media/me/Disque d'Alice/Community: denied", 'open [dossier masqué]'],
  ['path=/games/me/Steam: denied', 'path=[dossier masqué]'],
  ['Z:/mnt/me', '[dossier masqué]'],
  ['msfs-2024 / unknown, 3 MB/s and/or more', 'msfs-2024 / unknown, 3 MB/s and/or more'],
])('a report says less: %s', (text, masked) => expect(maskReportText(text)).toBe(masked))

test('a long hostile text takes linear time', () => {
  const started = process.cpuUsage()
  for (const piece of ['a.', 'a-', '{', '"a', 'token', '://a', '@a.', '-----BEGIN ']) {
    redactDiagnosticText(piece.repeat(100_000 / piece.length))
  }
  expect(process.cpuUsage(started).user / 1000).toBeLessThan(12_000) // a quadratic rule needs minutes
})
