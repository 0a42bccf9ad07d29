/** The one action that an add-on offers in its present state. */

import { isNativeRuntime } from '../../bridge/host'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable } from '../../rules/catalog/addon'
import { installBlockReason } from '../../rules/install/install-plan'
import type { InstalledAddon } from '../../rules/install/install-state'

export type AddonAction = {
  kind: 'install' | 'update' | 'repair' | 'uninstall'
  label: string
  disabled: boolean
  /** Why it is disabled. */
  disabledTitle?: string
}

const nativeOnly = () => translate('Disponible dans l’application Talvena Hub pour Windows.')

export const addonActionFor = (addon: CatalogAddon, installed?: InstalledAddon): AddonAction => {
  const refusal = isNativeRuntime() ? (isHydratable(addon) ? undefined : installBlockReason(addon)) : nativeOnly()
  const offer = (kind: AddonAction['kind'], label: string): AddonAction => ({
    kind,
    label: translate(label),
    disabled: refusal !== undefined,
    disabledTitle: refusal,
  })
  if (!installed) return offer('install', 'Installer')
  const { integrity } = installed
  if (integrity.status === 'update') return offer('update', 'Mettre à jour')
  if (integrity.status === 'repair' && integrity.canRepair) return offer('repair', 'Réparer')
  return { kind: 'uninstall', label: translate('Désinstaller'), disabled: !isNativeRuntime() }
}

/** What every action answers as long as the part that changes files is missing. */
export const missingEngine = (): string =>
  translate(
    'Cette version du Hub ne peut pas encore installer, mettre à jour ni réparer un add-on. Rien n’a été modifié.',
  )
