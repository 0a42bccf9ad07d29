import { utf8Bytes } from './text-rules'

const reservedNames = /^(?:CON|PRN|AUX|NUL|CLOCK\$|COM[1-9]|LPT[1-9])$/
const refusedInName = /[<>:"|?*\\\u0000-\u001f]/

/** A name that Windows accepts unchanged: no forbidden character, no device name, no trailing dot or space. */
export const isPlainName = (name: string): boolean =>
  name !== '' &&
  !/[ .]$/.test(name) &&
  !refusedInName.test(name) &&
  !reservedNames.test((name.split('.')[0] ?? '').toUpperCase())

/** A file or folder name that every supported file system can hold. */
export const isPathSegment = (name: string): boolean => isPlainName(name) && !/^\s|[\u007f-\u009f]/.test(name)

export const isRelativePath = (path: unknown): path is string =>
  typeof path === 'string' &&
  path !== '' &&
  path === path.trim() &&
  path === path.normalize('NFC') &&
  utf8Bytes(path) <= 240 &&
  path.split('/').length <= 32 &&
  path.split('/').every(isPathSegment)

/** For comparing only: two paths that the simulator's file system would take for one get the same form. */
export const normalisedPath = (path: string): string => path.normalize('NFC').toLocaleLowerCase('en-US')

export const liesUnder = (path: string, folder: string): boolean => path.startsWith(`${folder}/`)

/** The trimmed name of one folder in Community, or a failure that quotes the name as given. */
export const safeFolderName = (name: string): string => {
  const trimmed = name.trim()
  if (trimmed === '' || /\.\.|[/\\:]/.test(trimmed)) throw new Error(`Unsafe directory name: ${name}`)
  return trimmed
}
