import { afterEach, describe, expect, test, vi } from 'vitest'
import { setLanguagePreference } from '../i18n/language'
import { nativeModeMarker } from '../lib/settings'
import {
  getInstalledAddons,
  installAddon,
  installQueueBridge,
  querySavedAddons,
  revealCommunityFolder,
  scanCommunityFolder,
  uninstallAddon,
} from './commands'
import { HubNativeError, isTechnical, toHubNativeError } from './errors'
import { listen, receiveEvents } from './host'
import type { BridgeAddon, NativeRegistryEntry, SelectedTarget } from './records'

type Call = { command: string; args: { request?: Record<string, unknown>; addonIds?: string[] } }

/** A native side that answers each call with the given envelope, and notes what it was asked. */
const nativeSide = (answer: (call: Call) => unknown) => {
  const calls: Call[] = []
  const hubCall = async (text: string) => {
    const call = JSON.parse(text) as Call
    calls.push(call)
    return JSON.stringify(answer(call))
  }
  vi.stubGlobal('window', { hubCall })
  vi.stubGlobal('location', { href: 'talvena://localhost/' })
  return calls
}

const target: SelectedTarget = { name: 'Community', mode: nativeModeMarker, targetToken: 't', simulatorId: 'msfs-2024' }
const addon: BridgeAddon = {
  id: 'a',
  name: 'A',
  version: '1',
  author: 'B',
  checksum: 'sha256-0',
  package: { formatVersion: 'tvpkg-1', rootFolder: 'folder', catalogTrustId: 'trust' },
}
const installed = {
  mode: nativeModeMarker,
  addonId: 'a',
  packageName: 'folder',
  targetToken: 't',
  simulatorId: 'msfs-2024',
} as NativeRegistryEntry

afterEach(() => vi.unstubAllGlobals())

test.each([
  [{ code: 'trust_refused', message: 'No proof.' }, 'trust_refused', 'No proof.'],
  [{ message: 'Only text.' }, 'native_operation_failed', 'Only text.'],
  [new Error('Broken.'), 'native_operation_failed', 'Broken.'],
  [' kept as it is ', 'native_operation_failed', ' kept as it is '],
  ['  ', 'native_operation_failed', "L'opération native n'a pas pu être terminée."],
  [null, 'native_operation_failed', "L'opération native n'a pas pu être terminée."],
])('the failure %j reaches the page', (failure, code, message) => {
  setLanguagePreference('fr')
  expect(toHubNativeError(failure)).toMatchObject({ name: 'HubNativeError', code, message })
})

test('a French message of the native side reaches the page in English, with the names that it holds', () => {
  setLanguagePreference('en')
  const english = (message: string) => toHubNativeError(message).message
  const taken =
    'Le dossier « a (1) » existe déjà dans le dossier MSFS sélectionné. Aucun fichier personnel n’a été écrasé. Déplacez ou renommez ce dossier avant de réinstaller l’add-on.'
  expect(english(taken)).toMatch(/^The folder “a \(1\)” already exists in the selected MSFS folder\./)
  expect(english('L’image est temporairement indisponible.')).toBe('The picture is temporarily unavailable.')
  expect(english('Unable to read « x »: gone')).toBe('Unable to read « x »: gone')
  expect([taken, 'Unable to read « x »: gone'].map((message) => isTechnical(toHubNativeError(message)))).toEqual([
    false,
    true,
  ])
})

describe('host', () => {
  test('passes the error value of the shared list through as it came', async () => {
    nativeSide(() => ({ error: 'Too many local claims.' }))
    await expect(installQueueBridge.claim('1')).rejects.toBe('Too many local claims.')
  })

  test('asks for events once its handlers are set, and a removed handler gets no more', async () => {
    const calls = nativeSide(() => ({ ok: null }))
    const heard: unknown[] = []
    const end = listen('news', (payload) => heard.push(payload))
    await receiveEvents()
    expect(calls).toEqual([{ command: 'shell:ready', args: {} }])
    window.hubEvent?.('news', 1)
    end()
    window.hubEvent?.('news', 2)
    expect(heard).toEqual([1])
  })
})

