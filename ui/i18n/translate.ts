import account from './en/account'
import catalog from './en/catalog'
import install from './en/install'
import links from './en/links'
import native from './en/native'
import settings from './en/settings'
import shell from './en/shell'
import { resolveLanguage } from './language'
import { linuxWording } from './linux'

/** French source text → English. A text that several folders use stands in one of them. */
export const englishTranslations: ReadonlyMap<string, string> = new Map(
  [shell, catalog, install, links, account, settings, native].flatMap((table) => Object.entries(table)),
)

const inEnglish = (french: string): string => {
  const english = englishTranslations.get(french.trim())
  if (english === undefined) return french
  const leading = french.length - french.trimStart().length
  return french.slice(0, leading) + english + french.slice(french.trimEnd().length)
}

/**
 * The text in the user's language. Texts are written in French, either with numbered placeholders and their values,
 * `translate('{0} annulé{1}', 3, 's')`, or as a template, `` translate`${count} annulé${plural}` ``.
 */
export const translate = (french: string | TemplateStringsArray, ...values: unknown[]): string => {
  const source =
    typeof french === 'string' ? french : french.reduce((text, piece, index) => `${text}{${index - 1}}${piece}`)
  const text = linuxWording(source) ?? (resolveLanguage() === 'en' ? inEnglish(source) : source)
  return text.replace(/\{(\d+)\}/g, (placeholder, digits: string) => {
    const index = Number(digits)
    return index < values.length ? String(values[index] ?? '') : placeholder
  })
}
