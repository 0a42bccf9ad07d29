// The native side in memory, for page tests.
import { vi } from 'vitest'

/** By command: its answer, or a function of its `request` (else of its arguments) that answers, waits or throws. */
type Answers = Record<string, unknown>
type Call = { command: string; args: { request?: unknown } }

/** Tests give the installed add-ons as a list alone. */
const formOf = (command: string, answer: unknown) =>
  command === 'get_installed_addons' && Array.isArray(answer) ? { revision: '', entries: answer } : answer

const createFake = () => {
  /** Every answer names these as set aside. */
  const quarantinePaths: string[] = []
  const answerText = (outcome: object) =>
    JSON.stringify(quarantinePaths.length > 0 ? { ...outcome, quarantinePaths } : outcome)
  const answers: Answers = { 'shell:ready': null }
  const calls: Call[] = []
  const inputOf = ({ args }: Call) => args.request ?? args
  return {
    answers,
    quarantinePaths,
    calls,
    commands: () => calls.map(({ command }) => command),
    /** What each call of the command was given. */
    requests: (command: string) => calls.filter((call) => call.command === command).map(inputOf),
    /** Reaches the page once it has called `receiveEvents`. */
    emit: (event: string, payload: unknown) => window.hubEvent?.(event, payload),
    hubCall: async (text: string): Promise<string> => {
      const call = JSON.parse(text) as Call
      calls.push(call)
      try {
        if (!(call.command in answers)) throw new Error(`No answer to ${call.command}`)
        const answer = answers[call.command]
        const value = typeof answer === 'function' ? await answer(inputOf(call)) : answer
        return answerText({ ok: formOf(call.command, value) ?? null })
      } catch (failure) {
        return answerText({ error: failure instanceof Error ? failure.message : failure })
      }
    },
  }
}

export type FakeNative = ReturnType<typeof createFake>

let fake: FakeNative | undefined

/** Lasts until the end of the test. A second call adds its answers to those of the first. */
export const fakeNative = (answers: Answers = {}): FakeNative => {
  if (!globalThis.window) vi.stubGlobal('window', globalThis)
  if (!fake || window.hubCall !== fake.hubCall) fake = createFake()
  vi.stubGlobal('hubCall', fake.hubCall)
  Object.assign(fake.answers, answers)
  return fake
}
