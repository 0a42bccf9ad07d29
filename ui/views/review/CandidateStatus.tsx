import { translate } from '../../i18n/translate'
import { type CandidateState, statusText } from '../../rules/review/candidates'

export const CandidateStatus = ({ state, title }: { state: CandidateState; title: string }) => (
  <>
    <span className={`state ${state.tone}`}>{statusText(state)}</span>
    {state.running && (
      <progress max={100} value={state.percent ?? 0} aria-label={translate('Progression de ') + title} />
    )}
  </>
)
