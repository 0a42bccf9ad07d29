import './target-choice.css'
import { useState } from 'react'
import { resolveTargetChoice, runTargetDetection } from '../../actions/install/target-choice'
import { translate } from '../../i18n/translate'
import { simulatorNames } from '../../rules/catalog/simulators'
import type { DestinationOption } from '../../rules/install/destinations'
import {
  choiceDescription,
  choiceNote,
  choiceStatus,
  choiceSubject,
  choiceTitle,
  confirmText,
  enabledOptions,
  initialSelection,
  optionFolder,
  optionReason,
  type TargetChoice,
} from '../../rules/install/target-choice'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Dialog } from '../../widgets/Dialog'
import { SupportDetails } from '../activity/SupportDetails'
import { SimulatorBadge } from '../catalog/AddonState'

/** "Installation 2", when the same simulator is offered more than once. */
const rankText = (option: DestinationOption, { options }: TargetChoice): string | undefined => {
  const same = options.filter(({ target }) => target.simulatorId === option.target.simulatorId)
  return same.length > 1 ? translate`Installation ${same.indexOf(option) + 1}` : undefined
}

type OptionProps = { option: DestinationOption; choice: TargetChoice; checked: boolean; onChange: () => void }

const Option = ({ option, choice, checked, onChange }: OptionProps) => {
  const { enabled, label, simulatorFullName, action, automaticDestination, target } = option
  const isCompact = choice.purpose === 'addon-confirmation'
  const [name, rank] = [simulatorNames[target.simulatorId], rankText(option, choice)]
  const showsFolder = choice.purpose === 'simulator-settings'
  const notes = [
    isCompact ? rank : label !== simulatorFullName && label,
    showsFolder && optionFolder(option),
    showsFolder &&
      automaticDestination &&
      translate('Le Hub choisit automatiquement le dossier adapté à chaque add-on.'),
    optionReason(option, choice),
  ]
  return (
    <div>
      <label className="target-option">
        <input
          type={choice.mode === 'single' ? 'radio' : 'checkbox'}
          name="target"
          className="check"
          checked={checked}
          disabled={!enabled}
          aria-label={isCompact ? [name, rank].filter(Boolean).join(' — ') : undefined}
          onChange={onChange}
        />
        <span>
          {isCompact ? <SimulatorBadge id={target.simulatorId} /> : <strong>{simulatorFullName}</strong>}
          {notes.map(
            (note) =>
              note && (
                <span key={note} className="note">
                  {note}
                </span>
              ),
          )}
        </span>
        {enabled && action && !(isCompact && action === translate('Installer')) && (
          <span className="state">{action}</span>
        )}
      </label>
      {!isCompact && <SupportDetails text={option.debugDetail} />}
    </div>
  )
}

const Retry = ({ className }: { className: string }) => (
  <button type="button" className={className} onClick={runTargetDetection}>
    {translate('Relancer la détection')}
  </button>
)

const NoOptions = ({ choice: { status, errorMessage } }: { choice: TargetChoice }) => {
  if (status === 'loading') return <p role="status">{translate('Recherche des simulateurs installés…')}</p>
  return (
    <div className="target-trouble">
      <p role={status === 'error' ? 'alert' : 'status'}>
        {status === 'error'
          ? translate('La détection des simulateurs n’a pas abouti. Réessayez.')
          : translate(
              'Aucun simulateur détecté. Installez et lancez MSFS une première fois, puis relancez la détection. Si le dossier Community est un lien, le dossier auquel il mène doit aussi s’appeler Community.',
            )}
      </p>
      <Retry className="button" />
      {status === 'error' && <SupportDetails text={errorMessage} />}
    </div>
  )
}

/** The user's ticks outlive a new detection as long as it offers the same options. */
const useSelection = (choice: TargetChoice) => {
  const [ticked, setTicked] = useState<{ context: string; keys: string[] }>()
  const context = JSON.stringify(choice.options.map(({ key, enabled }) => [key, enabled]))
  const keys = ticked?.context === context ? ticked.keys : initialSelection(choice)
  const toggle = (key: string) => {
    const toggled = keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]
    setTicked({ context, keys: choice.mode === 'single' ? [key] : toggled })
  }
  return { keys, toggle }
}

const OpenChoice = ({ choice }: { choice: TargetChoice }) => {
  const { mode, purpose, status, options } = choice
  const { keys, toggle } = useSelection(choice)
  const selected = options.filter(({ key }) => keys.includes(key))
  const [subject, confirm, note] = [choiceSubject(choice), confirmText(choice, selected), choiceNote(choice)]
  const cancel = () => resolveTargetChoice()
  return (
    <Dialog
      className={`install-target-dialog${purpose === 'addon-confirmation' ? ' install-target-dialog-compact' : ''}`}
      title={choiceTitle(choice)}
      description={choiceDescription(choice)}
      closeLabel={translate('Annuler le choix du simulateur')}
      onClose={cancel}
      isUnasked={choice.isUnasked}
      busy={status === 'loading'}
      footer={
        <>
          <p className="note" role="status">
            {choiceStatus(choice, selected)}
          </p>
          <button type="button" className="button" onClick={cancel}>
            {translate('Annuler')}
          </button>
          <Button
            className="button primary"
            disabled={selected.length === 0}
            aria-label={mode === 'multiple' && subject ? `${confirm} — ${subject}` : undefined}
            onClick={() => resolveTargetChoice(keys)}
          >
            {confirm}
          </Button>
        </>
      }
    >
      {options.length === 0 ? (
        <NoOptions choice={choice} />
      ) : (
        <>
          <fieldset className="target-options">
            <legend>{mode === 'single' ? translate('Simulateurs détectés') : translate('Installer dans')}</legend>
            {options.map((option) => (
              <Option
                key={option.key}
                option={option}
                choice={choice}
                checked={keys.includes(option.key)}
                onChange={() => toggle(option.key)}
              />
            ))}
          </fieldset>
          {note && <p className="note">{note}</p>}
          {purpose === 'simulator-settings' && enabledOptions(choice).length > 0 && (
            <Retry className="text-button flush" />
          )}
        </>
      )}
    </Dialog>
  )
}

export const TargetChoiceDialog = () => {
  const choice = useHub((state) => state.targetChoice)
  return choice && choice.status !== 'hidden' ? <OpenChoice key={choice.id} choice={choice} /> : null
}
