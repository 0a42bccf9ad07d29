import { Download, Minus, Plus, RefreshCw, Wrench } from 'lucide-react'
import { type ReactNode, type RefObject, useState } from 'react'
import type { NativeRegistryEntry } from '../bridge/records'
import { formatDownloadSize, formatFileSize, formatShortDate } from '../i18n/format'
import { translate } from '../i18n/translate'
import { type AddonAction, addonActionFor, missingEngine } from '../install/addon-action'
import { AddonDescription, AddonSiteLink } from '../links/AddonDescription'
import { redactDiagnosticText } from '../settings/redact'
import { useHub } from '../shell/hub-state'
import { openSettings } from '../shell/navigation'
import { Icon } from '../shell/parts/Icon'
import { AddonArtwork } from './AddonArtwork'
import { InstallStateLine, SimulatorBadges } from './AddonState'
import { type CatalogAddon, isHydratable, isUnhydratedCard } from './addon'
import { DiagnosticsPanel } from './DiagnosticsPanel'
import { DocumentationPanel } from './DocumentationPanel'
import { buildInstallPlan, detailDiagnostics, type InstallPlan } from './install-plan'
import type { IntegrityState } from './install-state'
import { isPrivateCandidateRecord } from './installations'
import { RequirementsPanel } from './RequirementsPanel'
import { canBeQueued, showInstallation, toggleQueued } from './selection'
import { simulatorNames, typeNames } from './words'

type Installed = { addon: CatalogAddon; entry?: NativeRegistryEntry; integrity?: IntegrityState }

// ---- who and what --------------------------------------------------------------------------------------------------

const Fact = ({ label, title, children }: { label: string; title?: string; children: ReactNode }) => (
  <div>
    <dt>{translate(label)}</dt>
    <dd title={title}>{children}</dd>
  </div>
)

const Facts = ({ addon, entry }: Installed) => {
  const { installedSizeMb } = addon.package
  return (
    <dl className="facts">
      <Fact label="Compatibilité">
        <span className="simulators">
          <SimulatorBadges addon={addon} entry={entry} />
        </span>
      </Fact>
      <Fact label="Version" title={addon.version}>
        {addon.version}
      </Fact>
      <Fact label="Taille">{formatDownloadSize(addon)}</Fact>
      <Fact label="Mis à jour le">{formatShortDate(addon.updatedAt)}</Fact>
      {installedSizeMb && <Fact label="Espace nécessaire">{formatFileSize(installedSizeMb * 1024 ** 2)}</Fact>}
    </dl>
  )
}

// ---- what to do ----------------------------------------------------------------------------------------------------

const actionIcons = { install: Download, update: RefreshCw, repair: Wrench, uninstall: Minus }

type ActionButtonProps = { action: AddonAction; blocked?: string; onClick: () => void }

const ActionButton = ({ action, blocked, onClick }: ActionButtonProps) => {
  const { kind, label, disabled, disabledTitle } = action
  const style = { install: 'primary', update: 'primary', repair: '', uninstall: 'danger' }[kind]
  return (
    <button
      type="button"
      className={`button ${style}`}
      disabled={disabled || blocked !== undefined}
      title={blocked ?? disabledTitle}
      onClick={onClick}
    >
      <Icon of={actionIcons[kind]} />
      {label}
    </button>
  )
}

const SimulatorHint = ({ addon }: { addon: CatalogAddon }) => {
  const targets = useHub((state) => state.selectedTargets)
  const chosen = new Set(targets.map(({ simulatorId }) => simulatorId).filter((id) => addon.compatibility.includes(id)))
  return (
    <>
      <p className="note">
        {chosen.size > 0
          ? translate('Simulateurs choisis : {0}', [...chosen].map((id) => simulatorNames[id]).join(' · '))
          : translate(
              'Choisissez vos simulateurs dans les paramètres. Le dossier adapté à cet add-on sera vérifié avant l’installation.',
            )}
      </p>
      <button type="button" className="text-button quiet flush" onClick={() => openSettings('installations')}>
        {translate('Changer les simulateurs')}
      </button>
    </>
  )
}

const Actions = ({ addon, entry, integrity }: Installed) => {
  const queued = useHub((state) => state.installSelection.includes(addon.id))
  const isBlocked = useHub(({ work }) => work.has('files') || work.has('run') || work.has('targetChoice'))
  const [told, setTold] = useState(false)
  const blocked = isBlocked
    ? translate('Une opération est en cours. Attendez sa fin pour lancer une autre installation.')
    : undefined
  const installation = entry && !isPrivateCandidateRecord(entry) ? entry : undefined
  const action = addonActionFor(addon, entry, integrity)
  const isMaintenance = action.kind === 'update' || action.kind === 'repair'
  const start = () => setTold(true)
  return (
    <div className="detail-actions">
      {installation && !isMaintenance ? (
        <button type="button" className="button primary" onClick={() => showInstallation(addon)}>
          {translate('Voir l’installation')}
        </button>
      ) : (
        <ActionButton action={action} blocked={blocked} onClick={start} />
      )}
      {told && (
        <p className="note" role="status">
          {missingEngine()}
        </p>
      )}
      {(queued || canBeQueued(addon)) && (
        <button type="button" className="text-button flush" onClick={() => toggleQueued(addon.id)}>
          <Icon of={queued ? Minus : Plus} small />
          {translate(queued ? 'Retirer de la sélection' : 'Ajouter à la sélection')}
        </button>
      )}
      {blocked && (
        <p className="note" role="status">
          {blocked}
        </p>
      )}
      {!entry && <SimulatorHint addon={addon} />}
      {installation && isMaintenance && (
        <button type="button" className="text-button flush" onClick={() => showInstallation(addon)}>
          {translate('Voir l’installation')}
        </button>
      )}
      {installation && !isMaintenance && (
        <button type="button" className="text-button flush" disabled={isBlocked} title={blocked} onClick={start}>
          {translate('Installer sur un autre simulateur')}
        </button>
      )}
    </div>
  )
}

