/**
 * One function for each command of the native side. In an ordinary browser (the preview) nothing is invoked: a function
 * answers a neutral value, or fails with a text that asks for the desktop application. Functions without a preview
 * value are offered by the page only where the native side is.
 */
import { translate } from '../i18n/translate'
import { safeFolderName } from '../lib/paths'
import { hubVersion, isNative, webOrigin } from '../lib/settings'
import { isUuidLower } from '../lib/uuid'
import { HubNativeError, runtimeRequired, toHubNativeError } from './errors'
import { invoke, isNativeRuntime, listen, type OnSetAside } from './host'
import type {
  BridgeAddon,
  CommunityScanReport,
  CommunityTarget,
  CreatorCatalogResponse,
  CreatorPublicationResponse,
  DocumentationListing,
  DownloadCacheStatus,
  HubAccountStatus,
  HubReleaseAnswer,
  HubReviewCandidate,
  HubReviewImage,
  InstallationSyncResult,
  InstallerCacheStatus,
  InstallPrerequisitesReport,
  InstallProgressEvent,
  NativeRegistryEntry,
  PairingAuthorization,
  PairingPollResult,
  PreparedHubUpdate,
  PrerequisitesRequest,
  QuarantineResult,
  QueueItem,
  QueueItemStatus,
  QueueState,
  QueueTarget,
  QueueTargetPreview,
  ReviewerCandidatesResult,
  ReviewerPhase,
  ReviewerResumeState,
  ReviewerTestResult,
  SelectedTarget,
  SimulatorId,
  SyncReason,
} from './records'

const invokeNativeCommand = async <Answer>(
  command: string,
  args?: object,
  onSetAside?: OnSetAside,
): Promise<Answer> => {
  try {
    return (await invoke(command, args, onSetAside)) as Answer
  } catch (failure) {
    throw toHubNativeError(failure)
  }
}

const request = <Answer>(command: string, fields: object, onSetAside?: OnSetAside) =>
  invokeNativeCommand<Answer>(command, { request: fields }, onSetAside)
const requireNative = (message: string) => {
  if (!isNativeRuntime()) throw new Error(message)
}

// ---- shell and links --------------------------------------------------------------------------------------------

type DeepLinkDiagnostic = { action: string; severity: string; statusLabel: string }

export const recordDeepLinkProcessed = async (diagnostic: DeepLinkDiagnostic): Promise<void> => {
  if (isNativeRuntime()) await request('record_deep_link_processed', diagnostic)
}

export const openDescriptionLink = async (url: string): Promise<void> => {
  requireNative(translate('L’ouverture des liens externes est disponible dans l’application Talvena Hub.'))
  await invokeNativeCommand('open_addon_description_link', { url })
}

// ---- simulators, Community folders, installed add-ons -------------------------------------------------------------

const unhydratedCard = (addon: BridgeAddon) => addon.catalogCard === true && addon.catalogEntry?.hydrated !== true
const isUsable = (target: SelectedTarget | null | undefined): target is SelectedTarget =>
  isNativeRuntime() && target != null && isNative(target) && target.targetToken !== ''

export const detectCommunityTargets = async (): Promise<CommunityTarget[]> =>
  isNativeRuntime() ? invokeNativeCommand('detect_msfs_community_folders') : []

const unfoldPaths = (folded: readonly string[]): string[] => {
  let folder = ''
  return folded
    .flatMap((text) => text.split('\n'))
    .map((line) => {
      const path = line.startsWith('/') ? folder + line : line
      folder = path.slice(0, path.lastIndexOf('/'))
      return path
    })
}

/** A collection can have hundreds of thousands of files, of which the page shows those of one add-on at most. */
const unfoldWhenRead = (entry: NativeRegistryEntry): NativeRegistryEntry => {
  const folded = entry.managedFiles
  let files: string[] | undefined
  return Object.defineProperty(entry, 'managedFiles', { get: () => (files ??= unfoldPaths(folded)), enumerable: true })
}

/** `entries` is null when the list of the given revision is still right. */
export const getInstalledAddons = async (
  revision: string,
): Promise<{ revision: string; entries: NativeRegistryEntry[] | null }> => {
  if (!isNativeRuntime()) return { revision, entries: [] }
  const answer = await invokeNativeCommand<{ revision: string; entries: NativeRegistryEntry[] | null }>(
    'get_installed_addons',
    { revision },
  )
  return { ...answer, entries: answer.entries?.map(unfoldWhenRead) ?? null }
}

