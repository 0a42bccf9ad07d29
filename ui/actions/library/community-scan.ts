/** Scanning a Community folder, and what the user can do with the folders that were found. */
import {
  adoptExistingAddon,
  detectCommunityTargets,
  quarantineCommunityFolder,
  revealCommunityFolder,
  scanCommunityFolder,
} from '../../bridge/commands'
import { isCancellation } from '../../bridge/errors'
import type { SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { friendlyOperationError } from '../../rules/install/friendly-errors'
import { installRefusal } from '../../rules/install/install-plan'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { otherFolders, type ScanRow } from '../../rules/library/scan-report'
import { during, mayStart } from '../../state/busy'
import { type CommunityScan, hub } from '../../state/hub-state'
import { folderToScan } from '../../state/library'
import { clearNotice, navigateTo, showNotice } from '../../state/navigation'
import { askUser } from '../../state/question'
import { syncInstallations } from '../account/account-state'
import { loadPublication } from '../catalog/publications'
import { type StartedOperation, startOperation } from '../install/operations'
import { addInstallations, reloadRegistry } from '../install/registry'
import { managePrivateInstallation } from '../review/private-installation'
import { openDetails } from './browsing'

/** The record says how many add-ons have been read, and can cancel the scan. */
const scanFolder = (target: SelectedTarget, operation: StartedOperation) => {
  operation.update({ canCancel: true })
  return scanCommunityFolder(target, hub.getState().catalogItems, operation.id)
}

export const scanCommunity = async (target = folderToScan(hub.getState())): Promise<void> => {
  if (!target) {
    return showNotice(translate('Détectez d’abord le dossier MSFS dans l’application Talvena Hub pour Windows.'))
  }
  if (!mayStart('folderChange')) return
  clearNotice()
  const addonName = translate('Dossier Community')
  const operation = startOperation({
    id: `scan-${Date.now()}`,
    action: 'scan',
    addonId: 'community',
    addonName,
    message: 'Scan en cours',
  })
  await during(['files', 'scan'], async () => {
    try {
      const result = await scanFolder(target, operation)
      const detected = await detectCommunityTargets().catch(() => [])
      hub.setState({ communityScan: { result, target, otherTargets: otherFolders(target, detected) } })
      if (result.canScan) {
        await reloadRegistry()
        syncInstallations('scan')
      }
      const count = result.folders.length
      const found = translate(count === 1 ? '{0} dossier détecté.' : '{0} dossiers détectés.', count)
      if (result.canScan) operation.finish('done', found)
      else operation.finish('error', result.message)
      navigateTo('library')
    } catch (failure) {
      if (isCancellation(errorText(failure))) return operation.finish('cancelled', 'Annule')
      operation.finish('error', 'Scan interrompu', errorText(failure))
      showNotice(friendlyOperationError(errorText(failure)) ?? translate("Le scan Community n'a pas pu être terminé."))
    }
  })
}

/** After a change to the folder. A list that cannot be renewed is dropped: it would offer what was just done. */
const rescan = async (
  scan: CommunityScan,
  operation: StartedOperation,
  title: string,
  failureNotice: string,
): Promise<void> => {
  try {
    hub.setState({ communityScan: { ...scan, result: await scanFolder(scan.target, operation) } })
    syncInstallations('scan')
  } catch {
    hub.setState({ communityScan: null })
    showNotice(failureNotice, { title })
  }
}

const installationOf = ({ folderName }: ScanRow, { target }: CommunityScan) =>
  [...hub.getState().installedRegistry.values()].find(
    ({ targetToken, packageName }) =>
      targetToken === target.targetToken && packageName.toLowerCase() === folderName.toLowerCase(),
  )

export const openRowDetails = (row: ScanRow): void => {
  const scan = hub.getState().communityScan
  if (scan && row.addonId) openDetails(row.addonId, installationOf(row, scan))
}

export const openCommunityFolder = async ({ folderName }: ScanRow): Promise<void> => {
  const scan = hub.getState().communityScan
  if (!scan) return
  await revealCommunityFolder(scan.target, folderName).catch((failure) =>
    showNotice(
      friendlyOperationError(errorText(failure)) ??
        translate("L'ouverture du dossier est disponible dans l'application desktop."),
    ),
  )
}

/** Makes a catalogue add-on that was installed by hand one of the Hub's installations. */
export const adoptExistingFolder = async ({ addonId, folderName, version }: ScanRow): Promise<void> => {
  const scan = hub.getState().communityScan
  if (!scan) {
    return showNotice(
      translate(
        'La prise en charge d’un dossier existant nécessite le Hub pour Windows et une destination MSFS détectée.',
      ),
    )
  }
  const addon = hub.getState().catalogItems.find(({ id }) => id === addonId)
  if (!addon) return showNotice(translate('Cet add-on ne figure plus dans le catalogue actuellement chargé.'))
  const refusal = installRefusal(addon)
  if (refusal) return showNotice(refusal)
  if (!mayStart('folderChange')) return
  clearNotice()
  const operation = startOperation({
    id: `adopt-${addon.id}-${Date.now()}`,
    action: 'adopt',
    addonId: addon.id,
    addonName: addon.name,
    message: translate('Prise en charge de l’add-on'),
  })
  await during(['files'], async () => {
    try {
      operation.update({ message: translate('Ajout aux installations du Hub') })
      addInstallations([await adoptExistingAddon(await loadPublication(addon), scan.target, folderName, version)])
      operation.update({ message: translate('Actualisation de vos installations') })
      await rescan(
        scan,
        operation,
        translate('Pris en charge par le Hub'),
        translate(
          'L’add-on est bien pris en charge par le Hub, mais la liste n’a pas pu être actualisée. Relancez « Détecter les add-ons ».',
        ),
      )
      operation.finish('done', translate('Pris en charge par le Hub'))
      navigateTo('library')
    } catch (failure) {
      operation.finish('error', translate('Prise en charge interrompue'), errorText(failure))
      showNotice(
        friendlyOperationError(errorText(failure)) ??
          translate(
            'Le Hub n’a pas pu prendre en charge cette installation. Relancez la détection du dossier MSFS, puis réessayez.',
          ),
      )
    }
  })
}

const quarantine = async (row: ScanRow, scan: CommunityScan): Promise<void> => {
  const { addonId = 'community', label, folderName } = row
  clearNotice()
  const operation = startOperation({
    id: `resolve-${Date.now()}`,
    action: 'resolve',
    addonId,
    addonName: label,
    message: translate('Mise en quarantaine'),
  })
  hub.setState({ busyScanRow: folderName })
  try {
    const { quarantinePath } = await quarantineCommunityFolder(scan.target, folderName)
    operation.update({ message: translate('Conflit déplacé'), quarantinePaths: [quarantinePath] })
    await rescan(
      scan,
      operation,
      translate('Conflit résolu'),
      translate(
        'Le dossier a bien été mis de côté, mais la liste n’a pas pu être actualisée. Relancez « Détecter les add-ons ».',
      ),
    )
    operation.finish('done', translate('Conflit résolu'), quarantinePath)
    navigateTo('library')
  } catch (failure) {
    operation.finish('error', translate('Resolution interrompue'), errorText(failure))
    showNotice(
      friendlyOperationError(errorText(failure)) ??
        translate('Le dossier conflictuel n’a pas pu être mis en quarantaine.'),
    )
  } finally {
    hub.setState({ busyScanRow: '' })
  }
}

/** Moves a conflicting folder out of Community, once the user agrees. Nothing is deleted. */
export const setAsideConflict = async (row: ScanRow): Promise<void> => {
  if (!mayStart('folderChange')) return
  const scan = hub.getState().communityScan
  if (!scan) {
    return showNotice(
      translate('Le déplacement d’un dossier nécessite le Hub pour Windows et une destination MSFS détectée.'),
    )
  }
  const installation = installationOf(row, scan)
  if (installation && isPrivateCandidateRecord(installation)) return managePrivateInstallation(installation)
  if (row.status !== 'conflict') return
  const text = translate(
    'Mettre « {0} » de côté ? Ses fichiers seront conservés hors du dossier Community et cet add-on ne sera plus chargé par le simulateur.',
    row.label,
  )
  await during(['files'], async () => {
    if (await askUser({ label: translate('Mettre de côté'), text })) await quarantine(row, scan)
  })
}
