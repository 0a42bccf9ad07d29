import { Download, Minus, Plus, RefreshCw, Wrench } from 'lucide-react'
import { memo, type ReactNode, useLayoutEffect, useMemo, useState } from 'react'
import {
  addonTitleId,
  canBeQueued,
  focusSearch,
  showInstallation,
  toggleQueued,
  verifyAddon,
} from '../../actions/catalog/selection'
import { type AddonAction, addonActionFor, missingEngine } from '../../actions/install/addon-action'
import { formatDownloadSize, formatFileSize, formatShortDate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable, isUnhydratedCard } from '../../rules/catalog/addon'
import { buildInstallPlan, detailDiagnostics, type InstallPlan } from '../../rules/install/install-plan'
import type { InstalledAddon } from '../../rules/install/install-state'
import { installationsForTarget, isPrivateCandidateRecord } from '../../rules/install/installations'
import { simulatorNames, typeNames } from '../../rules/install/words'
import { redactDiagnosticText } from '../../rules/support/redact'
import { useHub } from '../../state/hub-state'
import { openSettings } from '../../state/navigation'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { AddonArtwork } from './AddonArtwork'
import { AddonDescription, AddonSiteLink } from './AddonDescription'
import { InstallStateLine, SimulatorBadges } from './AddonState'
import { DiagnosticsPanel } from './DiagnosticsPanel'
import { DocumentationPanel } from './DocumentationPanel'
import { RequirementsPanel } from './RequirementsPanel'

type Installed = { addon: CatalogAddon; installed?: InstalledAddon }

// ---- who and what --------------------------------------------------------------------------------------------------

const Fact = ({ label, title, children }: { label: string; title?: string; children: ReactNode }) => (
  <div>
    <dt>{translate(label)}</dt>
    <dd title={title}>{children}</dd>
  </div>
)

const Facts = ({ addon, installed }: Installed) => {
  const { installedSizeMb } = addon.package
  return (
    <dl className="facts">
      <Fact label="Compatibilité">
        <span className="simulators">
          <SimulatorBadges addon={addon} installed={installed} />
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
    <Button
      className={`button ${style}`}
      disabled={disabled || blocked !== undefined}
      title={blocked ?? disabledTitle}
      onClick={onClick}
    >
      <Icon of={actionIcons[kind]} />
      {label}
    </Button>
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

const Actions = ({ addon, installed }: Installed) => {
  const entry = installed?.entry
  const queued = useHub((state) => state.installSelection.includes(addon.id))
  const isBlocked = useHub(({ work }) => work.has('files') || work.has('run') || work.has('targetChoice'))
  const [told, setTold] = useState(false)
  const blocked = isBlocked
    ? translate('Une opération est en cours. Attendez sa fin pour lancer une autre installation.')
    : undefined
  const installation = entry && !isPrivateCandidateRecord(entry) ? entry : undefined
  const action = addonActionFor(addon, installed)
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
        <Button className="text-button flush" disabled={isBlocked} title={blocked} onClick={start}>
          {translate('Installer sur un autre simulateur')}
        </Button>
      )}
    </div>
  )
}

// ---- what was verified ---------------------------------------------------------------------------------------------

type Verification = { failed: boolean; retry: () => void }

/** Verifies the add-on's publication; a retry asks for a new catalogue first. */
const useVerification = (addon: CatalogAddon): Verification => {
  const [failed, setFailed] = useState<CatalogAddon>()
  const [retried, setRetried] = useState<{ addon?: CatalogAddon }>({})
  // before painting: a publication that is known already shows at once
  useLayoutEffect(() => {
    if (!isHydratable(addon)) return
    let isCurrent = true
    setFailed(undefined)
    verifyAddon(addon, { forceRefresh: retried.addon === addon, isCurrent: () => isCurrent }).catch(() => {
      if (isCurrent) setFailed(addon)
    })
    return () => {
      isCurrent = false
    }
  }, [addon, retried])
  const retry = () => {
    setRetried({ addon })
    document.getElementById(addonTitleId)?.focus({ preventScroll: true }) // the button vanishes
  }
  return { failed: failed === addon, retry }
}

/**
 * A reload turns every add-on back into a card. While the same publication is verified again, the sheet keeps showing
 * the hydrated one, so that its picture and scroll position stay.
 */
const useShownAddon = (addon: CatalogAddon, failed: boolean): CatalogAddon => {
  const [shown, setShown] = useState(addon)
  const envelopeOf = ({ catalogEntry }: CatalogAddon) => catalogEntry?.descriptor.envelopeSha256
  if (!failed && isHydratable(addon) && !isUnhydratedCard(shown) && envelopeOf(shown) === envelopeOf(addon))
    return shown
  if (shown !== addon) setShown(addon)
  return addon
}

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

const DebugFacts = ({ addon, installed, plan }: Installed & { plan: InstallPlan }) => {
  const facts = [
    [translate('Identifiant'), addon.id],
    [translate('Package'), addon.package.rootFolder],
    [translate('Format'), addon.package.formatVersion],
    [translate('Version minimale du Hub'), addon.package.minHubVersion],
    ...plan.diagnostics.map(({ label, message }) => [label, message]),
    ...(installed?.entry.managedFiles ?? []).map((file) => [translate('Fichier'), file]),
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

const useInstallPlan = (addon: CatalogAddon): InstallPlan => {
  const catalog = useHub((state) => state.catalogItems)
  const registry = useHub((state) => state.installedRegistry)
  const communityTarget = useHub((state) => state.selectedTarget)
  const queuedAddonIds = useHub((state) => state.installSelection)
  const installed = useMemo(
    () => (communityTarget ? installationsForTarget(registry, communityTarget.targetToken) : new Map()),
    [registry, communityTarget],
  )
  return buildInstallPlan({ addon, catalog, installed, communityTarget, queuedAddonIds })
}

// ---- the sheet -----------------------------------------------------------------------------------------------------

/** Give it the add-on's id as key: what was typed or told for one add-on does not belong to the next. */
export const AddonDetail = memo(({ addon: current, installed }: Installed) => {
  const verification = useVerification(current)
  const addon = useShownAddon(current, verification.failed)
  const catalogUrl = useHub((state) => state.catalogStatus.url)
  const debugMode = useHub((state) => state.debugMode)
  const plan = useInstallPlan(addon)
  return (
    <article className="detail panel" aria-labelledby={addonTitleId}>
      <button type="button" className="text-button back" onClick={focusSearch}>
        {translate('← Retour aux résultats')}
      </button>
      <AddonArtwork addon={addon} variant="detail-visual" />
      <div className="detail-side">
        <header className="detail-head">
          <div className="kind">
            {translate(typeNames[addon.type].one)}
            <AddonSiteLink addon={addon} catalogUrl={catalogUrl} />
          </div>
          <h2 id={addonTitleId} tabIndex={-1}>
            {addon.name}
          </h2>
          <p>
            {translate('Par ')}
            {addon.author}
          </p>
          {installed && <InstallStateLine addon={addon} installed={installed} />}
        </header>
        <Facts addon={addon} installed={installed} />
        <Actions addon={current} installed={installed} />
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
        {installed && <DocumentationPanel record={installed.entry} />}
        {isUnhydratedCard(addon) ? (
          <VerificationNote addon={addon} {...verification} />
        ) : (
          <>
            <DiagnosticsPanel plan={detailDiagnostics(plan)} />
            <RequirementsPanel dependencies={addon.package.dependencies} />
          </>
        )}
        {debugMode && <DebugFacts addon={addon} installed={installed} plan={plan} />}
      </div>
    </article>
  )
})
