/** The steps of a reviewer's test: install, repair, uninstall, finalise, abandon. */
import { abandonReviewerCandidate, testReviewerCandidate } from '../../bridge/commands'
import { type HubNativeError, isCancellation, isTechnical, toHubNativeError } from '../../bridge/errors'
import type { HubReviewCandidate, ReviewerPhase, ReviewerTestResult, SelectedTarget } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate, translateNative } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { accountScope } from '../../rules/account/identity'
import { entriesOn, privateCandidateIdOf } from '../../rules/install/installations'
import { simulatorLabel } from '../../rules/install/targets'
import { isInstallationOf, isSameCandidate } from '../../rules/review/candidates'
import { during, mayStart } from '../../state/busy'
import { hub, type Notice } from '../../state/hub-state'
import { clearNotice, showFailure, showNotice } from '../../state/navigation'
import { askUser } from '../../state/question'
import { privateCandidates, reviewerScopeKey } from '../../state/review'
import { type StartedOperation, startOperation } from '../install/operations'
import { reloadRegistry } from '../install/registry'
import { chooseTargets } from '../install/target-choice'
import { uninstallInstallation } from '../install/uninstall'
import { refreshReviewerChannel, setTestTarget } from './channel'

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
  simulatorLabel: simulatorLabel(hub.getState().testTarget?.simulatorId),
})

/** A failure may have restored the folder, so without a result the earlier one gives way to the state read back. */
const readAgain = async (head: ReturnType<typeof recordHead>, result?: ReviewerTestResult): Promise<void> => {
  const testResults = new Map(hub.getState().testResults)
  if (result) testResults.set(head.candidateId, result)
  else testResults.delete(head.candidateId)
  if (reviewerScopeKey(hub.getState()) === head.accountScopeKey) hub.setState({ testResults })
  hub.setState({ communityScan: null }) // it no longer tells what the folder holds
  await reloadRegistry().catch(() => undefined) // the next listing corrects it
  refreshReviewerChannel()
}

const confirmPhase = async (candidate: HubReviewCandidate, phase: ReviewerPhase): Promise<boolean> => {
  const { title, version } = candidate.addon
  if (phase === 'uninstall') {
    const text = translate`Désinstaller ${title} ${version} ? Les fichiers ajoutés manuellement seront conservés.`
    const loss = translate(
      ' La version publiée que ce test remplace ne reviendra pas. Pour la retrouver, choisissez plutôt « Abandonner et restaurer l’état précédent ».',
    )
    return askUser({ label: translate('Désinstaller'), text: candidate.predecessor ? text + loss : text })
  }
  if (phase !== 'finalize') return true
  const text = translate`Confirmez-vous avoir lancé ${title} ${version} dans le simulateur et vérifié son fonctionnement ?`
  const change = translate(
    ' Un dossier modifié pendant le test sera mis de côté dans _talvena-quarantine, et les réglages d’avant le test reviendront.',
  )
  return askUser({ label: translate('Finaliser après mon essai'), text: text + change })
}

/** For a test that is in the way. */
export const offerToAbandon = (tested: Tested, message: string, more?: Partial<Notice>): void => {
  const label = translate('Abandonner et restaurer l’état précédent')
  showNotice(message, { ...more, action: { label, run: () => abandonLocalTest(tested) } })
}

/** Another version of the add-on that is under test in this folder. The channel may no longer list it. */
const findOtherTest = (candidate: HubReviewCandidate, target: SelectedTarget): Tested | undefined => {
  const { addon } = candidate
  for (const entry of entriesOn(hub.getState().installedRegistry, addon.id, target.targetToken)) {
    const candidateId = privateCandidateIdOf(entry)
    if (candidateId && !isInstallationOf(candidate, entry))
      return { candidateId, addon: { ...addon, version: entry.version } }
  }
  return undefined
}

/** The test has ended, but for its receipt, which the service has not accepted. */
const isReceiptPending = (failure: unknown): boolean => (failure as HubNativeError | null)?.code === 'receipt_pending'

