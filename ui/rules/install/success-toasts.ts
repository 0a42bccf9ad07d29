/** Short-lived confirmations of what succeeded. Their timers live here, since the view remounts in each dialog. */
import { createStore } from '../../lib/store'
import type { OperationRecord } from './operation-record'

const shownMs = 7_000
const shownAtOnce = 3
const maxWaiting = 20

const isConfirmed = ({ status, notifyOnSuccess, action }: OperationRecord) =>
  status === 'done' && (notifyOnSuccess ?? (action !== 'queue' && action !== 'link'))

const finishedIds = (operations: readonly OperationRecord[]) =>
  new Set(operations.filter(({ status }) => status !== 'running').map(({ id }) => id))

type Clock = { left: number; since: number; timer?: ReturnType<typeof setTimeout> }

export const createSuccessToasts = (atStart: readonly OperationRecord[]) => {
  const shown = createStore<{ records: readonly OperationRecord[] }>({ records: [] })
  const clocks = new Map<string, Clock>()
  const held = new Set<string>()
  let waiting: OperationRecord[] = []
  let seen = finishedIds(atStart)
  let visible = true

  const update = () => {
    const records = waiting.slice(0, shownAtOnce)
    for (const { id } of records) {
      const clock = clocks.get(id) ?? { left: shownMs, since: 0 }
      clocks.set(id, clock)
      const runs = visible && !held.has(id)
      if (runs && clock.timer === undefined) {
        clock.since = Date.now()
        clock.timer = setTimeout(() => dismiss(id), clock.left)
      } else if (!runs && clock.timer !== undefined) {
        clearTimeout(clock.timer)
        clock.timer = undefined
        clock.left -= Date.now() - clock.since
      }
    }
    shown.setState({ records })
  }

  const dismiss = (id: string): void => {
    clearTimeout(clocks.get(id)?.timer)
    clocks.delete(id)
    held.delete(id)
    waiting = waiting.filter((record) => record.id !== id)
    update()
  }

  return {
    shown,
    dismiss,
    receive: (operations: readonly OperationRecord[]): void => {
      const fresh = operations.filter((record) => isConfirmed(record) && !seen.has(record.id))
      seen = finishedIds(operations)
      if (fresh.length === 0) return
      // Only the newest wait, and only while the activity lists them: a large batch would go on for many minutes.
      const listed = waiting.filter(({ id }) => clocks.has(id) || seen.has(id))
      waiting = [...listed, ...fresh.reverse()].filter(
        ({ id }, position, all) => clocks.has(id) || position >= all.length - maxWaiting,
      )
      update()
    },
    /** Pauses a confirmation's timer while it is being read. All timers pause while the page is hidden. */
    hold: (id: string, isHeld: boolean): void => {
      if (isHeld) held.add(id)
      else held.delete(id)
      update()
    },
    setVisible: (isVisible: boolean): void => {
      visible = isVisible
      update()
    },
  }
}
