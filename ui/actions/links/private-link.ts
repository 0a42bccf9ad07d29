/** A link to a version under review. It is kept until its notice is closed, and opened again when the account changes. */
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { watch } from '../../lib/store'
import { accountScope } from '../../rules/account/identity'
import { privateLinkOutcome } from '../../rules/links/private-link'
import { hub } from '../../state/hub-state'
import { navigateTo, openSettings } from '../../state/navigation'
import { clearCandidateFocus, openCandidate, refreshReviewerChannel } from '../review/channel'

const openings = new Generation()

export const openPrivateCandidateLink = async (): Promise<void> => {
  const generation = openings.next()
  const { privateLink, accountLoaded } = hub.getState()
  if (!privateLink) return
  const { candidateId } = privateLink
  const message = translate('Vérification de l’accès à cette version de test…')
  hub.setState({ privateLink: { candidateId, notice: { status: 'loading', message } } })
  if (!accountLoaded) return
  const notice = privateLinkOutcome(candidateId, await refreshReviewerChannel())
  if (!openings.isCurrent(generation)) return
  hub.setState({ privateLink: { candidateId, notice } })
  if (notice.status === 'opened') openCandidate(candidateId)
  else if (notice.status === 'missing') navigateTo('review')
  else openSettings('account')
}

export const requestPrivateLink = (candidateId: string): void => {
  hub.setState({ privateLink: { candidateId } })
  openPrivateCandidateLink()
}

export const closePrivateLink = (): void => {
  openings.next()
  hub.setState({ privateLink: null })
  clearCandidateFocus()
}

export const watchPrivateLink = (): (() => void) =>
  watch(hub, ({ hubAccount, accountLoaded }) => [accountScope(hubAccount), accountLoaded], openPrivateCandidateLink)
