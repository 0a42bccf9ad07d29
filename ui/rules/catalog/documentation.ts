// Documents that a creator ships with an add-on. The listing is checked again before anything of it is offered.
import * as v from 'valibot'
import type { DocumentationListing } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isPlainName, normalisedPath } from '../../lib/paths'
import { isUnique, read, sha256, wholeNumber } from './values'

const maxFiles = 64
const maxFileBytes = 50 * 1024 * 1024
const maxTotalBytes = 250 * 1024 * 1024

/** Files that the system would run, or that can carry a program. The native side keeps the same list. */
const blockedExtensions = new Set(
  `
accda accdb accde accdr accdt accdu action ade adp apk app appcontent-ms appimage appinstaller applescript
application appref-ms appx appxbundle asp aspx asx bas bash bat bgi cab cdxml cer chm cjs class cmd cnt com command
cpl crt crx csh deb der desktop dex diagcab dll dmg dmgpart docm dotm drv dylib ear efi elf exe fish fxp gadget
groovy grp hlp hpj hta htc htm html img inf ins ipa iqy iso isp its jar jnlp js jse ko ksh library-ms lnk lua macho
mad maf mag mam maq mar mas mat mau mav maw mcf mda mdb mde mdt mdw mdz mht mhtml mjs mpkg msc msh msh1 msh1xml msh2
msh2xml mshxml msi msix msixbundle msp mst msu node ocx one onepkg ops osd out pax pcd php pif pkg pl plg potm ppam
pptm prf prg printerexport ps1 ps1xml ps2 ps2xml psc1 psc2 psd1 psdm1 psm1 pssc pst py pyc pyo pyw pyz pyzw r rb reg
rgs rpm rscript run scf scpt scr sct search-ms service settingcontent-ms sh shb shs sldm slk so sys tcl theme tmp
udl url vb vbe vbp vbs vhd vhdx vsmacros vsw war wasm webpnp website workflow ws wsb wsc wsf wsh xla xlam xll xlm
xlsm xltm xnk xpi zsh
`
    .trim()
    .split(/\s+/),
)

export const documentationRoles = {
  readme: 'À lire',
  manual: 'Manuel',
  license: 'Licence',
  changelog: 'Historique',
  documentation: 'Documentation',
}
export type DocumentationRole = keyof typeof documentationRoles

export const isDocumentationPath = (path: string): boolean => {
  const segments = path.split('/')
  const name = segments.at(-1) ?? ''
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''
  return (
    path.length <= 1024 && segments.length <= 32 && segments.every(isPlainName) && !blockedExtensions.has(extension)
  )
}

const plainText = (max: number) => v.pipe(v.string(), v.maxLength(max), v.regex(/\S/), v.regex(/^[^\u0000-\u001f]*$/))

const file = v.object({
  id: v.pipe(v.string(), v.regex(/^[A-Za-z0-9._-]{1,64}$/)),
  path: v.pipe(v.string(), v.check(isDocumentationPath)),
  role: v.picklist(Object.keys(documentationRoles) as DocumentationRole[]),
  title: v.pipe(
    plainText(160),
    v.check((title) => title === title.trim()),
  ),
  sha256,
  sizeBytes: wholeNumber(0, maxFileBytes),
})
const listing = v.object({
  addonId: plainText(191),
  version: plainText(191),
  files: v.pipe(v.array(v.unknown()), v.minLength(1), v.maxLength(maxFiles)),
})

/** Nothing when the installation has no documentation. */
export const validateDocumentationListing = (answer: unknown): DocumentationListing | undefined => {
  if (answer === null) return undefined
  const found = read(listing, answer)
  if (!found) throw new Error(translate('Réponse de documentation invalide.'))

  const files = found.files.map((entry) => {
    const accepted = read(file, entry)
    if (!accepted) throw new Error(translate('Entrée de documentation invalide.'))
    return accepted
  })
  const isTooLarge = files.reduce((total, { sizeBytes }) => total + sizeBytes, 0) > maxTotalBytes
  const ids = files.map(({ id }) => id.toLowerCase())
  if (isTooLarge || !isUnique(ids) || !isUnique(files.map(({ path }) => normalisedPath(path)))) {
    throw new Error(translate('Documentation dupliquée ou trop volumineuse.'))
  }
  return { ...found, files }
}
