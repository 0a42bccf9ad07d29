// Names of types and states, as every view of an add-on writes them.
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable } from '../catalog/addon'
import type { Installation } from './install-state'
import { isPrivateCandidateRecord } from './installations'

export const typeNames: Record<CatalogAddon['type'], { one: string; several: string }> = {
  aircraft: { one: 'Aéronef', several: 'Aéronefs' },
  scenery: { one: 'Scène', several: 'Scènes' },
  livery: { one: 'Livrée', several: 'Livrées' },
  utility: { one: 'Outil', several: 'Utilitaires' },
}

type Badge = { tone: 'ok' | 'warning' | 'error' | ''; text: string }

/** The state of an add-on, in a word. */
export const stateBadge = (addon: CatalogAddon, installed?: Installation): Badge => {
  if (!installed) {
    return addon.hub.installable || isHydratable(addon)
      ? { tone: '', text: translate('Disponible') }
      : { tone: 'error', text: translate('Indisponible') }
  }
  const { entry, integrity } = installed
  if (isPrivateCandidateRecord(entry)) return { tone: '', text: translate('Version de test') }
  if (integrity.status === 'update') return { tone: 'warning', text: translate('Mise à jour') }
  if (integrity.status === 'repair') {
    return { tone: integrity.canRepair ? 'warning' : 'error', text: translate('Réparer') }
  }
  return { tone: 'ok', text: translate('Installé') }
}
