import './install-list.css'
import { ArrowUpRight } from 'lucide-react'
import { useState } from 'react'
import { chooseSimulators } from '../../actions/install/simulator-choice'
import { chooseDeferredItem, openInstallListOnSite, refreshInstallList } from '../../actions/install-list/install-list'
import type { QueueItem, QueueState } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isConnected } from '../../rules/account/identity'
import { diskNotMounted } from '../../rules/install/friendly-errors'
import { isInProgress } from '../../rules/install-list/list-state'
import { asksForEachAddon, configurationBox, groupItems, itemTexts } from '../../rules/install-list/list-texts'
import { isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { isDiskMissing } from '../../state/library'
import { Button } from '../../widgets/Button'
import { Fold } from '../../widgets/Fold'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { Setting } from '../settings/Setting'

const shownAtFirst = 8

const InstallListItem = ({ item, list }: { item: QueueItem; list: QueueState }) => {
  const catalog = useHub((state) => state.catalogItems)
  const notes = useHub((state) => state.listNotes[item.id])
  const isDeferred = item.status === 'pending' && notes?.isDeferred === true
  const isBusy = useHub(isInstallationBusy)
  const { tone, label, message, configure } = itemTexts(item, list, catalog, isDeferred, notes?.problem)
  return (
    <li className={`site-queue-item status-${item.status}`}>
      <div>
        <strong>{item.title}</strong>
        <span className={tone}>{label}</span>
      </div>
      {isInProgress(item) && !item.ownedByDevice && (
        <p className="note">{translate('Cette demande est en cours sur un autre PC.')}</p>
      )}
      {message && <p className="note">{message}</p>}
      {isDeferred && (
        <Button className="button primary" disabled={isBusy} onClick={() => chooseDeferredItem(item)}>
          {translate('Choisir et installer')}
        </Button>
      )}
      {configure && (
        <Button className="button" disabled={isBusy} onClick={chooseSimulators}>
          {configure}
        </Button>
      )}
    </li>
  )
}

const Requests = ({ list }: { list: QueueState }) => {
  const notes = useHub((state) => state.listNotes)
  const [isExpanded, setExpanded] = useState(false)
  const { inProgress, blocked, deferred, waiting, finished } = groupItems(list.items, notes)
  const open = [...inProgress, ...blocked, ...deferred, ...waiting]
  const rows = (items: readonly QueueItem[]) =>
    items.map((item) => <InstallListItem key={item.id} item={item} list={list} />)
  const plural = blocked.length > 1 ? 's' : ''
  return (
    <>
      {open.length === 0 ? (
        <p className="note">{translate('Aucune demande en attente.')}</p>
      ) : (
        <>
          <p className="queue-summary" role="status" aria-label={translate('État des demandes')}>
            {inProgress.length > 0 && <span>{inProgress.length + translate(' en cours')}</span>}
            {blocked.length > 0 && (
              <span className="state warning">{translate`${blocked.length} installation${plural} bloquée${plural}`}</span>
            )}
            {deferred.length > 0 && (
              <span className="state warning">{deferred.length + translate(' à confirmer')}</span>
            )}
            {waiting.length > 0 && <span>{waiting.length + translate(' en attente')}</span>}
          </p>
          <ul aria-label={translate('Demandes à traiter')}>{rows(isExpanded ? open : open.slice(0, shownAtFirst))}</ul>
        </>
      )}
      {open.length > shownAtFirst && (
        <Button className="text-button flush more" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? translate('Réduire la liste') : translate`Voir les ${open.length} demandes`}
        </Button>
      )}
      {finished.length > 0 && (
        <Fold title={`${translate('Historique (')}${finished.length})`}>
          <ul aria-label={translate('Demandes terminées ou annulées')}>{rows(finished)}</ul>
        </Fold>
      )}
    </>
  )
}

const ConnectedList = () => {
  const list = useHub((state) => state.installList)
  const error = useHub((state) => state.listError)
  const selection = useHub((state) => state.selectedTargets)
  const isBusy = useHub(isInstallationBusy)
  const isWithoutDisk = useHub(isDiskMissing)
  const box = configurationBox(list, selection ?? [], error !== '')
  const cause = box?.warning && isWithoutDisk ? [diskNotMounted] : []
  return (
    <>
      {box && (
        <Notice
          warning={box.warning}
          title={translate(box.title)}
          text={[...cause, ...box.lines].map((line) => translate(line)).join(' ')}
        />
      )}
      {list && asksForEachAddon(list) && (
        <p className="note">
          {translate(
            'Si un add-on est compatible avec plusieurs de vos simulateurs, le Hub vous demandera où l’installer avant de démarrer.',
          )}
        </p>
      )}
      <div className="panel-head queue-head">
        <h3>{translate('Demandes de votre liste')}</h3>
        <Button className="text-button flush" disabled={isBusy} onClick={refreshInstallList}>
          {translate('Actualiser la liste')}
        </Button>
      </div>
      {list && <Requests list={list} />}
      <div className="panel-head setting-row">
        <p className="note">{translate('Pour ajouter, retirer ou relancer une demande.')}</p>
        <Button className="text-button flush" onClick={openInstallListOnSite}>
          {translate('Ouvrir ma liste sur Talvena')}
          <Icon of={ArrowUpRight} small />
        </Button>
      </div>
      <Notice warning text={error} />
    </>
  )
}

export const InstallListPanel = () => {
  const connected = useHub((state) => isConnected(state.hubAccount))
  const isRunning = useHub((state) => state.work.has('list'))
  return (
    <Setting
      className="install-list"
      title={translate('Ma liste d’installation')}
      note={translate(
        'Pour les add-ons ajoutés à votre liste sur Talvena. Le Hub les installe lorsqu’il est ouvert et que les simulateurs concernés sont fermés.',
      )}
      badge={connected && isRunning ? translate('En cours sur ce PC') : undefined}
    >
      {connected ? (
        <ConnectedList />
      ) : (
        <p className="note">{translate('Connectez votre compte dans l’onglet Compte pour retrouver votre liste.')}</p>
      )}
    </Setting>
  )
}
