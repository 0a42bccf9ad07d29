import { memo, useLayoutEffect, useReducer, useState } from 'react'
import { addonTitleId, focusSearch, verifyAddon } from '../../actions/catalog/selection'
import { formatDownloadSize, formatFileSize, formatShortDate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable, isUnhydratedCard } from '../../rules/catalog/addon'
import { detailDiagnostics, type InstallPlan } from '../../rules/install/install-plan'
import type { InstalledAddon } from '../../rules/install/install-state'
import { typeNames } from '../../rules/install/words'
import { redactDiagnosticText } from '../../rules/support/redact'
import { useHub } from '../../state/hub-state'
import { sheetPlan } from '../../state/install-plan'
import { Fact } from '../../widgets/Fact'
import { AddonActions } from './AddonActions'
import { AddonArtwork } from './AddonArtwork'
import { AddonDescription, AddonSiteLink } from './AddonDescription'
import { InstallStateLine, SimulatorBadges } from './AddonState'
import { DiagnosticsPanel } from './DiagnosticsPanel'
import { DocumentationPanel } from './DocumentationPanel'
import { PrerequisitesPanel } from './PrerequisitesPanel'

type Installed = { addon: CatalogAddon; installed?: InstalledAddon }

// ---- facts ---------------------------------------------------------------------------------------------------------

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

// ---- verification --------------------------------------------------------------------------------------------------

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
  const request = useHub(({ pendingRequest }) => (pendingRequest?.addonId === addon.id ? pendingRequest : null))
  const facts = [
    [translate('Identifiant'), addon.id],
    [translate('Package'), addon.package.rootFolder],
    [translate('Format'), addon.package.formatVersion],
    [translate('Version minimale du Hub'), addon.package.minHubVersion],
    ...(request ? [[translate('Demande'), request.requestId ?? request.action]] : []),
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

// ---- the sheet -----------------------------------------------------------------------------------------------------

/** Key it by the add-on's id, so that its local state is reset for the next add-on. */
export const AddonDetail = memo(({ addon: current, installed }: Installed) => {
  const verification = useVerification(current)
  const addon = useShownAddon(current, verification.failed)
  const catalogUrl = useHub((state) => state.catalogStatus.url)
  const debugMode = useHub((state) => state.debugMode)
  const plan = useHub((state) => sheetPlan(state, addon, installed?.entry))
  const [isDescribed, markDescribed] = useReducer(() => true, false)
  return (
    <article className="detail scrolls panel" aria-labelledby={addonTitleId}>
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
        <AddonActions addon={current} installed={installed} />
      </div>
      <div className="detail-text">
        <AddonDescription addon={addon} catalogUrl={catalogUrl} onSettled={markDescribed} />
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
            {addon.package.dependencies.length > 0 && <PrerequisitesPanel addon={addon} mayStart={isDescribed} />}
          </>
        )}
        {debugMode && <DebugFacts addon={addon} installed={installed} plan={plan} />}
      </div>
    </article>
  )
})