// ---- what was verified ---------------------------------------------------------------------------------------------

export type Verification = { failed: boolean; retry: () => void }

const VerificationNote = ({ addon, failed, retry }: Verification & { addon: CatalogAddon }) => {
  if (failed) {
    return (
      <div className="verification" role="alert">
        <p>
          {translate(
            'Les informations d’installation n’ont pas pu être vérifiées. Réessayez pour actualiser cette fiche.',
          )}
        </p>
        <button type="button" className="button" onClick={retry}>
          {translate('Réessayer')}
        </button>
      </div>
    )
  }
  return (
    <p className="verification note" role="status">
      {isHydratable(addon) ? translate('Vérification des informations d’installation…') : addon.hub.reason}
    </p>
  )
}

const DebugFacts = ({ addon, entry, plan }: Installed & { plan: InstallPlan }) => {
  const facts = [
    [translate('Identifiant'), addon.id],
    [translate('Package'), addon.package.rootFolder],
    [translate('Format'), addon.package.formatVersion],
    [translate('Version minimale du Hub'), addon.package.minHubVersion],
    ...plan.diagnostics.map(({ label, message }) => [label, message]),
    ...(entry?.managedFiles ?? []).map((file) => [translate('Fichier'), file]),
  ]
  return (
    <details className="fold detail-text">
      <summary className="text-button quiet flush">{translate('Diagnostic de l’add-on')}</summary>
      <dl className="debug-facts">
        {facts.map(([label, value], position) => (
          <div key={position}>
            <dt>{label}</dt>
            <dd>{redactDiagnosticText(value ?? '')}</dd>
          </div>
        ))}
      </dl>
    </details>
  )
}

// ---- the sheet -----------------------------------------------------------------------------------------------------

type AddonDetailProps = Installed & {
  installed: ReadonlyMap<string, NativeRegistryEntry>
  verification: Verification
  title: RefObject<HTMLHeadingElement | null>
  onBack: () => void
}

export const AddonDetail = ({ addon, entry, integrity, installed, verification, title, onBack }: AddonDetailProps) => {
  const catalog = useHub((state) => state.catalogItems)
  const catalogUrl = useHub((state) => state.catalogStatus.url)
  const communityTarget = useHub((state) => state.selectedTarget)
  const queuedAddonIds = useHub((state) => state.installSelection)
  const debugMode = useHub((state) => state.debugMode)
  const plan = buildInstallPlan({ addon, catalog, installed, communityTarget, queuedAddonIds })
  return (
    <article className="detail panel" aria-labelledby="addon-name">
      <button type="button" className="text-button back" onClick={onBack}>
        {translate('← Retour aux résultats')}
      </button>
      <AddonArtwork addon={addon} variant="detail-visual" />
      <div className="detail-side">
        <header className="detail-head">
          <div className="kind">
            {translate(typeNames[addon.type].one)}
            <AddonSiteLink addon={addon} catalogUrl={catalogUrl} />
          </div>
          <h2 id="addon-name" ref={title} tabIndex={-1}>
            {addon.name}
          </h2>
          <p>
            {translate('Par ')}
            {addon.author}
          </p>
          {entry && <InstallStateLine addon={addon} entry={entry} integrity={integrity} />}
        </header>
        <Facts addon={addon} entry={entry} />
        <Actions addon={addon} entry={entry} integrity={integrity} />
      </div>
      <div className="detail-text">
        <AddonDescription addon={addon} catalogUrl={catalogUrl} />
        {addon.tags.length > 0 && (
          <div className="tags">
            {addon.tags.map((tag) => (
              <span key={tag} className="badge">
                {tag}
              </span>
            ))}
          </div>
        )}
      </div>
      <div className="detail-checks">
        {entry && <DocumentationPanel record={entry} />}
        {isUnhydratedCard(addon) ? (
          <VerificationNote addon={addon} {...verification} />
        ) : (
          <>
            <DiagnosticsPanel plan={detailDiagnostics(plan)} />
            <RequirementsPanel dependencies={addon.package.dependencies} />
          </>
        )}
        {debugMode && <DebugFacts addon={addon} entry={entry} plan={plan} />}
      </div>
    </article>
  )
}