const noScan = (message: string): CommunityScanReport => ({
  scannedAt: new Date().toISOString(),
  canScan: false,
  message,
  folders: [],
})

export const scanCommunityFolder = async (
  target: SelectedTarget | null | undefined,
  addons: readonly BridgeAddon[],
  operationId: string,
): Promise<CommunityScanReport> => {
  if (!target) return noScan(translate("Aucune cible Community n'est configurée."))
  if (!isUsable(target)) {
    return noScan(
      translate('L’analyse du dossier Community est disponible dans l’application Talvena Hub sur Windows.'),
    )
  }
  const packages = addons
    .filter((addon) => !unhydratedCard(addon))
    .map((addon) => ({
      addonId: addon.id,
      packageName: addon.package.rootFolder ?? '',
      requiredFiles: [...new Set(['talvena-install.json', ...(addon.package.requiredFiles ?? [])])],
    }))
  return invokeNativeCommand('scan_community_folder', {
    request: { packages, targetToken: target.targetToken },
    operationId,
  })
}

export const revealCommunityFolder = async (target: SelectedTarget, folderName: string): Promise<void> => {
  const packageName = safeFolderName(folderName)
  if (!isUsable(target)) throw new Error('Opening Community folders is available in Talvena Hub desktop.')
  await request('reveal_community_folder', { packageName, targetToken: target.targetToken })
}

export const quarantineCommunityFolder = async (
  target: SelectedTarget,
  folderName: string,
): Promise<QuarantineResult> => {
  const packageName = safeFolderName(folderName)
  if (!isUsable(target)) throw new Error('Conflict quarantine is available in Talvena Hub desktop.')
  return request('quarantine_community_folder', { packageName, targetToken: target.targetToken })
}

// ---- catalogue and documentation --------------------------------------------------------------------------------

export const fetchCatalogIndex = async (catalogUrl: string): Promise<CreatorCatalogResponse> => {
  if (!isNativeRuntime()) throw runtimeRequired(translate('Ouvrez Talvena Hub sur Windows pour vérifier le catalogue.'))
  return request('fetch_creator_catalog_index', { catalogUrl })
}

export const fetchPublication = async (
  catalogTrustId: string,
  publicationId: string,
): Promise<CreatorPublicationResponse> => {
  if (!isNativeRuntime()) throw runtimeRequired(translate('Ouvrez Talvena Hub sur Windows pour vérifier cet add-on.'))
  return request('fetch_creator_publication', { catalogTrustId, publicationId })
}

const documentationNeedsHub = () => translate('La documentation locale est disponible dans Talvena Hub desktop.')

/** A package folder that the user has copied keeps its id: the target tells the two apart. */
type Installation = Pick<NativeRegistryEntry, 'installationId' | 'targetToken'>

/** As answered: the documentation panel checks the listing before it shows it. */
export const listDocumentation = async ({
  installationId,
  targetToken,
}: Installation): Promise<DocumentationListing | null> =>
  isNativeRuntime() ? request('list_addon_documentation', { installationId, targetToken }) : null

export const openDocumentation = async (
  { installationId, targetToken }: Installation,
  documentId: string,
): Promise<void> => {
  requireNative(documentationNeedsHub())
  await request('open_addon_documentation', { installationId, documentId, targetToken })
}

export const revealDocumentation = async ({ installationId, targetToken }: Installation): Promise<void> => {
  requireNative(documentationNeedsHub())
  await request('reveal_addon_documentation', { installationId, targetToken })
}

// ---- downloads and caches ---------------------------------------------------------------------------------------

/** What is known of a cache that was not looked at. */
export const unknownDownloadCache = (message: string): DownloadCacheStatus => ({
  path: '',
  exists: false,
  packageCount: 0,
  totalBytes: 0,
  maxBytes: 0,
  message,
})
export const unknownInstallerCache = (message: string): InstallerCacheStatus => ({
  path: '',
  exists: false,
  installerCount: 0,
  totalBytes: 0,
  partialCount: 0,
  maxInstallers: 0,
  maxBytes: 0,
  message,
})

const downloadCache = async (command: string): Promise<DownloadCacheStatus> =>
  isNativeRuntime()
    ? invokeNativeCommand(command)
    : unknownDownloadCache(translate('Le cache natif est disponible dans Talvena Hub desktop.'))

