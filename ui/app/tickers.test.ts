// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRecoveryTicker, startUpdateTicker } from './tickers'

const minute = 60_000
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000_000 })
})
afterEach(() => vi.useRealTimers())

test('the update check runs at once, every 6 hours, and when the user comes back after 15 minutes', async () => {
  const work = vi.fn(async () => Promise.reject(new Error('offline')))
  const stop = startUpdateTicker(work)
  const comeBackAfter = async (minutes: number) => {
    await vi.advanceTimersByTimeAsync(minutes * minute)
    window.dispatchEvent(new Event('focus'))
    window.dispatchEvent(new Event('focus'))
    return work.mock.calls.length
  }
  expect(work).toHaveBeenCalledTimes(1)
  expect(await comeBackAfter(10)).toBe(1)
  expect(await comeBackAfter(6)).toBe(2)
  await vi.advanceTimersByTimeAsync(359 * minute)
  expect(work).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(2 * minute)
  expect(work).toHaveBeenCalledTimes(3)
  stop()
  expect(await comeBackAfter(1000)).toBe(3)
})

const recovery = () => {
  const state = { eligible: true, failing: false, recovers: true }
  const recover = vi.fn(async () => state.recovers)
  const ticker = createRecoveryTicker({ isEligible: () => state.eligible, isFailing: () => state.failing, recover })
  /** How often it looked while ticking every 30 seconds for so many minutes. */
  const triesIn = async (minutes: number) => {
    recover.mockClear()
    for (let i = 0; i < minutes * 2; i++) {
      await vi.advanceTimersByTimeAsync(30_000)
      ticker.tick()
    }
    return recover.mock.calls.length
  }
  return { state, ticker, triesIn }
}

test('a failure is tried again every 30 seconds, a healthy state looked at every 5 minutes', async () => {
  const { state, triesIn } = recovery()
  expect(await triesIn(4.5)).toBe(0)
  expect(await triesIn(10)).toBe(2)
  state.failing = true
  state.recovers = false
  expect(await triesIn(5)).toBe(10)
  state.eligible = false
  expect(await triesIn(5)).toBe(0)
})

test('after a sleep, and after the clock was set back, it looks at once', async () => {
  const { ticker, triesIn } = recovery()
  vi.setSystemTime(Date.now() + 60 * minute)
  expect(await triesIn(0.5)).toBe(1)
  vi.setSystemTime(Date.now() - 24 * 60 * minute)
  ticker.request()
  expect(await triesIn(0.5)).toBe(1)
  ticker.dispose()
  expect(await triesIn(60)).toBe(0)
})
