import './question.css'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { Dialog } from '../../widgets/Dialog'
import { Fact } from '../../widgets/Fact'

/** Shows what an action asks through `askUser`. "Annuler" has the focus first. */
export const QuestionDialog = () => {
  const question = useHub((state) => state.question)
  if (!question) return null
  const { label, title = label, text, removes, answer } = question
  return (
    <Dialog
      className={removes && 'uninstall-dialog'}
      title={title}
      description={text}
      onClose={() => answer(false)}
      footer={
        <>
          <button type="button" className="button" onClick={() => answer(false)}>
            {translate('Annuler')}
          </button>
          <button type="button" className={removes ? 'button danger' : 'button primary'} onClick={() => answer(true)}>
            {label}
          </button>
        </>
      }
    >
      {removes && (
        <dl className="facts">
          <Fact label="Add-on">{removes.addonName}</Fact>
          <Fact label="Simulateur">{removes.simulator}</Fact>
          <Fact label="Emplacement">{removes.location}</Fact>
        </dl>
      )}
    </Dialog>
  )
}
