import { translate, translateNative } from '../i18n/translate'

/** A failure of the native side; `code` is for the page, `message` for the user. */
export class HubNativeError extends Error {
  override readonly name = 'HubNativeError'

  constructor(
    message: string,
    readonly code = 'native_operation_failed',
    /** The message was not written for the user. */
    readonly isTechnical = false,
  ) {
    super(message)
  }
}

export const runtimeRequired = (message: string) => new HubNativeError(message, 'native_runtime_required')

const nativeError = (message: string, code: unknown): HubNativeError => {
  const text = translateNative(message, '')
  return new HubNativeError(text || message, typeof code === 'string' ? code : undefined, text === '')
}

export const toHubNativeError = (failure: unknown): Error => {
  if (typeof failure === 'object' && failure !== null) {
    const { message, code } = failure as { message?: unknown; code?: unknown }
    if (typeof message === 'string') return nativeError(message, code)
    if (failure instanceof Error) return failure
  }
  if (typeof failure === 'string' && failure.trim() !== '') return nativeError(failure, undefined)
  return new HubNativeError(translate("L'opération native n'a pas pu être terminée."))
}

/** Whether the message was not written for the user. The errors that the page words itself have no name of their own. */
export const isTechnical = (failure: unknown): boolean =>
  failure instanceof HubNativeError ? failure.isTechnical : failure instanceof Error && failure.name !== 'Error'

/**
 * The user's cancellation ended the operation, and nothing else went wrong. The word alone would not do: a failure
 * may name a file such as "caution_cancel.wav".
 */
export const isCancellation = (message: string): boolean =>
  /cancelled by user|request was cancelled/i.test(message) && !/(?:rollback|recovery) also failed/i.test(message)
