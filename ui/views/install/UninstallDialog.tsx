import './install.css'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { Dialog } from '../../widgets/Dialog'

export const UninstallDialog = () => {
  const request = useHub((state) => state.uninstallRequest)
  if (!request) return null
  const { addonName, simulator, location, answer } = request
  const facts = [
    [translate('Add-on'), addonName],
    [translate('Simulateur'), simulator],
    [translate('Emplacement'), location],
  ]
  return (
    <Dialog
      className="uninstall-dialog"
      title={translate('Désinstaller cet add-on ?')}
      description={translate('Les fichiers gérés par le Hub seront retirés de cette installation.')}
      onClose={() => answer(false)}
      footer={
        <>
          <button type="button" className="button" onClick={() => answer(false)}>
            {translate('Annuler')}
          </button>
          <button type="button" className="button danger" onClick={() => answer(true)}>
            {translate('Désinstaller')}
          </button>
        </>
      }
    >
      <dl>
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="note">{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  )
}
