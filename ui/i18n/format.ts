import { resolveLanguage, resolveLocale } from './language'

/** Caches each formatter: constructing one takes longer than formatting a whole list. */
const formats = <Options, Format>(make: (locale: string, options: Options) => Format) => {
  const made = new Map<string, Format>()
  return (options: Options): Format => {
    const locale = resolveLocale()
    const key = locale + JSON.stringify(options)
    const format = made.get(key) ?? make(locale, options)
    made.set(key, format)
    return format
  }
}
const numberFormat = formats((locale, options: Intl.NumberFormatOptions) => new Intl.NumberFormat(locale, options))
const dateFormat = formats((locale, options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(locale, options))
const relativeFormat = formats(
  (locale, options: Intl.RelativeTimeFormatOptions) => new Intl.RelativeTimeFormat(locale, options),
)

const number = (value: number, maximumFractionDigits: number, useGrouping = true): string =>
  numberFormat({ maximumFractionDigits, useGrouping }).format(value)

const byLanguage = <Value>(french: Value, english: Value): Value => (resolveLanguage() === 'en' ? english : french)
/** Zero is singular in French, plural in English. */
export const isPlural = (count: number): boolean => byLanguage(count > 1, count !== 1)
const units = () => byLanguage(['o', 'Ko', 'Mo', 'Go'], ['B', 'kB', 'MB', 'GB'])

// Divided step by step: a logarithm would put 1000³ one unit too low.
const formatBytes = (bytes: number, base: number): string => {
  let value = bytes
  let exponent = 0
  while (value >= base && exponent < 3) {
    value /= base
    exponent++
  }
  return `${number(value, exponent === 0 ? 0 : 1)} ${units()[exponent]}`
}

export const formatShortDate = (time: string | number | Date): string => {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  return dateFormat({ day: '2-digit', month: 'short', year: 'numeric' }).format(date)
}

export const formatTime = (time: string): string =>
  dateFormat({ hour: '2-digit', minute: '2-digit' }).format(new Date(time))

export const formatCount = (count: number): string => number(count, 0)

/** Sizes of files and folders, in steps of 1024. */
export const formatFileSize = (bytes: number | null | undefined): string => formatBytes(bytes || 0, 1024)

/** Running transfers, in steps of 1000. */
export const formatTransferBytes = (bytes: unknown): string =>
  formatBytes(typeof bytes === 'number' && Number.isFinite(bytes) && bytes >= 0 ? bytes : 0, 1000)

export const formatTransferRate = (bytesPerSecond: number): string => {
  const mega = bytesPerSecond >= 1_000_000
  const unit = mega ? byLanguage('Mo', 'MB') : byLanguage('ko', 'kB')
  return `${number(bytesPerSecond / (mega ? 1_000_000 : 1000), 3, false)} ${unit}/s`
}

export const formatDownloadSize = (addon: { size?: string; package: { downloadSizeMb?: number } }): string => {
  const size = addon.package.downloadSizeMb
  if (size === undefined || !Number.isFinite(size) || size <= 0) return addon.size ?? ''
  if (size < 0.1) return formatFileSize(size * 1024 ** 2)
  return size >= 1024 ? `${number(size / 1024, 1)} ${units()[3]}` : `${number(size, 1)} ${units()[2]}`
}

export const formatDuration = (seconds: number): string => {
  const whole = Math.max(0, Math.trunc(seconds))
  if (whole < 60) return `${whole} s`
  if (whole < 3600) return `${Math.trunc(whole / 60)} min ${whole % 60} s`
  return `${Math.trunc(whole / 3600)} h ${Math.trunc((whole % 3600) / 60)} min`
}

const day = 86_400
const spans = [
  ['year', 365 * day],
  ['month', 30 * day],
  ['day', day],
  ['hour', 3600],
  ['minute', 60],
] as const

/** How long ago, and the date and time themselves; undefined for what is no time. */
export const formatMoment = (time: number, now: number): { relative: string; absolute: string } | undefined => {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return undefined
  const absolute = dateFormat({
    day: '2-digit',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  }).format(date)
  const seconds = Math.max(0, Math.floor((now - time) / 1000))
  if (seconds < 5) return { relative: relativeFormat({ numeric: 'auto' }).format(0, 'second'), absolute }
  const [unit, length] = spans.find(([, span]) => seconds >= span) ?? (['second', 1] as const)
  const count = Math.floor(seconds / length)
  const relative = relativeFormat({}).format(-(unit === 'month' ? Math.min(11, count) : count), unit)
  return { relative, absolute }
}
