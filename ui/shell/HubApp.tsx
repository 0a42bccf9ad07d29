import { type ComponentType, useEffect } from 'react'
import { CatalogView } from '../catalog/CatalogView'
import { useResolvedLanguage } from '../i18n/language'
import { ActivityView } from '../install/ActivityView'
import { DashboardView } from '../install/DashboardView'
import { LibraryView } from '../install/LibraryView'
import { SetupView } from '../install/SetupView'
import { SuccessToasts } from '../install/SuccessToasts'
import { SettingsView } from '../settings/SettingsView'
import { ErrorStrip } from './ErrorStrip'
import { useHub, type View } from './hub-state'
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

export const HubApp = () => {
  useResolvedLanguage()
  useEffect(startHub, [])
  const folded = useHub((state) => state.sidebarFolded)
  const ActiveView = views[useHub((state) => state.view)]
  return (
    <div className={folded ? 'frame folded' : 'frame'}>
      <Sidebar />
      <main className="main">
        <TopBar />
        <ErrorStrip />
        <ActiveView />
      </main>
      <SuccessToasts />
    </div>
  )
}
