import './scan.css'
import { ScanSearch } from 'lucide-react'
import {
  adoptExistingFolder,
  openCommunityFolder,
  openRowDetails,
  scanCommunity,
  setAsideConflict,
} from '../../actions/library/community-scan'
import type { SelectedTarget } from '../../bridge/records'
import { formatShortDate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { simulatorLabel } from '../../rules/install/targets'
import type { ScanRow } from '../../rules/library/scan-report'
import { isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { type ShownScan, shownScan } from '../../state/library'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { Pager, usePages } from '../../widgets/Pager'

/** In the order of the counts. A conflict's advice is its own detail. */
const statusTexts: Record<ScanRow['status'], { count: string; badge: string; advice?: string }> = {
  managed: {
    count: 'Gérés par le Hub',
    badge: 'Dans le Hub',
    advice: 'Certains fichiers nécessitent une vérification. Consultez la fiche de l’add-on.',
  },
  'catalog-match': {
    count: 'À ajouter au Hub',
    badge: 'Disponible sur Talvena',
    advice: 'Ajoutez cet add-on au Hub pour suivre ses mises à jour.',
  },
  unmanaged: {
    count: 'Autres add-ons',
    badge: 'Installation manuelle',
    advice: 'Cet add-on n’est pas géré par le Hub.',
  },
  conflict: { count: 'Conflits', badge: 'Conflit' },
}

const folderOf = ({ logicalTarget }: SelectedTarget) =>
  logicalTarget === 'msfs-2024-community2024' ? 'Community2024' : 'Community'
const fullNameOf = (target: SelectedTarget) => `${simulatorLabel(target.simulatorId)} · ${folderOf(target)}`

/** The props that disable a button while files are changing. */
const useBusyProps = () =>
  useMayStart('maintenance')
    ? undefined
    : { disabled: true, title: translate('Disponible à la fin de l’opération en cours.') }

const RowActions = ({ row }: { row: ScanRow }) => {
  const busy = useBusyProps()
  const isSetAside = useHub((state) => state.busyScanRow === row.folderName)
  const isAdopted = useHub((state) => isAddonBusy(state, row.addonId ?? ''))
  return (
    <div className="install-actions" role="group" aria-label={row.label}>
      {row.addonId && (
        <Button className="text-button quiet" onClick={() => openRowDetails(row)}>
          {translate('Fiche')}
        </Button>
      )}
      <Button
        className="text-button quiet"
        title={translate('Ouvrir le dossier')}
        disabled={isSetAside}
        onClick={() => openCommunityFolder(row)}
      >
        {translate('Ouvrir')}
      </Button>
      {row.status === 'conflict' && (
        <Button
          className="button"
          title={translate('Déplacer hors du simulateur sans supprimer les fichiers')}
          {...busy}
          onClick={() => setAsideConflict(row)}
        >
          {translate(isSetAside ? 'En cours' : 'Mettre de côté')}
        </Button>
      )}
      {row.status === 'catalog-match' && (
        <Button className="button primary" {...busy} onClick={() => adoptExistingFolder(row)}>
          {translate(isAdopted ? 'En cours' : 'Ajouter au Hub')}
        </Button>
      )}
    </div>
  )
}

const Row = ({ row }: { row: ScanRow }) => {
  const { status, severity, updateAvailable, label, version, detail, addonId } = row
  const { badge, advice } = statusTexts[status]
  const hasOwnText = updateAvailable || (status === 'managed' && !addonId) // without a sheet to look at
  // a folder installed by hand is no fault
  const tone = status === 'conflict' || status === 'managed' ? severity : ''
  return (
    <li className={status === 'conflict' ? `row conflict ${severity}` : 'row'}>
      <div>
        <strong title={row.folderName}>{label}</strong>{' '}
        {version && <span className="note">{translate('Version {0}', version)}</span>}
        {severity !== 'ok' && (advice && !hasOwnText ? <p className="note">{translate(advice)}</p> : <p>{detail}</p>)}
      </div>
      <span className={`badge ${tone}`}>{translate(badge)}</span>
      <RowActions row={row} />
    </li>
  )
}

/** On a failing disk it may be all of them. */
const nameFirst = (names: readonly string[], count = 5) =>
  names.slice(0, count).join(', ') + (names.length > count ? ` (+${names.length - count})` : '')

const Findings = ({ scan: { rows, counts, result, knowsConflicts } }: { scan: ShownScan }) => {
  const pages = usePages(rows, { size: 50, resetOn: result.scannedAt })
  const statuses = Object.keys(statusTexts) as ScanRow['status'][]
  const unreadable = nameFirst(result.unreadableFolders ?? [])
  const counted = statuses.filter((status) => status !== 'conflict' || knowsConflicts)
  return (
    <>
      {result.canScan && (
        <dl className="scan-counts">
          {counted.map((status) => (
            <Fact
              key={status}
              label={statusTexts[status].count}
              className={status === 'conflict' && counts.conflict > 0 ? 'error' : undefined}
            >
              {counts[status]}
            </Fact>
          ))}
        </dl>
      )}
      {!result.canScan && <Notice warning text={translate`${translate('Scan indisponible')} : ` + result.message} />}
      {unreadable && (
        <Notice
          warning
          text={translate`Ces dossiers n’ont pas pu être lus : ${unreadable}. Vérifiez leur disque et leurs autorisations, puis relancez la détection.`}
        />
      )}
      {rows.length > 0 && (
        <ul className="scrolls" aria-label={translate('Résultats Community')} ref={pages.list}>
          {pages.shown.map((row) => (
            <Row key={row.folderName} row={row} />
          ))}
        </ul>
      )}
      <Pager pages={pages} />
    </>
  )
}

/** What the last scan found in a Community folder. */
export const ScanPanel = () => {
  const scan = useHub(shownScan)
  const busy = useBusyProps()
  if (!scan) {
    return (
      <p className="note scan-hint">
        {translate(
          'Un add-on installé manuellement manque à la liste ? Utilisez « Détecter les add-ons » pour le retrouver.',
        )}
      </p>
    )
  }
  const { result, target, otherTargets } = scan
  return (
    <section className="scan panel" aria-labelledby="scan-title">
      <header className="panel-head">
        <div>
          <h2 id="scan-title">
            {translate(result.canScan ? 'Add-ons trouvés sur cet ordinateur' : 'Recherche indisponible')}
          </h2>
          <p className="note">
            {translate('Dossier analysé : ')}
            {fullNameOf(target)} · <time dateTime={result.scannedAt}>{formatShortDate(result.scannedAt)}</time>
          </p>
        </div>
        <div className="other-folders">
          {otherTargets.map((other) => (
            <Button key={other.targetToken} className="text-button" {...busy} onClick={() => scanCommunity(other)}>
              <Icon of={ScanSearch} small />
              {translate(
                'Analyser aussi {0}',
                other.simulatorId === target.simulatorId ? folderOf(other) : fullNameOf(other),
              )}
            </Button>
          ))}
        </div>
      </header>
      <Findings scan={scan} />
    </section>
  )
}
