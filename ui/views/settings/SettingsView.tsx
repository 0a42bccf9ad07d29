import './settings.css'
import { type ReactNode, useEffect, useState } from 'react'
import { refreshDownloadCacheStatus, refreshInstallerCacheStatus } from '../../actions/settings/cache-status'
import { describeUpdateStatus } from '../../actions/update/hub-release'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { every } from '../../lib/ticker'
import { type SettingsSection, useHub } from '../../state/hub-state'
import { Tabs } from '../../widgets/Tabs'
import { AppearanceSettings, LanguageSettings } from './InterfaceSettings'
import { SupportPanel } from './SupportPanel'

const sections: readonly { id: SettingsSection; label: string }[] = [
  { id: 'installations', label: 'Installations' },
  { id: 'account', label: 'Compte' },
  { id: 'interface', label: 'Interface' },
  { id: 'application', label: 'Application' },
  { id: 'support', label: 'Assistance' },
]

const InstallationSettings = () => (
  <section className="setting panel">
    <header>
      <h2>{translate('Installations depuis le Hub')}</h2>
      <p className="note">
        {translate('Les add-ons du catalogue seront installés dans chacun des simulateurs sélectionnés compatibles.')}
      </p>
    </header>
    <div>
      <strong>{translate('Aucun simulateur sélectionné')}</strong>
      <p className="note">{translate('Cette fonction arrivera dans une prochaine version du Hub.')}</p>
    </div>
  </section>
)

const AccountSettings = () => {
  const account = useHub((state) => state.hubAccount)
  const connected = account.status === 'connected'
  return (
    <section className="setting panel">
      <header>
        <h2>{translate(connected ? 'Compte Talvena' : 'Votre compte Talvena')}</h2>
      </header>
      <div>
        <span className={connected ? 'badge ok' : 'badge'}>{translate(connected ? 'Connecté' : 'Non connecté')}</span>
        <p className="note">{account.message}</p>
      </div>
    </section>
  )
}

const ApplicationSettings = () => {
  const release = useHub((state) => state.hubRelease)
  const checking = useHub((state) => state.work.has('releaseCheck'))
  const downloadCache = useHub((state) => state.downloadCache)
  const installerCache = useHub((state) => state.installerCache)
  const used = ({ totalBytes, maxBytes }: { totalBytes: number; maxBytes: number }) =>
    maxBytes > 0 ? translate`${formatFileSize(totalBytes)} utilisés sur ${formatFileSize(maxBytes)}` : '—'
  return (
    <>
      <section className="setting panel">
        <header>
          <h2>{translate('Version du Hub')}</h2>
        </header>
        <div>
          <strong>Talvena Hub {release.currentVersion}</strong>
          <p className="note" role="status">
            {describeUpdateStatus(release, checking)}
          </p>
        </div>
      </section>
      <section className="setting panel">
        <header>
          <h2>{translate('Espace disque')}</h2>
          <p className="note">
            {translate(
              'Le Hub conserve certains téléchargements pour éviter de les télécharger à nouveau. Leur suppression ne désinstalle pas vos add-ons.',
            )}
          </p>
        </header>
        <dl className="facts">
          <div>
            <dt>{translate('Téléchargements d’add-ons')}</dt>
            <dd>{used(downloadCache)}</dd>
          </div>
          <div>
            <dt>{translate('Mises à jour du Hub')}</dt>
            <dd>{used(installerCache)}</dd>
          </div>
        </dl>
      </section>
    </>
  )
}

const panels: Record<SettingsSection, () => ReactNode> = {
  installations: InstallationSettings,
  account: AccountSettings,
  interface: () => (
    <>
      <AppearanceSettings />
      <LanguageSettings />
    </>
  ),
  application: ApplicationSettings,
  support: SupportPanel,
}

const refreshCaches = () => {
  refreshDownloadCacheStatus()
  refreshInstallerCacheStatus()
}

export const SettingsView = () => {
  const request = useHub((state) => state.settingsRequest)
  const supportRequest = useHub((state) => state.supportRequest)
  const [section, setSection] = useState(request.section)

  useEffect(() => setSection(request.section), [request])
  useEffect(() => {
    refreshCaches()
    return every(60_000, refreshCaches)
  }, [])
  useEffect(() => {
    if (section !== 'support' || supportRequest === 0) return
    const frame = requestAnimationFrame(() => {
      const panel = document.getElementById('hub-support-panel')
      panel?.scrollIntoView({ block: 'start' })
      panel?.querySelector('button')?.focus({ preventScroll: true })
    })
    return () => cancelAnimationFrame(frame)
  }, [section, supportRequest])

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
