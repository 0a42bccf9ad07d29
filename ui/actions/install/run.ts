/** A run is a batch of installs or an item of the shared list. There is one at a time, and it can be asked to stop. */
import { type DownloadQueue, emptyQueue, type PlanContext } from '../../rules/install/batch-plan'
import { effectiveDownloadConcurrency } from '../../rules/install/download-plan'
import { during } from '../../state/busy'
import { hub } from '../../state/hub-state'

export const duringRun = <Answer>(job: () => Promise<Answer>): Promise<Answer> =>
  during(['run'], () => job().finally(() => hub.setState({ stopRequested: false, downloadQueue: emptyQueue })))

export const isRunStopped = (): boolean => hub.getState().stopRequested

/** What is running goes on; nothing more starts. */
export const stopRun = (): void => {
  const { work, downloadQueue } = hub.getState()
  if (work.has('run')) hub.setState({ stopRequested: true, downloadQueue: { ...downloadQueue, pending: [] } })
}

/** The part of a plan's context that every run shares. */
export const runContext = {
  registry: () => hub.getState().installedRegistry,
  concurrency: () => effectiveDownloadConcurrency(hub.getState().hubAccount, hub.getState().concurrencyPreference),
  isCancelled: isRunStopped,
  onQueueChange: (downloadQueue: DownloadQueue) => hub.setState({ downloadQueue }),
} satisfies Partial<PlanContext>
