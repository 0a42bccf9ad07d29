import { RefreshCw } from 'lucide-react'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { Icon } from '../../widgets/Icon'

/** Says what became of the catalogue that the last link named. */
export const CatalogSourceNotice = () => {
  const status = useHub((state) => state.linkedCatalog)
  const isLoading = useHub((state) => state.work.has('catalogLoad'))
  const isInActivity = useHub((state) => state.view === 'downloads')
  if (!status || (isInActivity && status === 'ready' && !isLoading)) return null
  const failed = status === 'fallback'
  return (
    <section className={`notice brief panel${failed ? ' warning' : ''}`} aria-label={translate('Origine du catalogue')}>
      <Icon of={RefreshCw} turning={isLoading} />
      <div>
        <strong>{translate(failed ? 'Le catalogue lié est indisponible' : 'Catalogue Talvena actualisé')}</strong>
        <p>
          {translate(failed ? 'Réessayez avant de lancer l’installation.' : 'Vous pouvez consulter l’add-on demandé.')}
        </p>
      </div>
    </section>
  )
}
