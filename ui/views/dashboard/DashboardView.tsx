import './dashboard.css'
import { CircleCheck } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { chooseSimulators } from '../../actions/install/simulator-choice'
import { openCatalog, openLibrary } from '../../actions/library/browsing'
import { isNativeRuntime } from '../../bridge/host'
import { formatCount, formatShortDate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { diskNotMounted } from '../../rules/install/friendly-errors'
import { latestInstalled } from '../../rules/install/installations'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { typeNames } from '../../rules/install/words'
import { useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import {
  installations,
  installedCount,
  isCatalogTrusted,
  isDiskMissing,
  isLibraryKnown,
  updateCount,
} from '../../state/library'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { AddonArtwork } from '../catalog/AddonArtwork'
import { InstalledSimulator, SimulatorBadge, SimulatorBadges } from '../catalog/AddonState'
import { useEmptyCatalog } from '../catalog/empty-catalog'

const showCatalog = () => openCatalog()
const showLibrary = () => openLibrary()
const showUpdates = () => openLibrary({ filter: 'updates' })

// ---- the hero ----------------------------------------------------------------------------------------------------------

type Offer = { label: string; onClick: () => void; disabled?: boolean }

const heroTexts = (updates: number, hasTarget: boolean): { title: string; text: string } => {
  const plural = updates > 1 ? 's' : ''
  if (updates > 0) {
    return {
      title: translate('{0} mise{1} à jour disponible{2}.', updates, plural, plural),
      text: translate('Consultez les nouvelles versions de vos add-ons installés.'),
    }
  }
  if (hasTarget) {
    return {
      title: translate('Installez et gérez vos add-ons.'),
      text: translate('Retrouvez vos installations ou choisissez un nouvel add-on dans le catalogue.'),
    }
  }
  return {
    title: translate('Configurez votre simulateur.'),
    text: translate('Détectez MSFS 2020 ou MSFS 2024 pour choisir où installer vos add-ons.'),
  }
}

const heroOffers = (updates: number, hasTarget: boolean, canChoose: boolean): Offer[] => {
  if (!hasTarget) {
    return [
      { label: translate('Détecter mon simulateur'), onClick: () => chooseSimulators(), disabled: !canChoose },
      { label: translate('Voir le catalogue'), onClick: showCatalog },
    ]
  }
  const browse = { label: translate('Parcourir le catalogue'), onClick: showCatalog }
  return updates > 0
    ? [{ label: translate('Voir les mises à jour'), onClick: showUpdates }, browse]
    : [browse, { label: translate('Add-ons installés'), onClick: showLibrary }]
}

const destinationNote = (hasTarget: boolean): string => {
  if (hasTarget) return translate('Seuls les add-ons compatibles peuvent y être installés.')
  if (isNativeRuntime()) return translate('Lancez la détection pour commencer.')
  return translate('Disponible dans l’application Windows.')
}

const Hero = () => {
  const updates = useHub(updateCount)
  const simulators = selectedSimulatorIds(useHub((state) => state.selectedTargets))
  const canChoose = useMayStart('chooseSimulators') && isNativeRuntime()
  const hasTarget = simulators.length > 0
  const { title, text } = heroTexts(updates, hasTarget)
  return (
    <section className="hero panel">
      <div className="hero-view" />
      <div className="hero-text">
        <p className="eyebrow">{translate('Votre bibliothèque MSFS')}</p>
        <h2 className="headline">{title}</h2>
        <p>{text}</p>
        <div className="buttons">
          {heroOffers(updates, hasTarget, canChoose).map(({ label, ...button }, position) => (
            <Button key={position} className={position === 0 ? 'button primary' : 'button'} {...button}>
              {label}
            </Button>
          ))}
        </div>
      </div>
      <div className="destination" role="group" aria-label={translate('Destination des installations')}>
        <span>{translate('Simulateurs sélectionnés')}</span>
        {simulators.map((id) => (
          <SimulatorBadge key={id} id={id} />
        ))}
        {!hasTarget && (
          <strong>{translate(isNativeRuntime() ? 'Simulateur à configurer' : 'Aperçu navigateur')}</strong>
        )}
        <span className="note">{destinationNote(hasTarget)}</span>
      </div>
    </section>
  )
}

// ---- figures and lists -------------------------------------------------------------------------------------------------

const Metric = ({ value, label, onClick }: { value?: number; label: string; onClick?: () => void }) => {
  const text = value === undefined ? '—' : formatCount(value)
  const content = (
    <>
      <strong>{text}</strong>
      {label}
    </>
  )
  if (!onClick) return <div className="metric">{content}</div>
  return (
    <button type="button" className="metric" aria-label={`${label} : ${text}`} onClick={onClick}>
      {content}
    </button>
  )
}

const Metrics = () => {
  const installed = useHub((state) => (isLibraryKnown(state) ? installedCount(state) : undefined))
  const updates = useHub((state) => (isCatalogTrusted(state) && isLibraryKnown(state) ? updateCount(state) : undefined))
  const offered = useHub((state) => (state.catalogStatus.status === 'ready' ? state.catalogItems.length : undefined))
  return (
    <div className="metrics">
      <Metric value={installed} label={translate('Installés sur cet ordinateur')} onClick={showLibrary} />
      <Metric
        value={updates}
        label={translate(updates === 1 ? 'Mise à jour disponible' : 'Mises à jour disponibles')}
        onClick={updates === undefined ? undefined : showUpdates}
      />
      <Metric value={offered} label={translate('Au catalogue')} onClick={showCatalog} />
    </div>
  )
}

type ListPanelProps = { title: string; more: Offer; entries: ReactNode[]; empty: ReactNode }

const ListPanel = ({ title, more, entries, empty }: ListPanelProps) => (
  <section className="panel">
    <header className="panel-head">
      <h2>{title}</h2>
      <button type="button" className="text-button" onClick={more.onClick}>
        {more.label}
      </button>
    </header>
    {entries.length > 0 ? <ul className="entries">{entries}</ul> : <div className="no-entries">{empty}</div>}
  </section>
)

type EntryProps = { picture: ReactNode; name: string; note: string; onClick: () => void; children: ReactNode }

const Entry = ({ picture, name, note, onClick, children }: EntryProps) => (
  <li>
    <button type="button" className="entry" onClick={onClick}>
      {picture}
      <span>
        <strong title={name}>{name}</strong>
        <small>{note}</small>
      </span>
      <span className="simulators">{children}</span>
    </button>
  </li>
)

const CatalogPanel = () => {
  const addons = useHub((state) => state.catalogItems).slice(0, 3)
  const { title, text } = useEmptyCatalog()
  return (
    <ListPanel
      title={translate('Catalogue Talvena')}
      more={{ label: translate('Tout voir'), onClick: showCatalog }}
      entries={addons.map((addon) => (
        <Entry
          key={addon.id}
          picture={<AddonArtwork addon={addon} variant="mini-thumb" />}
          name={addon.name}
          note={translate(typeNames[addon.type].one)}
          onClick={() => openCatalog(addon.id)}
        >
          <SimulatorBadges addon={addon} />
        </Entry>
      ))}
      empty={
        <>
          <strong>{title}</strong>
          <p className="note">{text}</p>
        </>
      }
    />
  )
}

const LatestPanel = () => {
  const { groups, uncatalogued } = useHub(installations)
  const isKnown = useHub(isLibraryKnown)
  const isWithoutDisk = useHub(isDiskMissing)
  const latest = useMemo(() => latestInstalled(groups), [groups])
  return (
    <ListPanel
      title={translate('Dernières installations')}
      more={{ label: translate('Gérer'), onClick: showLibrary }}
      entries={latest.map(({ addon, record }) => (
        <Entry
          key={`${record.installationId} ${record.targetToken}`}
          picture={<Icon of={CircleCheck} />}
          name={addon.name}
          note={`${record.version} · ${formatShortDate(record.installedAt)}`}
          onClick={() => openLibrary({ query: addon.name })}
        >
          <InstalledSimulator record={record} />
        </Entry>
      ))}
      empty={
        isWithoutDisk ? (
          <p className="note">{translate(diskNotMounted)}</p>
        ) : (
          isKnown && (
            <p className="note">
              {uncatalogued.length > 0
                ? translate(
                    'Des installations sont enregistrées sur cet ordinateur. Consultez Add-ons installés pour les retrouver.',
                  )
                : translate('Aucune installation enregistrée sur cet ordinateur.')}
            </p>
          )
        )
      }
    />
  )
}

export const DashboardView = () => (
  <div className="dashboard">
    <Hero />
    <Metrics />
    <CatalogPanel />
    <LatestPanel />
  </div>
)
