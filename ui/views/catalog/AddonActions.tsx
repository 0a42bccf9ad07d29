import { Minus, Plus } from 'lucide-react'
import { canBeQueued, toggleQueued } from '../../actions/catalog/selection'
import { addonActionFor, blockedNotice } from '../../actions/install/addon-action'
import { openLibrary } from '../../actions/library/browsing'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import type { InstalledAddon } from '../../rules/install/install-state'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { simulatorNames } from '../../rules/install/words'
import { isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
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
  if (!queued && !canBeQueued(addon)) return null
  return (
    <Button className="text-button flush" disabled={running} onClick={() => toggleQueued(addon.id)}>
      <Icon of={queued ? Minus : Plus} small />
      {translate(queued ? 'Retirer de la sélection' : 'Ajouter à la sélection')}
    </Button>
  )
}

/** The sheet's buttons. Uninstalling is left to the library. */
export const AddonActions = ({ addon, installed }: { addon: CatalogAddon; installed?: InstalledAddon }) => {
  const busy = useHub((state) => isAddonBusy(state, addon.id))
  const blocked = useMayStart('folderChange') ? undefined : blockedNotice()
  const isAsking = useHub((state) => state.targetChoice !== null)
  const entry = installed?.entry
  const own = addonActionFor(addon, entry)
  const isSettled = own.kind === 'uninstall'
  const action = isSettled ? addonActionFor(addon) : own
  const reason = action.disabledTitle ?? (busy || isAsking ? undefined : blocked)
  const show = (className: string) => (
    <button type="button" className={className} onClick={() => openLibrary({ query: addon.name })}>
      {translate('Voir l’installation')}
    </button>
  )
  return (
    <div className="detail-actions">
      {isSettled ? show('button primary') : <ActionButton action={action} busy={busy} blocked={blocked} />}
      <SelectionButton addon={addon} />
      {isSettled && (
        <Button
          className="text-button flush"
          disabled={action.disabled || blocked !== undefined}
          title={blocked ?? action.disabledTitle}
          onClick={action.onClick}
        >
          {translate('Installer sur un autre simulateur')}
        </Button>
      )}
      {entry && !isSettled && !isPrivateCandidateRecord(entry) && show('text-button flush')}
      {reason && (
        <p className="note" role="status">
          {reason}
        </p>
      )}
      {!entry && !action.disabled && <SimulatorHint addon={addon} />}
    </div>
  )
}