const installerCache = async (command: string): Promise<InstallerCacheStatus> =>
  isNativeRuntime()
    ? invokeNativeCommand(command)
    : unknownInstallerCache(translate('Le cache installeur est disponible dans Talvena Hub desktop.'))

export const getDownloadCacheStatus = () => downloadCache('get_download_cache_status')
export const clearDownloadCache = () => downloadCache('clear_download_cache')
export const discardPartialDownload = (sha256: string) =>
  request<DownloadCacheStatus>('prune_download_cache', { givenUp: sha256 })
export const getInstallerCacheStatus = () => installerCache('get_hub_installer_cache_status')
export const clearInstallerCache = () => installerCache('clear_hub_installer_cache')
export const clearInstallerPartials = () => installerCache('clear_hub_installer_partial_downloads')

export const setDownloadPaused = async (
  operationId: string,
  paused: boolean,
): Promise<{ operationId: string; paused: boolean }> => {
  requireNative(translate('La pause est disponible dans Talvena Hub sur votre PC.'))
  return request('set_download_paused', { operationId, paused })
}

// ---- installing, adopting, removing -----------------------------------------------------------------------------

/** Version 2 packages fill several folders. An installation follows the profile that it was made with. */
export const isProfileV2 = (installation: NativeRegistryEntry | undefined, fallback: string): boolean =>
  ['tvpkg-2', 'install-recipe-2'].includes(installation?.packageProfile?.trim() || fallback)

const absoluteUrl = (url: string | undefined) => (url ? new URL(url, location.href).href : undefined)

/** An answer about another add-on or another folder is no success, whatever the native side says. */
const confirmNativeInstall = (entries: NativeRegistryEntry[], addon: BridgeAddon, target: SelectedTarget) => {
  const isAsked = (entry: NativeRegistryEntry) =>
    isNative(entry) &&
    entry.addonId === addon.id &&
    entry.targetToken === target.targetToken &&
    entry.simulatorId === target.simulatorId
  if (entries.length > 0 && entries.every(isAsked)) return entries
  throw new HubNativeError(translate('L’installation n’a pas été confirmée par le Hub.'), 'installation_not_confirmed')
}

export const installAddon = async (
  addon: BridgeAddon,
  target: SelectedTarget | null | undefined,
  operationId: string,
  queueItemId?: string,
  onSetAside?: OnSetAside,
): Promise<NativeRegistryEntry[]> => {
  if (unhydratedCard(addon)) {
    throw new Error(translate('Chargez les informations vérifiées de cet add-on avant de l’installer.'))
  }
  if (!isUsable(target)) {
    throw runtimeRequired(
      translate(
        'Sélectionnez un dossier MSFS détecté dans l’application Talvena Hub sur Windows pour installer cet add-on.',
      ),
    )
  }
  const { package: source } = addon
  const downloadUrl = absoluteUrl(source.downloadUrl)
  if (!source.catalogTrustId) {
    throw new Error(translate("Le package ne provient pas d'un catalogue vérifié nativement."))
  }
  const fields = {
    operationId,
    queueItemId,
    addonId: addon.id,
    name: addon.name,
    version: addon.version,
    author: addon.author,
    packageName: source.rootFolder,
    checksum: addon.checksum,
    downloadUrl,
    sha256: source.sha256,
    requiredFiles: source.requiredFiles ?? [],
    formatVersion: source.formatVersion,
    catalogTrustId: source.catalogTrustId,
    targetSimulatorId: target.simulatorId,
    targetToken: target.targetToken,
  }
  return confirmNativeInstall(
    isProfileV2(undefined, source.formatVersion)
      ? await request<NativeRegistryEntry[]>('install_addon_bundle', fields, onSetAside)
      : [await request<NativeRegistryEntry>('install_addon_package', fields, onSetAside)],
    addon,
    target,
  )
}

