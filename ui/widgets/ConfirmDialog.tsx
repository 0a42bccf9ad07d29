import { translate } from '../i18n/translate'
import { Button } from './Button'
import { Dialog } from './Dialog'

type ConfirmDialogProps = {
  question: string
  consequence: string
  confirmLabel: string
  onAnswer: (isConfirmed: boolean) => void
}

/** Asks before a step that is hard to undo. "Annuler" has the focus first. */
export const ConfirmDialog = ({ question, consequence, confirmLabel, onAnswer }: ConfirmDialogProps) => (
  <Dialog
    title={question}
    onClose={() => onAnswer(false)}
    footer={
      <>
        <Button className="button" onClick={() => onAnswer(false)}>
          {translate('Annuler')}
        </Button>
        <Button className="button primary" onClick={() => onAnswer(true)}>
          {confirmLabel}
        </Button>
      </>
    }
  >
    <p>{consequence}</p>
  </Dialog>
)
