import { Component, type ComponentType, type ReactNode, useEffect } from 'react'
import { useResolvedLanguage } from '../i18n/language'
import { useHub, type View } from '../state/hub-state'
import { showNotice } from '../state/navigation'
import { ActivityDrawer } from '../views/activity/ActivityDrawer'
import { ActivityView } from '../views/activity/ActivityView'
import { SuccessToasts } from '../views/activity/SuccessToasts'
import { CatalogView } from '../views/catalog/CatalogView'
import { DashboardView } from '../views/dashboard/DashboardView'
import { PendingTransfersPanel } from '../views/install/PendingTransfersPanel'
import { TargetChoiceDialog } from '../views/install/TargetChoiceDialog'
import { UninstallDialog } from '../views/install/UninstallDialog'
import { LibraryView } from '../views/library/LibraryView'
import { SettingsView } from '../views/settings/SettingsView'
import { SetupView } from '../views/setup/SetupView'
import { ErrorStrip } from './ErrorStrip'
import { Sidebar } from './Sidebar'
import { startHub } from './start'
import { TopBar } from './TopBar'

const views: Record<View, ComponentType> = {
  setup: SetupView,
  dashboard: DashboardView,
  library: LibraryView,
  catalog: CatalogView,
  review: CatalogView,
  downloads: ActivityView,
  settings: SettingsView,
}

/** An error boundary: without it, one view that throws would empty the whole window. */
class ViewGuard extends Component<{ children: ReactNode }> {
  override state = { isBroken: false }
  static getDerivedStateFromError = () => ({ isBroken: true })
  override componentDidCatch = (failure: unknown) => showNotice(`View failed: ${failure}`)
  override render = () => !this.state.isBroken && this.props.children
}

export const HubApp = () => {
  useResolvedLanguage()
  useEffect(startHub, [])
  const folded = useHub((state) => state.sidebarFolded)
  const view = useHub((state) => state.view)
  const ActiveView = views[view]
  return (
    <div className={folded ? 'frame folded' : 'frame'}>
      <Sidebar />
      <main className="main">
        <TopBar />
        <ErrorStrip />
        {(view === 'dashboard' || view === 'downloads') && <PendingTransfersPanel />}
        <ViewGuard key={view === 'review' ? 'catalog' : view}>
          <ActiveView />
        </ViewGuard>
      </main>
      <UninstallDialog />
      <TargetChoiceDialog />
      <ActivityDrawer />
      <SuccessToasts />
    </div>
  )
}
