import { translate } from '../i18n/translate'
import { isNativeRuntime } from './host'

export { isNativeRuntime }

type RuntimeCapabilities = {
  runtime: 'desktop' | 'web'
  canDetectSimulator: boolean
  canWriteFiles: boolean
  modeLabel: string
  detail: string
}

const native = isNativeRuntime()

/** For the support details; keeps the language in which the page started. */
export const runtimeCapabilities: Readonly<RuntimeCapabilities> = {
  runtime: native ? 'desktop' : 'web',
  canDetectSimulator: native,
  canWriteFiles: native,
  modeLabel: native ? 'Application de bureau' : translate('Aperçu navigateur'),
  detail: native
    ? translate('Installation et gestion des fichiers sur cet ordinateur.')
    : translate('Ouvrez l’application Talvena Hub pour connecter votre compte et gérer les installations.'),
}
