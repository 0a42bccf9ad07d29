// The documents that come with some add-ons: a manual as PDF in two languages, and texts.

import { asLines } from './texts.mjs'

const escaped = (text) =>
  text
    .replaceAll('’', '\x92')
    .replaceAll('œ', '\x9c')
    .replace(/[\\()]/g, '\\$&') // as WinAnsiEncoding has them

// A PDF of one page: a title, then text.
function pdf(title, text) {
  const lines = asLines(text, 82)
    .map((line) => `(${escaped(line)}) Tj T*`)
    .join(' ')
  const page = `BT /F1 22 Tf 60 770 Td (${escaped(title)}) Tj /F1 11 Tf 0 -40 Td 16 TL ${lines} ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ]
  let file = '%PDF-1.4\n'
  let table = ''
  objects.forEach((object, i) => {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${i + 1} 0 obj\n${object}\nendobj\n`
  })
  const count = objects.length + 1
  return Buffer.from(
    `${file}xref\n0 ${count}\n0000000000 65535 f \n${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
    'latin1',
  )
}

export const manuals = ({ name, author, version, fr, en }) => [
  {
    id: 'manuel',
    path: 'Manuel.pdf',
    role: 'manual',
    title: `Manuel de ${name}`,
    data: pdf(name, `Version ${version}, par ${author}.\n\n${fr}`),
  },
  {
    id: 'handbook',
    path: 'en/Handbook.pdf',
    role: 'manual',
    title: `${name} handbook`,
    data: pdf(name, `Version ${version}, by ${author}.\n\n${en}`),
  },
  {
    id: 'changes',
    path: 'changements.txt',
    role: 'changelog',
    title: 'Changements',
    data: `${version}\n- Première version publiée sur Talvena.\n`,
  },
  {
    id: 'licence',
    path: 'licence.txt',
    role: 'license',
    title: 'Licence',
    data: `${name}, ${author}. Usage personnel.\n`,
  },
]
