import { Download, RefreshCw, Wrench } from 'lucide-react'
import { translate } from '../../i18n/translate'
import type { InstallAction } from '../../rules/install/destination-item'
import { actionNames } from '../../rules/install/destinations'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

const icons = { install: Download, update: RefreshCw, repair: Wrench }
const styles = { install: 'button primary', update: 'button primary', repair: 'button' }

type ActionButtonProps = {
  action: InstallAction
  label?: string
  busy: boolean
  /** Why the button is disabled. */
  refusal?: string
  onClick: () => void
}

export const ActionButton = ({ action, label = actionNames[action], busy, refusal, onClick }: ActionButtonProps) => (
  <Button className={styles[action]} disabled={busy || refusal !== undefined} title={refusal} onClick={onClick}>
    <Icon of={icons[action]} />
    {translate(busy ? 'En cours…' : label)}
  </Button>
)