export const adoptExistingAddon = async (
  addon: BridgeAddon,
  target: SelectedTarget | null | undefined,
  folderName: string,
  version = addon.version,
): Promise<NativeRegistryEntry> => {
  if (unhydratedCard(addon)) {
    throw new Error(translate('Chargez les informations vérifiées de cet add-on avant sa prise en charge.'))
  }
  const packageName = safeFolderName(folderName)
  if (!isUsable(target)) {
    throw runtimeRequired(translate("L'adoption d'un add-on existant exige le registre natif du Hub desktop."))
  }
  // Only the published version is signed. A folder that holds another one is recorded without a publication.
  const publication =
    version === addon.version
      ? {
          checksum: addon.checksum,
          catalogTrustId: addon.package.catalogTrustId,
          downloadUrl: absoluteUrl(addon.package.downloadUrl),
        }
      : { checksum: 'unknown' }
  const entry = await request<NativeRegistryEntry>('adopt_existing_addon', {
    ...publication,
    addonId: addon.id,
    name: addon.name,
    version,
    author: addon.author,
    packageName,
    packageProfile: addon.package.formatVersion,
    targetSimulatorId: target.simulatorId,
    targetToken: target.targetToken,
  })
  confirmNativeInstall([entry], addon, target)
  return entry
}

/** The installation decides where and how; the catalogue's add-on fills in only for what it does not say. */
export const uninstallAddon = async (
  addon: Pick<BridgeAddon, 'package'>,
  target: SelectedTarget | null | undefined,
  installation?: NativeRegistryEntry,
  onSetAside?: OnSetAside,
): Promise<void> => {
  const targetToken = installation?.targetToken || target?.targetToken
  const owner = installation ?? target
  if (!isNativeRuntime() || !targetToken || !owner || !isNative(owner)) {
    throw runtimeRequired(translate('La désinstallation fichier par fichier exige le Hub desktop.'))
  }
  const isBundle = isProfileV2(installation, addon.package.formatVersion)
  const fields = {
    installationId: installation?.installationId,
    packageName: installation?.packageName ?? addon.package.rootFolder,
    targetToken,
  }
  await request(isBundle ? 'uninstall_addon_bundle' : 'uninstall_addon_package', fields, onSetAside)
}

export const cancelInstallOperation = async (operationId: string): Promise<void> => {
  if (isNativeRuntime()) await request('cancel_install_operation', { operationId })
}

/** Fails with the command's own error value. */
export const inspectPrerequisites = async (fields: PrerequisitesRequest): Promise<InstallPrerequisitesReport> =>
  (await invoke('inspect_install_prerequisites', { request: fields })) as InstallPrerequisitesReport

export const subscribeInstallProgress = (handler: (event: InstallProgressEvent) => void): (() => void) =>
  isNativeRuntime() ? listen('talvena-install-progress', handler) : () => undefined

// ---- account ----------------------------------------------------------------------------------------------------

export const getAccountStatus = async (): Promise<HubAccountStatus> =>
  isNativeRuntime()
    ? invokeNativeCommand('get_hub_account_status')
    : { status: 'disconnected', message: translate('L’appairage est disponible dans Talvena Hub desktop.') }

export const openKorvaPage = () => invokeNativeCommand<null>('open_hub_korva_browser')

export const beginPairing = (baseUrl = webOrigin): Promise<PairingAuthorization> =>
  request('begin_hub_pairing', { baseUrl, hubVersion })

export const openPairingPage = (authorization: PairingAuthorization): Promise<null> =>
  request('open_hub_pairing_browser', {
    url: authorization.verificationUriComplete ?? authorization.verificationUri,
  })

export const cancelPairing = async (authorization: PairingAuthorization): Promise<null> =>
  request('cancel_hub_pairing', {
    baseUrl: new URL(authorization.verificationUri).origin,
    deviceCode: authorization.deviceCode,
  })

export const pollPairing = (authorization: PairingAuthorization, baseUrl = webOrigin): Promise<PairingPollResult> =>
  request('poll_hub_pairing', { baseUrl, deviceCode: authorization.deviceCode })

export const disconnectAccount = () => invokeNativeCommand<HubAccountStatus>('disconnect_hub_account')

export const syncHubInstallations = async (reason: SyncReason): Promise<InstallationSyncResult> =>
  isNativeRuntime()
    ? request('sync_hub_installations', { reason })
    : { status: 'disconnected', message: 'Synchronisation native indisponible.' }

const savedAddonsChunk = 500

export const querySavedAddons = async (addonIds: readonly string[]): Promise<string[]> => {
  if (!isNativeRuntime()) return []
  const ids = [...new Set(addonIds.filter(isUuidLower))]
  const saved: string[] = []
  for (let start = 0; start < ids.length; start += savedAddonsChunk) {
    const chunk = ids.slice(start, start + savedAddonsChunk)
    saved.push(...(await invokeNativeCommand<string[]>('get_saved_addons', { addonIds: chunk })))
  }
  return saved
}

