import './toasts.css'
import { CircleCheck, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '../../i18n/translate'
import { useStore } from '../../lib/store'
import { endAll, on } from '../../lib/ticker'
import { hasKeptFiles } from '../../rules/install/operation-card'
import type { OperationRecord } from '../../rules/install/operation-record'
import { operationMessage } from '../../rules/install/progress'
import { createSuccessToasts } from '../../rules/install/success-toasts'
import { hub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { useTopDialog } from '../../widgets/Dialog'
import { Icon } from '../../widgets/Icon'

const toasts = createSuccessToasts(hub.getState().operations)

const titleOf = (record: OperationRecord): string => {
  const message = operationMessage(record)
  if (message === translate('Installé')) return translate('Installation terminée')
  if (message === translate('Désinstallé')) return translate('Désinstallation terminée')
  return message || translate('Opération terminée.')
}

const Confirmation = ({ record }: { record: OperationRecord }) => {
  const { id, addonName, simulatorLabel } = record
  const [isHovered, setHovered] = useState(false)
  const [hasFocus, setFocus] = useState(false)
  // Also on mounting: a confirmation that moves into a dialog gets no pointerleave.
  useEffect(() => toasts.hold(id, isHovered || hasFocus), [id, isHovered, hasFocus])
  const showActivity = () => {
    toasts.dismiss(id)
    navigateTo('downloads')
  }
  return (
    <div
      className="floating toast"
      role="group"
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
    >
      <Icon of={CircleCheck} />
      <div>
        <strong>{titleOf(record)}</strong>
        <p className="note">{[addonName, simulatorLabel].filter(Boolean).join(' · ')}</p>
        {hasKeptFiles(record) && <p>{translate('Vos fichiers ont été mis de côté.')}</p>}
      </div>
      <button type="button" className="text-button" onClick={showActivity}>
        {translate('Voir l’activité')}
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label={translate('Fermer la confirmation')}
        onClick={() => toasts.dismiss(id)}
      >
        <Icon of={X} small />
      </button>
    </div>
  )
}

export const SuccessToasts = () => {
  const { records } = useStore(toasts.shown, (state) => state)
  const dialog = useTopDialog()
  useEffect(
    () =>
      endAll([
        hub.subscribe(({ operations }) => toasts.receive(operations)),
        on(document, 'visibilitychange', () => toasts.setVisible(!document.hidden)),
      ]),
    [],
  )
  return createPortal(
    <div className="toasts" aria-live="polite" role="region" aria-label={translate('Confirmations des opérations')}>
      {records.map((record) => (
        <Confirmation key={record.id} record={record} />
      ))}
    </div>,
    dialog ?? document.body,
  )
}
