import settings from '../../config/settings.json'

export const hubVersion = settings.version

/** The `mode` of every installation that the native side keeps, and of every target it may write to. */
export const nativeModeMarker = settings.nativeMode

export const isNative = (record: { mode?: string | null }): boolean => record.mode === nativeModeMarker

export const webOrigin = `https://${settings.hosts.web}`
export const hosts = settings.hosts
