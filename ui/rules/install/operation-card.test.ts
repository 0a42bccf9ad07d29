import { beforeAll, expect, test } from 'vitest'
import type { InstallProgressEvent } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { cardMessage, metaLine, operationsSummary, stateText, transferMetrics } from './operation-card'
import type { OperationRecord } from './operation-record'

const event = (changes: Partial<InstallProgressEvent> = {}) =>
  ({ stage: 'download', ...changes }) as InstallProgressEvent
const record = (changes: Partial<OperationRecord>) =>
  ({ action: 'install', status: 'running', message: '', simulatorLabel: 'MSFS 2024', ...changes }) as OperationRecord

beforeAll(() => setLanguagePreference('fr'))

test.each<[Partial<OperationRecord>, string, string]>([
  [{ transfer: event() }, 'Téléchargement', 'MSFS 2024'],
  [{ transfer: event(), paused: true, action: 'repair' }, 'En pause', 'MSFS 2024 · Réparation'],
  [{ paused: true, cancelRequested: true }, 'Annulation en cours…', 'MSFS 2024'],
  [{ transfer: event(), status: 'error' }, 'Téléchargement échoué', 'MSFS 2024'],
  [{ action: 'uninstall' }, 'Désinstallation', 'MSFS 2024 · Désinstallation'],
  [{ action: 'review', channel: 'private', status: 'done' }, 'Terminé', 'MSFS 2024 · Validation · Version de test'],
  [{ action: 'scan', simulatorLabel: undefined }, 'En cours', ''],
])('%j reads "%s"', (changes, state, meta) => {
  expect([stateText(record(changes)), metaLine(record(changes))]).toEqual([state, meta])
})

const download = { bytesProcessed: 1e6, totalBytes: 4e6, bytesPerSecond: 5e5, estimatedSecondsRemaining: 66 }
test.each<[Partial<InstallProgressEvent>, boolean, Record<string, string>]>([
  [download, false, { Téléchargé: '1 Mo / 4 Mo', Débit: '500 Ko/s', 'Temps restant estimé': '1 min 6 s' }],
  [download, true, { Téléchargé: '1 Mo / 4 Mo', Débit: '—', 'Temps restant estimé': '—' }],
  [{ ...download, totalBytes: 0, bytesPerSecond: -1 }, false, { Téléchargé: '1 Mo', Débit: 'Mesure en cours…' }],
  [{ ...download, stage: 'cache' }, false, { Vérifié: '1 Mo / 4 Mo' }],
  [{ stage: 'extract', filesProcessed: 0, totalFiles: 12 }, false, { Fichiers: '0 / 12' }],
  [{ stage: 'deploy', bytesProcessed: null }, false, {}],
])('the figures of %j, paused: %s', (changes, paused, shown) => {
  expect(Object.fromEntries(transferMetrics(event(changes), paused))).toEqual(shown)
})

test('a message loses its control characters and secrets', () => {
  const message = cardMessage(record({ action: 'scan', status: 'done', message: 'Bell\u0007 api_key=hunter2' }))
  expect(message).toMatch(/^Bell /)
  expect(message).not.toContain('hunter2')
})

test('a folder that was set aside can be found again', () => {
  const moved = record({ status: 'done', message: 'Installé', quarantinePaths: ['/sim/aside/old', '/sim/aside/b'] })
  expect(cardMessage(moved)).toBe(
    'Installé · Vos fichiers modifiés ou personnels sont conservés. Reprenez ce qu’il vous faut avant de supprimer ce dossier : ' +
      '/sim/aside/old, /sim/aside/b',
  )
})

test('a scan says how many add-ons it has read', () => {
  const transfer = event({ filesProcessed: 12, totalFiles: 64 })
  expect(cardMessage(record({ action: 'scan', message: 'Scan en cours', transfer }))).toBe(
    'Recherche des add-ons installés… · 12 add-on(s) lus sur 64',
  )
})

test('the summary names only the states that occur', () => {
  const records = (['done', 'error', 'done'] as const).map((status) => record({ status }))
  expect(operationsSummary(records)).toBe('2 terminés · 1 erreur')
})
