import { translate } from '../../i18n/translate'
import type { CatalogStatus } from '../../rules/catalog/load-catalog'
import { localCause } from '../../rules/install/friendly-errors'
import { useHub } from '../../state/hub-state'

const emptyTexts = ({ status, availabilityReason, technicalDetail }: CatalogStatus, isLoading: boolean) => {
  if (isLoading || status === 'loading') {
    return { title: 'Chargement du catalogue…', text: 'Les add-ons se chargent. Patientez un instant.' }
  }
  if (availabilityReason) {
    return {
      title: 'Aucun add-on disponible',
      text: 'Aucun add-on n’est disponible pour le moment. Vous pourrez retrouver les nouveautés ici.',
    }
  }
  if (status === 'fallback') {
    return {
      title: 'Catalogue indisponible',
      text:
        (technicalDetail && localCause(technicalDetail)) ||
        'Vérifiez votre connexion Internet, puis réessayez. Vos add-ons installés restent sur cet ordinateur.',
    }
  }
  return {
    title: 'Aucun add-on publié pour le moment',
    text: 'Aucun add-on n’est disponible pour le moment. Revenez consulter le catalogue plus tard.',
  }
}

/** Why there is no add-on to show. */
export const useEmptyCatalog = () => {
  const catalog = useHub((state) => state.catalogStatus)
  const isLoading = useHub((state) => state.work.has('catalogLoad'))
  const { title, text } = emptyTexts(catalog, isLoading)
  const isOut = catalog.status === 'fallback' && !catalog.availabilityReason && !isLoading
  return { title: translate(title), text: translate(text), isLoading, isOut }
}
