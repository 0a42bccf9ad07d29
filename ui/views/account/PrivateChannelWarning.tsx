import { RefreshCw } from 'lucide-react'
import { refreshReviewerChannel } from '../../actions/review/channel'
import { translate } from '../../i18n/translate'
import { type HubState, useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'

/** Most users are no reviewers, so a channel that does not load is only told to those who would miss it. */
const isMissed = ({ reviewChannel: channel, debugMode }: HubState): boolean =>
  (channel?.status === 'error' || channel?.status === 'offline') && (debugMode || channel.candidates.length > 0)

export const PrivateChannelWarning = () => {
  const isRefreshing = useHub(({ work }) => work.has('reviewChannel'))
  const isAccountBusy = useHub(({ work }) => work.has('account'))
  if (!useHub(isMissed)) return null
  const text = isRefreshing
    ? 'Vérification du canal privé en cours…'
    : 'Le canal privé de validation n’a pas pu être chargé.'
  return (
    <Notice warning text={translate(text)}>
      <Button
        className="button"
        aria-label={translate('Réessayer le chargement du canal privé')}
        disabled={isRefreshing || isAccountBusy}
        onClick={refreshReviewerChannel}
      >
        <Icon of={RefreshCw} turning={isRefreshing} />
        {translate(isRefreshing ? 'Vérification…' : 'Réessayer')}
      </Button>
    </Notice>
  )
}
