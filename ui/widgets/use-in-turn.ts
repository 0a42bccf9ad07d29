import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

const waiting = new Set<() => void>()
let isScheduled = false

const serveNext = (): void => {
  const [next] = waiting
  isScheduled = next !== undefined
  if (!next) return
  waiting.delete(next)
  flushSync(next)
  requestAnimationFrame(serveNext)
}

/** Follows `value`, but of all its users only one changes in each frame. With a new `urgent` it follows at once. */
export const useInTurn = <Value>(value: Value, urgent: string): Value => {
  const [shown, setShown] = useState({ value, urgent })
  const latest = useRef(shown)
  latest.current = { value, urgent }
  const [catchUp] = useState(() => () => setShown(latest.current))
  if (shown.urgent !== urgent) setShown({ value, urgent })

  useEffect(() => {
    if (shown.value === value) return
    waiting.add(catchUp)
    if (!isScheduled) requestAnimationFrame(serveNext)
    isScheduled = true
  }, [shown, value, catchUp])
  return shown.value
}
