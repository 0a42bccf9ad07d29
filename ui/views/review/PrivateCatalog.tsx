import { RefreshCw } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { clearCandidateFocus, reloadCandidates, selectCandidate } from '../../actions/review/channel'
import type { HubReviewCandidate } from '../../bridge/records'
import { isPlural } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { simulatorNames } from '../../rules/catalog/simulators'
import {
  type CandidateFilters,
  type CandidateState,
  filterPrivateCandidates,
  noCandidateFilters,
  primaryScreenshot,
} from '../../rules/review/candidates'
import { useHub } from '../../state/hub-state'
import { candidateStateOf, privateCandidates } from '../../state/review'
import { Button } from '../../widgets/Button'
import { Select } from '../../widgets/Choice'
import { Icon } from '../../widgets/Icon'
import { SearchField } from '../../widgets/SearchField'
import { CandidateDetail, candidateTypes } from './CandidateDetail'
import { CandidateImage } from './CandidateImage'
import { CandidateStatus } from './CandidateStatus'

type CardProps = { candidate: HubReviewCandidate; state: CandidateState; selected: boolean }

const CandidateCard = ({ candidate, state, selected }: CardProps) => {
  const { candidateId, addon, presentation } = candidate
  const button = useRef<HTMLButtonElement>(null)
  const isFocused = useHub(({ candidateFocus }) => candidateFocus.candidateId === candidateId)
  useEffect(() => {
    if (!isFocused) return
    button.current?.focus({ preventScroll: true })
    button.current?.scrollIntoView({ block: 'nearest' })
    clearCandidateFocus() // or the card would take it from the search field whenever a filter brings it back
  }, [isFocused])
  return (
    <li className="addon-card">
      <button
        ref={button}
        type="button"
        className="addon-open"
        aria-pressed={selected}
        onClick={() => selectCandidate(candidateId)}
      >
        <CandidateImage candidateId={candidateId} screenshot={primaryScreenshot(candidate)} variant="addon-thumb" />
        <span>
          <strong className="addon-name">{addon.title}</strong>
          <span className="addon-author">{`${translate('Version')} ${addon.version} · ${translate('Version de test')}`}</span>
          {presentation?.summary && (
            <span className="addon-author" title={presentation.summary}>
              {presentation.summary}
            </span>
          )}
          <span className="addon-meta">
            <CandidateStatus state={state} title={addon.title} />
            {state.unverified && state.label !== state.installedLabel && (
              <span className="note">{state.installedLabel}</span>
            )}
          </span>
        </span>
      </button>
    </li>
  )
}

type ToolsProps = { filters: CandidateFilters; onChange: (filters: CandidateFilters) => void; found: number }

const CandidateTools = ({ filters, onChange, found }: ToolsProps) => {
  const candidates = useHub(privateCandidates)
  const isRefreshing = useHub((state) => state.work.has('reviewChannel'))
  const types = Object.entries({ all: 'Tous', ...candidateTypes }).map(
    ([type, name]) => [type, translate(name)] as const,
  )
  return (
    <div className="catalog-tools">
      <SearchField
        label={translate('Rechercher une version de test')}
        placeholder={translate('Rechercher')}
        query={filters.query}
        onChange={(query) => onChange({ ...filters, query })}
      />
      {candidates.some(({ presentation }) => presentation?.type) && (
        <Select
          label={translate('Type')}
          value={filters.type}
          options={types}
          onChange={(type) => onChange({ ...filters, type })}
        />
      )}
      {candidates.some(({ presentation }) => presentation?.compatibility.length) && (
        <Select
          label={translate('Simulateur')}
          value={filters.simulator}
          options={[['all', translate('Tous les simulateurs')], ...Object.entries(simulatorNames)]}
          onChange={(simulator) => onChange({ ...filters, simulator })}
        />
      )}
      <div className="count-line">
        <p className="note" role="status">
          {isPlural(found) ? translate`${found} versions de test` : translate`${found} version de test`}
        </p>
        <Button className="text-button flush" disabled={isRefreshing} onClick={reloadCandidates}>
          <Icon of={RefreshCw} small turning={isRefreshing} />
          {translate('Actualiser')}
        </Button>
      </div>
    </div>
  )
}

const PrivateCatalog = () => {
  const state = useHub((whole) => whole)
  const [filters, setFilters] = useState(noCandidateFilters)
  const candidates = privateCandidates(state)
  const found = filterPrivateCandidates(candidates, filters)
  const selected = found.find(({ candidateId }) => candidateId === state.selectedCandidateId)
  return (
    <section
      className="catalog review"
      role="tabpanel"
      id="channel-panel-private"
      aria-labelledby="channel-tab-private"
    >
      <div className="catalog-list scrolls">
        <CandidateTools filters={filters} onChange={setFilters} found={found.length} />
        {found.length === 0 && (
          <div className="no-result">
            <p>
              {translate(candidates.length ? 'Aucun résultat avec ces filtres.' : 'Aucune version de test disponible.')}
            </p>
            {candidates.length > 0 && (
              <Button className="button" onClick={() => setFilters(noCandidateFilters)}>
                {translate('Effacer les filtres')}
              </Button>
            )}
          </div>
        )}
        <ul className="addon-list scrolls">
          {found.map((candidate) => (
            <CandidateCard
              key={candidate.candidateId}
              candidate={candidate}
              state={candidateStateOf(state, candidate)}
              selected={candidate === selected}
            />
          ))}
        </ul>
      </div>
      {selected ? (
        <CandidateDetail key={selected.candidateId} candidate={selected} state={candidateStateOf(state, selected)} />
      ) : (
        <div className="sheet">
          <div className="detail scrolls panel empty">
            <p>{translate('Sélectionnez une version de test pour voir sa fiche.')}</p>
          </div>
        </div>
      )}
    </section>
  )
}

export default PrivateCatalog
