import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { privateCandidateIdOf } from '../../rules/install/installations'
import { targetOfInstallation } from '../../rules/install/targets'
import { isInstallationOf } from '../../rules/review/candidates'
import { hub } from '../../state/hub-state'
import { clearNotice, navigateTo, openSettings, showNotice } from '../../state/navigation'
import { canViewPrivateChannel, privateCandidates } from '../../state/review'
import { selectTarget } from '../install/targets'
import { openCandidate, refreshReviewerChannel } from './channel'
import { abandonLocalTest } from './test-phases'

const offerToAbandon = (entry: NativeRegistryEntry): void => {
  const candidateId = privateCandidateIdOf(entry)
  const addon = { id: entry.addonId, title: entry.packageName, version: entry.version }
  const message = translate(
    'Cette version privée n’est plus disponible ou doit être actualisée. Aucun fichier n’a été modifié.',
  )
  const label = translate('Abandonner et restaurer l’état précédent')
  hub.setState({
    notice: {
      message,
      action: candidateId ? { label, run: () => abandonLocalTest({ candidateId, addon }) } : undefined,
    },
  })
  navigateTo('review')
}

/** A version under test is changed only through the private channel, which needs a reviewer's account. */
export const managePrivateInstallation = (entry: NativeRegistryEntry): void => {
  const candidate = privateCandidates(hub.getState()).find((listed) => isInstallationOf(listed, entry))
  const target = targetOfInstallation(entry)
  if (candidate && target) {
    selectTarget(target)
    clearNotice()
    refreshReviewerChannel()
    openCandidate(candidate.candidateId)
  } else if (canViewPrivateChannel(hub.getState())) {
    offerToAbandon(entry)
  } else {
    showNotice(
      translate('Connectez votre compte administrateur et actualisez le canal privé pour gérer cette installation.'),
    )
    openSettings('account')
  }
}
