import { RefreshCw } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { refreshCatalogActivity } from '../actions/catalog/catalog-loading'
import { translate } from '../i18n/translate'
import { isInstallKind, isRunning } from '../rules/install/operation-record'
import { useHub, type View } from '../state/hub-state'
import { setDrawerOpen } from '../state/navigation'
import { Button } from '../widgets/Button'
import { Icon } from '../widgets/Icon'

const titles: Record<View, string> = {
  setup: 'Premiers pas',
  dashboard: 'Accueil',
  library: 'Add-ons installés',
  catalog: 'Catalogue',
  review: 'Catalogue',
  downloads: 'Activité',
  settings: 'Paramètres',
}

const hasNoFocus = () => document.activeElement === document.body || document.activeElement?.matches(':disabled')

/**
 * A new view focuses its title; the catalogue's two channels count as one view. The title also takes the focus when the
 * pressed button is removed.
 */
const ViewTitle = ({ view }: { view: View }) => {
  const title = useRef<HTMLHeadingElement>(null)
  const shown = useRef(view)
  useEffect(() => {
    const changed = titles[shown.current] !== titles[view]
    shown.current = view
    if (!changed) return
    scrollTo(0, 0)
    title.current?.focus()
  }, [view])
  useEffect(() => {
    const catchFocus = ({ detail }: MouseEvent) => {
      const isByPointer = detail > 0
      if (!isByPointer) setTimeout(() => hasNoFocus() && title.current?.focus(), 50)
    }
    document.addEventListener('click', catchFocus)
    return () => document.removeEventListener('click', catchFocus)
  }, [])
  return (
    <h1 ref={title} tabIndex={-1}>
      {translate(titles[view])}
    </h1>
  )
}

const RunningInstalls = () => {
  const running = useHub(
    (state) => state.operations.filter((record) => isRunning(record) && isInstallKind(record)).length,
  )
  if (running === 0) return null
  return (
    <button type="button" className="text-button" onClick={() => setDrawerOpen(true)}>
      <Icon of={RefreshCw} small turning />
      {running} {translate(running === 1 ? 'opération en cours' : 'opérations en cours')}
    </button>
  )
}

const RefreshButton = () => {
  const loading = useHub((state) => state.work.has('catalogLoad'))
  return (
    <Button className="text-button flush" disabled={loading} onClick={refreshCatalogActivity}>
      <Icon of={RefreshCw} small turning={loading} />
      {translate(loading ? 'Actualisation…' : 'Actualiser')}
    </Button>
  )
}

export const TopBar = () => {
  const view = useHub((state) => state.view)
  return (
    <header className="topbar">
      <div>
        <p className="eyebrow">{translate('Microsoft Flight Simulator')}</p>
        <ViewTitle view={view} />
      </div>
      <div className="actions">
        {view !== 'downloads' && <RunningInstalls />}
        {(view === 'dashboard' || view === 'library' || view === 'catalog') && <RefreshButton />}
      </div>
    </header>
  )
}
