import { beforeEach, expect, test } from 'vitest'
import type { SelectedTarget } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import { type CatalogAddon, notInstallable } from '../catalog/addon'
import { makeAddons, makeCards } from '../catalog/testing/addons'
import { uuid } from '../catalog/testing/documents'
import { orderDependencies } from './dependency-order'
import { buildInstallPlan, detailDiagnostics, diagnosticDisplay, installBlockReason } from './install-plan'

const target: SelectedTarget = {
  name: 'Community',
  mode: nativeModeMarker,
  targetToken: 'token',
  simulatorId: 'msfs-2024',
  logicalTarget: 'msfs-2024-community',
}
const needs = (number: number, required = true) => ({
  id: `d${number}`,
  label: `Add-on ${number}`,
  kind: 'addon',
  required,
  note: 'Une note.',
  addonId: uuid(number),
})
const conflict = { packageName: 'old', label: 'Old', severity: 'error', note: 'Retirez-le.' }

beforeEach(() => setLanguagePreference('fr'))

test.each<[string, SelectedTarget | null, string, string]>([
  ['the right one', target, 'ok', 'Cible active : Community.'],
  ['none', null, 'error', "Aucun dossier MSFS 2024 · Community (compatibilité 2020) n'a été détecté."],
  [
    'one of a browser',
    { ...target, mode: 'web' },
    'error',
    'Ouvrez Talvena Hub sur Windows et sélectionnez le dossier de votre simulateur.',
  ],
  [
    'one of another simulator',
    { ...target, simulatorId: 'msfs-2020' },
    'error',
    "Add-on 1 n'est pas compatible avec MSFS 2020.",
  ],
  [
    'the other folder of the simulator',
    { ...target, logicalTarget: 'msfs-2024-community2024' },
    'error',
    'Add-on 1 exige MSFS 2024 · Community (compatibilité 2020), pas MSFS 2024 · Community2024.',
  ],
  [
    'one chosen long ago',
    { ...target, logicalTarget: undefined },
    'error',
    'Cette ancienne sélection ne distingue pas Community de Community2024. Sélectionnez à nouveau le dossier cible.',
  ],
])('the folder is %s', async (_, communityTarget, severity, message) => {
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  const plan = buildInstallPlan({ addon, installed: new Map(), communityTarget })
  expect(plan.diagnostics[1]).toMatchObject({ severity, message })
  expect(plan.canInstall).toBe(severity === 'ok')
  expect(detailDiagnostics(plan).canInstall).toBe(true)
})

test('dependencies inform and never block; a conflict that is there blocks', async () => {
  const [addon, available] = (await makeAddons(
    { dependencies: [needs(2), needs(3), needs(9)], conflicts: [conflict] },
    {},
  )) as [CatalogAddon, CatalogAddon]
  const situation = {
    addon,
    catalog: [addon, available],
    installed: new Map(),
    communityTarget: target,
    queuedAddonIds: [uuid(3)],
  }
  const plan = buildInstallPlan(situation)
  expect(plan.canInstall).toBe(true)
  expect(
    plan.diagnostics.slice(5).map((diagnostic) => [diagnostic.severity, diagnosticDisplay(diagnostic).message]),
  ).toEqual([
    [
      'warning',
      'Le Hub tentera aussi d’installer cet élément associé. S’il est indisponible, l’installation de l’add-on choisi pourra continuer.',
    ],
    ['ok', 'Dépendance prévue dans la file d’installation.'],
    ['warning', 'Une note. Cet élément n’a pas été détecté. Vous pouvez continuer l’installation.'],
    ['ok', 'Aucun dossier old géré par le Hub.'],
  ])

  const blocked = buildInstallPlan({ ...situation, scannedConflictPackageNames: ['old'] })
  expect(blocked.canInstall).toBe(false)
  expect(blocked.diagnostics.at(-1)).toMatchObject({
    severity: 'error',
    message: 'Dossier old détecté dans Community. Retirez-le.',
    display: { label: 'Old', message: 'Un add-on installé peut entrer en conflit avec celui-ci. Retirez-le.' },
  })
})

test('a card is verified first; one that the index blocks says why', async () => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  const message = (addon: CatalogAddon) => buildInstallPlan({ addon, installed: new Map() }).diagnostics[0]?.message
  expect(message(card)).toBe('Chargez la fiche avant de vérifier son installation.')
  const revoked = { ...card, catalogEntry: undefined, hub: notInstallable('revoked-publication') }
  expect(message(revoked)).toBe('Cette publication n’est plus disponible. Actualisez le catalogue.')
})

test.each<[string, (addon: CatalogAddon) => Partial<CatalogAddon>, string | undefined]>([
  ['nothing', () => ({}), undefined],
  [
    'its revocation',
    () => ({ hub: notInstallable('revoked-publication') }),
    'Cet add-on a été retiré du catalogue et ne peut plus être installé.',
  ],
  [
    'an older Hub',
    () => ({ hub: notInstallable('minimum-hub-version') }),
    'Mettez à jour le Hub pour installer cet add-on.',
  ],
  [
    'a missing proof',
    (addon) => ({ package: { ...addon.package, catalogTrustId: '' } }),
    'Le Hub ne peut pas vérifier cet add-on. Actualisez le catalogue.',
  ],
  [
    'a missing archive',
    (addon) => ({ package: { ...addon.package, downloadUrl: '' } }),
    'Le fichier d’installation est indisponible ou ne peut pas être vérifié.',
  ],
])('an add-on is kept from every folder by %s', async (_, change, reason) => {
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  expect(installBlockReason({ ...addon, ...change(addon) })).toBe(reason)
})

test('dependencies come first, and a cycle ends', async () => {
  const catalog = await makeAddons(
    { dependencies: [needs(2), needs(9)] },
    { dependencies: [needs(1), needs(3, false)] },
    {},
  )
  const ordered = orderDependencies(catalog.slice(0, 1), catalog, () => false)
  expect(ordered.map(({ name }) => name)).toEqual(['Add-on 2', 'Add-on 1'])
})
