import { ChevronDown, Copy } from 'lucide-react'
import { useState } from 'react'
import { runtimeCapabilities } from '../../bridge/runtime'
import { translate } from '../../i18n/translate'
import { redactDiagnosticText } from '../../rules/support/redact'
import { buildSupportReport } from '../../rules/support/support-report'
import { type HubState, hub, useHub } from '../../state/hub-state'
import { Icon } from '../../widgets/Icon'

const reportOf = (state: HubState): string => {
  const addon = state.catalogItems.find(({ id }) => id === state.selectedAddonId)
  return buildSupportReport({
    version: state.hubRelease.currentVersion,
    catalogVersion: state.catalogStatus.catalogVersion,
    catalogStatus: state.catalogStatus.status,
    account: state.hubAccount,
    target: state.selectedTarget,
    lastError: state.notice?.message ?? '',
    addon,
  })
}

const ReportCopy = () => {
  const [status, setStatus] = useState('')
  const [toCopyByHand, setToCopyByHand] = useState('')
  const copy = async () => {
    const report = reportOf(hub.getState())
    try {
      await navigator.clipboard.writeText(report)
      setToCopyByHand('')
      setStatus('Rapport copié. Vous pouvez le joindre à votre demande. Rien n’a été envoyé automatiquement.')
    } catch {
      setToCopyByHand(report)
      setStatus('La copie automatique est indisponible. Sélectionnez et copiez le rapport ci-dessous.')
    }
  }
  return (
    <>
      <button type="button" className="button" onClick={copy}>
        <Icon of={Copy} />
        {translate('Copier le rapport pour le support')}
      </button>
      <p className="note" role="status">
        {status && translate(status)}
      </p>
      {toCopyByHand && (
        <textarea
          className="field"
          readOnly
          rows={10}
          aria-label={translate('Rapport de diagnostic Talvena Hub')}
          value={toCopyByHand}
        />
      )}
    </>
  )
}

const DebugSwitch = () => {
  const debugMode = useHub((state) => state.debugMode)
  return (
    <label className="choice debug-switch">
      <input
        type="checkbox"
        role="switch"
        className="check"
        checked={debugMode}
        onChange={(event) => hub.setState({ debugMode: event.target.checked })}
      />
      <span>
        <strong>{translate('Mode debug')}</strong>
        <small className="note">{translate('Afficher les détails utiles à l’assistance.')}</small>
      </span>
    </label>
  )
}

type Facts = Record<string, unknown>

const factsOf = (state: HubState): Record<string, Facts> => {
  const { hubAccount, catalogStatus, hubRelease, selectedTarget, downloadCache, installerCache } = state
  const { platform, installerCheck } = hubRelease
  return {
    'Application et connexion': {
      'Version installée': hubRelease.currentVersion,
      Application: runtimeCapabilities.runtime,
      Mode: runtimeCapabilities.modeLabel,
      'État Windows': runtimeCapabilities.detail,
      'Détection des simulateurs': runtimeCapabilities.canDetectSimulator,
      'Gestion des fichiers': runtimeCapabilities.canWriteFiles,
      Compte: hubAccount.status,
      'Dernière synchronisation': hubAccount.lastSyncAt,
      'État de la synchronisation': hubAccount.lastSyncStatus,
      ...(hubAccount.status === 'error' && { 'Erreur de connexion': hubAccount.message }),
    },
    Catalogue: {
      État: catalogStatus.status,
      Source: catalogStatus.sourceLabel,
      Version: catalogStatus.catalogVersion,
      Vérification: catalogStatus.creatorTrustVerified,
      Adresse: catalogStatus.url,
      Service: catalogStatus.technicalDetail ?? catalogStatus.message,
    },
    'Mise à jour du Hub': {
      État: hubRelease.status,
      'Version publiée': hubRelease.release?.version,
      Canal: hubRelease.release?.channel,
      Plateforme: platform?.id,
      'Vérifié le': hubRelease.checkedAt,
      'Adresse du service': hubRelease.url,
      Fichier: platform?.fileName,
      'Adresse du fichier': platform?.downloadUrl,
      'Taille annoncée (octets)': platform?.sizeBytes,
      'État du fichier': installerCheck?.message,
      'SHA-256 attendu': platform?.sha256,
    },
    'Dossiers et stockage': {
      Simulateur: selectedTarget?.simulatorId,
      Destination: selectedTarget?.logicalTarget,
      'Dossier sélectionné': selectedTarget?.name,
      'Accès au dossier': selectedTarget?.mode,
      'Dossier des téléchargements': downloadCache.path,
      'Archives enregistrées': downloadCache.packageCount,
      'Espace des archives (octets)': downloadCache.totalBytes,
      'Limite des archives (octets)': downloadCache.maxBytes,
      'État des archives': downloadCache.message,
      'Dossier des installeurs': installerCache.path,
      'Installeurs enregistrés': installerCache.installerCount,
      'Espace des installeurs (octets)': installerCache.totalBytes,
      'Limite des installeurs (octets)': installerCache.maxBytes,
      'Téléchargements incomplets': installerCache.partialCount,
      'État des installeurs': installerCache.message,
    },
  }
}

const Fold = ({ title, children }: { title: string; children: React.ReactNode }) => (
  <details className="fold">
    <summary className="text-button quiet flush">
      {translate(title)}
      <Icon of={ChevronDown} small />
    </summary>
    {children}
  </details>
)

const DebugSections = () => {
  const state = useHub((whole) => whole)
  return (
    <section className="debug-sections">
      <p className="note">
        {translate(
          'Ces informations servent à l’assistance. Les paramètres des liens et les données d’authentification sont masqués. Rien n’est envoyé automatiquement.',
        )}
      </p>
      {Object.entries(factsOf(state)).map(([title, facts]) => (
        <Fold key={title} title={title}>
          <dl className="debug-facts">
            {Object.entries(facts).map(([label, value]) => (
              <div key={label}>
                <dt>{translate(label)}</dt>
                <dd>{redactDiagnosticText(value) || 'Non disponible'}</dd>
              </div>
            ))}
          </dl>
        </Fold>
      ))}
      {state.notice && (
        <Fold title="Dernière erreur">
          <p>{redactDiagnosticText(state.notice.message)}</p>
        </Fold>
      )}
    </section>
  )
}

export const SupportPanel = () => {
  const debugMode = useHub((state) => state.debugMode)
  return (
    <section className="setting panel" id="hub-support-panel">
      <header>
        <h2>{translate('Assistance')}</h2>
        <p className="note">
          {translate(
            'Préparez les informations utiles à l’équipe Talvena. Le rapport n’est envoyé que si vous le transmettez.',
          )}
        </p>
      </header>
      <div className="support">
        <ReportCopy />
        <DebugSwitch />
        {debugMode && <DebugSections />}
      </div>
    </section>
  )
}
