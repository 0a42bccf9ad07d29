import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { InstallProgressEvent } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { type NewOperation, type OperationRecord, shownOperations } from '../../rules/install/operation-record'
import { operationMessage, stagePercent, supportDetail } from '../../rules/install/progress'
import { createSuccessToasts } from '../../rules/install/success-toasts'
import { hub, initialState } from '../../state/hub-state'
import { addOperation, clearFinishedOperations, receiveProgress, updateOperation } from './operations'

const operation = (changes: Partial<NewOperation> = {}): NewOperation => ({
  id: 'o',
  addonId: 'a',
  addonName: 'Altiport',
  action: 'install',
  status: 'running',
  message: '',
  ...changes,
})
const record = (changes: Partial<NewOperation> = {}): OperationRecord => ({ startedAt: 1, ...operation(changes) })
const event = (changes: Partial<InstallProgressEvent> = {}): InstallProgressEvent => ({
  operationId: 'o',
  packageName: 'altiport',
  stage: 'download',
  progress: 40,
  message: 'Téléchargement',
  ...changes,
})
const ids = () => hub.getState().operations.map(({ id }) => id)
const only = () => hub.getState().operations[0] as OperationRecord

beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
})
afterEach(() => vi.useRealTimers())

describe('the list', () => {
  test('keeps what runs, and the newest 20 of each outcome', () => {
    for (const id of ['r1', 'r2']) addOperation(operation({ id }))
    for (let i = 0; i < 26; i++) addOperation(operation({ id: `d${i}`, status: 'done' }))
    expect(ids()).toEqual([...Array.from({ length: 20 }, (_, i) => `d${25 - i}`), 'r2', 'r1'])
    clearFinishedOperations()
    expect(ids()).toEqual(['r2', 'r1'])
  })

  test('keeps what names files of the user, and a failure behind many successes', () => {
    addOperation(operation({ id: 'tuned', status: 'done', quarantinePaths: ['/sim/aside'] }))
    addOperation(operation({ id: 'failed', status: 'error' }))
    for (let i = 0; i < 30; i++) addOperation(operation({ id: `d${i}`, status: 'done' }))
    expect(ids().slice(20)).toEqual(['failed', 'tuned'])
  })

  test('never shows a reviewer’s test by a failure that a later try has overcome', () => {
    for (const status of ['error', 'done'] as const) addOperation(operation({ id: status, candidateId: 'c', status }))
    for (let i = 0; i < 30; i++) addOperation(operation({ id: `d${i}`, status: 'done' }))
    expect(hub.getState().operations.find(({ candidateId }) => candidateId === 'c')?.status).toBe('done')
  })

  test('keeps the early failures of a batch until it has ended', () => {
    addOperation(operation({ id: 'batch', action: 'queue', addonId: 'queue' }))
    for (let i = 0; i < 30; i++)
      addOperation(operation({ id: `i${i}`, parentOperationId: 'batch', status: i === 0 ? 'error' : 'done' }))
    updateOperation('batch', { status: 'error' })
    expect(ids().slice(19)).toEqual(['i10', 'i0', 'batch'])
    for (let i = 0; i < 20; i++) addOperation(operation({ id: `later${i}`, status: 'error' }))
    expect(ids()).not.toContain('i0')
  })

  test('an end is stamped once, and nothing can be cancelled afterwards', () => {
    vi.useFakeTimers({ now: 5000 })
    addOperation(operation({ canCancel: true, cancelRequested: true }))
    vi.setSystemTime(9000)
    updateOperation('o', { status: 'error' })
    vi.setSystemTime(12_000)
    updateOperation('o', { detail: 'more' })
    expect(only()).toMatchObject({ startedAt: 5000, completedAt: 9000, canCancel: false, cancelRequested: false })
  })

  test('a failed batch shows only when none of its installs tells why', () => {
    const batch = record({ id: 'b', action: 'queue', addonId: 'queue', status: 'error' })
    const child = record({ id: 'c', parentOperationId: 'b', status: 'error' })
    expect(shownOperations([batch])).toEqual([batch])
    expect(shownOperations([batch, child])).toEqual([child])
  })
})

