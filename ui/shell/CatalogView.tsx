import { RefreshCw } from 'lucide-react'
import { translate } from '../i18n/translate'
import { refreshCatalogActivity } from './catalog-loading'
import { useHub } from './hub-state'
import { EmptyState } from './parts/EmptyState'
import { Icon } from './parts/Icon'

export const CatalogView = () => {
  const { status, message } = useHub((state) => state.catalogStatus)
  const loading = useHub((state) => state.work.has('catalogLoad'))
  if (loading || status === 'loading') {
    return (
      <EmptyState
        picture="sky"
        title={translate('Chargement du catalogue…')}
        text={translate('Les add-ons se chargent. Patientez un instant.')}
      />
    )
  }
  const unavailable = status === 'fallback'
  return (
    <EmptyState
      picture={unavailable ? 'beacon' : 'sky'}
      title={unavailable ? translate('Catalogue indisponible') : message}
      text={
        unavailable
          ? translate(
              'Vérifiez votre connexion Internet, puis réessayez. Vos add-ons installés restent sur cet ordinateur.',
            )
          : undefined
      }
    >
      <button type="button" className="button" onClick={refreshCatalogActivity}>
        <Icon of={RefreshCw} />
        {translate('Actualiser le catalogue')}
      </button>
    </EmptyState>
  )
}
