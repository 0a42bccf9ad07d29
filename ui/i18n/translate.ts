import account from './en/account'
import catalog from './en/catalog'
import install from './en/install'
import links from './en/links'
import native from './en/native'
import settings from './en/settings'
import shell from './en/shell'
import { resolveLanguage } from './language'
import { linuxWording } from './linux'
import { withFixedSpaces } from './typography'

/** French source text → English. A text that several folders use stands in one of them. */
export const englishTranslations: ReadonlyMap<string, string> = new Map(
  [shell, catalog, install, links, account, settings, native].flatMap((table) => Object.entries(table)),
)

/** The spaces around the text stay. */
const inUserLanguage = (french: string): string =>
  resolveLanguage() === 'en' ? french.replace(french.trim(), (text) => englishTranslations.get(text) ?? text) : french

/**
 * The text in the user's language. Texts are written in French, either with numbered placeholders and their values,
 * `translate('{0} annulé{1}', 3, 's')`, or as a template, `` translate`${count} annulé${plural}` ``.
 */
export const translate = (french: string | TemplateStringsArray, ...values: unknown[]): string => {
  const source =
    typeof french === 'string' ? french : french.reduce((text, piece, index) => `${text}{${index - 1}}${piece}`)
  return withFixedSpaces(linuxWording(source) ?? inUserLanguage(source)).replace(
    /\{(\d+)\}/g,
    (placeholder, digits: string) => {
      const index = Number(digits)
      return index < values.length ? String(values[index] ?? '') : placeholder
    },
  )
}

/** Native messages that hold values, such as a folder's name, with their key. */
const nativeTemplates = Object.keys(native)
  .filter((key) => key.includes('{0}'))
  .map((key) => {
    const words = key.split(/\{\d+\}/).map((text) => text.replace(/[.?()]/g, '\\$&'))
    return [new RegExp(`^${words.join('(.+)')}$`, 's'), key] as const
  })

/** A message of the native side in the user's language. One without a translation becomes `unknown`. */
export const translateNative = (message: string, unknown = message): string => {
  if (linuxWording(message) !== undefined || Object.hasOwn(native, message)) return translate(message)
  for (const [pattern, key] of nativeTemplates) {
    const match = pattern.exec(message)
    if (match) return translate(key, ...match.slice(1).map((value) => translateNative(value)))
  }
  return unknown
}
