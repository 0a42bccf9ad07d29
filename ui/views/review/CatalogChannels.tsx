import './review.css'
import { lazy, Suspense, useState } from 'react'
import { clearCandidateFocus } from '../../actions/review/channel'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { canViewPrivateChannel } from '../../state/review'
import { Button } from '../../widgets/Button'
import { ErrorBoundary } from '../../widgets/ErrorBoundary'
import { Notice } from '../../widgets/Notice'
import { Tabs } from '../../widgets/Tabs'
import { CatalogView } from '../catalog/CatalogView'

const loadPrivateCatalog = () => lazy(() => import('./PrivateCatalog'))

/** Only reviewers load this part of the page. */
const PrivateChannelPanel = () => {
  const [{ PrivateCatalog, attempt }, setLoader] = useState(() => ({
    PrivateCatalog: loadPrivateCatalog(),
    attempt: 0,
  }))
  const failure = (
    <Notice warning role="alert" text={translate('Le canal privé n’a pas pu être chargé.')}>
      <Button
        className="button"
        onClick={() => setLoader({ PrivateCatalog: loadPrivateCatalog(), attempt: attempt + 1 })}
      >
        {translate('Réessayer')}
      </Button>
    </Notice>
  )
  return (
    <ErrorBoundary key={attempt} fallback={failure}>
      <Suspense fallback={<Notice text={translate('Chargement des versions de test…')} />}>
        <PrivateCatalog />
      </Suspense>
    </ErrorBoundary>
  )
}

const chooseChannel = (channel: 'public' | 'private') => {
  clearCandidateFocus()
  navigateTo(channel === 'public' ? 'catalog' : 'review')
}

/** The public catalogue; for a reviewer, tabs between it and the private channel. */
export const CatalogChannels = () => {
  const hasAccess = useHub(canViewPrivateChannel)
  const isPrivate = useHub((state) => state.view === 'review')
  const revision = useHub((state) => state.candidateFocus.revision)
  if (isPrivate && !hasAccess) return <Notice text={translate('Vérification de l’accès au catalogue privé…')} />
  const tabs = [
    { id: 'public', label: translate('Public') },
    { id: 'private', label: translate('Privé') },
  ] as const
  return (
    <>
      {hasAccess && (
        <Tabs
          className="channels"
          prefix="channel"
          label={translate('Canal du catalogue')}
          tabs={tabs}
          selected={isPrivate ? 'private' : 'public'}
          onSelect={chooseChannel}
        />
      )}
      {isPrivate ? <PrivateChannelPanel key={revision} /> : <CatalogView />}
    </>
  )
}
