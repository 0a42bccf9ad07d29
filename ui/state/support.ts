/** What the support panel tells about the Hub's state. */
import { runtimeCapabilities } from '../bridge/runtime'
import { translate } from '../i18n/translate'
import { hasPairingFailed } from '../rules/account/pairing'
import { isPrivateCandidateRecord } from '../rules/install/installations'
import { buildSupportReport } from '../rules/support/support-report'
import type { HubState } from './hub-state'

/**
 * What each part of the Hub last failed with, on a line of its own. Only a failed pairing counts: its other messages are
 * no errors, and can name the user and the PC.
 */
export const lastError = ({ notice, pairing, catalogStatus, operations }: HubState): string => {
  const activity = operations.find(({ status }) => status === 'error')
  const errors = [
    notice?.message,
    hasPairingFailed(pairing) && pairing.message,
    catalogStatus.technicalDetail,
    activity?.message,
    activity?.detail,
  ]
  return [...new Set(errors.filter(Boolean))].join('\n')
}

/** The add-on selected in the catalogue, unless an unpublished version of it is installed. */
const supportAddon = ({ catalogItems, selectedAddonId, installedRegistry }: HubState) => {
  const entries = [...installedRegistry.values()].filter(({ addonId }) => addonId === selectedAddonId)
  return entries.some(isPrivateCandidateRecord) ? undefined : catalogItems.find(({ id }) => id === selectedAddonId)
}

export const supportReport = (state: HubState): string =>
  buildSupportReport({
    version: state.hubRelease.currentVersion,
    catalogVersion: state.catalogStatus.catalogVersion,
    catalogStatus: state.catalogStatus.status,
    account: state.hubAccount,
    target: state.selectedTargets?.[0],
    lastError: lastError(state),
    addon: supportAddon(state),
  })

/** The sections of the debug mode: title, then label and value. Titles and labels are translated when shown. */
export const debugFacts = (state: HubState): Record<string, Record<string, unknown>> => {
  const { hubAccount, catalogStatus, hubRelease, downloadCache, installerCache, lastLink } = state
  const chosen = state.selectedTargets?.[0]
  const { platform, installerCheck, integrityCheck } = hubRelease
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
      'État du fichier': installerCheck && translate(installerCheck.message),
      'Vérification du fichier': integrityCheck?.status,
      Résultat: integrityCheck?.message,
      'SHA-256 attendu': platform?.sha256,
      'SHA-256 calculé': integrityCheck?.sha256,
      'Octets reçus': integrityCheck?.downloadedBytes,
      'Installeur enregistré': integrityCheck?.cachePath,
    },
    'Dossiers et stockage': {
      Simulateur: chosen?.simulatorId,
      Destination: chosen?.logicalTarget,
      'Dossier sélectionné': chosen?.name,
      'Accès au dossier': chosen?.mode,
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
    ...(lastLink && {
      'Dernier lien reçu': {
        'Reçu le': lastLink.receivedAt,
        Action: lastLink.action,
        État: lastLink.statusLabel,
        Message: lastLink.message,
        Source: lastLink.sourceLabel,
        Destination: lastLink.targetLabel,
        'Add-on': lastLink.addonLabel,
        Demande: lastLink.requestId,
        Catalogue: lastLink.catalogUrl,
        Lien: lastLink.rawUrl,
        Confirmation: lastLink.ackLabel,
        'Adresse de confirmation': lastLink.ackUrl,
      },
    }),
  }
}
