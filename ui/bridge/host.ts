/**
 * The native window as the page sees it: named calls that answer once, and events in the order in which they were
 * sent. Only the files of this folder talk to it.
 */

declare global {
  interface Window {
    /** Defined by the native window before any script runs. A call and its answer are JSON texts. */
    hubCall?: (call: string) => Promise<string>
    hubEvent?: (name: string, payload: unknown) => void
  }
}

type Answer = ({ ok: unknown } | { error: unknown }) & { quarantinePaths?: string[] }
/** Hears where a command has set files of the user's aside, even if it fails then. */
export type OnSetAside = (quarantinePaths: string[]) => void
type Handler = (payload: unknown) => void

/** False in an ordinary browser, where there is no native side. */
export const isNativeRuntime = (): boolean => globalThis.window?.hubCall !== undefined

/** Returns the command's value, or throws its error value as the native side wrote it. */
export const invoke = async (command: string, args: object = {}, onSetAside?: OnSetAside): Promise<unknown> => {
  const call = globalThis.window?.hubCall
  if (!call) throw new Error('The native side of Talvena Hub is not available.')
  const answer = JSON.parse(await call(JSON.stringify({ command, args }))) as Answer
  if (answer.quarantinePaths) onSetAside?.(answer.quarantinePaths)
  if ('error' in answer) throw answer.error
  return answer.ok
}

const handlers = new Map<string, Set<Handler>>()

/** Calls the handler with each payload until the returned function is called. */
export const listen = <Payload>(event: string, handler: (payload: Payload) => void): (() => void) => {
  const own: Handler = (payload) => handler(payload as Payload)
  const all = handlers.get(event) ?? new Set()
  handlers.set(event, all.add(own))
  return () => all.delete(own)
}

/** Names the operations that run on the native side. */
export const runningOperations = async (): Promise<string[]> => ((await invoke('shell:ready')) as string[] | null) ?? []

/**
 * The native side buffers its events until this call; the first handlers must be set before the caller's task ends.
 * Returns the operations of an earlier page that still run, if it is the first call of this one.
 */
export const receiveEvents = async (): Promise<string[]> => {
  window.hubEvent = (name, payload) => {
    for (const handler of [...(handlers.get(name) ?? [])]) {
      try {
        handler(payload)
      } catch (failure) {
        reportError(failure) // the other handlers still get the event
      }
    }
  }
  return isNativeRuntime() ? runningOperations() : []
}

/** `null` lets the window follow the system. */
export const setWindowTheme = async (theme: 'light' | 'dark' | null): Promise<void> => {
  await invoke('shell:set_theme', { theme })
}

/** The links that the program was started with. */
export const currentLinks = async (): Promise<string[] | null> =>
  (await invoke('shell:current_links')) as string[] | null
