import { memo } from 'react'
import { addonActionFor, blockedNotice } from '../../actions/install/addon-action'
import { openDetails } from '../../actions/library/browsing'
import { translate } from '../../i18n/translate'
import { simulatorLabel } from '../../rules/install/targets'
import { type LibraryGroup, needsRepair, repairMessage } from '../../rules/library/listing'
import { isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { AddonArtwork } from '../catalog/AddonArtwork'
import { CatalogCardBadge, InstalledSimulator } from '../catalog/AddonState'
import { ActionButton } from '../install/ActionButton'

type RowProps = { group: LibraryGroup }

const Facts = ({ group: { addon, record, records, updateAvailable } }: RowProps) => {
  const versions = [...new Set(records.map(({ version }) => version))]
  return (
    <dl>
      <div>
        <dt className="visually-hidden">{translate('Simulateur')}</dt>
        <dd>
          <InstalledSimulator record={record} />
        </dd>
      </div>
      <Fact label={versions.length > 1 ? 'Versions installées' : 'Version installée'}>{versions.join(' / ')}</Fact>
      {updateAvailable && <Fact label="Nouvelle version">{addon.version}</Fact>}
    </dl>
  )
}

const Actions = ({ group: { addon, record } }: RowProps) => {
  const isBlocked = !useMayStart('maintenance')
  const isBusy = useHub((state) => isAddonBusy(state, addon.id))
  const action = addonActionFor(addon, record)
  const { repair, uninstall = action } = action
  const refusal = (repair ?? action).disabledTitle
  const simulator = simulatorLabel(record.simulatorId) ?? translate('Dossier sélectionné')
  return (
    <>
      <div className="install-actions" role="group" aria-label={translate`Actions pour ${addon.name} — ${simulator}`}>
        <Button className="text-button quiet" onClick={() => openDetails(addon.id, record)}>
          {translate('Voir la fiche')}
        </Button>
        {repair && (
          <Button
            className="text-button quiet"
            disabled={isBlocked || repair.disabled}
            title={
              repair.disabled ? undefined : translate('Télécharger à nouveau les fichiers pour réparer cet add-on.')
            }
            onClick={repair.onClick}
          >
            {translate('Réparer')}
          </Button>
        )}
        <Button
          className="text-button quiet danger"
          disabled={isBlocked || uninstall.disabled}
          title={uninstall.disabledTitle}
          onClick={uninstall.onClick}
        >
          {translate('Désinstaller')}
        </Button>
        {action.kind !== 'uninstall' && (
          <ActionButton action={action} busy={isBusy} blocked={isBlocked ? blockedNotice() : undefined} />
        )}
      </div>
      {!isBlocked && refusal && <p className="note refusal">{refusal}</p>}
    </>
  )
}

/** One add-on in one Community folder. */
export const InstalledRow = memo(({ group }: RowProps) => {
  const { addon, record, integrity } = group
  return (
    <li className={needsRepair(group) ? 'install attention' : 'install'}>
      <AddonArtwork addon={addon} variant="addon-thumb" />
      <div>
        <h3>{addon.name}</h3> <CatalogCardBadge addon={addon} installed={{ entry: record, integrity }} />
        <p className="author">{addon.author}</p>
        {needsRepair(group) && <p className="message">{repairMessage(group)}</p>}
        <Facts group={group} />
      </div>
      <Actions group={group} />
    </li>
  )
})
