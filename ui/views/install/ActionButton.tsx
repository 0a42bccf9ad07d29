import { Download, RefreshCw, Trash2, Wrench } from 'lucide-react'
import type { AddonAction } from '../../actions/install/addon-action'
import { translate } from '../../i18n/translate'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

const icons = { install: Download, update: RefreshCw, repair: Wrench, uninstall: Trash2 }
const styles = { install: 'button primary', update: 'button primary', repair: 'button', uninstall: 'button danger' }

/** `blocked` says why other work keeps the action from starting. */
type ActionButtonProps = { action: AddonAction; busy?: boolean; blocked?: string }

export const ActionButton = ({ action, busy, blocked }: ActionButtonProps) => (
  <Button
    className={styles[action.kind]}
    disabled={busy || blocked !== undefined || action.disabled}
    title={blocked ?? action.disabledTitle}
    onClick={action.onClick}
  >
    <Icon of={icons[action.kind]} />
    {busy ? translate('En cours…') : action.label}
  </Button>
)
