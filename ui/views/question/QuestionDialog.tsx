import { useHub } from '../../state/hub-state'
import { ConfirmDialog } from '../../widgets/ConfirmDialog'

/** Shows what an action asks through `askUser`. */
export const QuestionDialog = () => {
  const question = useHub((state) => state.question)
  if (!question) return null
  const { label, title = label, text, answer } = question
  return <ConfirmDialog question={title} consequence={text} confirmLabel={label} onAnswer={answer} />
}
