import { Check } from 'lucide-react'
import type { NativeRegistryEntry, SimulatorId } from '../bridge/records'
import { translate } from '../i18n/translate'
import { Icon } from '../shell/parts/Icon'
import { type CatalogAddon, isHydratable } from './addon'
import type { IntegrityState } from './install-state'
import { simulatorNames, stateBadge } from './words'

const isSimulator = (id: string | null | undefined): id is SimulatorId => id === 'msfs-2020' || id === 'msfs-2024'

type SimulatorBadgeProps = { id: SimulatorId; installed?: boolean; short?: boolean }

const SimulatorBadge = ({ id, installed, short }: SimulatorBadgeProps) => {
  const name = simulatorNames[id]
  const told = installed ? `${name} · ${translate('Installé')}` : undefined
  return (
    <span
      className={installed ? 'simulator installed' : 'simulator'}
      data-talv-simulator={id.replace('-', '')}
      title={told}
      aria-label={told}
      role={told && 'img'}
    >
      {installed && <Icon of={Check} />}
      {short ? (
        <>
          <span>MSFS</span> {name.slice(-4)}
        </>
      ) : (
        name
      )}
    </span>
  )
}

type StateProps = { addon: CatalogAddon; entry?: NativeRegistryEntry }

/** The simulators that the add-on runs in; a check marks the one that has it. */
export const SimulatorBadges = ({ addon, entry, short }: StateProps & { short?: boolean }) =>
  addon.compatibility.map((id) => (
    <SimulatorBadge key={id} id={id} installed={entry?.simulatorId === id} short={short} />
  ))

export const CatalogCardBadge = ({ addon, entry, integrity }: StateProps & { integrity?: IntegrityState }) => {
  const { tone, text } = stateBadge(addon, entry, integrity)
  return <span className={`state ${tone}`}>{text}</span>
}

/** Said only where there is something to say: the add-on is installed, or cannot be. */
export const InstallStateLine = ({ addon, entry, integrity }: StateProps & { integrity?: IntegrityState }) => {
  if (!entry && (addon.hub.installable || isHydratable(addon))) return null
  const elsewhere = isSimulator(entry?.simulatorId) && !addon.compatibility.includes(entry.simulatorId)
  return (
    <>
      <CatalogCardBadge addon={addon} entry={entry} integrity={integrity} />
      {elsewhere && isSimulator(entry?.simulatorId) && <SimulatorBadge id={entry.simulatorId} installed />}
    </>
  )
}
