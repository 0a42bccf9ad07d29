// @vitest-environment happy-dom
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { unknownDownloadCache, unknownInstallerCache } from '../../bridge/commands'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { mayStart, setWork } from '../../state/busy'
import { type HubState, hub, initialState, type SettingsSection } from '../../state/hub-state'
import { openSettings } from '../../state/navigation'
import { supportReport } from '../../state/support'
import { QuestionDialog } from '../question/QuestionDialog'
import { SettingsView } from './SettingsView'

const downloads = { ...unknownDownloadCache(''), exists: true, packageCount: 1, totalBytes: 2048, maxBytes: 4096 }
const partials = { ...unknownInstallerCache(''), exists: true, partialCount: 3, path: '/cache' }
const user = { id: 1, username: 'cam', name: 'Camille', email: 'cam@example.com' }
const linked = { status: 'connected', message: '', user, deviceLabel: 'COCKPIT' } as const

const button = (name: string | RegExp) => screen.getByRole('button', { name })
const isDisabled = (element: HTMLElement) => element.getAttribute('aria-disabled') === 'true'
const show = (section: SettingsSection, changes: Partial<HubState> = {}) => {
  hub.setState(({ hubRelease }) => ({ hubRelease: { ...hubRelease, status: 'ready' }, ...changes }))
  openSettings(section)
  render(
    <>
      <SettingsView />
      <QuestionDialog />
    </>,
  )
}
const showDiskSpace = async () => {
  show('application')
  await userEvent.click(await screen.findByText('2 Ko de fichiers conservés par le Hub'))
}

let native: FakeNative
beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
  native = fakeNative({ get_download_cache_status: downloads, get_hub_installer_cache_status: partials })
})
afterEach(cleanup)

test('the clearing buttons are disabled, with their note, while files change', async () => {
  await showDiskSpace()
  const disabled = () => screen.getAllByRole('button', { name: /^Supprimer/ }).map(isDisabled)
  expect(disabled()).toEqual([false, false, false])
  act(() => setWork('files', true))
  expect(disabled()).toEqual([true, true, true])
  expect(screen.getByText('Le nettoyage sera disponible à la fin de l’opération en cours.')).toBeTruthy()
})

test('a status read that was under way does not undo a clearing', async () => {
  let answerRead = (_: unknown) => {}
  native.answers.get_download_cache_status = () => new Promise((resolve) => (answerRead = resolve))
  native.answers.clear_download_cache = { ...downloads, packageCount: 0, totalBytes: 0 }
  hub.setState({ downloadCache: downloads })
  await showDiskSpace()
  await userEvent.click(button('Supprimer les téléchargements d’add-ons'))
  await screen.findByText('0 o utilisés sur 4 Ko')
  await act(async () => answerRead(downloads))
  expect(screen.getByText('0 o utilisés sur 4 Ko')).toBeTruthy()
})

test('a failed clearing of update files is shown and recorded, and can be repeated', async () => {
  await showDiskSpace()
  await userEvent.click(button('Supprimer les téléchargements incomplets (3)'))
  await waitFor(() => expect(hub.getState().notice?.message).toMatch(/^Les préparations incomplètes/))
  native.answers.clear_hub_installer_partial_downloads = { ...partials, partialCount: 0 }
  await userEvent.click(button('Supprimer les téléchargements incomplets (3)'))
  await waitFor(() => expect(screen.queryByText(/incomplets \(/)).toBeNull())
  expect(hub.getState()).toMatchObject({
    notice: null,
    operations: [{ status: 'done', detail: '/cache' }, { status: 'error' }],
  })
})

const disconnect = async (answer: string) => {
  await userEvent.click(button('Déconnecter Camille sur COCKPIT'))
  await userEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: answer }))
}

test('no pairing starts before the account has been read', async () => {
  show('account')
  expect(screen.queryByText('Non connecté')).toBeNull()
  expect(screen.getByText('Vérification en cours…')).toBeTruthy()
  await userEvent.click(button('Se connecter à Talvena'))
  expect(native.commands()).not.toContain('begin_hub_pairing')
  act(() => hub.setState({ accountLoaded: true }))
  expect(screen.getByText('Non connecté')).toBeTruthy()
  await userEvent.click(button('Se connecter à Talvena'))
  expect(native.commands()).toContain('begin_hub_pairing')
})

test('a disconnection needs a confirmation, and keeps the account when it fails', async () => {
  show('account', { hubAccount: linked })
  await disconnect('Annuler')
  expect(native.commands()).not.toContain('disconnect_hub_account')

  native.answers.disconnect_hub_account = () => Promise.reject('Offline.')
  await disconnect('Déconnecter Talvena')
  await waitFor(() => expect(hub.getState()).toMatchObject({ notice: { message: 'Offline.' }, hubAccount: linked }))

  act(() => hub.setState({ notice: null }))
  native.answers.disconnect_hub_account = { status: 'disconnected', message: '' }
  await disconnect('Déconnecter Talvena')
  await screen.findByText(/^Camille a été déconnecté sur COCKPIT/)
  expect(supportReport(hub.getState())).not.toMatch(/Camille|COCKPIT/)
})

test('the support report tells what the catalogue and the last activity failed with, though no error is shown', () => {
  const failed = { id: '1', addonId: 'a', addonName: 'A', action: 'install', status: 'error', startedAt: 0 } as const
  hub.setState({
    catalogStatus: { ...initialState().catalogStatus, status: 'fallback', technicalDetail: 'HTTP 503' },
    operations: [
      { ...failed, status: 'done', message: 'Fine.' },
      { ...failed, message: 'Installation interrompue', detail: 'Unable to write /home/me/x: No space left' },
      { ...failed, message: 'Older.' },
    ],
  })
  const [, errors] = supportReport(hub.getState()).split('Dernière erreur: ')
  expect(errors).toMatch(/^HTTP 503\nInstallation interrompue\nUnable to write \[dossier masqué\]\n\n/)
})

test('no background install starts behind the question, so a confirmed disconnection is carried out', async () => {
  show('account', { hubAccount: linked })
  await userEvent.click(button('Déconnecter Camille sur COCKPIT'))
  expect(mayStart('listRun')).toBe(false)
  await userEvent.click(button('Annuler'))
  await waitFor(() => expect(mayStart('listRun')).toBe(true))
})

test('what the first sync has yet to tell is no failure', () => {
  show('account', { hubAccount: { ...linked, downloadPolicyEnabled: true }, work: new Set(['accountSync']) })
  expect(screen.getByText('Synchronisation en cours…')).toBeTruthy()
  expect(screen.queryByText(/n’ont pas pu être récupérées|momentanément indisponibles/)).toBeNull()
  act(() => hub.setState({ work: new Set() }))
  expect(screen.getByText(/n’ont pas pu être récupérées/)).toBeTruthy()
})

test('a failed sync asks for attention until a manual one succeeds', async () => {
  fakeNative({ sync_hub_installations: { status: 'synced', message: '' } })
  show('account', { hubAccount: { ...linked, lastSyncStatus: 'offline' } })
  expect(screen.getByText(/^La dernière synchronisation n’a pas abouti/)).toBeTruthy()
  await userEvent.click(button('Synchroniser'))
  await waitFor(() => expect(screen.queryByText(/n’a pas abouti/)).toBeNull())
})
