// Whether an add-on can be installed in a folder now, and every point that speaks for or against it. Dependencies only
// inform: they never block an install.
import { isNativeRuntime } from '../../bridge/host'
import type { LogicalTarget, NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isNative } from '../../lib/settings'
import { type CatalogAddon, isHydratable, isUnhydratedCard, signedTargetsOf } from '../catalog/addon'
import { type Conflict, type Dependency, isSupportedProfile } from '../catalog/install-contract'
import { type DiskCheck, type IntegrityState, integrityState } from './install-state'
import { hasCatalogueUpdate } from './installations'

type Wording = { label: string; message: string }

type Diagnostic = Wording & {
  id: string
  severity: 'ok' | 'warning' | 'error'
  /** For the user; the label and message themselves are for support. */
  display?: Wording
}

export type InstallPlan = {
  canInstall: boolean
  diagnostics: Diagnostic[]
}

/** Add-on id → its installation in the folder in question. */
type Installed = ReadonlyMap<string, NativeRegistryEntry>

type Situation = {
  addon: CatalogAddon
  catalog?: readonly CatalogAddon[]
  installed: Installed
  communityTarget?: SelectedTarget | null
  diskCheck?: DiskCheck
  /** Absent as long as no scan of this folder is known. */
  scannedConflictPackageNames?: readonly string[]
  queuedAddonIds?: readonly string[]
}

const ok = (id: string, label: string, message: string): Diagnostic => ({ id, severity: 'ok', label, message })
const warning = (id: string, label: string, message: string, display?: Wording): Diagnostic => ({
  id,
  severity: 'warning',
  label,
  message,
  display,
})
const error = (id: string, label: string, message: string, display: Wording): Diagnostic => ({
  id,
  severity: 'error',
  label,
  message,
  display,
})
const isClear = (diagnostics: readonly Diagnostic[]) => diagnostics.every(({ severity }) => severity !== 'error')

const targetNames: Record<LogicalTarget, string> = {
  'msfs-2020-community': 'MSFS 2020 · Community',
  'msfs-2024-community': 'MSFS 2024 · Community (compatibilité 2020)',
  'msfs-2024-community2024': 'MSFS 2024 · Community2024',
}
const targetName = (target: LogicalTarget) => translate(targetNames[target])

// ---- one point each -----------------------------------------------------------------------------------------------------------

const trustDiagnostic = ({ hub, package: { catalogTrustId, publicationEnvelope, formatVersion } }: CatalogAddon) => {
  const label = translate('Publication Talvena')
  if (!hub.installable || !catalogTrustId || !publicationEnvelope) {
    const reason = hub.reason || translate("Aucune publication signée et vérifiée n'autorise cette installation.")
    return error('catalog-trust-required', label, reason, {
      label: translate('Installation indisponible'),
      message: translate('Le Hub ne peut pas vérifier cet add-on. Actualisez le catalogue avant de réessayer.'),
    })
  }
  if (!isSupportedProfile(formatVersion)) {
    const message = translate("Le format {0} n'est pas pris en charge par ce Hub.", formatVersion)
    return error('package-profile-unsupported', translate('Format'), message, {
      label: translate('Version du Hub incompatible'),
      message: translate(
        'Cette version du Hub ne prend pas en charge cet add-on. Recherchez une mise à jour du Hub dans les paramètres.',
      ),
    })
  }
  const message = translate('Identité, version, archive et manifeste liés par la publication signée.')
  return ok('catalog-trust-ok', label, message)
}

const missingTarget = (signed: readonly LogicalTarget[]) => {
  const display = {
    label: translate('Dossier à choisir'),
    message: translate('Détectez le dossier de votre simulateur avant d’installer cet add-on.'),
  }
  if (signed.length === 0) {
    const message = translate('Sélectionnez un dossier MSFS détecté par le Hub avant d’installer cet add-on.')
    return error('target-missing', translate('Dossier Community'), message, display)
  }
  const names = signed.map(targetName).join(translate(' ou '))
  return error(
    'target-missing',
    translate('Dossier cible'),
    translate("Aucun dossier {0} n'a été détecté.", names),
    display,
  )
}

const targetDiagnostic = (addon: CatalogAddon, target: SelectedTarget | null | undefined) => {
  const signed = signedTargetsOf(addon)
  if (!target) return missingTarget(signed)
  if (!isNative(target) || !target.targetToken) {
    const wording = {
      label: translate('Application Windows requise'),
      message: translate('Ouvrez Talvena Hub sur Windows et sélectionnez le dossier de votre simulateur.'),
    }
    return error('target-native-required', wording.label, wording.message, wording)
  }
  if (!addon.compatibility.includes(target.simulatorId)) {
    const simulator = target.simulatorId.replace('msfs-', 'MSFS ')
    const message = translate("{0} n'est pas compatible avec {1}.", addon.name, simulator)
    const display = { label: translate('Simulateur incompatible'), message }
    return error('target-incompatible', translate('Compatibilité'), message, display)
  }
  const [first] = signed
  if (first && !(target.logicalTarget && signed.includes(target.logicalTarget))) {
    const label = translate('Dossier incompatible')
    if (target.logicalTarget) {
      const [wanted, chosen] = [targetName(first), targetName(target.logicalTarget)]
      const message = translate('{0} exige {1}, pas {2}.', addon.name, wanted, chosen)
      return error('logical-target-incompatible', translate('Destination'), message, { label, message })
    }
    const message = translate(
      'Cette ancienne sélection ne distingue pas Community de Community2024. Sélectionnez à nouveau le dossier cible.',
    )
    return error('logical-target-incompatible', translate('Destination'), message, {
      label,
      message: translate(
        'Sélectionnez de nouveau le dossier de votre simulateur pour installer cet add-on au bon endroit.',
      ),
    })
  }
  return ok('target-ok', translate('Dossier cible'), `${translate('Cible active : ')}${target.name}.`)
}

