import { Check, ChevronDown, Download, ShieldCheck, Trash2, Wrench } from 'lucide-react'
import { useState } from 'react'
import { managePrivateInstallation } from '../../actions/review/private-installation'
import { abandonReviewerTest, runReviewerPhase } from '../../actions/review/test-phases'
import type { HubReviewCandidate, SelectedTarget } from '../../bridge/records'
import { formatTransferBytes } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { operationMessage } from '../../rules/install/progress'
import { displayTargetName, simulatorLabel } from '../../rules/install/targets'
import { type CandidateState, primaryScreenshot, statusText } from '../../rules/review/candidates'
import { redactDiagnosticText } from '../../rules/support/redact'
import { blockedNotice, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Select } from '../../widgets/Choice'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { SupportDetails } from '../activity/SupportDetails'
import { DescriptionText } from '../catalog/DescriptionText'
import { DocumentationPanel } from '../catalog/DocumentationPanel'
import { CandidateImage } from './CandidateImage'
import { CandidateStatus } from './CandidateStatus'

type CandidateProps = { candidate: HubReviewCandidate; state: CandidateState }

export const candidateTypes: Record<string, string> = {
  aircraft: 'Aéronef',
  scenery: 'Scène',
  livery: 'Livrée',
  utility: 'Utilitaire',
}

const checkNames: Record<string, string> = {
  install: 'Installation',
  update: 'Mise à jour',
  repair: 'Réparation',
  uninstall: 'Désinstallation',
}

/** What the last operation has to say. */
const operationLine = (state: CandidateState): string => {
  const { operation, running, interrupted, installed, unverified, wait } = state
  if (!operation) return ''
  if (running) return `${operation.simulatorLabel} · ${statusText(state)}`
  const message = redactDiagnosticText(operationMessage(operation))
  if (!interrupted) return message
  if (installed || unverified) return message + translate(' L’add-on reste installé.')
  // A finalisation that restored the folder may only have its receipt left to send.
  return wait || operation.action === 'review' ? message : message + translate(' Vous pouvez réessayer l’installation.')
}

const placeLine = (state: CandidateState, target: SelectedTarget | null): string => {
  if (state.wait) return state.wait
  if (state.unverified)
    return state.installedLabel + translate('. Ouvrez cette installation pour retrouver ses actions.')
  if (!state.installed) return state.running ? '' : translate('Choisissez le simulateur à l’étape suivante.')
  return target
    ? `${translate('Installation dans ')}${simulatorLabel(target.simulatorId)} · ${displayTargetName(target.name)}`
    : ''
}

const CandidateButtons = ({ candidate, state }: CandidateProps) => {
  const disabled = !useMayStart('folderChange')
  const { unverified } = state
  // Uninstalling is no way to retry an abandon: it would give up the previous version for good.
  const retries = (action: string) =>
    state.interrupted && state.operation?.action === action && !state.operation.isAbandon
  if (unverified) {
    return (
      <Button className="button primary" disabled={disabled} onClick={() => managePrivateInstallation(unverified)}>
        {translate(state.onTarget ? 'Vérifier l’installation' : 'Gérer l’installation')}
      </Button>
    )
  }
  if (state.wait) return null
  if (!state.installed) {
    return (
      <Button className="button primary" disabled={disabled} onClick={() => runReviewerPhase(candidate, 'prepare')}>
        <Icon of={Download} />
        {translate(state.interrupted ? 'Réessayer l’installation' : 'Installer')}
      </Button>
    )
  }
  return (
    <>
      <Button className="button" disabled={disabled} onClick={() => runReviewerPhase(candidate, 'repair')}>
        <Icon of={Wrench} />
        {translate(retries('repair') ? 'Réessayer la réparation' : 'Réparer')}
      </Button>
      <Button className="button danger" disabled={disabled} onClick={() => runReviewerPhase(candidate, 'uninstall')}>
        <Icon of={Trash2} />
        {translate(retries('uninstall') ? 'Réessayer la désinstallation' : 'Désinstaller')}
      </Button>
    </>
  )
}

/**
 * Opens when the version is installed or its test waits, and then stays as the reviewer leaves it. Its buttons also
 * work without a known test, whose state could not be read.
 */
