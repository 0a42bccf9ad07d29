import './library.css'
import { Compass, Folder, LoaderCircle, ScanSearch } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { retryRegistryLoad } from '../../actions/install/registry'
import { uninstallUncatalogued } from '../../actions/install/uninstall'
import { changeLibraryFilters, openCatalog } from '../../actions/library/browsing'
import { scanCommunity } from '../../actions/library/community-scan'
import { managePrivateInstallation } from '../../actions/review/private-installation'
import type { NativeRegistryEntry } from '../../bridge/records'
import { isPlural } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { diskNotMounted } from '../../rules/install/friendly-errors'
import { isPrivateCandidateRecord } from '../../rules/install/installations'
import { simulatorLabel } from '../../rules/install/targets'
import {
  filterInstalledGroups,
  filterUncatalogued,
  type LibraryFilters,
  type LibraryGroup,
  needsRepair,
  noLibraryFilters,
} from '../../rules/library/listing'
import { useMayStart } from '../../state/busy'
import { type HubState, useHub } from '../../state/hub-state'
import {
  folderToScan,
  installations,
  installedCount,
  isDiskMissing,
  isLibraryKnown,
  libraryGroups,
} from '../../state/library'
import { Button } from '../../widgets/Button'
import { EmptyState } from '../../widgets/EmptyState'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { Pager, usePages } from '../../widgets/Pager'
import { SearchField } from '../../widgets/SearchField'
import { Segments } from '../../widgets/Segments'
import { InstalledRow } from './InstalledRow'
import { ScanPanel } from './ScanPanel'

const pageSize = 24
const resetFilters = () => changeLibraryFilters(noLibraryFilters)
const isFiltered = ({ query, filter }: LibraryFilters) => query.trim() !== '' || filter !== 'all'
const keyOf = ({ installationId, targetToken }: NativeRegistryEntry) => `${installationId} ${targetToken}`

const ScanButton = () => {
  const isScanning = useHub((state) => state.work.has('scan'))
  const hasFolder = useHub((state) => folderToScan(state) !== undefined)
  const isBusy = !useMayStart('maintenance')
  const wait = isBusy && !isScanning ? translate('Disponible à la fin de l’opération en cours.') : undefined
  return (
    <Button
      className="button"
      disabled={isBusy || !hasFolder}
      title={hasFolder ? wait : translate('Détectez d’abord un dossier MSFS dans l’application Windows.')}
      onClick={() => scanCommunity()}
    >
      <Icon of={isScanning ? LoaderCircle : ScanSearch} turning={isScanning} />
      {translate(isScanning ? 'Recherche en cours…' : 'Détecter les add-ons')}
    </Button>
  )
}

const Toolbar = () => {
  const { query, filter } = useHub((state) => state.libraryFilters)
  const { updates } = useHub(installations)
  const repairs = useHub(libraryGroups).filter(needsRepair).length
  return (
    <div className="toolbar">
      <SearchField
        label={translate('Rechercher un add-on installé')}
        placeholder={translate('Rechercher un add-on installé…')}
        query={query}
        onChange={(typed) => changeLibraryFilters({ query: typed })}
      />
      <Segments
        label={translate('Filtre bibliothèque')}
        value={filter}
        options={[
          { value: 'all', text: translate('Tous') },
          { value: 'updates', text: translate('Mises à jour · {0}', updates) },
          { value: 'repairs', text: translate('À réparer · {0}', repairs) },
          { value: 'current', text: translate('À jour') },
        ]}
        onChange={(chosen) => changeLibraryFilters({ filter: chosen })}
      />
      <ScanButton />
    </div>
  )
}

const StatusLine = ({ shown, filters }: { shown: number; filters: LibraryFilters }) => {
  const total = useHub(installedCount)
  const isBusy = !useMayStart('maintenance')
  return (
    <div className="library-status">
      <p className="note" role="status">
        {shown} {translate(isPlural(shown) ? 'installations' : 'installation')}
        {isFiltered(filters) && ` ${translate('sur {0}', total)}`}
      </p>
      {isFiltered(filters) && (
        <button type="button" className="text-button" onClick={resetFilters}>
          {translate('Réinitialiser les filtres')}
        </button>
      )}
      {isBusy && shown > 0 && (
        <p className="note busy">
          {translate('Les outils de maintenance seront disponibles à la fin de l’opération en cours.')}
        </p>
      )}
    </div>
  )
}

const Groups = ({ groups, resetOn }: { groups: LibraryGroup[]; resetOn: string }) => {
  const pages = usePages(groups, { size: pageSize, resetOn })
  return (
    <>
      <Pager pages={pages} />
      <ul className="installs panel" aria-label={translate('Add-ons installés')} ref={pages.list}>
        {pages.shown.map((group) => (
          <InstalledRow key={keyOf(group.record)} group={group} />
        ))}
      </ul>
      <Pager pages={pages} />
    </>
  )
}

const hasCatalog = (state: HubState) => state.catalogItems.length > 0

