import { memo } from 'react'
import { maintainInstallation } from '../../actions/install/install'
import { uninstallInstallation } from '../../actions/install/uninstall'
import { openDetails } from '../../actions/library/browsing'
import { translate } from '../../i18n/translate'
import { isNewerThanCatalogue, neededAction } from '../../rules/install/install-state'
import { simulatorLabel } from '../../rules/install/targets'
import { type LibraryGroup, needsRepair, repairMessage } from '../../rules/library/listing'
import { blockedNotice, isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { maintenanceRefusal } from '../../state/install-plan'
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

const Actions = ({ group: { addon, record, integrity } }: RowProps) => {
  const blocked = useMayStart('maintenance') ? undefined : blockedNotice()
  const isBusy = useHub((state) => isAddonBusy(state, addon.id))
  const refusal = useHub((state) => maintenanceRefusal(state, addon, record))
  const needed = neededAction(integrity)
  const simulator = simulatorLabel(record.simulatorId) ?? translate('Dossier sélectionné')
  return (
    <>
      <div className="install-actions" role="group" aria-label={translate`Actions pour ${addon.name} — ${simulator}`}>
        <Button className="text-button quiet" onClick={() => openDetails(addon.id, record)}>
          {translate('Voir la fiche')}
        </Button>
        {!needed && (
          <Button
            className="text-button quiet"
            disabled={blocked !== undefined || refusal !== undefined}
            title={refusal ? undefined : translate('Télécharger à nouveau les fichiers pour réparer cet add-on.')}
            onClick={() => maintainInstallation(addon, record, 'repair')}
          >
            {translate('Réparer')}
          </Button>
        )}
        <Button
          className="text-button quiet danger"
          disabled={blocked !== undefined}
          onClick={() => uninstallInstallation(addon, record)}
        >
          {translate('Désinstaller')}
        </Button>
        {needed && (
          <ActionButton
            action={needed}
            busy={isBusy}
            refusal={blocked ?? refusal}
            onClick={() => maintainInstallation(addon, record, needed)}
          />
        )}
      </div>
      {!blocked && refusal && <p className="note refusal">{refusal}</p>}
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
        {isNewerThanCatalogue(addon, record) && <p className="note">{integrity.message}</p>}
        <Facts group={group} />
      </div>
      <Actions group={group} />
    </li>
  )
})
