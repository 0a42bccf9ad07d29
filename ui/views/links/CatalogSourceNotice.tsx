import { RefreshCw, X } from 'lucide-react'
import { closeCatalogNotice } from '../../actions/links/process-link'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'

/** Says what became of the catalogue that the last link named. */
export const CatalogSourceNotice = () => {
  const status = useHub((state) => state.linkedCatalog)
  const isLoading = useHub((state) => state.work.has('catalogLoad'))
  const isInActivity = useHub((state) => state.view === 'downloads')
  if (!status || (isInActivity && status === 'ready' && !isLoading)) return null
  const failed = status === 'fallback'
  return (
    <Notice
      region={translate('Origine du catalogue')}
      warning={failed}
      icon={RefreshCw}
      turning={isLoading}
      title={translate(failed ? 'Le catalogue lié est indisponible' : 'Catalogue Talvena actualisé')}
      text={translate(failed ? 'Réessayez avant de lancer l’installation.' : 'Vous pouvez consulter l’add-on demandé.')}
    >
      <Button className="icon-button" aria-label={translate('Fermer ce message')} onClick={closeCatalogNotice}>
        <Icon of={X} />
      </Button>
    </Notice>
  )
}
