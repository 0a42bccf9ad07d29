// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addOperation, receiveProgress, updateOperation } from '../../actions/install/operations'
import type { InstallProgressEvent } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import type { NewOperation } from '../../rules/install/operation-record'
import { hub, initialState } from '../../state/hub-state'
import { ActivityDrawer } from './ActivityDrawer'
import { ActivityView } from './ActivityView'
import { SuccessToasts } from './SuccessToasts'

const add = (id: string, changes: Partial<NewOperation> = {}) =>
  act(() =>
    addOperation({
      id,
      addonId: id,
      addonName: id,
      action: 'install',
      status: 'running',
      message: '',
      ...changes,
    }),
  )
const report = (changes: Partial<InstallProgressEvent>) =>
  act(() => receiveProgress({ operationId: 'Sterne', message: '', ...changes } as InstallProgressEvent))
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
const names = () => screen.queryAllByRole('article').map((card) => card.querySelector('h3, strong')?.textContent)

beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('the drawer follows an install through pause and steps, and hiding it stops nothing', async () => {
  const native = fakeNative({ set_download_paused: (request: object) => request })
  render(<ActivityDrawer />)
  add('Sterne', { canCancel: true })
  report({ stage: 'download', bytesProcessed: 64, totalBytes: 100 })
  await press('Mettre en pause le téléchargement de Sterne')
  await screen.findByLabelText('Téléchargement : En pause')
  expect(screen.getByRole('progressbar').getAttribute('aria-valuetext')).toBe('En pause : 64 %')
  await press('Reprendre le téléchargement de Sterne')

  report({ stage: 'extract', filesProcessed: 1, totalFiles: 4 })
  screen.getByLabelText('Vérification : terminé')
  screen.getByText('25 %')
  expect(screen.queryByText('Pause')).toBeNull()

  await press('Masquer')
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(native.commands()).toEqual(['set_download_paused', 'set_download_paused'])
})

test('the activity shows a batch through its installs, filters them, and clears only what has ended', async () => {
  render(<ActivityView />)
  add('Batch', { action: 'queue', addonId: 'queue' })
  screen.getByText('Préparation des installations…')
  expect(screen.queryByText('Aucune opération en cours.')).toBeNull()

  for (const id of ['Failed', 'Cancelled', 'Running']) add(id, { parentOperationId: 'Batch' })
  act(() => {
    updateOperation('Failed', { status: 'error', message: 'No space left on device' })
    updateOperation('Cancelled', { status: 'cancelled' })
  })
  expect(names()).toEqual(['Running', 'Cancelled', 'Failed'])
  await press('Historique 1')
  expect(names()).toEqual(['Cancelled'])
  await press('Erreurs 1')
  screen.getByText(/L’espace disque est insuffisant/)
  await press('Effacer les activités terminées')
  expect(names()).toEqual(['Running'])
})

test('a thousand failures of a batch show a page at a time', async () => {
  render(<ActivityView />)
  add('Batch', { action: 'queue', addonId: 'queue' })
  act(() => {
    const { operations } = hub.getState()
    const failures = Array.from({ length: 1000 }, (_, i) => ({
      ...operations[0]!,
      id: `${i}`,
      status: 'error' as const,
    }))
    hub.setState({ operations: [...failures, ...operations] })
  })
  expect(names()).toHaveLength(24)
  screen.getByRole('button', { name: 'Erreurs 1000' })
  await press('Dernière page')
  expect(names()).toHaveLength(16)
})

test('a confirmation waits while it has the pointer or the focus, and not for a pointer that it moved away from', () => {
  vi.useFakeTimers()
  render(<SuccessToasts />)
  render(<ActivityDrawer />)
  const toast = () => screen.queryByText('Sterne')?.closest('.toast') as HTMLElement
  const wait = () => act(() => vi.advanceTimersByTime(8000))
  add('Sterne', { action: 'adopt', status: 'done' })
  fireEvent.pointerEnter(toast())
  fireEvent.focus(toast())
  fireEvent.pointerLeave(toast())
  wait()
  fireEvent.pointerEnter(toast())
  add('Courlis')
  expect(toast().closest('dialog')).not.toBeNull()
  wait()
  expect(toast()).toBeUndefined()
})

test('a stalled download shows neither its last speed nor the time that it would take', () => {
  vi.useFakeTimers()
  render(<ActivityView />)
  add('Sterne')
  const receive = () =>
    report({ stage: 'download', bytesProcessed: 1, totalBytes: 9, bytesPerSecond: 2e6, estimatedSecondsRemaining: 3 })
  receive()
  act(() => vi.advanceTimersByTime(5000))
  screen.getByText(/^0\so\/s$/)
  expect(screen.queryByText('Temps restant estimé')).toBeNull()
  receive()
  act(() => vi.advanceTimersByTime(100)) // cards are drawn one in each frame
  screen.getByText(/Mo\/s$/)
  screen.getByText('Temps restant estimé')
})
