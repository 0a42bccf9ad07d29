import { hub, type Question } from './hub-state'

/** Asks in a dialog before a step that is hard to undo. An earlier question that is still open is declined. */
export const askUser = (question: Omit<Question, 'answer'>): Promise<boolean> =>
  new Promise((resolve) => {
    hub.getState().question?.answer(false)
    const answer = (isConfirmed: boolean) => {
      hub.setState({ question: null })
      resolve(isConfirmed)
    }
    hub.setState({ question: { ...question, answer } })
  })
