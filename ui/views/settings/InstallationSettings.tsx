import { FolderOpen } from 'lucide-react'
import { chooseSimulators } from '../../actions/install/simulator-choice'
import { isNativeRuntime } from '../../bridge/host'
import { translate } from '../../i18n/translate'
import { simulatorNames } from '../../rules/catalog/simulators'
import { displayTargetName, selectedSimulatorIds } from '../../rules/install/targets'
import { isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fold } from '../../widgets/Fold'
import { Icon } from '../../widgets/Icon'
import { Setting } from './Setting'

export const InstallationSettings = () => {
  const targets = useHub((state) => state.selectedTargets) ?? []
  const isBusy = useHub(isInstallationBusy)
  const simulators = selectedSimulatorIds(targets).map((id) => simulatorNames[id])
  return (
    <Setting
      title={translate('Installations depuis le Hub')}
      note={
        translate('Les add-ons du catalogue seront installés dans chacun des simulateurs sélectionnés compatibles. ') +
        translate('Ce choix s’applique aussi à votre liste Talvena sur ce PC.')
      }
    >
      <div className="panel-head setting-row">
        <strong>{simulators.join(translate(' et ')) || translate('Aucun simulateur sélectionné')}</strong>
        <Button
          className="button"
          disabled={isBusy || !isNativeRuntime()}
          title={isBusy ? translate('Disponible à la fin de l’opération en cours.') : undefined}
          onClick={chooseSimulators}
        >
          <Icon of={FolderOpen} />
          {translate('Choisir mes simulateurs')}
        </Button>
      </div>
      {targets.length > 0 && (
        <Fold title={translate('Voir les dossiers détectés')}>
          <p className="note target-names">{targets.map(({ name }) => displayTargetName(name)).join('\n')}</p>
        </Fold>
      )}
    </Setting>
  )
}
