import './settings.css'
import { type ReactNode, useEffect, useState } from 'react'
import { refreshDownloadCacheStatus, refreshInstallerCacheStatus } from '../../actions/settings/cache-status'
import { translate } from '../../i18n/translate'
import { every } from '../../lib/ticker'
import { type SettingsSection, useHub } from '../../state/hub-state'
import { Tabs } from '../../widgets/Tabs'
import { AccountSettingsPanel } from '../account/AccountSettingsPanel'
import { InstallListPanel } from '../install-list/InstallListPanel'
import { DiskSpace } from './DiskSpace'
import { HubVersionFold } from './HubVersionFold'
import { InstallationSettings } from './InstallationSettings'
import { AppearanceSettings, LanguageSettings } from './InterfaceSettings'
import { SupportPanel } from './SupportPanel'

const sections: readonly { id: SettingsSection; label: string }[] = [
  { id: 'installations', label: 'Installations' },
  { id: 'account', label: 'Compte' },
  { id: 'interface', label: 'Interface' },
  { id: 'application', label: 'Application' },
  { id: 'support', label: 'Assistance' },
]

const panels: Record<SettingsSection, () => ReactNode> = {
  installations: () => (
    <>
      <InstallationSettings />
      <InstallListPanel />
    </>
  ),
  account: AccountSettingsPanel,
  interface: () => (
    <>
      <AppearanceSettings />
      <LanguageSettings />
    </>
  ),
  application: () => (
    <>
      <HubVersionFold />
      <DiskSpace />
    </>
  ),
  support: SupportPanel,
}

const refreshCaches = () => {
  refreshDownloadCacheStatus()
  refreshInstallerCacheStatus()
}

export const SettingsView = () => {
  const request = useHub((state) => state.settingsRequest)
  const [section, setSection] = useState(request.section)

  useEffect(() => setSection(request.section), [request])
  useEffect(() => {
    refreshCaches()
    return every(60_000, refreshCaches)
  }, [])
  useEffect(() => {
    if (section !== 'support' || request.section !== 'support') return
    const frame = requestAnimationFrame(() => {
      const panel = document.getElementById('hub-support-panel')
      panel?.scrollIntoView({ block: 'nearest' })
      panel?.querySelector('button')?.focus({ preventScroll: true })
    })
    return () => cancelAnimationFrame(frame)
  }, [section, request])

  return (
    <div className="settings">
      <Tabs
        label={translate('Rubriques des paramètres')}
        tabs={sections.map(({ id, label }) => ({ id, label: translate(label) }))}
        selected={section}
        onSelect={setSection}
        prefix="settings"
      />
      {sections.map(({ id }) => {
        const Panel = panels[id]
        return (
          <div
            key={id}
            role="tabpanel"
            id={`settings-panel-${id}`}
            aria-labelledby={`settings-tab-${id}`}
            hidden={id !== section}
          >
            <Panel />
          </div>
        )
      })}
    </div>
  )
}
