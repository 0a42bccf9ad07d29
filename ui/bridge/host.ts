/**
 * The native window as the page sees it: named calls that answer once, and events in the order in which they were
 * sent. Only the files of this folder talk to it.
 */

type HubHandler = { postMessage(call: string): Promise<string> }

declare global {
  interface Window {
    webkit?: { messageHandlers?: { hub?: HubHandler } }
    hubEvent?: (name: string, payload: unknown) => void
  }
}

type Answer = { ok: unknown } | { error: unknown } | { at: string }
type Handler = (payload: unknown) => void

const hubHandler = () => globalThis.window?.webkit?.messageHandlers?.hub

/** False in an ordinary browser, where there is no native side. */
export const isNativeRuntime = (): boolean => hubHandler() !== undefined

/** Returns the command's value, or throws its error value as the native side wrote it. */
export const invoke = async (command: string, args: object = {}): Promise<unknown> => {
  const handler = hubHandler()
  if (!handler) throw new Error('The native side of Talvena Hub is not available.')
  let answer = JSON.parse(await handler.postMessage(JSON.stringify({ command, args }))) as Answer
  if ('at' in answer) {
    // `text()` and then `parse`: `json()` blocks the page twice as long
    const response = await fetch(answer.at)
    answer = JSON.parse(await response.text()) as Exclude<Answer, { at: string }>
  }
  if ('error' in answer) throw answer.error
  return (answer as { ok: unknown }).ok
}

const handlers = new Map<string, Set<Handler>>()

/** Calls the handler with each payload until the returned function is called. */
export const listen = <Payload>(event: string, handler: (payload: Payload) => void): (() => void) => {
  const own: Handler = (payload) => handler(payload as Payload)
  const all = handlers.get(event) ?? new Set()
  handlers.set(event, all.add(own))
  return () => all.delete(own)
}

/** Call this once the first handlers are set: the native side buffers its events until then. */
export const receiveEvents = async (): Promise<void> => {
  window.hubEvent = (name, payload) => {
    for (const handler of [...(handlers.get(name) ?? [])]) {
      try {
        handler(payload)
      } catch (failure) {
        reportError(failure) // the other handlers still get the event
      }
    }
  }
  if (isNativeRuntime()) await invoke('shell:ready')
}

/** `null` lets the window follow the system. */
export const setWindowTheme = async (theme: 'light' | 'dark' | null): Promise<void> => {
  await invoke('shell:set_theme', { theme })
}

/** The links that the program was started with. */
export const currentLinks = async (): Promise<string[] | null> =>
  (await invoke('shell:current_links')) as string[] | null
