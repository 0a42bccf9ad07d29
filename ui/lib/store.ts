import { createStore as createZustandStore, type StoreApi } from 'zustand/vanilla'

export { useStore } from 'zustand'
export { useShallow } from 'zustand/react/shallow'

/**
 * State that outlives a view. `setState(old => changes)` always starts from the latest state and merges the changes;
 * snapshots are never changed in place. Views read with `useStore(store, selector)`.
 */
type Store<State> = StoreApi<State>

export const createStore = <State>(initial: State): Store<State> => createZustandStore(() => initial)

/** Calls `onChange` now, and whenever one of the selected values has changed. Returns how to stop. */
export const watch = <State>(store: Store<State>, select: (state: State) => unknown[], onChange: () => void) => {
  let last: unknown[] | undefined
  const check = () => {
    const values = select(store.getState())
    if (last?.every((value, index) => Object.is(value, values[index]))) return
    last = values
    onChange()
  }
  const stop = store.subscribe(check)
  check()
  return stop
}
