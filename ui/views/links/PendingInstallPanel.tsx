import { Download, RefreshCw, Trash2, Wrench } from 'lucide-react'
import { clearPendingRequest, runPendingInstallRequest } from '../../actions/links/pending-request'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { installRefusal } from '../../rules/install/install-plan'
import { simulatorMismatch } from '../../rules/install/resolve-destinations'
import { displayTargetName, simulatorListLabel } from '../../rules/install/targets'
import { designatedInstallation, linkDestinations, requestTitles } from '../../rules/links/link-outcome'
import { blockedNotice, isAddonBusy, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'

const looks = {
  install: { label: 'Confirmer l’installation', icon: Download },
  update: { label: 'Mettre à jour', icon: RefreshCw },
  repair: { label: 'Réparer', icon: Wrench },
  uninstall: { label: 'Désinstaller', icon: Trash2 },
}

/** The foot of an add-on's sheet, while a link's request for that add-on waits. */
export const PendingInstallPanel = ({ addon }: { addon: CatalogAddon }) => {
  const request = useHub(({ pendingRequest }) => (pendingRequest?.addonId === addon.id ? pendingRequest : null))
  const installation = useHub((state) => request && designatedInstallation(state.installedRegistry, addon.id, request))
  const selection = useHub((state) => state.selectedTargets)
  const detected = useHub((state) => state.detectedFolders) ?? []
  const isBusy = useHub((state) => isAddonBusy(state, addon.id))
  const isFree = useMayStart('maintenance')
  if (!request || request.action === 'open') return null

  const isInstall = request.action === 'install'
  const { label, icon } = looks[request.action]
  const title = translate(requestTitles[request.action])
  const installed = installation ? [{ name: installation.targetName, simulatorId: installation.simulatorId ?? '' }] : []
  const folders = isInstall ? linkDestinations(addon, request, detected, selection) : installed
  const mismatch = request.targetToken ? undefined : simulatorMismatch(addon, selection)
  const ownReason = isInstall ? (installRefusal(addon) ?? mismatch) : undefined
  const reason = isFree ? ownReason : blockedNotice()
  const idleLabel = isInstall && folders.length === 0 && !mismatch ? 'Configurer le simulateur et installer' : label
  return (
    <section className="dock decision" aria-label={title}>
      <div>
        <p className="eyebrow">{translate('Depuis le site Talvena')}</p>
        <h2>{title}</h2>
        <p>{reason ?? translate('Confirmez pour continuer sur cet ordinateur.')}</p>
        <dl>
          <Fact label="Dossier">
            {folders.map(({ name }) => displayTargetName(name)).join(', ') || translate('Aucun dossier configuré')}
          </Fact>
          <Fact label="Simulateur">
            {simulatorListLabel(folders.map(({ simulatorId }) => simulatorId)) || translate('Choix requis')}
          </Fact>
        </dl>
      </div>
      <div className="choices">
        <Button
          className={request.action === 'uninstall' ? 'button danger' : 'button primary'}
          disabled={isBusy || reason !== undefined}
          onClick={() => runPendingInstallRequest(request)}
        >
          <Icon of={icon} />
          {translate(isBusy ? 'En cours' : idleLabel)}
        </Button>
        <Button className="text-button quiet" onClick={clearPendingRequest}>
          {translate('Ignorer')}
        </Button>
      </div>
    </section>
  )
}
