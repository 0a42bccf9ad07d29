import { Download, RefreshCw } from 'lucide-react'
import { downloadHubUpdate, installHubUpdate, refreshHubRelease } from '../../actions/update/hub-release'
import { translate } from '../../i18n/translate'
import { systemTooOld, type UpdateStage, updateStage } from '../../rules/update/release-status'
import { isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { SettingFold } from './Setting'

type StageTexts = { badge: string; tone: '' | 'warning'; note: string }

/** `{0}` is the new version. */
const texts: Record<UpdateStage, StageTexts> = {
  unknown: {
    badge: 'Vérification indisponible',
    tone: '',
    note: 'Vous pouvez relancer la vérification. Votre version actuelle reste utilisable.',
  },
  current: { badge: 'À jour', tone: '', note: 'Vous utilisez la dernière version du Hub.' },
  offered: {
    badge: 'Mise à jour disponible',
    tone: 'warning',
    note: 'Une nouvelle version est disponible. Téléchargez-la pour mettre le Hub à jour.',
  },
  failed: { badge: 'Mise à jour disponible', tone: 'warning', note: 'La version {0} est disponible.' },
  ready: { badge: 'Mise à jour disponible', tone: 'warning', note: 'La mise à jour est prête à être installée.' },
}
const checking: StageTexts = {
  badge: 'Vérification en cours…',
  tone: '',
  note: 'Le Hub vérifie les mises à jour disponibles.',
}

export const HubVersionFold = () => {
  const release = useHub((state) => state.hubRelease)
  const isRefreshing = useHub(({ work }) => work.has('releaseCheck'))
  const isPreparing = useHub(({ work }) => work.has('releasePreparation'))
  const isChecking = isRefreshing || isPreparing || release.status === 'loading'
  const isBusy = useHub(isInstallationBusy) || isChecking
  const stage = updateStage(release)
  const { badge, tone, note } = isChecking ? checking : texts[stage]
  const isReady = stage === 'ready'
  return (
    <SettingFold
      title={translate('Version du Hub')}
      note={`Talvena Hub ${release.currentVersion}`}
      badge={<span className={`badge ${tone}`}>{translate(badge)}</span>}
      opens={isChecking || stage !== 'current'}
    >
      <p>{(!isChecking && systemTooOld(release)) || translate(note, release.release?.version)}</p>
      {isPreparing && (
        <div role="status">
          <strong>{translate('Préparation et vérification du fichier…')}</strong>
          <progress
            max={100}
            value={release.integrityCheck?.progress}
            aria-label={translate('Préparation de la mise à jour')}
          />
        </div>
      )}
      <div className="buttons">
        <Button className="button" disabled={isBusy} onClick={refreshHubRelease}>
          <Icon of={RefreshCw} turning={isRefreshing} />
          {translate('Rechercher une mise à jour')}
        </Button>
        {(stage === 'offered' || isReady) && (
          <Button className="button primary" disabled={isBusy} onClick={isReady ? installHubUpdate : downloadHubUpdate}>
            <Icon of={isReady ? RefreshCw : Download} />
            {translate(isReady ? 'Installer et redémarrer' : 'Télécharger la mise à jour')}
          </Button>
        )}
      </div>
      {stage === 'failed' && !isChecking && (
        <Notice
          warning
          text={translate(
            'L’installation de cette version depuis le Hub est indisponible pour le moment. Vous pouvez relancer la vérification.',
          )}
        />
      )}
    </SettingFold>
  )
}