const UncataloguedRow = ({ record }: { record: NativeRegistryEntry }) => {
  const isCatalogLoaded = useHub(hasCatalog)
  const isPrivate = isPrivateCandidateRecord(record)
  const isBusy = !useMayStart('maintenance')
  const simulator = simulatorLabel(record.simulatorId) ?? translate('Dossier sélectionné')
  return (
    <li className="row">
      <Icon of={Folder} />
      <div>
        <strong>{record.packageName}</strong>
        <p className="note">
          {translate('Version')} {record.version} · {simulator}
        </p>
      </div>
      <div
        className="install-actions"
        role="group"
        aria-label={translate`Actions pour ${record.packageName} — ${simulator}`}
      >
        {(isPrivate || isCatalogLoaded) && (
          <span className="badge">{translate(isPrivate ? 'Version de test' : 'Hors catalogue actuel')}</span>
        )}
        {isPrivate ? (
          <button type="button" className="text-button" onClick={() => managePrivateInstallation(record)}>
            {translate('Gérer l’installation')}
          </button>
        ) : (
          <Button className="text-button quiet danger" disabled={isBusy} onClick={() => uninstallUncatalogued(record)}>
            {translate('Désinstaller')}
          </Button>
        )}
      </div>
    </li>
  )
}

const Uncatalogued = ({ records, resetOn }: { records: NativeRegistryEntry[]; resetOn: string }) => {
  const pages = usePages(records, { size: pageSize, resetOn })
  return (
    <section className="outside">
      <h2>{translate('Installés sur cet ordinateur')}</h2>
      <p className="note">
        {translate(
          useHub(hasCatalog)
            ? 'Ces add-ons restent installés même s’ils ne sont plus proposés au catalogue.'
            : 'Le catalogue n’est pas chargé : il manque les noms, les images et les mises à jour.',
        )}
      </p>
      <ul className="panel" aria-label={translate('Installations hors catalogue')} ref={pages.list}>
        {pages.shown.map((record) => (
          <UncataloguedRow key={keyOf(record)} record={record} />
        ))}
      </ul>
      <Pager pages={pages} />
    </section>
  )
}

const noMatchText = ({ query, filter }: LibraryFilters): string => {
  if (query.trim() === '' && filter === 'updates') return translate('Aucune mise à jour à afficher.')
  if (query.trim() === '' && filter === 'repairs') return translate('Aucune réparation à afficher.')
  return translate('Aucun add-on ne correspond à ces filtres.')
}

const EmptyLibrary = ({ filters }: { filters: LibraryFilters }) =>
  isFiltered(filters) ? (
    <EmptyState picture="sky" title={noMatchText(filters)}>
      <button type="button" className="button" onClick={resetFilters}>
        {translate('Voir tous les add-ons installés')}
      </button>
    </EmptyState>
  ) : (
    <EmptyState picture="stand" title={translate('Vous n’avez pas encore installé d’add-on avec le Hub.')}>
      <button type="button" className="button primary" onClick={() => openCatalog()}>
        <Icon of={Compass} />
        {translate('Parcourir le catalogue')}
      </button>
    </EmptyState>
  )

const RetryButton = () => (
  <button type="button" className="button" onClick={retryRegistryLoad}>
    {translate('Réessayer')}
  </button>
)

/**
 * The listing waits while a bundle is swapped, may fail, and leaves out what is on a missing disk: none of this must look
 * like a lost library.
 */
const UnreadLibrary = () => {
  const isWithoutDisk = useHub(isDiskMissing)
  return useHub((state) => state.registryLoaded) ? (
    <EmptyState
      picture="beacon"
      title={isWithoutDisk ? translate(diskNotMounted) : translate('La liste des installations n’a pas pu être lue.')}
      text={translate('Vos add-ons installés restent sur cet ordinateur.')}
    >
      <RetryButton />
    </EmptyState>
  ) : (
    <EmptyState picture="sky" title={translate('Recherche des add-ons installés…')} />
  )
}

const Installations = () => {
  // the field shows a key press at once; the lists follow when there is time
  const filters = useDeferredValue(useHub((state) => state.libraryFilters))
  const allGroups = useHub(libraryGroups)
  const { uncatalogued } = useHub(installations)
  const groups = useMemo(() => filterInstalledGroups(allGroups, filters), [allGroups, filters])
  const others = useMemo(() => filterUncatalogued(uncatalogued, filters), [uncatalogued, filters])
  const shown = groups.length + others.length
  const resetOn = JSON.stringify(filters)
  const isWithoutDisk = useHub(isDiskMissing)
  return (
    <>
      {isWithoutDisk && (
        <div className="library-unread">
          <Notice warning text={translate(diskNotMounted)}>
            <RetryButton />
          </Notice>
        </div>
      )}
      <StatusLine shown={shown} filters={filters} />
      {groups.length > 0 && <Groups groups={groups} resetOn={resetOn} />}
      {others.length > 0 && <Uncatalogued records={others} resetOn={resetOn} />}
      {shown === 0 && <EmptyLibrary filters={filters} />}
    </>
  )
}

export const LibraryView = () => (
  <>
    <Toolbar />
    <ScanPanel />
    {useHub(isLibraryKnown) ? (
      <Installations />
    ) : (
      <div className="library-unread" role="status">
        <UnreadLibrary />
      </div>
    )}
  </>
)
