import { readSetupProgress, writeSetupProgress } from '../rules/install/setup-progress'
import { hub, type SettingsSection, type View } from './hub-state'

export const navigateTo = (view: View): void => {
  const leavesSetup = hub.getState().view === 'setup' && view !== 'setup'
  const progress = leavesSetup ? readSetupProgress() : undefined
  if (progress?.status === 'started') writeSetupProgress('deferred', progress.step)
  hub.setState(view === 'downloads' ? { view, drawerOpen: false } : { view })
}

export const setDrawerOpen = (drawerOpen: boolean): void => hub.setState({ drawerOpen })

export const openSettings = (section: SettingsSection = 'installations'): void => {
  hub.setState({ settingsRequest: { section } })
  navigateTo('settings')
}

/** Shown above every view until it is closed or replaced. With a section, the user can mend it there. */
export const showNotice = (message: string, section?: SettingsSection): void =>
  hub.setState({ notice: message ? { message, section } : null })

export const clearNotice = (): void => showNotice('')
