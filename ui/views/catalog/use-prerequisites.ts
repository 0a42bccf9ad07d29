import { useEffect, useState } from 'react'
import { detectCommunityTargets } from '../../bridge/commands'
import { isNativeRuntime } from '../../bridge/host'
import type { InstallPrerequisitesReport as PrerequisiteReport, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, entryKey } from '../../rules/catalog/addon'
import { buildPrerequisiteRequest, loadPrerequisites } from '../../rules/catalog/prerequisites'
import { prerequisiteTargetsFor } from '../../rules/install/destinations'
import { useHub } from '../../state/hub-state'

/** Someone who only passes over an add-on starts no detection. */
const detectionDelayMs = 150

/** The folders in which to inspect the add-on, and what to say while there is none. */
export const usePrerequisiteTargets = (addon: CatalogAddon, mayStart: boolean) => {
  const selection = useHub((state) => state.selectedTargets)
  const key = JSON.stringify([entryKey(addon), addon.package.catalogTrustId, selection])
  const [found, setFound] = useState<{ key: string; targets?: SelectedTarget[] }>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the add-on and the selection
  useEffect(() => {
    if (!mayStart || !isNativeRuntime()) return
    let isCurrent = true
    const timer = setTimeout(async () => {
      const detected = await detectCommunityTargets().catch(() => undefined)
      if (isCurrent) setFound({ key, targets: detected && prerequisiteTargetsFor(addon, detected, selection) })
    }, detectionDelayMs)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [key, mayStart])

  const none = (message: string) => ({ targets: [], message })
  if (!isNativeRuntime())
    return none(translate('La vérification est disponible dans Talvena Hub sur votre PC Windows.'))
  if (found?.key !== key) return none(translate('Recherche des simulateurs sélectionnés…'))
  if (!found.targets) {
    return none(translate('Les simulateurs n’ont pas pu être détectés. Cette vérification reste facultative.'))
  }
  return {
    targets: found.targets,
    message: translate('Choisissez un simulateur compatible dans les paramètres pour vérifier ces éléments sur ce PC.'),
  }
}

type Outcome = { status: 'impossible' | 'loading' | 'failed' | 'done'; report?: PrerequisiteReport }
export type Inspection = Outcome & { key: string; target: SelectedTarget }

/** One inspection for each target, and another when an add-on was installed or removed. Meanwhile the last report stays. */
export const useInspections = (addon: CatalogAddon, targets: readonly SelectedTarget[]) => {
  const requests = targets.map((target) => ({ target, request: buildPrerequisiteRequest(addon, target) }))
  const scope = JSON.stringify(requests)
  const installed = useHub((state) => state.installedRegistry)
  const [run, setRun] = useState({ scope, installed, refresh: false })
  const [outcomes, setOutcomes] = useState<Record<string, Outcome & { run: typeof run }>>({})
  if (run.scope !== scope || run.installed !== installed) {
    setRun({ scope, installed, refresh: false })
    if (run.scope !== scope) setOutcomes({})
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: other requests make a new run
  useEffect(() => {
    let isCurrent = true
    for (const { request } of requests) {
      if (!request) continue
      const settle = (outcome: Outcome) =>
        isCurrent && setOutcomes((known) => ({ ...known, [request.key]: { ...outcome, run } }))
      loadPrerequisites(request, run).then(
        (report) => settle({ status: 'done', report }),
        () => settle({ status: 'failed' }),
      )
    }
    return () => {
      isCurrent = false
    }
  }, [run])

  const inspections = requests.map(({ target, request }): Inspection => {
    if (!request) return { key: target.targetToken, target, status: 'impossible' }
    const outcome = outcomes[request.key]
    return {
      key: request.key,
      target,
      report: outcome?.report,
      status: outcome?.run === run ? outcome.status : 'loading',
    }
  })
  return { inspections, refresh: () => setRun({ scope, installed, refresh: true }) }
}
