// @vitest-environment happy-dom
import { act, cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { QueueItem, QueueState } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { makeCards } from '../../rules/catalog/testing/addons'
import { msfs2020, msfs2024, targetOf } from '../../rules/install/testing/folders'
import { toQueueTarget } from '../../rules/install-list/list-state'
import { type HubState, hub, initialState } from '../../state/hub-state'
import { InstallListPanel } from './InstallListPanel'
import { InstallListSetupCard } from './InstallListSetupCard'

const list: QueueState = {
  device: { isPrimary: true, hasOtherPrimary: false, simulatorIds: ['msfs2020'] },
  items: [],
  localTargets: [toQueueTarget(targetOf(msfs2020))],
  localSetupRequired: false,
  localSelectionMissing: false,
  localResumeIds: [],
}
const makeItem = (id: string, changes: Partial<QueueItem> = {}) =>
  ({ id, title: id, status: 'pending', ownedByDevice: true, ...changes }) as QueueItem

const show = (changes: Partial<HubState>) => {
  const hubAccount = { status: 'connected', message: '' } as const
  hub.setState({ hubAccount, installList: list, selectedTargets: [targetOf(msfs2020)], ...changes })
  return render(<InstallListPanel />).container
}

beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
})
afterEach(cleanup)

test('what runs or needs the user comes first, and eight items show until the list is expanded', async () => {
  const waiting = Array.from({ length: 9 }, (_, number) => makeItem(`waiting ${number}`))
  const others = (['completed', 'blocked', 'installing'] as const).map((status) => makeItem(status, { status }))
  show({
    installList: { ...list, items: [...waiting, makeItem('later'), ...others] },
    listNotes: { later: { isDeferred: true } },
  })
  const titles = () =>
    within(screen.getByRole('list', { name: 'Demandes à traiter' }))
      .getAllByRole('strong')
      .map(({ textContent }) => textContent)
  expect(titles().slice(0, 4)).toEqual(['installing', 'blocked', 'later', 'waiting 0'])
  expect(titles()).toHaveLength(8)
  await userEvent.click(screen.getByRole('button', { name: 'Voir les 12 demandes' }))
  expect(titles()).toHaveLength(12)
})

test.each<[string | undefined, Partial<HubState>]>([
  [undefined, {}],
  ['Simulateurs à confirmer', { selectedTargets: [targetOf(msfs2024)] }],
  ['Choisissez vos simulateurs sur ce PC', { installList: { ...list, localTargets: [], localSetupRequired: true } }],
  ['Chargement de votre liste…', { installList: null }],
  ['Liste temporairement indisponible', { installList: null, listError: 'offline' }],
])('the configuration box reads %s', (title, changes) => {
  expect(show(changes).querySelector('.notice h3')?.textContent).toBe(title)
})

test('a missing disk is named where the list asks for simulators', () => {
  const items = [makeItem('waiting')]
  show({ installList: { ...list, items, localTargets: [], localSetupRequired: true }, detectedFolders: [] })
  render(<InstallListSetupCard />)
  expect(screen.getAllByText(/^Le dossier Community choisi est introuvable/)).toHaveLength(2)
  act(() => hub.setState({ detectedFolders: [msfs2020] }))
  expect(screen.queryByText(/est introuvable/)).toBeNull()
})

test.each<[Partial<QueueState['device']>, string, string?]>([
  [{}, 'Cet add-on nécessite MSFS 2024. Votre liste utilise MSFS 2020.', 'Choisir mes simulateurs'],
  [{ simulatorIds: ['msfs2024'] }, 'Votre sélection actuelle inclut MSFS 2024, compatible avec'],
  [
    { simulatorIds: [], isPrimary: false, hasOtherPrimary: true },
    'Cet add-on nécessite MSFS 2024. Choisissez un simulateur compatible',
  ],
])('an item blocked for its simulator is explained to the PC %j', async (device, message, button) => {
  const catalogItems = (await makeCards({})).map((card) => ({ ...card, compatibility: ['msfs-2024' as const] }))
  const items = catalogItems.map((card) =>
    makeItem('item', {
      status: 'blocked',
      reasonCode: 'simulator_mismatch',
      addonId: card.id,
      addonVersionId: card.creatorAddonVersionId,
      publicationId: card.creatorPublicationId,
    }),
  )
  show({ catalogItems, installList: { ...list, items, device: { ...list.device, ...device } } })
  const row = screen.getByRole('listitem')
  expect(row.textContent).toContain(message)
  expect(row.querySelector('button')?.textContent).toBe(button)
})
