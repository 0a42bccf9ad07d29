import {
  Activity,
  Compass,
  House,
  type LucideIcon,
  PackageCheck,
  PanelLeftClose,
  PanelLeftOpen,
  Settings,
} from 'lucide-react'
import { translate } from '../i18n/translate'
import { useShallow } from '../lib/store'
import { isRunning, shownOperations } from '../rules/install/operation-record'
import { type HubState, useHub, type View } from '../state/hub-state'
import { updateCount } from '../state/library'
import { navigateTo, openSettings, toggleSidebar } from '../state/navigation'
import brandImage from '../theme/art/128x128.png'
import { HelpMenu } from '../views/help/HelpMenu'
import { Icon } from '../widgets/Icon'
import { AccountSidebarButton } from './AccountSidebarButton'

type NavItemProps = {
  icon: LucideIcon
  label: string
  current: boolean
  onClick: () => void
  /** A second line; `count` stands for it while the sidebar is folded. */
  detail?: string
  count?: number
}

const NavItem = ({ icon, label, current, onClick, detail, count }: NavItemProps) => (
  <button
    type="button"
    className="nav-item"
    title={label}
    aria-label={detail ? `${label}, ${detail}` : label}
    aria-current={current ? 'page' : undefined}
    onClick={onClick}
  >
    <Icon of={icon} />
    <span>
      {label}
      {detail && <small>{detail}</small>}
    </span>
    {!!count && (
      <span className="count" aria-hidden>
        {count}
      </span>
    )}
  </button>
)

const updatesDetail = (count: number) =>
  count > 0 ? `${count} ${translate(count === 1 ? 'mise à jour disponible' : 'mises à jour disponibles')}` : ''

const activityDetail = ({ operations }: HubState) => {
  const shown = shownOperations(operations)
  const running = shown.filter(isRunning).length
  const failed = shown.filter(({ status }) => status === 'error').length
  const detail = [
    running && translate`${running} en cours`,
    failed && translate`${failed} erreur${failed > 1 ? 's' : ''}`,
  ]
  return { detail: detail.filter(Boolean).join(' · '), count: running + failed }
}

const FoldToggle = ({ folded }: { folded: boolean }) => {
  const label = translate(folded ? 'Déplier le menu' : 'Replier le menu')
  return (
    <button
      type="button"
      className="nav-item fold-toggle"
      title={label}
      aria-label={label}
      aria-expanded={!folded}
      onClick={toggleSidebar}
    >
      <Icon of={folded ? PanelLeftOpen : PanelLeftClose} />
      <span>{label}</span>
    </button>
  )
}

export const Sidebar = () => {
  const view = useHub((state) => state.view)
  const folded = useHub((state) => state.sidebarFolded)
  const updates = useHub(updateCount)
  const activity = useHub(useShallow(activityDetail))
  const item = (target: View, icon: LucideIcon, label: string) => ({
    icon,
    label: translate(label),
    current: view === target,
    onClick: () => navigateTo(target),
  })
  return (
    <aside className="sidebar" aria-label={translate('Navigation')}>
      <div className="brand">
        <img src={brandImage} alt="" />
        <div>
          <strong>Talvena Hub</strong>
          <span>MSFS 2020 / 2024</span>
        </div>
      </div>
      <FoldToggle folded={folded} />
      <nav aria-label={translate('Navigation principale')}>
        <NavItem {...item('dashboard', House, 'Accueil')} />
        <NavItem
          {...item('library', PackageCheck, 'Add-ons installés')}
          detail={updatesDetail(updates)}
          count={updates}
        />
        <NavItem {...item('catalog', Compass, 'Catalogue')} current={view === 'catalog' || view === 'review'} />
        <NavItem {...item('downloads', Activity, 'Activité')} {...activity} />
      </nav>
      <div className="sidebar-foot">
        <AccountSidebarButton />
        <HelpMenu />
        <NavItem {...item('settings', Settings, 'Paramètres')} onClick={() => openSettings()} />
      </div>
    </aside>
  )
}
