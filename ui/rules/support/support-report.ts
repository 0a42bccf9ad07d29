import type { HubAccountStatus, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { maskReportText } from './redact'
import { timingSummaryLines } from './timings'

type ReportInputs = {
  version: string
  catalogVersion: string
  catalogStatus: string
  account: HubAccountStatus
  target?: SelectedTarget
  lastError: string
  addon?: { id: string; name: string; version: string }
}

const maxErrorLength = 16_384

/** What the user may attach to a request for help: no credentials, no address, no personal folder. */
export const buildSupportReport = (inputs: ReportInputs, now = new Date()): string => {
  const { version, catalogVersion, catalogStatus, account, target, lastError, addon } = inputs
  const isLinked = account.status !== 'disconnected' // the message that ends a link names the user and the PC
  const error = lastError || translate('Aucune erreur enregistrée')
  return [
    translate('Rapport de diagnostic Talvena Hub'),
    `UTC: ${now.toISOString()}`,
    `${translate('Version')}: ${version}`,
    `${translate('Catalogue')}: ${catalogVersion} (${catalogStatus})`,
    `${translate('Compte')}: ${account.status}${isLinked && account.message ? ` (${account.message})` : ''}`,
    `${translate('Offre de téléchargement')}: ${account.downloadPolicy?.tier ?? 'unknown'}`,
    `${translate('Simulateur')}: ${target?.simulatorId ?? 'unknown'} / ${target?.logicalTarget ?? 'unknown'}`,
    ...(addon
      ? [`Add-on: ${addon.name.slice(0, 256)} / ${addon.version.slice(0, 64)} (${addon.id.slice(0, 64)})`]
      : []),
    `${translate('Dernière erreur')}: ${error.slice(0, maxErrorLength)}`,
    ...timingSummaryLines(),
    '',
    translate('Ce rapport ne contient ni identifiants de connexion, ni adresse e-mail, ni chemin personnel.'),
  ]
    .map(maskReportText)
    .join('\n')
}
