/** What the install list's panel says of its configuration and of each item. */
import type { QueueItem, QueueState, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import type { CatalogAddon } from '../catalog/addon'
import { simulatorNames } from '../catalog/simulators'
import { type ErrorRules, firstMatch, friendlyOperationError, localCause } from '../install/friendly-errors'
import {
  destinationsKey,
  findQueuedAddon,
  fromQueueSimulator,
  installListReady,
  isHandledElsewhere,
  isInProgress,
  type ListNotes,
  mayPass,
  toQueueTarget,
} from './list-state'

const statuses = {
  pending: { tone: 'state', label: 'À installer' },
  claimed: { tone: 'badge moving', label: 'Préparation' },
  downloading: { tone: 'badge moving', label: 'Téléchargement' },
  installing: { tone: 'badge moving', label: 'Installation' },
  completed: { tone: 'state ok', label: 'Installé' },
  blocked: { tone: 'state warning', label: 'Installation bloquée' },
  cancelled: { tone: 'state', label: 'Annulé' },
}

const reasons = new Map<string | null | undefined, [label: string, explanation: string]>([
  [
    'dependency_required',
    [
      'Dépendance manquante',
      'Une dépendance doit être installée. Ouvrez la fiche dans le Hub pour la préparer, puis relancez cette demande sur le site.',
    ],
  ],
  [
    'insufficient_space',
    [
      'Espace disque insuffisant',
      'Libérez de l’espace sur le disque d’installation, puis relancez la demande sur Talvena.',
    ],
  ],
  [
    'conflict_detected',
    [
      'Conflit d’installation',
      'Un conflit avec un add-on déjà présent empêche l’installation. Consultez le détail dans « Activité » avant de réessayer.',
    ],
  ],
  [
    'target_unavailable',
    [
      'Dossier indisponible',
      'Le dossier d’installation n’est plus accessible. Reconnectez le disque ou choisissez une autre destination, puis relancez la demande sur Talvena.',
    ],
  ],
  ['simulator_running', ['Simulateur ouvert', 'Fermez le simulateur, puis relancez la demande sur Talvena.']],
  [
    'simulator_mismatch',
    [
      'Simulateur incompatible',
      'Cet add-on est prévu pour un autre simulateur. Choisissez une destination compatible, puis relancez la demande depuis votre liste sur le site.',
    ],
  ],
  [
    'addon_unavailable',
    ['Version indisponible', 'Cette version n’est plus disponible. Choisissez une version actuelle sur le site.'],
  ],
  [
    'download_failed',
    [
      'Téléchargement échoué',
      'Le téléchargement n’a pas abouti. Vérifiez votre connexion, puis relancez la demande sur Talvena.',
    ],
  ],
  [
    'installation_failed',
    [
      'Installation échouée',
      'Consultez le détail dans « Activité », puis relancez la demande sur Talvena une fois le problème corrigé.',
    ],
  ],
  ['lease_expired', ['Installation interrompue', 'Le Hub reprendra cette demande après synchronisation.']],
  ['device_unavailable', ['Demande liée à un autre PC', 'Cette demande appartient à un autre PC.']],
])

const deviceSimulators = ({ device }: QueueState): string[] =>
  device.simulatorIds.map((id) => simulatorNames[fromQueueSimulator(id)])

const isConfigured = (state: QueueState) => installListReady(state) && !state.localSetupRequired

export const asksForEachAddon = (state: QueueState): boolean =>
  isConfigured(state) && (state.localTargets.length || state.device.simulatorIds.length) > 1

type Box = { title: string; lines: string[]; warning?: boolean }

/** Undefined when the list is ready, for the simulators that are chosen on this PC. The texts are French. */
export const configurationBox = (
  state: QueueState | null,
  selection: readonly SelectedTarget[],
  hasFailed: boolean,
): Box | undefined => {
  if (!state)
    return { title: hasFailed ? 'Liste temporairement indisponible' : 'Chargement de votre liste…', lines: [] }
  if (isConfigured(state)) {
    if (destinationsKey(selection.map(toQueueTarget)) === destinationsKey(state.localTargets)) return undefined
    const line = 'Choisissez vos simulateurs ci-dessus pour appliquer le même choix à votre liste.'
    return { title: 'Simulateurs à confirmer', lines: [line], warning: true }
  }
  if (state.device.hasOtherPrimary) {
    const lines = [
      'Ouvrez le Hub sur l’autre ordinateur pour suivre les installations. Une seule machine traite votre liste.',
      'Il peut s’agir d’une ancienne connexion de ce PC, que vous pouvez retirer dans « Ma bibliothèque ».',
    ]
    return { title: 'Votre liste est traitée sur un autre PC', lines }
  }
  const unconfirmed = state.device.isPrimary
    ? 'Le choix enregistré pour votre liste n’est pas confirmé sur ce PC. Vérifiez vos simulateurs pour reprendre les installations.'
    : 'Ce PC n’est pas encore confirmé pour recevoir votre liste. Vérifiez vos simulateurs pour terminer la configuration.'
  return {
    title: 'Choisissez vos simulateurs sur ce PC',
    lines: [
      state.device.simulatorIds.length > 0
        ? unconfirmed
        : 'Choisissez les simulateurs et leurs dossiers sur ce PC pour installer votre liste.',
      'Utilisez « Choisir mes simulateurs » ci-dessus pour terminer la configuration.',
    ],
    warning: true,
  }
}

const notPrepared =
  'Cet add-on n’a pas pu être préparé. Le Hub réessaiera automatiquement ; si cela persiste, retirez la demande de votre liste sur Talvena.'

const problemRules: ErrorRules = [
  [
    /requires Talvena Hub (\S+) or newer/,
    'Cet add-on demande Talvena Hub {0} ou une version plus récente. Mettez le Hub à jour ; la demande reprendra ensuite.',
  ],
  [
    /Signed publication is invalid|signature|installation contract/i,
    'Cette version du Hub ne peut pas lire cet add-on. Recherchez une mise à jour du Hub ; s’il n’y en a pas, retirez la demande de votre liste sur Talvena.',
  ],
  [/Retry this item from your installation list/, 'Relancez cette demande depuis votre liste sur Talvena.'],
  [
    /Installation (?:list changed|item is no longer available)/,
    'Talvena a refusé cette demande pour le moment. Le Hub réessaiera ; si le refus persiste, relancez ou retirez la demande sur Talvena.',
  ],
  [/Compact catalog changed/, notPrepared],
]

/** Only the user can mend it, and the activity says how. */
const needsUser = /hub-clock-out-of-sync|HTTP 40[13]|authorization-expired/

/** For an item that a pass could not go on with, what to do. */
export const problemText = (failure: unknown): string => {
  const text = errorText(failure)
  const advice =
    localCause(text) ?? (needsUser.test(text) ? friendlyOperationError(text) : firstMatch(problemRules, text))
  if (advice) return advice
  return translate(
    mayPass(failure) ? 'Le téléchargement n’a pas abouti. Le Hub le reprendra automatiquement.' : notPrepared,
  )
}

export const groupItems = (items: readonly QueueItem[], notes: ListNotes) => {
  const pending = items.filter(({ status }) => status === 'pending')
  return {
    inProgress: items.filter(isInProgress),
    blocked: items.filter(({ status }) => status === 'blocked'),
    deferred: pending.filter(({ id }) => notes[id]?.isDeferred),
    waiting: pending
      .filter(({ id }) => !notes[id]?.isDeferred)
      .toSorted((a, b) => Number(Boolean(notes[b.id]?.problem)) - Number(Boolean(notes[a.id]?.problem))),
    finished: items.filter(({ status }) => status === 'completed' || status === 'cancelled'),
  }
}

/** `configure` is the label of a button that opens the choice of simulators. */
type ItemTexts = { tone: string; label: string; message?: string; configure?: string }

const mismatchTexts = (item: QueueItem, state: QueueState, addon: CatalogAddon | undefined): Partial<ItemTexts> => {
  const needed: string[] = addon?.compatibility.map((id) => simulatorNames[id]) ?? []
  const chosen = deviceSimulators(state)
  const fitting = chosen.filter((name) => needed.includes(name))
  const names = fitting.join(translate(' et '))
  const isManagedHere = !isHandledElsewhere(state)
  if (fitting.length > 0 && !state.localSetupRequired && installListReady(state, item)) {
    const message = translate`La demande avait été arrêtée pour un simulateur incompatible. Votre sélection actuelle inclut ${names}, compatible${fitting.length > 1 ? 's' : ''} avec cet add-on. Relancez la demande depuis votre liste sur Talvena.`
    return { label: translate('À relancer'), message }
  }
  if (fitting.length > 0) {
    const verb = translate(fitting.length > 1 ? 'sont compatibles' : 'est compatible')
    const advice = isManagedHere
      ? translate('Vérifiez vos simulateurs, puis relancez la demande sur Talvena.')
      : translate(
          'Votre liste est gérée par un autre PC. Vérifiez sa configuration dans le Hub de cet ordinateur avant de relancer la demande sur Talvena.',
        )
    return {
      label: translate(isManagedHere ? 'Configuration à confirmer' : 'Géré sur un autre PC'),
      message: translate`${names} ${verb} avec cet add-on, mais l’installation automatique n’est pas prête sur ce PC. ${advice}`,
      configure: isManagedHere ? translate('Vérifier mes simulateurs') : undefined,
    }
  }
  const used = !isManagedHere
    ? '' // only the other PC knows its choice
    : chosen.length > 0
      ? translate` Votre liste utilise ${chosen.join(translate(' et '))}.`
      : translate(' Aucun simulateur n’est choisi pour votre liste.')
  return {
    message:
      needed.length > 0
        ? translate`Cet add-on nécessite ${needed.join(translate(' ou '))}.${used} Choisissez un simulateur compatible, puis relancez la demande sur Talvena. Si vous ne l’utilisez pas, retirez cette demande de votre liste.`
        : translate(
            'Le simulateur choisi lors de la tentative n’est pas compatible avec cet add-on. Consultez sa fiche pour connaître les versions prises en charge, puis relancez ou retirez la demande sur Talvena.',
          ),
    configure: isManagedHere ? translate('Choisir mes simulateurs') : undefined,
  }
}

export const itemTexts = (
  item: QueueItem,
  state: QueueState,
  catalog: readonly CatalogAddon[],
  isDeferred: boolean,
  problem = '',
): ItemTexts => {
  if (isDeferred) {
    const message = translate('Choisissez les simulateurs pour cet add-on avant de démarrer.')
    return { tone: 'state warning', label: translate('À confirmer'), message }
  }
  if (problem && (item.status === 'pending' || isInProgress(item)))
    return { tone: 'state warning', label: translate('En attente'), message: problem }
  const { tone, label } = statuses[item.status]
  const [reasonLabel, explanation] = reasons.get(item.reasonCode) ?? []
  if (item.status !== 'blocked')
    return { tone, label: translate(label), message: explanation && translate(explanation) }
  const message =
    item.reasonCode === 'lease_expired'
      ? 'Installation interrompue. Relancez cette demande depuis votre liste sur le site.'
      : (explanation ??
        'L’installation n’a pas pu continuer. Consultez « Activité » pour le détail, puis relancez ou retirez la demande sur Talvena.')
  return {
    tone,
    label: translate(reasonLabel ?? label),
    message: translate(message),
    ...(item.reasonCode === 'simulator_mismatch' && mismatchTexts(item, state, findQueuedAddon(catalog, item))),
  }
}