const Validation = ({ candidate, state }: CandidateProps) => {
  const isIdle = useMayStart('folderChange')
  const [isOpen, setOpen] = useState(false)
  if ((state.installed || state.onTarget || state.wait) && !isOpen) setOpen(true)
  const checks = state.result?.lifecycleChecks ?? []
  return (
    <details className="dock validation fold" open={isOpen}>
      <summary>
        <Icon of={ShieldCheck} />
        <span>
          {translate('Validation administrateur')}
          {state.passed && <span className="ok">{translate(' · contrôles validés')}</span>}
        </span>
        <Icon of={ChevronDown} />
      </summary>
      <div className="decision">
        <div>
          <p>
            {translate('Après votre essai dans le simulateur, transmettez le résultat des contrôles à Talvena.')}
            {translate(' Laissez le Hub ouvert pendant votre essai.')}
          </p>
          <p className="note">
            {translate(
              'La finalisation vérifie la réparation et la désinstallation, puis restaure l’état précédant le test.',
            )}
          </p>
        </div>
        <div className="choices">
          <Button
            className="button primary"
            disabled={!isIdle || ['passed', 'recovery-pending'].includes(state.result?.status ?? '')}
            onClick={() => runReviewerPhase(candidate, 'finalize')}
          >
            {translate('Finaliser après mon essai')}
          </Button>
          <Button
            className="text-button quiet danger"
            disabled={!isIdle}
            onClick={() => abandonReviewerTest(candidate)}
          >
            {translate('Abandonner et restaurer l’état précédent')}
          </Button>
        </div>
      </div>
      {checks.length > 0 && (
        <p className="state ok">
          <Icon of={Check} />
          {translate('Contrôles effectués : ')}
          {checks.map((check) => translate(checkNames[check] ?? 'Contrôle non reconnu')).join(', ')}
        </p>
      )}
    </details>
  )
}

const CandidateText = ({ candidate: { presentation } }: Pick<CandidateProps, 'candidate'>) => (
  <div className="detail-text">
    <DescriptionText
      text={presentation?.description || translate('La description de cette version n’est pas disponible.')}
    />
    <dl className="facts">
      {presentation?.author && <Fact label="Auteur">{presentation.author}</Fact>}
      {presentation?.compatibility[0] && (
        <Fact label="Compatibilité">{presentation.compatibility.map(simulatorLabel).join(', ')}</Fact>
      )}
    </dl>
    {presentation?.installNotes && (
      <>
        <h3>{translate('À savoir avant d’installer')}</h3>
        <DescriptionText text={presentation.installNotes} />
      </>
    )}
  </div>
)

const supportText = ({ candidate: { package: archive }, state }: CandidateProps): string =>
  [`${archive.profile} · SHA-256 ${archive.sha256}`, state.result?.message, state.operation?.detail]
    .filter(Boolean)
    .join('\n')

export const CandidateDetail = ({ candidate, state }: CandidateProps) => {
  const { candidateId, addon, presentation } = candidate
  const target = useHub(({ testTarget }) => testTarget)
  const isReviewing = useHub(({ work }) => work.has('review'))
  const isBlocked = !useMayStart('folderChange') && !isReviewing
  const [screenshotId, setScreenshotId] = useState<string>()
  const screenshots = presentation?.screenshots ?? []
  const screenshot = screenshots.find(({ id }) => id === screenshotId) ?? primaryScreenshot(candidate)
  const type = candidateTypes[presentation?.type ?? '']
  return (
    <article
      className="sheet"
      id={`reviewer-candidate-${candidateId}`}
      tabIndex={-1}
      aria-label={translate('Fiche de ') + addon.title}
    >
      <div className="detail scrolls panel">
        <CandidateImage candidateId={candidateId} screenshot={screenshot} variant="detail-visual" />
        <div className="detail-side">
          <header className="detail-head">
            <div className="kind">{translate('Version de test') + (type ? ` · ${translate(type)}` : '')}</div>
            <h2>{addon.title}</h2>
            <CandidateStatus state={state} title={addon.title} />
            <p className="note">{placeLine(state, target)}</p>
          </header>
          <dl className="facts">
            <Fact label="Version">{addon.version}</Fact>
            <Fact label="Taille">{formatTransferBytes(candidate.package.byteSize)}</Fact>
            {screenshot && screenshots.length > 1 && (
              <Fact label="Capture" className="capture">
                <Select
                  label={translate('Capture')}
                  value={screenshot.id}
                  options={screenshots.map(({ id, caption, altText }, at) => [
                    id,
                    caption || altText || `${translate('Vue ')}${at + 1}`,
                  ])}
                  onChange={setScreenshotId}
                />
              </Fact>
            )}
          </dl>
          <div className="detail-actions">
            <CandidateButtons candidate={candidate} state={state} />
            <p className="note" role="status">
              {isBlocked ? blockedNotice() : operationLine(state)}
            </p>
          </div>
        </div>
        <CandidateText candidate={candidate} />
        <div className="detail-checks">
          {state.onTarget && <DocumentationPanel record={state.onTarget} />}
          <SupportDetails text={supportText({ candidate, state })} />
        </div>
      </div>
      <Validation candidate={candidate} state={state} />
    </article>
  )
}