export const setSavedAddon = async (addonId: string, enabled: boolean): Promise<boolean> => {
  if (!isNativeRuntime() || !isUuidLower(addonId)) throw new Error('Saved add-ons require the desktop Hub.')
  return (await invokeNativeCommand<string[]>('set_saved_addon', { addonId, enabled })).includes(addonId)
}

// ---- private test channel ---------------------------------------------------------------------------------------

export const getReviewerCandidates = async (): Promise<ReviewerCandidatesResult> =>
  isNativeRuntime() ? invokeNativeCommand('get_hub_reviewer_candidates') : { status: 'disconnected', candidates: [] }

export const getReviewerCandidateImage = (candidateId: string, screenshotId: string) =>
  invokeNativeCommand<HubReviewImage>('get_hub_reviewer_candidate_image', { candidateId, screenshotId })

export const getReviewerResumeState = async (
  candidate: HubReviewCandidate,
  targetSimulatorId: SimulatorId,
  targetToken: string,
): Promise<ReviewerResumeState | null> => {
  if (!isNativeRuntime()) return null
  return request('get_reviewer_candidate_resume_state', {
    candidateId: candidate.candidateId,
    artifactId: candidate.package.artifactId,
    packageSha256: candidate.package.sha256,
    manifestSha256: candidate.package.manifestSha256,
    addonId: candidate.addon.id,
    addonVersionId: candidate.addon.versionId,
    version: candidate.addon.version,
    predecessorVersionId: candidate.predecessor?.versionId ?? null,
    predecessorSha256: candidate.predecessor?.sha256 ?? null,
    targetSimulatorId,
    targetToken,
  })
}

export const testReviewerCandidate = (
  candidateId: string,
  operationId: string,
  phase: ReviewerPhase,
  targetSimulatorId: SimulatorId,
  targetToken: string,
  onSetAside?: OnSetAside,
): Promise<ReviewerTestResult> => {
  const humanSimulatorTestConfirmed = phase === 'finalize'
  const fields = { candidateId, operationId, phase, targetSimulatorId, targetToken, humanSimulatorTestConfirmed }
  return request('test_reviewer_candidate', fields, onSetAside)
}

/** Refused while a receipt waits to be sent, unless that may be lost. */
export const abandonReviewerCandidate = (
  candidateId: string,
  discardsReceipt = false,
  onSetAside?: OnSetAside,
): Promise<ReviewerTestResult> => request('abandon_reviewer_candidate', { candidateId, discardsReceipt }, onSetAside)

// ---- update of the Hub itself -----------------------------------------------------------------------------------

export const checkHubUpdate = async (): Promise<HubReleaseAnswer> => {
  requireNative(translate('La mise à jour du Hub nécessite l’application Windows.'))
  return invokeNativeCommand('check_verified_hub_update')
}

export const prepareHubUpdate = async (operationId: string): Promise<PreparedHubUpdate | null> =>
  isNativeRuntime() ? request('prepare_verified_hub_update', { operationId }) : null

export const inspectHubUpdate = async (): Promise<PreparedHubUpdate | null> =>
  isNativeRuntime() ? invokeNativeCommand('inspect_verified_hub_update') : null

export const launchHubUpdate = async (): Promise<null> => {
  requireNative('Launching verified installers is available in Talvena Hub desktop.')
  return invokeNativeCommand('launch_verified_hub_update')
}

// ---- shared install list: these fail with the command's own error value -------------------------------------------

export const installQueueBridge = {
  get: async () => (await invoke('get_hub_install_queue')) as QueueState,
  preferences: async (targets: readonly QueueTarget[]) =>
    (await invoke('set_hub_install_queue_preferences', { request: { targets } })) as QueueState,
  preview: async (id: string) => (await invoke('preview_hub_install_queue_targets', { id })) as QueueTargetPreview,
  claim: async (id: string, targetTokens: readonly string[] | null = null) =>
    (await invoke('claim_hub_install_queue', { id, targetTokens })) as QueueItem,
  check: async (id: string, targetToken: string | null = null) =>
    (await invoke('check_hub_install_queue_target', { id, targetToken })) as boolean,
  status: async (id: string, status: QueueItemStatus, reasonCode: string | null = null) =>
    (await invoke('update_hub_install_queue', { request: { id, status, reasonCode } })) as QueueItem,
}
