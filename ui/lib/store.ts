import { createStore as createZustandStore, type StoreApi } from 'zustand/vanilla'

export { useStore } from 'zustand'
export { useShallow } from 'zustand/react/shallow'

/**
 * State that outlives a view. `setState(old => changes)` always starts from the latest state and merges the changes;
 * snapshots are never changed in place. Views read with `useStore(store, selector)`.
 */
export type Store<State> = StoreApi<State>

export const createStore = <State>(initial: State): Store<State> => createZustandStore(() => initial)
