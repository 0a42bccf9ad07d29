import { addonsWithUpdates, installedCatalogueAddons, uncataloguedInstallations } from '../rules/install/installations'
import type { HubState } from './hub-state'

type Inputs = Pick<HubState, 'catalogItems' | 'installedRegistry'>
type Counts = { installed: number; updates: number }

let last: (Inputs & { counts: Counts }) | undefined

/** Counted again only when the catalogue or the registry changed: every event of a running install asks. */
const count = ({ catalogItems, installedRegistry }: Inputs): Counts => {
  if (last?.catalogItems !== catalogItems || last.installedRegistry !== installedRegistry) {
    const groups = installedCatalogueAddons(catalogItems, installedRegistry)
    const counts = {
      installed: groups.length + uncataloguedInstallations(catalogItems, installedRegistry).length,
      updates: addonsWithUpdates(groups).length,
    }
    last = { catalogItems, installedRegistry, counts }
  }
  return last.counts
}

export const installedCount = (state: HubState): number => count(state).installed

/** Updates count only when the catalogue that offers them was verified. */
export const updateCount = (state: HubState): number => {
  const { status, creatorTrustVerified } = state.catalogStatus
  return status === 'ready' && creatorTrustVerified ? count(state).updates : 0
}
