import { Trash2 } from 'lucide-react'
import { deleteDownloads, deletePartialUpdates, deleteUpdateFiles } from '../../actions/settings/cache-status'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { isInstallationBusy, mayStart } from '../../state/busy'
import { type HubState, useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { SettingFold } from './Setting'

const isCleanupBlocked = (state: HubState) =>
  isInstallationBusy(state) || state.hubRelease.status === 'loading' || !mayStart('hubFileChange', state)

const usage = ({ totalBytes, maxBytes }: { totalBytes: number; maxBytes: number }): string =>
  translate`${formatFileSize(totalBytes)} utilisés sur ${formatFileSize(maxBytes)}`

export const DiskSpace = () => {
  const downloads = useHub((state) => state.downloadCache)
  const installers = useHub((state) => state.installerCache)
  const isBlocked = useHub(isCleanupBlocked)
  const { maxInstallers, installerCount, partialCount } = installers
  const hasDownloads = downloads.exists && downloads.totalBytes + downloads.packageCount > 0
  const hasInstallers = installers.exists && installers.totalBytes + installerCount + partialCount > 0
  const deleteButton = (label: string, hasFiles: boolean, onClick: () => void) => (
    <Button className="button" disabled={isBlocked || !hasFiles} onClick={onClick}>
      <Icon of={Trash2} />
      {label}
    </Button>
  )
  return (
    <SettingFold
      title={translate('Espace disque')}
      note={
        formatFileSize(downloads.totalBytes + installers.totalBytes) + translate(' de fichiers conservés par le Hub')
      }
    >
      <p>
        {translate(
          'Le Hub conserve certains téléchargements pour éviter de les télécharger à nouveau. Leur suppression ne désinstalle pas vos add-ons.',
        )}
      </p>
      <dl className="facts">
        <Fact label="Téléchargements d’add-ons">{usage(downloads)}</Fact>
        <Fact label="Mises à jour du Hub">{usage(installers)}</Fact>
      </dl>
      <p className="note">
        {translate('Les fichiers sont conservés 7 jours après leur dernière utilisation. Le Hub garde au maximum ')}
        {maxInstallers}
        {translate(' installateur')}
        {maxInstallers > 1 && 's'}
        {translate(
          ' de mise à jour. Les fichiers les plus anciens peuvent être supprimés plus tôt pour respecter ces limites.',
        )}
      </p>
      <p className="note">
        {translate(
          'Le nettoyage automatique s’exécute au démarrage, chaque heure et après les téléchargements. Les fichiers incomplets sans téléchargement en cours sont supprimés après 24 heures. Les fichiers utilisés restent protégés.',
        )}
      </p>
      {isBlocked && <Notice text={translate('Le nettoyage sera disponible à la fin de l’opération en cours.')} />}
      <div className="buttons">
        {deleteButton(translate('Supprimer les téléchargements d’add-ons'), hasDownloads, deleteDownloads)}
        {deleteButton(translate('Supprimer les fichiers de mise à jour'), hasInstallers, deleteUpdateFiles)}
        {partialCount > 0 &&
          deleteButton(
            `${translate('Supprimer les téléchargements incomplets (')}${partialCount})`,
            true,
            deletePartialUpdates,
          )}
      </div>
    </SettingFold>
  )
}
