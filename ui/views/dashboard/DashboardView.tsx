import './dashboard.css'
import { resolveLocale } from '../../i18n/language'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { installedCount, updateCount } from '../../state/library'
import { navigateTo } from '../../state/navigation'

const Metric = ({ value, label, onClick }: { value: number | undefined; label: string; onClick: () => void }) => {
  const text = value === undefined ? '—' : value.toLocaleString(resolveLocale())
  return (
    <button type="button" className="metric" aria-label={`${label} : ${text}`} onClick={onClick}>
      <strong>{text}</strong>
      {label}
    </button>
  )
}

export const DashboardView = () => {
  const installed = useHub(installedCount)
  const updates = useHub(updateCount)
  const { status, creatorTrustVerified } = useHub((state) => state.catalogStatus)
  const addons = useHub((state) => state.catalogItems.length)
  const openCatalog = () => navigateTo('catalog')
  const openLibrary = () => navigateTo('library')
  return (
    <div className="dashboard">
      <section className="hero panel">
        <div className="hero-view" />
        <div className="hero-text">
          <p className="eyebrow">{translate('Votre bibliothèque MSFS')}</p>
          <h2>{translate('Installez et gérez vos add-ons.')}</h2>
          <p>{translate('Retrouvez vos installations ou choisissez un nouvel add-on dans le catalogue.')}</p>
          <div className="buttons">
            <button type="button" className="button primary" onClick={openCatalog}>
              {translate('Parcourir le catalogue')}
            </button>
            <button type="button" className="button" onClick={openLibrary}>
              {translate('Add-ons installés')}
            </button>
          </div>
        </div>
      </section>
      <div className="metrics">
        <Metric value={installed} label={translate('Installés sur cet ordinateur')} onClick={openLibrary} />
        <Metric
          value={status === 'ready' && creatorTrustVerified ? updates : undefined}
          label={translate('Mises à jour disponibles')}
          onClick={openLibrary}
        />
        <Metric
          value={status === 'ready' ? addons : undefined}
          label={translate('Au catalogue')}
          onClick={openCatalog}
        />
      </div>
    </div>
  )
}
