// Records of the native side, as its commands take and answer them.

/** A value that the native side may leave out or write as null. */
type Maybe<Value> = Value | null | undefined

export type SimulatorId = 'msfs-2020' | 'msfs-2024'
export type LogicalTarget = 'msfs-2020-community' | 'msfs-2024-community' | 'msfs-2024-community2024'

// ---- simulators and their Community folders ---------------------------------------------------------------------

export type CommunityTarget = {
  simulatorId: SimulatorId
  logicalTarget: LogicalTarget
  label: string
  path: string
  exists: boolean
  source: 'known-path' | 'user-cfg'
  /** None as long as the folder does not exist. */
  targetToken: string | null
}

/** A detected folder as the page keeps and sends it: named by its token, never by a path. */
export type SelectedTarget = {
  name: string
  mode: string
  targetToken: string
  simulatorId: SimulatorId
  logicalTarget?: LogicalTarget
}

export type CommunityScanEntry = {
  name: string
  hasManifest: boolean
  manifestTitle?: Maybe<string>
  manifestVersion?: Maybe<string>
  manifestPackageName?: Maybe<string>
  talvenaAddonId?: Maybe<string>
  requiredFiles: string[]
  missingRequiredFiles: string[]
  corruptManagedFiles: string[]
}

export type CommunityScanReport = {
  scannedAt: string
  canScan: boolean
  message: string
  folders: CommunityScanEntry[]
  unreadableFolders?: string[]
}

export type QuarantineResult = { quarantinePath: string }

// ---- installed add-ons ------------------------------------------------------------------------------------------

export type NativeRegistryEntry = {
  installationId: string
  addonId: string
  version: string
  installedAt: string
  checkedAt: string
  targetName: string
  mode: string
  packageName: string
  sourceChecksum: string
  managedFiles: string[]
  cacheHit: boolean
  targetToken?: Maybe<string>
  simulatorId?: Maybe<string>
  creatorAddonId?: Maybe<string>
  creatorAddonVersionId?: Maybe<string>
  creatorPublicationId?: Maybe<string>
  catalogId?: Maybe<string>
  packageProfile?: Maybe<string>
  integrityState: 'current' | 'repair' | 'incomplete' | 'unavailable' | 'unknown'
  /** Only in the answer to an install: where an older version remains that it could not remove. */
  remainingFolders?: string[]
}

// ---- signed catalogue -------------------------------------------------------------------------------------------

type CatalogTrust = {
  trustId: string
  catalogId: string
  sequence: number
  revokedPublicationIds: string[]
}

export type CreatorCatalogResponse = { catalogJson: string; catalogUrl: string; trust: CatalogTrust }
export type CreatorPublicationResponse = { publicationJson: string; catalogUrl: string; trust: CatalogTrust }

/** What the bridge reads of a catalogue add-on; a card becomes installable once its publication is `hydrated`. */
export type BridgeAddon = {
  id: string
  name: string
  version: string
  author: string
  checksum: string
  catalogCard?: boolean
  catalogEntry?: { hydrated: boolean }
  package: {
    formatVersion: string
    rootFolder?: string
    requiredFiles?: string[]
    downloadUrl?: string
    sha256?: string
    catalogTrustId?: string
  }
}

// ---- documentation and prerequisites ----------------------------------------------------------------------------

type InstalledDocumentationFile = {
  id: string
  role: string
  title: string
  sizeBytes: number
}
export type DocumentationListing = { files: InstalledDocumentationFile[] }

export type PrerequisitesRequest = {
  catalogTrustId: string
  publicationId: string
  addonId: string
  addonVersionId: string
  targetToken: string
}
export type PrerequisiteItem = {
  id: string
  label: string
  kind: 'addon' | 'sim-content' | 'system'
  required: boolean
  status: 'present' | 'missing' | 'incomplete' | 'unverifiable'
  message: string
}
export type InstallPrerequisitesReport = {
  publicationId: string
  addonId: string
  addonVersionId: string
  targetToken: string
  simulatorId: SimulatorId
  logicalTarget: LogicalTarget
  checkedAt: string
  items: PrerequisiteItem[]
}

// ---- downloads, caches, progress --------------------------------------------------------------------------------

export type DownloadCacheStatus = {
  path: string
  exists: boolean
  packageCount: number
  totalBytes: number
  maxBytes: number
  message: string
}

export type InstallerCacheStatus = {
  path: string
  exists: boolean
  installerCount: number
  totalBytes: number
  partialCount: number
  maxInstallers: number
  maxBytes: number
  message: string
}

export type InstallStage =
  'queued' | 'prepare' | 'cache' | 'download' | 'verify' | 'extract' | 'manifest' | 'deploy' | 'done' | 'cancelled'

export type InstallProgressEvent = {
  operationId: string
  packageName: string
  stage: InstallStage
  progress: number
  message: string
  bytesProcessed?: Maybe<number>
  totalBytes?: Maybe<number>
  filesProcessed?: Maybe<number>
  totalFiles?: Maybe<number>
  cacheHit?: Maybe<boolean>
  bytesPerSecond?: Maybe<number>
  elapsedSeconds?: Maybe<number>
  estimatedSecondsRemaining?: Maybe<number>
}