describe('commands', () => {
  test.each([{ mode: 'other' }, { addonId: 'b' }, { targetToken: 'u' }, { simulatorId: 'msfs-2020' }])(
    'an install is not confirmed by an entry with %o',
    async (wrong) => {
      nativeSide(() => ({ ok: [installed, { ...installed, ...wrong }] }))
      const bundle = { ...addon, package: { ...addon.package, formatVersion: 'tvpkg-2' } }
      await expect(installAddon(bundle, target, 'o')).rejects.toMatchObject({ code: 'installation_not_confirmed' })
    },
  )

  test('a card without its verified publication is not installed', async () => {
    const calls = nativeSide(() => ({ ok: installed }))
    const card = { ...addon, catalogCard: true, catalogEntry: { hydrated: false } }
    await expect(installAddon(card, target, 'o')).rejects.toThrow()
    expect(calls).toEqual([])
    await installAddon({ ...card, catalogEntry: { hydrated: true } }, target, 'o')
    expect(calls[0]).toMatchObject({ command: 'install_addon_package', args: { request: { targetToken: 't' } } })
  })

  test('an uninstall follows the profile that was installed', async () => {
    const calls = nativeSide(() => ({ ok: null }))
    await uninstallAddon(addon, target, { ...installed, packageProfile: 'tvpkg-2' })
    await uninstallAddon(addon, target, { ...installed, packageProfile: ' ' })
    expect(calls.map((call) => call.command)).toEqual(['uninstall_addon_bundle', 'uninstall_addon_package'])
  })

  test('a scan without a target answers by itself', async () => {
    const calls = nativeSide(() => ({ ok: null }))
    expect(await scanCommunityFolder(null, [addon], 'scan-1')).toMatchObject({ canScan: false, folders: [] })
    expect(calls).toEqual([])
  })

  test('only one plain folder name is sent, trimmed', async () => {
    const calls = nativeSide(() => ({ ok: null }))
    await revealCommunityFolder(target, ' name ')
    expect(calls[0]?.args.request).toEqual({ packageName: 'name', targetToken: 't' })
    for (const name of ['a/b', '..', 'C:', ' ']) {
      await expect(revealCommunityFolder(target, name)).rejects.toThrow(`Unsafe directory name: ${name}`)
    }
  })

  test('saved add-ons are asked for 500 at a time', async () => {
    const calls = nativeSide((call) => ({ ok: call.args.addonIds?.slice(0, 1) }))
    const ids = Array.from({ length: 1001 }, (_, i) => `00000000-0000-4000-8000-${i.toString(16).padStart(12, '0')}`)
    expect(await querySavedAddons(['no id', ...ids, ids[0] as string])).toEqual([ids[0], ids[500], ids[1000]])
    expect(calls.map((call) => call.args.addonIds?.length)).toEqual([500, 500, 1])
  })

  test('without the native side a target is refused', async () => {
    vi.stubGlobal('window', {})
    await expect(installAddon(addon, target, 'o')).rejects.toBeInstanceOf(HubNativeError)
  })
})

test('the folded paths of a listing are read as whole ones', async () => {
  const managedFiles = ['folder/a/1.dds\n/2.dds\n/b/3.dds\nfolder/é.json\n/4.json']
  nativeSide(() => ({ ok: { revision: 'r', entries: [{ ...installed, managedFiles }] } }))
  const { entries } = await getInstalledAddons('')
  expect(entries?.[0]?.managedFiles).toEqual([
    'folder/a/1.dds',
    'folder/a/2.dds',
    'folder/a/b/3.dds',
    'folder/é.json',
    'folder/4.json',
  ])
})
