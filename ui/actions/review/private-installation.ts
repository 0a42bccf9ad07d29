import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { privateCandidateIdOf } from '../../rules/install/installations'
import { targetOfInstallation } from '../../rules/install/targets'
import { isInstallationOf } from '../../rules/review/candidates'
import { hub } from '../../state/hub-state'
import { clearNotice, navigateTo, openSettings, showNotice } from '../../state/navigation'
import { canViewPrivateChannel, privateCandidates } from '../../state/review'
import { openCandidate, refreshReviewerChannel, setTestTarget } from './channel'
import { offerToAbandon } from './test-phases'

/** Abandoning is all that works without the channel, and without it the add-on would stay locked. */
const reportUnmanageable = (entry: NativeRegistryEntry, message: string): void => {
  const candidateId = privateCandidateIdOf(entry)
  const addon = { id: entry.addonId, title: entry.packageName, version: entry.version }
  if (candidateId) offerToAbandon({ candidateId, addon }, message)
  else showNotice(message)
}

/** A version under test is changed only through the private channel, which needs a reviewer's account. */
export const managePrivateInstallation = (entry: NativeRegistryEntry): void => {
  const candidate = privateCandidates(hub.getState()).find((listed) => isInstallationOf(listed, entry))
  const target = targetOfInstallation(entry)
  if (candidate && target) {
    setTestTarget(target)
    clearNotice()
    refreshReviewerChannel()
    openCandidate(candidate.candidateId)
  } else if (canViewPrivateChannel(hub.getState())) {
    reportUnmanageable(
      entry,
      translate('Cette version privée n’est plus disponible ou doit être actualisée. Aucun fichier n’a été modifié.'),
    )
    navigateTo('review')
  } else {
    reportUnmanageable(
      entry,
      translate('Connectez votre compte administrateur et actualisez le canal privé pour gérer cette installation.'),
    )
    openSettings('account')
  }
}
