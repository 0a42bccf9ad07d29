import { translate } from '../i18n/translate'

/** A failure of the native side; `code` is for the page, `message` for the user. */
export class HubNativeError extends Error {
  override readonly name = 'HubNativeError'

  constructor(
    message: string,
    readonly code = 'native_operation_failed',
  ) {
    super(message)
  }
}

export const runtimeRequired = (message: string) => new HubNativeError(message, 'native_runtime_required')

export const toHubNativeError = (failure: unknown): Error => {
  if (typeof failure === 'object' && failure !== null) {
    const { message, code } = failure as { message?: unknown; code?: unknown }
    if (typeof message === 'string') return new HubNativeError(message, typeof code === 'string' ? code : undefined)
    if (failure instanceof Error) return failure
  }
  if (typeof failure === 'string' && failure.trim() !== '') return new HubNativeError(failure)
  return new HubNativeError(translate("L'opération native n'a pas pu être terminée."))
}

/** The native side knows the command but cannot do it yet. What the page asks by itself then stays unsaid. */
export const isNotBuiltYet = (failure: unknown): boolean =>
  failure instanceof Error && failure.message === 'This command is not built yet.'
