import { Check } from 'lucide-react'
import type { NativeRegistryEntry, SimulatorId } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable } from '../../rules/catalog/addon'
import { simulatorNames } from '../../rules/catalog/simulators'
import type { Installation, InstalledAddon } from '../../rules/install/install-state'
import { isSimulatorId } from '../../rules/install/targets'
import { stateBadge } from '../../rules/install/words'
import { Icon } from '../../widgets/Icon'

type SimulatorBadgeProps = { id: SimulatorId; installed?: boolean; short?: boolean }

export const SimulatorBadge = ({ id, installed, short }: SimulatorBadgeProps) => {
  const name = simulatorNames[id]
  const label = installed ? `${name} · ${translate('Installé')}` : undefined
  return (
    <span
      className={installed ? 'simulator installed' : 'simulator'}
      data-talv-simulator={id.replace('-', '')}
      title={label}
      aria-label={label}
      role={label && 'img'}
    >
      {installed && <Icon of={Check} />}
      {short ? (
        <>
          <span>, MSFS</span> {name.slice(-4)}
        </>
      ) : (
        name
      )}
    </span>
  )
}

/** The simulator that holds an installation. */
export const InstalledSimulator = ({ record: { simulatorId } }: { record: NativeRegistryEntry }) =>
  isSimulatorId(simulatorId) ? <SimulatorBadge id={simulatorId} /> : translate('Dossier sélectionné')

type StateProps = { addon: CatalogAddon; installed?: InstalledAddon }

/** The simulators that the add-on runs in; a check marks each that has it. */
export const SimulatorBadges = ({ addon, installed, short }: StateProps & { short?: boolean }) =>
  addon.compatibility.map((id) => (
    <SimulatorBadge key={id} id={id} installed={installed?.simulatorIds.includes(id)} short={short} />
  ))

export const CatalogCardBadge = ({ addon, installed }: { addon: CatalogAddon; installed?: Installation }) => {
  const { tone, text } = stateBadge(addon, installed)
  return <span className={`state ${tone}`}>{text}</span>
}

/** Shown only when the add-on is installed, or cannot be. */
export const InstallStateLine = ({ addon, installed }: StateProps) => {
  if (!installed && (addon.hub.installable || isHydratable(addon))) return null
  const others = (installed?.simulatorIds ?? []).filter(isSimulatorId).filter((id) => !addon.compatibility.includes(id))
  return (
    <>
      <CatalogCardBadge addon={addon} installed={installed} />
      {others.map((id) => (
        <SimulatorBadge key={id} id={id} installed />
      ))}
    </>
  )
}
