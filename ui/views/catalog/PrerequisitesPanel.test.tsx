// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PrerequisitesRequest } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { buildPrerequisiteRequest, loadPrerequisites } from '../../rules/catalog/prerequisites'
import { makeAddons } from '../../rules/catalog/testing/addons'
import { hub, initialState } from '../../state/hub-state'
import { PrerequisitesPanel } from './PrerequisitesPanel'

const command = 'inspect_install_prerequisites'
const folder = { simulatorId: 'msfs-2024', logicalTarget: 'msfs-2024-community' } as const
const item = (id: string, status = 'missing') => ({ id, label: id, kind: 'addon', required: true, status, message: '' })
const items = [item('fs-base-aircraft-common', 'present'), item('a'), { ...item('b\tc'), required: false }]
const report = (changes: object) => (request: PrerequisitesRequest) => ({
  ...request,
  ...folder,
  checkedAt: '2026-12-26T14:07:00Z',
  items,
  ...changes,
})

let addon: CatalogAddon
const newTarget = () => ({ ...folder, name: 'Community', mode: nativeModeMarker, targetToken: crypto.randomUUID() })
const newRequest = () => buildPrerequisiteRequest(addon, newTarget())!

beforeEach(async () => {
  setLanguagePreference('fr')
  ;[addon] = (await makeAddons({})) as [CatalogAddon]
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('it counts and details the report, reuses it, and asks again after an install and on demand', async () => {
  const target = newTarget()
  const detected = [{ ...target, label: 'MSFS 2024', path: '/p/Community', exists: true, source: 'user-cfg' }]
  const native = fakeNative({ detect_msfs_community_folders: detected, [command]: report({}) })
  hub.setState({ ...initialState(), selectedTargets: [target] }, true)
  render(<PrerequisitesPanel addon={addon} mayStart />)
  await userEvent.click(await screen.findByRole('button', { name: /MSFS 2024\s*2 manquants\s*1 présent$/ }))
  const listed = screen.getAllByRole('listitem').map(({ textContent }) => textContent)
  expect(listed).toEqual(['a', 'b\tcFacultatif', 'Fichiers communs des avions MSFS'])

  cleanup()
  render(<PrerequisitesPanel addon={addon} mayStart />)
  await screen.findByText('2 manquants')
  expect(native.requests(command)).toHaveLength(1)
  native.answers[command] = report({ items: items.slice(0, 2) })
  act(() => hub.setState({ installedRegistry: new Map() }))
  await screen.findByText('1 manquant')

  native.answers[command] = () => Promise.reject('The folder is gone.')
  await userEvent.click(screen.getByRole('button', { name: 'Actualiser' }))
  await screen.findByText(/La vérification est indisponible pour le moment/)
  native.answers[command] = report({ items: [] })
  await userEvent.click(screen.getByRole('button', { name: 'Actualiser' }))
  await screen.findByText('Aucun prérequis particulier n’est indiqué pour cet add-on.')
})

test('a failed detection is said, and inspects nothing', async () => {
  const native = fakeNative({ detect_msfs_community_folders: () => Promise.reject('No profile.') })
  render(<PrerequisitesPanel addon={addon} mayStart />)
  await screen.findByText(/Les simulateurs n’ont pas pu être détectés/)
  expect(native.requests(command)).toEqual([])
})

test.each([
  ['a folder that the add-on is not signed for', { logicalTarget: 'msfs-2024-community2024' }],
  ['a folder of the other simulator', { simulatorId: 'msfs-2020' }],
  ['a blank token', { targetToken: ' ' }],
] as const)('there is no request for %s', (_, changes) => {
  expect(buildPrerequisiteRequest(addon, { ...newTarget(), ...changes })).toBeUndefined()
})

test.each([
  ['another folder', { targetToken: 'other' }],
  ['no date', { checkedAt: 'soon' }],
  ['a repeated id', { items: [item('a'), item('a')] }],
  ['a control character', { items: [item('a\u0007')] }],
  ['an unknown status', { items: [item('a', 'fine')] }],
])('a report with %s is refused', async (_, changes) => {
  fakeNative({ [command]: report(changes) })
  await expect(loadPrerequisites(newRequest())).rejects.toThrow('indisponible')
})

test('eight inspections run at once: the same request shares one, a ninth is refused', async () => {
  fakeNative({ [command]: report({}) })
  const requests = Array.from({ length: 8 }, newRequest)
  const loads = [...requests, requests[0]!, newRequest()].map((request) =>
    loadPrerequisites(request, { refresh: true }),
  )
  const refused = (await Promise.allSettled(loads)).map(({ status }) => status === 'rejected')
  expect(refused).toEqual([...Array(9).fill(false), true])
})
