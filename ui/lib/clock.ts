import { useSyncExternalStore } from 'react'
import { every } from './ticker'

const periodMs = 30_000
const listeners = new Set<() => void>()
let now = Date.now()
let stop: (() => void) | undefined

const subscribe = (listener: () => void) => {
  if (listeners.size === 0) {
    now = Date.now()
    stop = every(periodMs, () => {
      now = Date.now()
      for (const each of [...listeners]) each()
    })
  }
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) stop?.()
  }
}

/** The current time, updated every 30 s by one shared timer that runs only while subscribed. */
export const useNow = (): number => useSyncExternalStore(subscribe, () => now)
