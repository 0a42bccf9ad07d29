import './help.css'
import {
  CircleQuestionMark,
  FileText,
  Info,
  LifeBuoy,
  Megaphone,
  MessageSquareWarning,
  PlaneTakeoff,
  RefreshCw,
} from 'lucide-react'
import { useState } from 'react'
import { openHelpCenter } from '../../actions/help/help'
import { openSetup } from '../../actions/setup/wizard'
import { refreshHubRelease, updateStatusLine } from '../../actions/update/hub-release'
import { isNativeRuntime } from '../../bridge/host'
import { translate } from '../../i18n/translate'
import { hubVersion } from '../../lib/settings'
import { mayStart, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { openSettings } from '../../state/navigation'
import { Icon } from '../../widgets/Icon'
import { MenuButton, MenuItem } from '../../widgets/MenuButton'
import { HelpDialog, type HelpPage } from './HelpDialog'

const HelpItems = ({ onOpen }: { onOpen: (page: HelpPage) => void }) => {
  const canOpenSetup = useHub((state) => state.view !== 'setup' && mayStart('setup', state))
  const canCheck = useMayStart('releaseCheck')
  const isChecking = useHub((state) => state.work.has('releaseCheck'))
  const updateStatus = useHub(updateStatusLine)
  return (
    <>
      <p role="presentation">Talvena Hub {hubVersion}</p>
      {isNativeRuntime() && (
        <MenuItem icon={PlaneTakeoff} disabled={!canOpenSetup} onClick={openSetup}>
          {translate('Assistant de démarrage')}
        </MenuItem>
      )}
      <MenuItem icon={Info} onClick={() => onOpen('about')}>
        {translate('À propos de Talvena Hub')}
      </MenuItem>
      <MenuItem icon={Megaphone} onClick={() => onOpen('news')}>
        {translate('Nouveautés')}
      </MenuItem>
      <MenuItem
        icon={LifeBuoy}
        external
        aria-label={translate('Aide et support — dans le navigateur')}
        onClick={() => openHelpCenter()}
      >
        {translate('Aide et support')}
      </MenuItem>
      <MenuItem
        icon={MessageSquareWarning}
        external
        aria-label={translate('Signaler un problème — dans le navigateur')}
        onClick={() => openHelpCenter({ contact: true })}
      >
        {translate('Signaler un problème')}
      </MenuItem>
      <MenuItem icon={FileText} onClick={() => openSettings('support')}>
        {translate('Rapport pour le support')}
      </MenuItem>
      <hr />
      <MenuItem icon={RefreshCw} turning={isChecking} disabled={!canCheck} onClick={refreshHubRelease}>
        {isChecking ? translate('Recherche en cours…') : translate('Rechercher une mise à jour')}
      </MenuItem>
      <p role="status">{updateStatus}</p>
    </>
  )
}

export const HelpMenu = () => {
  const [page, setPage] = useState<HelpPage>()
  const label = translate('Aide')
  return (
    <>
      <MenuButton className="nav-item" title={label} aria-label={label} menu={<HelpItems onOpen={setPage} />}>
        <Icon of={CircleQuestionMark} />
        <span>{label}</span>
      </MenuButton>
      {page && <HelpDialog page={page} onClose={() => setPage(undefined)} />}
    </>
  )
}
