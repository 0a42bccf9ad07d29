import { Copy } from 'lucide-react'
import { useState } from 'react'
import { translate } from '../../i18n/translate'
import { redactDiagnosticText } from '../../rules/support/redact'
import { hub, useHub } from '../../state/hub-state'
import { setDebugMode } from '../../state/navigation'
import { debugFacts, lastError, supportReport } from '../../state/support'
import { Fact } from '../../widgets/Fact'
import { Fold } from '../../widgets/Fold'
import { Icon } from '../../widgets/Icon'
import { Setting } from './Setting'

const ReportCopy = () => {
  const [status, setStatus] = useState('')
  const [toCopyByHand, setToCopyByHand] = useState('')
  const copy = async () => {
    const report = supportReport(hub.getState())
    try {
      await navigator.clipboard.writeText(report)
      setToCopyByHand('')
      setStatus('Rapport copié. Vous pouvez le joindre à votre demande. Rien n’a été envoyé automatiquement.')
    } catch {
      setToCopyByHand(report)
      setStatus('La copie automatique est indisponible. Sélectionnez et copiez le rapport ci-dessous.')
    }
  }
  return (
    <>
      <button type="button" className="button" onClick={copy}>
        <Icon of={Copy} />
        {translate('Copier le rapport pour le support')}
      </button>
      <p className="note" role="status">
        {status && translate(status)}
      </p>
      {toCopyByHand && (
        <textarea
          className="field"
          readOnly
          rows={10}
          aria-label={translate('Rapport de diagnostic Talvena Hub')}
          value={toCopyByHand}
        />
      )}
    </>
  )
}

const DebugSwitch = () => {
  const debugMode = useHub((state) => state.debugMode)
  return (
    <label className="choice debug-switch">
      <input
        type="checkbox"
        role="switch"
        className="check"
        checked={debugMode}
        onChange={(event) => setDebugMode(event.target.checked)}
      />
      <span>
        <strong>{translate('Mode debug')}</strong>
        <small className="note">{translate('Afficher les détails utiles à l’assistance.')}</small>
      </span>
    </label>
  )
}

const DebugSections = () => {
  const state = useHub((whole) => whole)
  const error = lastError(state)
  return (
    <section className="debug-sections">
      <p className="note">
        {translate(
          'Ces informations servent à l’assistance. Les paramètres des liens et les données d’authentification sont masqués. Rien n’est envoyé automatiquement.',
        )}
      </p>
      {Object.entries(debugFacts(state)).map(([title, facts]) => (
        <Fold key={title} title={translate(title)}>
          <dl className="debug-facts">
            {Object.entries(facts).map(([label, value]) => (
              <Fact key={label} label={label}>
                {redactDiagnosticText(value) || 'Non disponible'}
              </Fact>
            ))}
          </dl>
        </Fold>
      ))}
      {error && (
        <Fold title={translate('Dernière erreur')}>
          <p>{redactDiagnosticText(error)}</p>
        </Fold>
      )}
    </section>
  )
}

export const SupportPanel = () => {
  const debugMode = useHub((state) => state.debugMode)
  return (
    <Setting
      id="hub-support-panel"
      title={translate('Assistance')}
      note={translate(
        'Préparez les informations utiles à l’équipe Talvena. Le rapport n’est envoyé que si vous le transmettez.',
      )}
    >
      <div className="support">
        <ReportCopy />
        <DebugSwitch />
        {debugMode && <DebugSections />}
      </div>
    </Setting>
  )
}
