/** Runs `tick` every `periodMs` until the returned function is called. */
export const every = (periodMs: number, tick: () => void): (() => void) => {
  const timer = setInterval(tick, periodMs)
  return () => clearInterval(timer)
}

/** Listens until the returned function is called. */
export const on = (target: EventTarget, event: string, handler: () => void): (() => void) => {
  target.addEventListener(event, handler)
  return () => target.removeEventListener(event, handler)
}

export const endAll = (ends: readonly (() => void)[]) => (): void => {
  for (const end of ends) end()
}
