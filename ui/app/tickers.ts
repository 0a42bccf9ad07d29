import { endAll, every, on } from '../lib/ticker'

const minute = 60_000

/**
 * Runs `work` at once, then at most every 6 hours; also 15 minutes or more after the last start when the user comes
 * back to the window or the network returns. A start counts whether the work succeeded or not.
 */
export const startUpdateTicker = (work: () => Promise<void>): (() => void) => {
  let lastStart = -Infinity
  let running = false
  let stopped = false

  const run = async (gap: number) => {
    if (stopped || running || Date.now() - lastStart < gap) return
    running = true
    lastStart = Date.now()
    await work().catch(() => undefined)
    running = false
  }
  const whenBack = () => {
    if (document.visibilityState === 'visible') run(15 * minute)
  }

  run(0)
  return endAll([
    () => {
      stopped = true
    },
    every(minute, () => run(6 * 60 * minute)),
    on(window, 'focus', whenBack),
    on(window, 'online', whenBack),
    on(document, 'visibilitychange', whenBack),
  ])
}

const attemptGap = 30_000
const sleepGap = 90_000
const refreshAfter = 5 * minute

type Recovery = {
  /** The service may be polled now. */
  isEligible: () => boolean
  /** Something is known to have failed: it is tried again at every tick. */
  isFailing: () => boolean
  /** True when everything that may have failed has recovered. */
  recover: () => Promise<boolean>
}

/** Decides when to reload after a failure, a suspend, or simply time. */
export const createRecoveryTicker = ({ isEligible, isFailing, recover }: Recovery) => {
  let lastSuccess = Date.now()
  let lastTick = Date.now()
  let lastAttempt = -Infinity
  let pending = false
  let running = false
  let disposed = false

  const attempt = async () => {
    if (disposed || running || !pending || !isEligible() || Date.now() - lastAttempt < attemptGap) return
    pending = false
    running = true
    lastAttempt = Date.now()
    const recovered = await recover().catch(() => false)
    if (recovered) lastSuccess = Date.now()
    else pending = true
    running = false
  }

  return {
    request: () => {
      pending = true
      attempt()
    },
    tick: () => {
      const now = Date.now()
      if (now - lastTick > sleepGap || now - lastSuccess >= refreshAfter || isFailing()) pending = true
      if (now < lastTick) {
        // the clock was set back
        lastAttempt = -Infinity
        lastSuccess = now
      }
      lastTick = now
      attempt()
    },
    dispose: () => {
      disposed = true
    },
  }
}

export const startRecoveryTicker = (recovery: Recovery): (() => void) => {
  const isEligible = () => !document.hidden && navigator.onLine !== false && recovery.isEligible()
  const ticker = createRecoveryTicker({ ...recovery, isEligible })
  return endAll([
    ticker.dispose,
    every(attemptGap, ticker.tick),
    on(window, 'online', ticker.request),
    on(window, 'pageshow', ticker.tick),
    on(document, 'visibilitychange', () => {
      if (document.visibilityState === 'visible') ticker.tick()
    }),
  ])
}
