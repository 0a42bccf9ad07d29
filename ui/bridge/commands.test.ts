/** Every bridge function against the real dispatcher (build `hub-call` first): names and arguments must agree. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, expect, test, vi } from 'vitest'
import { nativeModeMarker, webOrigin } from '../lib/settings'
import * as bridge from './commands'
import type { BridgeAddon, HubReviewCandidate, PairingAuthorization, SelectedTarget } from './records'

const id = '3f2b8c1e-7a4d-4e5f-9b6a-0c1d2e3f4a5b'
const sha256 = 'ab'.repeat(32)
const target: SelectedTarget = { name: 'Community', mode: nativeModeMarker, targetToken: 't', simulatorId: 'msfs-2024' }
const addon = (formatVersion = 'tvpkg-1'): BridgeAddon => ({
  id,
  name: 'A',
  version: '1.0.0',
  author: 'B',
  checksum: `sha256-${sha256}`,
  package: { formatVersion, rootFolder: 'folder', catalogTrustId: sha256, sha256, downloadUrl: `${webOrigin}/a.zip` },
})
const installation = { installationId: id, targetToken: 't' }
const pairing = { deviceCode: 'code', verificationUri: `${webOrigin}/pair` } as PairingAuthorization
const candidate = {
  candidateId: id,
  addon: { id, versionId: id, version: '1.0.0' },
  package: { artifactId: id, sha256, manifestSha256: sha256 },
} as HubReviewCandidate

const { installQueueBridge, ...others } = bridge
const functions = { ...others, ...installQueueBridge }
type Helper = 'isProfileV2' | 'subscribeInstallProgress' | 'unknownDownloadCache' | 'unknownInstallerCache'

/** The calls to make. Its type demands a row for every function of the bridge. */
const calls: { [Name in Exclude<keyof typeof functions, Helper>]: Parameters<(typeof functions)[Name]>[] } = {
  recordDeepLinkProcessed: [[{ action: 'open', severity: 'info', statusLabel: 'ok' }]],
  openDescriptionLink: [['not a link']],
  detectCommunityTargets: [[]],
  getInstalledAddons: [['']],
  scanCommunityFolder: [[target, [addon()], 'scan-1']],
  revealCommunityFolder: [[target, 'folder']],
  quarantineCommunityFolder: [[target, 'folder']],
  fetchCatalogIndex: [[`${webOrigin}/index.json`]],
  fetchPublication: [[sha256, id]],
  listDocumentation: [[installation]],
  openDocumentation: [[installation, id]],
  revealDocumentation: [[installation]],
  getDownloadCacheStatus: [[]],
  clearDownloadCache: [[]],
  discardPartialDownload: [['0'.repeat(64)]],
  getInstallerCacheStatus: [[]],
  clearInstallerCache: [[]],
  clearInstallerPartials: [[]],
  setDownloadPaused: [[id, true]],
  installAddon: [
    [addon(), target, id],
    [addon('tvpkg-2'), target, id, id],
  ],
  adoptExistingAddon: [[addon(), target, 'folder']],
  uninstallAddon: [
    [addon(), target],
    [addon('tvpkg-2'), target],
  ],
  cancelInstallOperation: [[id]],
  inspectPrerequisites: [
    [{ catalogTrustId: sha256, publicationId: id, addonId: id, addonVersionId: id, targetToken: 't' }],
  ],
  getAccountStatus: [[]],
  openKorvaPage: [[]],
  beginPairing: [[]],
  openPairingPage: [[pairing]],
  cancelPairing: [[pairing]],
  pollPairing: [[pairing]],
  disconnectAccount: [[]],
  syncHubInstallations: [['startup']],
  querySavedAddons: [[[id]]],
  setSavedAddon: [[id, true]],
  getReviewerCandidates: [[]],
  getReviewerCandidateImage: [[id, id]],
  getReviewerResumeState: [[candidate, 'msfs-2024', 't']],
  testReviewerCandidate: [[id, id, 'prepare', 'msfs-2024', 't']],
  abandonReviewerCandidate: [[id]],
  checkHubUpdate: [[]],
  prepareHubUpdate: [[id]],
  inspectHubUpdate: [[]],
  launchHubUpdate: [[]],
  get: [[]],
  preferences: [[[{ simulatorId: 'msfs2024', targetToken: 't' }]]],
  preview: [[id]],
  claim: [[id], [id, ['t']]],
  check: [[id], [id, 't']],
  status: [[id, 'blocked', 'REASON']],
}

// An empty profile without a browser or a network: most commands fail, but only after their arguments were read.
const profile = mkdtempSync(join(tmpdir(), 'hub-bridge-'))
const folders = ['HOME', 'LOCALAPPDATA', 'APPDATA', 'XDG_DATA_DIRS', 'XDG_CONFIG_DIRS'].map((name) => [name, profile])
const hubCall = spawn(join(import.meta.dirname, '../../build/release/bin/hub-call'), {
  env: { ...Object.fromEntries(folders), https_proxy: 'http://127.0.0.1:1' },
})
const lines = createInterface(hubCall.stdout)[Symbol.asyncIterator]()

afterAll(async () => {
  hubCall.stdin.end()
  await once(hubCall, 'exit')
  rmSync(profile, { recursive: true })
})

const cases = Object.entries(calls).flatMap(([name, all]) => all.map((args: unknown[]) => ({ name, args })))

test.each(cases)('the dispatcher accepts the request of $name', async ({ name, args }) => {
  const answers: string[] = []
  const send = async (call: string) => {
    hubCall.stdin.write(`${JSON.stringify({ id: 1, ...JSON.parse(call) })}\n`)
    let line = ''
    while (!line.startsWith('{"id"')) line = (await lines.next()).value // skips events
    answers.push(line)
    return line
  }
  vi.stubGlobal('window', { hubCall: send })
  vi.stubGlobal('location', { href: 'talvena://localhost/' })

  await Promise.allSettled([Reflect.apply(functions[name as keyof typeof calls], undefined, args)])

  expect(answers).toHaveLength(1)
  expect(answers[0]).not.toMatch(/invalid args|[Cc]ommand \S+ not found/)
})
