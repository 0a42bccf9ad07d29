/** The next try of an item that failed for a reason that may pass. */
export type Retry = {
  /** How many waits came before this one since the partial file last grew. */
  position: number
  dueAt: number
  /** The size of the partial file. */
  received: number
}

const minutes = [0.5, 1, 2, 4, 8, 10]

/** `now` should come from a clock that the user cannot set: a wrong one is among the reasons. */
export const nextRetry = (last: Retry | undefined, received: number, now: number): Retry => {
  const hasGrown = !last || received > last.received
  const position = hasGrown ? 0 : Math.min(last.position + 1, minutes.length - 1)
  return { position, dueAt: now + (minutes[position] ?? 0) * 60_000, received: Math.max(received, last?.received ?? 0) }
}