const packageDiagnostic = ({ checksum, package: source }: CatalogAddon) => {
  const label = translate('Package')
  if (!checksum.startsWith('sha256-') || !source.sha256) {
    return error('package-checksum', label, translate('Checksum absent ou invalide.'), {
      label: translate('Vérification impossible'),
      message: translate(
        'Le fichier d’installation ne peut pas être vérifié. L’installation reste bloquée. Actualisez le catalogue avant de réessayer.',
      ),
    })
  }
  if (!source.downloadUrl) {
    const message = translate("Aucune archive ZIP n'est encore reliée à cet addon.")
    return error('package-archive', translate('Archive'), message, {
      label: translate('Téléchargement indisponible'),
      message: translate('Le fichier d’installation de cet add-on n’est pas disponible pour le moment.'),
    })
  }
  const size = source.installedSizeMb
  const message = size
    ? translate('{0}, {1} Mo installés estimés.', source.formatVersion, size)
    : translate('{0}, taille installée non estimée.', source.formatVersion)
  return ok('package-ok', label, message)
}

const updateDisplay = () => ({
  label: translate('Mise à jour disponible'),
  message: translate('Une version plus récente de cet add-on est disponible.'),
})

const versionDiagnostic = (addon: CatalogAddon, entry: NativeRegistryEntry | undefined) => {
  const label = translate('Version')
  if (!entry) return ok('not-installed', label, translate('Version {0} disponible.', addon.version))
  if (!hasCatalogueUpdate(addon, entry)) {
    return ok('already-current', label, translate('Version {0} déjà installée.', entry.version))
  }
  const message = translate('Version installée {0}, mise à jour {1} disponible.', entry.version, addon.version)
  return warning('update-available', label, message, updateDisplay())
}

const repairDisplay = (canRepair: boolean) =>
  canRepair
    ? {
        label: translate('Réparation nécessaire'),
        message: translate(
          'Le Hub ne peut pas confirmer que l’installation est complète. Utilisez Réparer pour restaurer l’add-on : les fichiers que vous avez modifiés, sauf layout.json, seront mis de côté.',
        ),
      }
    : {
        label: translate('Installation à vérifier'),
        message: translate(
          'Le Hub ne peut pas confirmer que l’installation est complète. La réparation est indisponible pour le moment.',
        ),
      }

const integrityDiagnostic = (entry: NativeRegistryEntry | undefined, state: IntegrityState): Diagnostic => {
  if (!entry) {
    const message = translate('{0} fichier(s) attendu(s) au catalogue.', state.expectedFiles.length)
    return ok('integrity-not-installed', translate('Intégrité'), message)
  }
  const { status, severity, label, message } = state
  const display =
    status === 'update' ? updateDisplay() : status === 'repair' ? repairDisplay(state.canRepair) : undefined
  return { id: `integrity-${status}`, severity, label, message, display }
}

/** Phrases that authors' notes carry over from older publications, and what the user reads in their place. */
const plainNote = (note: string): string =>
  note
    .replace(
      'Le Hub ne peut pas encore valider automatiquement ce prérequis externe.',
      translate('Le Hub ne peut pas vérifier cet élément requis.'),
    )
    .replace(
      "Déclaré par l'auteur, non vérifié automatiquement par le Hub.",
      translate('Élément recommandé par l’auteur, à vérifier de votre côté.'),
    )

const dependencyDiagnostic = (dependency: Dependency, situation: Situation): Diagnostic => {
  const { kind, addonId, label, required, note } = dependency
  const { catalog = [], installed, queuedAddonIds = [] } = situation
  const id = `dependency-${dependency.id}`
  const announced = (french: string) => {
    const message = translate(french, note ? `${note} ` : '')
    return warning(id, label, message, { label, message: plainNote(message) })
  }
  if (kind !== 'addon' || !addonId) {
    return announced(
      '{0}Élément déclaré par l’auteur. Sa vérification est informative et ne bloque pas l’installation.',
    )
  }
  if (queuedAddonIds.includes(addonId))
    return ok(id, label, translate('Dépendance prévue dans la file d’installation.'))
  if (installed.has(addonId)) return ok(id, label, translate('Dépendance Talvena installée.'))
  if (!catalog.some((addon) => addon.id === addonId)) {
    return announced('{0}Cet élément n’a pas été détecté. Vous pouvez continuer l’installation.')
  }
  if (!required) return ok(id, label, note)
  const message = translate(
    'Dépendance Talvena disponible : le Hub peut tenter de l’installer. Son absence ne bloque pas cet add-on.',
  )
  return warning(id, label, message, {
    label,
    message: translate(
      'Le Hub tentera aussi d’installer cet élément associé. S’il est indisponible, l’installation de l’add-on choisi pourra continuer.',
    ),
  })
}

