import { ListChecks } from 'lucide-react'
import { useId } from 'react'
import { chooseSimulators } from '../../actions/install/simulator-choice'
import { translate } from '../../i18n/translate'
import { diskNotMounted } from '../../rules/install/friendly-errors'
import { installListSetupNeeded } from '../../rules/install-list/list-state'
import { isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { isDiskMissing } from '../../state/library'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

/** Above the views while the account's list has no destination on this PC. */
export const InstallListSetupCard = () => {
  const isNeeded = useHub(({ installList }) => installList !== null && installListSetupNeeded(installList))
  const problem = useHub((state) => state.listError || (isDiskMissing(state) && translate(diskNotMounted)))
  const isBusy = useHub(isInstallationBusy)
  const titleId = useId()
  if (!isNeeded) return null
  return (
    <section className="notice panel" aria-labelledby={titleId}>
      <Icon of={ListChecks} />
      <div>
        <h2 id={titleId}>{translate('Où installer les add-ons de votre liste ?')}</h2>
        <p>
          {translate(
            'Choisissez les simulateurs et leurs dossiers sur ce PC. Le Hub téléchargera et installera les add-ons ajoutés à votre liste Talvena lorsqu’il est ouvert et que les simulateurs concernés sont fermés.',
          )}
        </p>
        <p className="note">
          {translate('Vos demandes restent dans la liste tant qu’aucune destination n’est choisie.')}
        </p>
        {problem && (
          <p className="state warning" role="status">
            {problem}
          </p>
        )}
      </div>
      <Button className="button primary" disabled={isBusy} onClick={chooseSimulators}>
        {translate('Choisir mes simulateurs')}
      </Button>
    </section>
  )
}
