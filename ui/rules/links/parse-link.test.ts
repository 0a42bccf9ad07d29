import { expect, test } from 'vitest'
import { isDirectInstallLink, maskAcknowledgementUrl, parseDeepLink } from './parse-link'

const id = '1b4e28ba-2fa1-41d2-883f-0016d3cca427'
const privateLink = `talvena-hub://open?channel=private&candidateId=${id}`

test.each([
  [`talvena-hub://install/${id}`, { action: 'install', addonId: id }],
  ['TALVENA-HUB:Install?intent=%20Repair&slug=x', { action: 'repair', slug: 'x' }],
  ['talvena-hub:update/%20a%20', { action: 'update', addonId: 'a' }],
  ['talvena-hub://install?intent=open&id=a', { action: 'install', addonId: 'a' }],
  ['talvena-hub://repair?intent=uninstall&id=a', { action: 'repair' }],
  ['talvena-hub://open/%E0%A4%A', { action: 'open', addonId: undefined }],
  ['talvena-hub://open?ackUrl=http://a.example/&catalogUrl=x', { ackUrl: undefined, catalogUrl: undefined }],
  [privateLink, { action: 'open', candidateId: id }],
])('%s is read', (link, request) => expect(parseDeepLink(link)).toMatchObject(request))

test.each([
  'https://install/a',
  'talvena-hub://browse?id=a',
  'talvena-hub://update',
  'talvena-hub://install/%E0%A4%A',
  `talvena-hub://install/a?publicationId=${id}&publicationId=${id}`,
  `talvena-hub://install/a?addonVersionId=${id.toUpperCase()}`,
  'talvena-hub://install/a?catalogVersion=%20',
  `${privateLink}&source=x`,
  `${privateLink}#`,
  ` ${privateLink}`,
  privateLink.replace('&', '\t&'),
  privateLink.replace('open', 'user@open'),
  privateLink.replace('open', 'install'),
  privateLink.replace('private', 'public'),
  `talvena-hub://open?slug=${'x'.repeat(4096)}`,
])('%.200j is refused', (link) => expect(parseDeepLink(link)).toBeUndefined())

test('only the full form installs unasked', () => {
  const full = {
    addonId: id,
    addonVersionId: id,
    publicationId: id,
    catalogUrl: 'https://a.example/',
    source: 'my-library',
  }
  const isDirect = (members: object) =>
    isDirectInstallLink(parseDeepLink(`talvena-hub://install?slug=x&${new URLSearchParams({ ...members })}`)!)
  expect(isDirect(full)).toBe(true)
  expect(isDirect({ ...full, source: 'talvena-v2' })).toBe(false)
  expect(isDirect({ ...full, intent: 'uninstall' })).toBe(false)
  for (const name of Object.keys(full))
    expect(isDirect(Object.fromEntries(Object.entries(full).filter(([other]) => other !== name))), name).toBe(false)
})

const inParameter = (url: string, name = 'ackUrl') =>
  `https://a.example/?kept=1&${new URLSearchParams({ [name]: url })}&kept=2`
const acknowledgement = 'https://a.example/ack?ackToken=secret&kept=3&ackToken=secret'

test.each([
  'talvena-hub://open?kept=1&ackToken=secret&kept=2',
  'talvena-hub://open?kept=1#ACKTOKEN=secret&kept=2',
  inParameter(acknowledgement),
  inParameter(inParameter(acknowledgement), 'catalogUrl'),
  'https://[broken?kept=1&ackUrl=x%3FackToken%3Dsecret%26kept%3D2',
])('%s loses its token and keeps the rest', (link) => {
  const masked = maskAcknowledgementUrl(link)
  expect(masked).not.toContain('secret')
  expect(masked.replaceAll('[masque]', 'secret')).toBe(link)
})
