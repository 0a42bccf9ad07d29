/** The steps of a reviewer's test: install, repair, uninstall, finalise, abandon. */
import { abandonReviewerCandidate, testReviewerCandidate } from '../../bridge/commands'
import { isCancellation } from '../../bridge/errors'
import type { HubReviewCandidate, ReviewerPhase, ReviewerTestResult } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { accountScope } from '../../rules/account/identity'
import { simulatorLabel } from '../../rules/install/targets'
import { isSameCandidate } from '../../rules/review/candidates'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { clearNotice, showNotice } from '../../state/navigation'
import { askUser } from '../../state/question'
import { privateCandidates, reviewerScopeKey } from '../../state/review'
import { startOperation } from '../install/operations'
import { reloadRegistry } from '../install/registry'
import { chooseTargets } from '../install/target-choice'
import { selectTarget } from '../install/targets'
import { refreshReviewerChannel } from './channel'

/** All that an activity record needs to know of a candidate, which the channel may no longer list. */
type Tested = Pick<HubReviewCandidate, 'candidateId'> & { addon: { id: string; title: string; version: string } }

const phases = {
  prepare: { action: 'install', running: 'Téléchargement et installation du candidat privé.', done: 'Installé' },
  repair: { action: 'repair', running: 'Réparation de l’add-on.', done: 'Réparation terminée' },
  uninstall: { action: 'uninstall', running: 'Désinstallation en cours…', done: 'Désinstallé' },
  finalize: { action: 'review', running: 'Vérification native et préparation du reçu de validation.', done: undefined },
} as const

const isCandidateCurrent = (candidate: HubReviewCandidate): boolean =>
  privateCandidates(hub.getState()).some((listed) => isSameCandidate(listed, candidate))

const reportChangedAccess = () =>
  showNotice(translate('L’accès à cette version privée a changé. Actualisez le catalogue avant de continuer.'))

const recordHead = ({ candidateId, addon }: Tested, phase: ReviewerPhase) => ({
  id: `review-${phase}-${candidateId}-${Date.now()}`,
  addonId: addon.id,
  addonName: `${addon.title} ${addon.version}`,
  action: phases[phase].action,
  channel: 'private' as const,
  candidateId,
  accountScopeKey: reviewerScopeKey(hub.getState()),
  simulatorLabel: simulatorLabel(hub.getState().selectedTarget?.simulatorId),
})

/** A failure may have restored the folder, so without a result the earlier one gives way to the state read back. */
const readAgain = async (head: ReturnType<typeof recordHead>, result?: ReviewerTestResult): Promise<void> => {
  const testResults = new Map(hub.getState().testResults)
  if (result) testResults.set(head.candidateId, result)
  else testResults.delete(head.candidateId)
  if (reviewerScopeKey(hub.getState()) === head.accountScopeKey) hub.setState({ testResults })
  await reloadRegistry().catch(() => undefined) // the next listing corrects it
  refreshReviewerChannel()
}

const confirmPhase = async ({ addon: { title, version } }: Tested, phase: ReviewerPhase): Promise<boolean> => {
  if (phase === 'uninstall') {
    const text = translate`Désinstaller ${title} ${version} ? Les fichiers ajoutés manuellement seront conservés.`
    return askUser({ label: translate('Désinstaller'), text })
  }
  if (phase !== 'finalize') return true
  const text = translate`Confirmez-vous avoir lancé ${title} ${version} dans le simulateur et vérifié son fonctionnement ?`
  return askUser({ label: translate('Finaliser après mon essai'), text })
}

const runPhase = async (candidate: HubReviewCandidate, phase: ReviewerPhase): Promise<void> => {
  const account = accountScope(hub.getState().hubAccount)
  let target = hub.getState().selectedTarget
  if (phase === 'prepare') {
    const [chosen] = (await chooseTargets({ mode: 'single', allowedTargets: candidate.presentation?.targets })) ?? []
    if (!chosen) return
    target = chosen.target
  }
  if (!target) return showNotice(translate("Choisissez d'abord un dossier Community détecté par le Hub pour ce test."))
  if (!(await confirmPhase(candidate, phase))) return
  if (accountScope(hub.getState().hubAccount) !== account || !isCandidateCurrent(candidate))
    return reportChangedAccess()
  selectTarget(target)
  clearNotice()

  const { running, done } = phases[phase]
  const head = recordHead(candidate, phase)
  const detail = `${head.simulatorLabel} · ${formatFileSize(candidate.package.byteSize)}`
  const operation = startOperation({ ...head, message: translate(running), detail, canCancel: phase !== 'uninstall' })
  let result: ReviewerTestResult | undefined
  try {
    result = await testReviewerCandidate(candidate.candidateId, head.id, phase, target.simulatorId, target.targetToken)
    const receipt = result.receiptSha256 ? translate`Reçu SHA-256 ${result.receiptSha256}` : undefined
    if (result.status !== 'abandoned') operation.finish('done', done ? translate(done) : result.message, receipt)
    else {
      operation.finish('cancelled', translate('Opération annulée.'), result.message)
      showNotice(result.message) // why the test has ended, such as an expired receipt
    }
  } catch (failure) {
    const text = errorText(failure)
    if (isCancellation(text)) operation.finish('cancelled', translate('Opération annulée.'))
    else {
      operation.finish('error', translate('L’opération n’a pas pu être terminée.'), text)
      showNotice(text || translate('Le test natif de ce candidat a échoué.'))
    }
  }
  await readAgain(head, result)
}

export const runReviewerPhase = async (candidate: HubReviewCandidate, phase: ReviewerPhase): Promise<void> => {
  if (!mayStart('folderChange')) return
  if (!isCandidateCurrent(candidate)) return reportChangedAccess()
  await during(['review'], () => runPhase(candidate, phase))
}

/** Needs neither the channel nor the account: it is the way out of a test whose candidate or reviewer role is gone. */
export const abandonLocalTest = async (tested: Tested): Promise<void> => {
  const { title, version } = tested.addon
  const text = translate`Abandonner le test local de ${title} ${version} et restaurer l’état précédant ce test ? Les modifications ajoutées dans ce package pendant le test seront perdues.`
  if (!mayStart('folderChange')) return
  await during(['review'], async () => {
    if (!(await askUser({ label: translate('Abandonner et restaurer l’état précédent'), text }))) return
    clearNotice()
    const head = recordHead(tested, 'uninstall')
    const operation = startOperation({
      ...head,
      isAbandon: true,
      message: translate('Restauration de l’état précédent…'),
    })
    let result: ReviewerTestResult | undefined
    try {
      result = await abandonReviewerCandidate(tested.candidateId)
      operation.finish('done', translate('État précédent restauré.'))
    } catch (failure) {
      operation.finish('error', translate('Restauration interrompue.'), errorText(failure))
      showNotice(errorText(failure) || translate("Le test local n'a pas pu etre restaure."))
    }
    await readAgain(head, result)
  })
}

export const abandonReviewerTest = async (candidate: HubReviewCandidate): Promise<void> =>
  isCandidateCurrent(candidate) ? abandonLocalTest(candidate) : reportChangedAccess()