describe('progress', () => {
  test('reaches only the running record of its operation', () => {
    addOperation(operation({ paused: true }))
    receiveProgress(event({ progress: 130, bytesProcessed: 512, totalBytes: 1024 }))
    expect(only()).toMatchObject({ paused: true, message: 'Téléchargement', detail: '512 o / 1 Ko' })
    expect(stagePercent(only())).toBe(50)
    receiveProgress(event({ stage: 'cancelled' }))
    expect(only().paused).toBe(false)
    updateOperation('o', { status: 'done', message: 'Installé' })
    const done = only()
    receiveProgress(event())
    receiveProgress(event({ operationId: 'other' }))
    expect(only()).toBe(done)
  })

  test('does not hide that the user has cancelled', () => {
    addOperation(operation({ cancelRequested: true }))
    receiveProgress(event())
    expect(only().message).toBe('Annulation en cours…')
  })
})

test.each<[Partial<NewOperation>, string]>([
  [
    { status: 'error', message: 'Close Microsoft Flight Simulator before installation.' },
    'Fermez Microsoft Flight Simulator, puis relancez l’installation.',
  ],
  [
    { status: 'error', message: 'Échec', detail: 'No space left on device' },
    'L’espace disque est insuffisant. Libérez de la place, puis réessayez.',
  ],
  [
    { status: 'error', message: 'Échec', detail: 'The public package response does not match its signed size.' },
    'Le fichier n’a pas pu être vérifié. L’installation est interrompue. Actualisez le catalogue et réessayez.',
  ],
  [
    { status: 'error', message: 'Scan interrompu' },
    'La recherche des add-ons n’a pas pu être terminée. Réessayez depuis Add-ons installés.',
  ],
  [{ message: `Digest ${'ab'.repeat(32)}` }, 'Opération en cours…'],
  [
    { action: 'review', status: 'done', message: 'Receipt stored' },
    'Vérification terminée. Consultez le résultat du test.',
  ],
  [{ message: ' Installation dans MSFS ' }, 'Installation dans MSFS'],
  [{ message: 'constructor' }, 'constructor'],
])('%j is told as %s', (changes, text) => expect(operationMessage(record(changes))).toBe(text))

test('support sees what the user does not', () => {
  const failed = record({ status: 'error', message: 'HTTP 401', detail: 'Refused.', transfer: event() })
  expect(supportDetail(failed)).toBe('HTTP 401\nRefused.\nFichier : altiport')
})

describe('success toasts', () => {
  const shown = (toasts: ReturnType<typeof createSuccessToasts>) => toasts.shown.getState().records.map(({ id }) => id)

  test('tell of successes only, three at once, the oldest first', () => {
    const old = record({ id: 'old', status: 'done' })
    const toasts = createSuccessToasts([old])
    const fresh = ['5', '4', '3', '2', '1'].map((id) => record({ id, status: 'done' }))
    toasts.receive([
      ...fresh,
      record({ id: 'e', status: 'error' }),
      record({ id: 'l', status: 'done', action: 'link' }),
      record({ id: 'q', status: 'done', notifyOnSuccess: false }),
      old,
    ])
    expect(shown(toasts)).toEqual(['1', '2', '3'])
    toasts.dismiss('2')
    expect(shown(toasts)).toEqual(['1', '3', '4'])
  })

  test('of a long batch do not pile up beyond what the activity lists', () => {
    const toasts = createSuccessToasts([])
    const done = (...ids: string[]) => ids.map((id) => record({ id, status: 'done' }))
    toasts.receive(done('5', '4', '3', '2', '1'))
    toasts.receive(done('6', '5'))
    toasts.dismiss('1')
    expect(shown(toasts)).toEqual(['2', '3', '5'])
    toasts.receive(done(...Array.from({ length: 90 }, (_, i) => `${99 - i}`), '5'))
    for (const id of ['2', '3', '5']) toasts.dismiss(id)
    expect(shown(toasts)).toEqual(['80', '81', '82'])
  })

  test('stay while someone reads them, for as long as was left', () => {
    vi.useFakeTimers()
    const toasts = createSuccessToasts([])
    toasts.receive([record({ id: '1', status: 'done' })])
    vi.advanceTimersByTime(5000)
    toasts.hold('1', true)
    vi.advanceTimersByTime(60_000)
    toasts.hold('1', false)
    toasts.setVisible(false)
    vi.advanceTimersByTime(60_000)
    toasts.setVisible(true)
    vi.advanceTimersByTime(1999)
    expect(shown(toasts)).toEqual(['1'])
    vi.advanceTimersByTime(1)
    expect(shown(toasts)).toEqual([])
  })
})
