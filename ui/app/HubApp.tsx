import './frame.css'
import { type ComponentType, useEffect } from 'react'
import { useResolvedLanguage } from '../i18n/language'
import { useHub, type View } from '../state/hub-state'
import { showNotice } from '../state/navigation'
import { ActivityDrawer } from '../views/activity/ActivityDrawer'
import { ActivityView } from '../views/activity/ActivityView'
import { SuccessToasts } from '../views/activity/SuccessToasts'
import { DashboardView } from '../views/dashboard/DashboardView'
import { PendingTransfersPanel } from '../views/install/PendingTransfersPanel'
import { TargetChoiceDialog } from '../views/install/TargetChoiceDialog'
import { InstallListSetupCard } from '../views/install-list/InstallListSetupCard'
import { LibraryView } from '../views/library/LibraryView'
import { CatalogSourceNotice } from '../views/links/CatalogSourceNotice'
import { PrivateLinkNotice } from '../views/links/PrivateLinkNotice'
import { QuestionDialog } from '../views/question/QuestionDialog'
import { CatalogChannels } from '../views/review/CatalogChannels'
import { SettingsView } from '../views/settings/SettingsView'
import { SetupView } from '../views/setup/SetupView'
import { HubUpdateNotice } from '../views/update/HubUpdateNotice'
import { ErrorBoundary } from '../widgets/ErrorBoundary'
import { ErrorStrip } from './ErrorStrip'
import { Sidebar } from './Sidebar'
import { startHub } from './start'
import { TopBar } from './TopBar'

const views: Record<View, ComponentType> = {
  setup: SetupView,
  dashboard: DashboardView,
  library: LibraryView,
  catalog: CatalogChannels,
  review: CatalogChannels,
  downloads: ActivityView,
  settings: SettingsView,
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
        <CatalogSourceNotice />
        <ErrorStrip />
        {(view === 'dashboard' || view === 'downloads') && <PendingTransfersPanel />}
        <PrivateLinkNotice />
        {view !== 'settings' && view !== 'setup' && <InstallListSetupCard />}
        <ErrorBoundary
          key={view === 'review' ? 'catalog' : view}
          onFailure={(failure) => showNotice(`View failed: ${failure}`, { isTechnical: true })}
        >
          <ActiveView />
        </ErrorBoundary>
      </main>
      <QuestionDialog />
      <TargetChoiceDialog />
      <ActivityDrawer />
      <HubUpdateNotice />
      <SuccessToasts />
    </div>
  )
}