const runPhase = async (candidate: HubReviewCandidate, phase: ReviewerPhase): Promise<void> => {
  const account = accountScope(hub.getState().hubAccount)
  let target = hub.getState().testTarget
  if (phase === 'prepare') {
    const [chosen] = (await chooseTargets({ mode: 'single', allowedTargets: candidate.presentation?.targets })) ?? []
    if (!chosen) return
    target = chosen.target
  }
  if (!target) return showNotice(translate("Choisissez d'abord un dossier Community détecté par le Hub pour ce test."))
  const otherTest = phase === 'prepare' && findOtherTest(candidate, target)
  if (otherTest) {
    const text = translate`La version ${otherTest.addon.version} de cet add-on est en test dans ce dossier. Abandonnez ce test, puis installez la version ${candidate.addon.version}.`
    return offerToAbandon(otherTest, text)
  }
  if (!(await confirmPhase(candidate, phase))) return
  if (accountScope(hub.getState().hubAccount) !== account || !isCandidateCurrent(candidate))
    return reportChangedAccess()
  setTestTarget(target)
  clearNotice()

  const { running, done } = phases[phase]
  const head = recordHead(candidate, phase)
  const detail = `${head.simulatorLabel} · ${formatFileSize(candidate.package.byteSize)}`
  const operation = startOperation({ ...head, message: translate(running), detail, canCancel: phase !== 'uninstall' })
  let result: ReviewerTestResult | undefined
  try {
    const { candidateId } = candidate
    const { simulatorId, targetToken } = target
    result = await testReviewerCandidate(candidateId, head.id, phase, simulatorId, targetToken, operation.setAside)
    const receipt = result.receiptSha256 ? translate`Reçu SHA-256 ${result.receiptSha256}` : undefined
    if (result.status === 'receipt-pending')
      throw toHubNativeError({ message: result.message, code: 'receipt_pending' })
    if (result.failure) throw toHubNativeError(result.failure)
    if (result.status !== 'abandoned') operation.finish('done', done ? translate(done) : result.message, receipt)
    else {
      operation.finish('cancelled', translate('Opération annulée.'), result.message)
      // Why the test has ended, such as an expired receipt.
      showFailure(toHubNativeError(result.message), '', translate('Opération annulée'))
    }
  } catch (failure) {
    const text = errorText(failure)
    if (isCancellation(text)) operation.finish('cancelled', translate('Opération annulée.'))
    else {
      operation.finish('error', isTechnical(failure) ? translate('L’opération n’a pas pu être terminée.') : text, text)
      if (isReceiptPending(failure)) {
        const title = translate('Le test est terminé, mais Talvena n’a pas encore reçu sa validation.')
        offerToAbandon(candidate, text, { title, isTechnical: true }) // it quotes the service's refusal
      } else {
        // Either says that the test has ended.
        const isPostponed = /baseline recovery also failed/.test(text)
        const title = isPostponed ? translate('Restauration interrompue.') : result && translateNative(result.message)
        showFailure(failure, translate('Le test natif de ce candidat a échoué.'), title)
      }
    }
  }
  await readAgain(head, result)
}

export const runReviewerPhase = async (candidate: HubReviewCandidate, phase: ReviewerPhase): Promise<void> => {
  if (!mayStart('folderChange')) return
  if (!isCandidateCurrent(candidate)) return reportChangedAccess()
  await during(['review'], () => runPhase(candidate, phase))
}

/** Undefined if the user keeps a test that has only its receipt left to send. */
const abandon = async (
  candidateId: string,
  { setAside }: StartedOperation,
): Promise<ReviewerTestResult | undefined> => {
  try {
    return await abandonReviewerCandidate(candidateId, false, setAside)
  } catch (failure) {
    if (!isReceiptPending(failure)) throw failure
    const text = translate(
      'Ce test est terminé et Community est déjà restauré, mais Talvena n’a pas encore reçu sa validation. Si vous l’abandonnez, cette preuve est perdue et le test est à refaire.',
    )
    const isLost = await askUser({ label: translate('Abandonner la validation'), text })
    return isLost ? abandonReviewerCandidate(candidateId, true, setAside) : undefined
  }
}

/** When the package cache was emptied by hand, nothing is known of the test any more. */
const offerToUninstall = async ({ candidateId, addon }: Tested): Promise<void> => {
  const { installedRegistry } = hub.getState()
  const installation = [...installedRegistry.values()].find((entry) => privateCandidateIdOf(entry) === candidateId)
  if (installation)
    await uninstallInstallation({ id: addon.id, name: addon.title, package: { formatVersion: '' } }, installation)
}

/** Needs neither the channel nor the account: it is the way out of a test whose candidate or reviewer role is gone. */
const abandonLocalTest = async (tested: Tested): Promise<void> => {
  const { title, version } = tested.addon
  const text = translate`Abandonner le test local de ${title} ${version} et restaurer l’état précédant ce test ? Un dossier que vous avez modifié pendant le test sera mis de côté dans _talvena-quarantine.`
  if (!mayStart('folderChange')) return
  let result: ReviewerTestResult | undefined
  await during(['review'], async () => {
    if (!(await askUser({ label: translate('Abandonner et restaurer l’état précédent'), text }))) return
    clearNotice()
    const head = recordHead(tested, 'uninstall')
    const operation = startOperation({
      ...head,
      isAbandon: true,
      message: translate('Restauration de l’état précédent…'),
    })
    try {
      result = await abandon(tested.candidateId, operation)
      if (result) operation.finish('done', result.message)
      else operation.finish('cancelled', translate('Opération annulée.'))
    } catch (failure) {
      operation.finish('error', translate('Restauration interrompue.'), errorText(failure))
      showFailure(failure, translate('Le test local n’a pas pu être restauré.'))
    }
    await readAgain(head, result)
  })
  if (result?.status === 'not-active') await offerToUninstall(tested)
}

export const abandonReviewerTest = async (candidate: HubReviewCandidate): Promise<void> =>
  isCandidateCurrent(candidate) ? abandonLocalTest(candidate) : reportChangedAccess()