const conflictDiagnostic = (conflict: Conflict, situation: Situation): Diagnostic => {
  const { packageName, label, severity, note } = conflict
  const { installed, scannedConflictPackageNames: scannedNames } = situation
  const id = `conflict-${packageName}`
  const isManaged = [...installed.values()].some((entry) => entry.packageName === packageName)
  const isScanned = scannedNames?.includes(packageName) === true
  if (!isManaged && !isScanned) {
    const message = scannedNames
      ? translate('Aucun dossier {0} détecté par le registre ou le dernier scan Community.', packageName)
      : translate('Aucun dossier {0} géré par le Hub.', packageName)
    return ok(id, label, message)
  }
  const found = !isScanned
    ? 'Dossier {0} déjà géré par le Hub. {1}'
    : isManaged
      ? 'Dossier {0} détecté dans Community et déjà géré par le Hub. {1}'
      : 'Dossier {0} détecté dans Community. {1}'
  const display = `${translate('Un add-on installé peut entrer en conflit avec celui-ci.')} ${note}`.trim()
  return { id, severity, label, message: translate(found, packageName, note), display: { label, message: display } }
}

// ---- the plan -------------------------------------------------------------------------------------------------------------------

const unverifiedPlan = (addon: CatalogAddon): InstallPlan => ({
  canInstall: false,
  diagnostics: [
    {
      id: 'publication-loading',
      severity: 'error',
      label: translate('Informations d’installation'),
      message: addon.catalogEntry?.eligible
        ? translate('Chargez la fiche avant de vérifier son installation.')
        : addon.hub.reason || translate('Cette publication est indisponible.'),
    },
  ],
})

export const buildInstallPlan = (situation: Situation): InstallPlan => {
  const { addon, installed, communityTarget, diskCheck } = situation
  if (isUnhydratedCard(addon)) return unverifiedPlan(addon)

  const entry = installed.get(addon.id)
  const state = integrityState(addon, entry, diskCheck)
  const { dependencies, conflicts } = addon.package
  const diagnostics = [
    trustDiagnostic(addon),
    targetDiagnostic(addon, communityTarget),
    packageDiagnostic(addon),
    versionDiagnostic(addon, entry),
    integrityDiagnostic(entry, state),
    ...dependencies.map((dependency) => dependencyDiagnostic(dependency, situation)),
    ...(dependencies.length === 0
      ? [ok('dependencies-none', translate('Dépendances'), translate('Aucune dépendance requise.'))]
      : []),
    ...conflicts.map((conflict) => conflictDiagnostic(conflict, situation)),
    ...(conflicts.length === 0
      ? [ok('conflicts-none', translate('Conflits'), translate('Aucun conflit connu dans le catalogue.'))]
      : []),
  ]
  return { canInstall: isClear(diagnostics), diagnostics }
}

export const diagnosticDisplay = ({ label, message, display }: Diagnostic): Wording => display ?? { label, message }

/** The detail of an add-on leaves out the folder and the dependencies: they have their own places on the page. */
export const detailDiagnostics = (plan: InstallPlan): InstallPlan => {
  const diagnostics = plan.diagnostics.filter(
    ({ id }) => !/^(?:target-|dependency-|logical-target-incompatible$)/.test(id),
  )
  return { canInstall: isClear(diagnostics), diagnostics }
}

/** Why no folder at all can take the add-on; nothing when one may. */
export const installBlockReason = (addon: CatalogAddon): string | undefined => {
  const { hub, checksum, package: source } = addon
  const unsupported = () => translate('Cette version du Hub ne prend pas en charge cet add-on.')
  if (hub.blocker === 'revoked-publication') {
    return translate('Cet add-on a été retiré du catalogue et ne peut plus être installé.')
  }
  if (hub.blocker === 'minimum-hub-version') return translate('Mettez à jour le Hub pour installer cet add-on.')
  if (hub.blocker === 'unsupported-package-profile') return unsupported()
  if (!hub.installable || !source.catalogTrustId || !source.publicationEnvelope) {
    return translate('Le Hub ne peut pas vérifier cet add-on. Actualisez le catalogue.')
  }
  if (!isSupportedProfile(source.formatVersion)) return unsupported()
  if (!source.downloadUrl || !source.sha256 || !checksum.startsWith('sha256-')) {
    return translate('Le fichier d’installation est indisponible ou ne peut pas être vérifié.')
  }
  return undefined
}

/** Why the install button is disabled. The publication of a card is loaded and judged when the install starts. */
export const installRefusal = (addon: CatalogAddon): string | undefined => {
  if (!isNativeRuntime()) return translate('Disponible dans l’application Talvena Hub pour Windows.')
  return isHydratable(addon) ? undefined : installBlockReason(addon)
}
