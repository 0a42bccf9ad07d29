import { isTechnical } from '../bridge/errors'
import { errorText } from '../lib/text-rules'
import { readSetupProgress, writeSetupProgress } from '../rules/install/setup-progress'
import { hub, type Notice, type SettingsSection, type View } from './hub-state'

export const navigateTo = (view: View): void => {
  const leavesSetup = hub.getState().view === 'setup' && view !== 'setup'
  const progress = leavesSetup ? readSetupProgress() : undefined
  if (progress?.status === 'started') writeSetupProgress('deferred', progress.step)
  hub.setState(view === 'downloads' ? { view, drawerOpen: false } : { view })
}

export const toggleSidebar = (): void => hub.setState(({ sidebarFolded }) => ({ sidebarFolded: !sidebarFolded }))

export const setDebugMode = (debugMode: boolean): void => hub.setState({ debugMode })

export const setDrawerOpen = (drawerOpen: boolean): void => hub.setState({ drawerOpen })

export const openSettings = (section: SettingsSection = 'installations'): void => {
  hub.setState({ settingsRequest: { section } })
  navigateTo('settings')
}

/** Stays until it is closed or replaced. */
export const showNotice = (message: string, more?: Omit<Notice, 'message'>): void =>
  hub.setState({ notice: message ? { message, ...more } : null })

export const showFailure = (failure: unknown, fallback = '', title?: string): void =>
  showNotice(errorText(failure) || fallback, { title, isTechnical: isTechnical(failure) })

export const clearNotice = (): void => showNotice('')