// ---- account ----------------------------------------------------------------------------------------------------

type DownloadPolicy = { tier: string; maxBytesPerSecond: number; maxConcurrentDownloads: number }
export type HubAccountUser = { id: number; username: string; name: string; email: string }

export type HubAccountStatus = {
  status: 'connected' | 'error' | 'disconnected'
  message: string
  downloadPolicyEnabled?: boolean
  downloadPolicy?: DownloadPolicy
  baseUrl?: Maybe<string>
  deviceId?: Maybe<string>
  deviceLabel?: Maybe<string>
  user?: Maybe<HubAccountUser>
  pairedAt?: Maybe<string>
  lastSyncAt?: Maybe<string>
  lastSyncStatus?: Maybe<string>
  nextSequence?: Maybe<number>
}

export type PairingAuthorization = {
  deviceCode: string
  userCode: string
  verificationUri: string
  verificationUriComplete?: Maybe<string>
  expiresAt: string
  intervalSeconds: number
}
export type PairingPollResult = { status: string; message: string; account: HubAccountStatus | null }

export type SyncReason = 'startup' | 'pairing' | 'install' | 'uninstall' | 'update' | 'repair' | 'scan'
export type InstallationSyncResult = {
  status: string
  message: string
  sequence?: Maybe<number>
  acceptedAt?: Maybe<string>
}

// ---- shared install list ----------------------------------------------------------------------------------------

/** The list writes simulators without a hyphen. */
export type QueueSimulatorId = 'msfs2020' | 'msfs2024'
export type QueueTarget = { simulatorId: QueueSimulatorId; targetToken: string }
export type QueueItemStatus =
  'pending' | 'claimed' | 'downloading' | 'installing' | 'completed' | 'blocked' | 'cancelled'

export type QueueItem = {
  id: string
  addonId: string
  addonVersionId: string
  publicationId: string
  title: string
  status: QueueItemStatus
  reasonCode?: Maybe<string>
  ownedByDevice: boolean
  /** This PC's destinations, in the answer to a claim. */
  localTargets: QueueTarget[]
}

export type QueueState = {
  device: { isPrimary: boolean; hasOtherPrimary: boolean; simulatorIds: QueueSimulatorId[] }
  items: QueueItem[]
  localTargets: QueueTarget[]
  localSetupRequired: boolean
  localSelectionMissing: boolean
  localResumeIds: string[]
}
export type QueueTargetPreview = { targets: QueueTarget[]; requiresConfirmation: boolean; resumed: boolean }

// ---- private test channel ---------------------------------------------------------------------------------------

export type ReviewCandidateScreenshot = {
  id: string
  altText: string
  caption: string
  isPrimary: boolean
  width: number
  height: number
}

export type HubReviewCandidate = {
  candidateId: string
  revisionId: string
  addon: { id: string; versionId: string; title: string; version: string }
  package: {
    artifactId: string
    sha256: string
    profile: string
    byteSize: number
    manifestSha256: string
  }
  testStatus: 'passed' | 'failed' | 'blocked' | 'not-tested'
  predecessor?: Maybe<{
    versionId: string
    sha256: string
  }>
  presentation?: Maybe<{
    type: string
    summary: string
    description: string
    author: string
    compatibility: SimulatorId[]
    targets: LogicalTarget[]
    installNotes: string
    screenshots: ReviewCandidateScreenshot[]
  }>
}

export type ReviewerCandidatesResult = {
  status: 'available' | 'forbidden' | 'disconnected' | 'offline' | 'error'
  candidates: HubReviewCandidate[]
}
export type HubReviewImage = { dataUrl: string }
export type ReviewerResumeState = {
  candidateId: string
  targetSimulatorId: SimulatorId
  status: 'installed-for-test' | 'receipt-pending' | 'recovery-pending'
  message: string
  lifecycleChecks: string[]
  repairNeeded: boolean
}
export type ReviewerPhase = 'prepare' | 'repair' | 'uninstall' | 'finalize'
export type ReviewerTestResult = {
  candidateId: string
  status: string
  message: string
  lifecycleChecks: string[]
  receiptSha256?: Maybe<string>
  /** What has ended the test. */
  failure?: string
}

// ---- update of the Hub itself -----------------------------------------------------------------------------------

type HubReleasePlatform = {
  id: string
  fileName: string
  downloadUrl: string
  sizeBytes: number
  sha256: string
}

export type HubReleaseAnswer = {
  status: 'ready'
  currentVersion: string
  url: string
  checkedAt: string
  message: string
  updateAvailable: boolean
  release: { version: string; channel: string }
  platform: HubReleasePlatform
  installerCheck: { message: string }
  /** The last update, if it has failed and this Hub is still older. The id is that of the attempt. */
  failedUpdate: { id: string; version: string; reason: string; sha256: string } | null
}
export type PreparedHubUpdate = {
  cachePath: string
  sha256: string
  sizeBytes: number
  cacheHit: boolean
  message: string
}
