/** Installing add-ons: find their destinations, have them confirmed, and run the plan. */
import { detectCommunityTargets } from '../../bridge/commands'
import { isTechnical } from '../../bridge/errors'
import { isNativeRuntime } from '../../bridge/host'
import type { SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { groupBy } from '../../lib/group-by'
import { errorText } from '../../lib/text-rules'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { type PlanTotals, runHydratingPlan } from '../../rules/install/batch-plan'
import {
  buildDestinationOptions,
  type InstallRoot,
  installRootsFor,
  mergeSimulatorDestinations,
} from '../../rules/install/destinations'
import { diskNotMounted, friendlyError } from '../../rules/install/friendly-errors'
import { type DestinationResolution, resolveDestinations } from '../../rules/install/resolve-destinations'
import { simulatorLabel, simulatorListLabel } from '../../rules/install/targets'
import { mayStart } from '../../state/busy'
import { hub, type Notice, type SettingsSection } from '../../state/hub-state'
import { installedAddons, isDiskMissing } from '../../state/library'
import { clearNotice, navigateTo, showFailure, showNotice } from '../../state/navigation'
import { mergePublications } from '../catalog/publications'
import { runPlannedInstall } from './install'
import { addOperation, startOperation } from './operations'
import { reloadRegistry } from './registry'
import { duringRun, isRunStopped, runContext } from './run'
import { chooseTargets } from './target-choice'
import { keepFirstTargets } from './targets'

type Batch = {
  addons: readonly CatalogAddon[]
  /** Names the batch in the activity. */
  label: string
  /** The target that a link or an interrupted download named. */
  linkToken?: string
  /** A link's own catalogue, in place of the one shown. */
  catalog?: readonly CatalogAddon[]
  /** Opens the target choice whatever the stored selection. */
  alwaysAsk?: boolean
}

/** The record of a batch that ends before any install. */
const summaryOf = ({ addons: [addon, second], label }: Batch) => ({
  id: `queue-${Date.now()}`,
  addonId: addon && !second ? addon.id : 'blocked-selection',
  addonName: label,
})

const refuse = (batch: Batch, reason: string, more?: Pick<Notice, 'section' | 'isTechnical'>): void => {
  const shown = more?.isTechnical ? friendlyError(reason) : reason
  const message = translate`Installation bloquée avant le téléchargement. ${shown}`
  addOperation({ ...summaryOf(batch), action: 'queue', status: 'error', message })
  showNotice(reason, more)
}

const reportInstalled = (batch: Batch, places: readonly { target: SelectedTarget }[]): void =>
  addOperation({
    ...summaryOf(batch),
    id: `installed-${Date.now()}`,
    action: 'link',
    status: 'done',
    message: translate('Déjà installé dans les simulateurs sélectionnés compatibles'),
    simulatorLabel: simulatorListLabel(places.map(({ target }) => target.simulatorId)),
    notifyOnSuccess: true,
  })

const resolveWithoutAsking = async ({
  addons,
  linkToken,
  catalog,
  alwaysAsk,
}: Batch): Promise<DestinationResolution> => {
  const selection = hub.getState().selectedTargets
  if (alwaysAsk || !(catalog || selection || linkToken)) return { status: 'choose' }
  await reloadRegistry()
  const folders = buildDestinationOptions(
    addons,
    await detectCommunityTargets(),
    hub.getState().installedRegistry,
    true,
  )
  const linked = folders.filter(({ target }) => !linkToken || target.targetToken === linkToken)
  return resolveDestinations(mergeSimulatorDestinations(linked), selection, linkToken)
}

/** An add-on that could go to several simulators is confirmed. No roots when the user cancels. */
const confirmRoots = async (batch: Batch, roots: readonly InstallRoot[]): Promise<readonly InstallRoot[]> => {
  let confirmed = roots
  for (const [addonId, own] of groupBy(roots, ({ addon }) => addon.id)) {
    if (own.length < 2) continue
    const preferredTargets = own.map(({ target }) => target)
    const chosen = await chooseTargets({
      addons: [own[0].addon],
      purpose: 'addon-confirmation',
      preferredTargets,
      isUnasked: batch.catalog !== undefined,
    })
    if (!chosen) return []
    const keys = installRootsFor(chosen).map(({ targetKey }) => targetKey)
    if (!keys.every((key) => own.some(({ targetKey }) => targetKey === key))) {
      const reason = translate(
        'Les simulateurs disponibles ont changé. Relancez l’installation pour confirmer les destinations.',
      )
      refuse(batch, reason, { section: 'installations' })
      return []
    }
    confirmed = confirmed.filter(({ addon, targetKey }) => addon.id !== addonId || keys.includes(targetKey))
  }
  return confirmed
}

/** Detecting the simulators again, as the reason may advise, does not help while their disk is missing. */
const explainRefusal = ({ reason, recovery }: { reason: string; recovery?: SettingsSection }): string =>
  recovery && isDiskMissing(hub.getState()) ? `${reason} ${translate(diskNotMounted)}` : reason

/** No roots when there is nothing to install; the user has cancelled, or been told why. */
const findRoots = async (batch: Batch): Promise<readonly InstallRoot[]> => {
  const { addons, linkToken, catalog } = batch
  const resolution = await resolveWithoutAsking(batch)
  switch (resolution.status) {
    case 'blocked':
      refuse(batch, explainRefusal(resolution), { section: resolution.recovery })
      return []
    case 'installed':
      reportInstalled(batch, resolution.options)
      return []
    case 'ready':
      return confirmRoots(batch, installRootsFor(resolution.options))
    case 'choose': {
      const roots = installRootsFor(
        (await chooseTargets({ addons, linkToken, isUnasked: catalog !== undefined })) ?? [],
      )
      return addons.length === 1 ? roots : confirmRoots(batch, roots)
    }
  }
}

const outcome = (
  { completed, failed, cancelled }: PlanTotals,
  unplanned: number,
): ['cancelled' | 'error' | 'done', string] => {
  if (cancelled) {
    return [
      'cancelled',
      translate`${completed} installation(s) terminée(s). Les installations restantes ont été annulées.`,
    ]
  }
  if (failed > 0) return ['error', translate`${completed} installation(s) terminée(s), ${failed} en erreur`]
  const left =
    unplanned > 1
      ? translate`. ${unplanned} add-ons restent dans votre sélection.`
      : translate`. ${unplanned} add-on reste dans votre sélection.`
  return ['done', translate`${completed} installation(s) terminée(s)${unplanned > 0 ? left : ''}`]
}

const runRoots = async (batch: Batch, roots: readonly InstallRoot[]) => {
  const { addons, label, catalog = hub.getState().catalogItems } = batch
  const id = `queue-${Date.now()}`
  const message = translate('Préparation des installations choisies')
  const summary = startOperation({ id, addonId: 'queue', addonName: label, action: 'queue', message })
  let started = 0
  try {
    const totals = await runHydratingPlan(roots, {
      ...runContext,
      catalog,
      onHydrated: mergePublications,
      run: (install) => {
        summary.update({ message: `${install.addon.name} · ${simulatorLabel(install.target.simulatorId)}` })
        return runPlannedInstall({ ...install, parentOperationId: id, opensDrawer: started++ === 0 })
      },
      onBlocked: (addon, { simulatorId }, reason) =>
        addOperation({
          id: `blocked-${addon.id}-${Date.now()}-${simulatorId}`,
          parentOperationId: id,
          addonId: addon.id,
          addonName: addon.name,
          simulatorLabel: simulatorLabel(simulatorId),
          action: 'queue',
          status: 'error',
          message: reason,
        }),
    })
    const planned = new Set(roots.map(({ addon }) => addon.id))
    const unplanned = addons.filter((addon) => !planned.has(addon.id)).length
    const [status, text] = outcome(totals, unplanned)
    summary.update({ status, message: text, notifyOnSuccess: status === 'done' && unplanned > 0 })
    if (status !== 'done') return
    // Only its publication tells that a card needs nothing, and a finished batch has no row of its own.
    if (started === 0) reportInstalled(batch, roots)
    hub.setState((state) => ({ installSelection: state.installSelection.filter((addonId) => !planned.has(addonId)) }))
  } catch (failure) {
    showFailure(failure)
    summary.finish('error', translate('Les installations ont été interrompues.'))
  }
}

/** Does nothing while other work changes files. Never fails: the activity and the error strip tell what happened. */
export const runBatchInstall = async (batch: Batch): Promise<void> => {
  if (batch.addons.length === 0 || !isNativeRuntime() || !mayStart('folderChange')) return
  clearNotice()
  await duringRun(async () => {
    try {
      const roots = await findRoots(batch)
      if (roots.length === 0 || isRunStopped()) return
      keepFirstTargets(roots.map(({ target }) => target))
      navigateTo('downloads')
      await runRoots(batch, roots)
    } catch (failure) {
      refuse(batch, errorText(failure), { isTechnical: isTechnical(failure) })
    }
  })
}

/** The sheet's install button. One for an add-on that is installed already is meant for another simulator. */
export const installFromSheet = (addon: CatalogAddon): Promise<void> =>
  runBatchInstall({ addons: [addon], label: addon.name, alwaysAsk: installedAddons(hub.getState()).has(addon.id) })

/** The add-ons ticked in the catalogue. */
export const installSelection = async (): Promise<void> => {
  const { catalogItems, installSelection: ids } = hub.getState()
  const addons = ids.flatMap((id) => catalogItems.find((addon) => addon.id === id) ?? [])
  if (addons.length > 0) return runBatchInstall({ addons, label: translate("File d'installation") })
  showNotice(
    translate('Aucun add-on disponible dans la sélection. Actualisez le catalogue, puis sélectionnez un add-on.'),
  )
}
