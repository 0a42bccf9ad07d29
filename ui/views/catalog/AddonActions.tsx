import { Minus, Plus } from 'lucide-react'
import type { ComponentProps } from 'react'
import { toggleQueued } from '../../actions/catalog/selection'
import { installFromSheet } from '../../actions/install/batch'
import { maintainInstallation } from '../../actions/install/install'
import { openLibrary } from '../../actions/library/browsing'
import { managePrivateInstallation } from '../../actions/review/private-installation'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { simulatorNames } from '../../rules/catalog/simulators'
import { installRefusal } from '../../rules/install/install-plan'
import { type InstalledAddon, neededAction } from '../../rules/install/install-state'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { blockedNotice, isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { fitsAnotherSimulator, maintenanceRefusal } from '../../state/install-plan'
import { openSettings } from '../../state/navigation'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { ActionButton } from '../install/ActionButton'

const SimulatorHint = ({ addon }: { addon: CatalogAddon }) => {
  const targets = useHub((state) => state.selectedTargets)
  const chosen = selectedSimulatorIds(targets).filter((id) => addon.compatibility.includes(id))
  return (
    <>
      <p className="note">
        {chosen.length > 0
          ? translate('Simulateurs choisis : {0}', chosen.map((id) => simulatorNames[id]).join(' · '))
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

const SelectionButton = ({ addon }: { addon: CatalogAddon }) => {
  const queued = useHub((state) => state.installSelection.includes(addon.id))
  const running = useHub((state) => state.work.has('run'))
  if (!queued && installRefusal(addon)) return null
  return (
    <Button className="text-button flush" disabled={running} onClick={() => toggleQueued(addon.id)}>
      <Icon of={queued ? Minus : Plus} small />
      {translate(queued ? 'Retirer de la sélection' : 'Ajouter à la sélection')}
    </Button>
  )
}

type MainAction = Pick<ComponentProps<typeof ActionButton>, 'action' | 'label' | 'refusal' | 'onClick'>

/** What the installation needs; without one, or when it needs nothing, an install into another simulator. */
const useMainAction = (addon: CatalogAddon, installed: InstalledAddon | undefined): MainAction => {
  const entry = installed?.entry
  const needed = installed && neededAction(installed.integrity)
  const isReviewing = useHub(({ work }) => work.has('review'))
  const refusal = useHub((state) => (entry && needed ? maintenanceRefusal(state, addon, entry) : installRefusal(addon)))
  if (entry && isPrivateCandidateRecord(entry)) {
    return {
      action: 'repair',
      label: 'Gérer l’installation privée',
      refusal: isReviewing ? blockedNotice() : undefined,
      onClick: () => managePrivateInstallation(entry),
    }
  }
  return entry && needed
    ? { action: needed, refusal, onClick: () => maintainInstallation(addon, entry, needed) }
    : { action: 'install', refusal, onClick: () => installFromSheet(addon) }
}

/** The sheet's buttons. Uninstalling is left to the library. */
export const AddonActions = ({ addon, installed }: { addon: CatalogAddon; installed?: InstalledAddon }) => {
  const busy = useHub((state) => isAddonBusy(state, addon.id))
  const blocked = useMayStart('folderChange') ? undefined : blockedNotice()
  const isAsking = useHub((state) => state.targetChoice !== null)
  const main = useMainAction(addon, installed)
  const isSettled = installed !== undefined && main.action === 'install'
  const fitsAnother = useHub((state) => isSettled && fitsAnotherSimulator(state, addon))
  const reason = main.refusal ?? (busy || isAsking ? undefined : blocked)
  const show = (className: string) => (
    <button type="button" className={className} onClick={() => openLibrary({ query: addon.name })}>
      {translate('Voir l’installation')}
    </button>
  )
  return (
    <div className="detail-actions">
      {isSettled ? show('button primary') : <ActionButton {...main} busy={busy} refusal={blocked ?? main.refusal} />}
      <SelectionButton addon={addon} />
      {fitsAnother && (
        <Button
          className="text-button flush"
          disabled={main.refusal !== undefined || blocked !== undefined}
          title={blocked ?? main.refusal}
          onClick={main.onClick}
        >
          {translate('Installer sur un autre simulateur')}
        </Button>
      )}
      {installed && !isSettled && !isPrivateCandidateRecord(installed.entry) && show('text-button flush')}
      {reason && (
        <p className="note" role="status">
          {reason}
        </p>
      )}
      {!installed && !main.refusal && <SimulatorHint addon={addon} />}
    </div>
  )
}
