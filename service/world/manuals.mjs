// The papers that come with some add-ons: a manual as PDF, and texts.

const latin1 = text => text.replace(/’/g, "'").replace(/[—–]/g, '-').replace(/œ/g, 'oe').replace(/[^\x00-\xff]/g, '?')
const quoted = text => `(${latin1(text).replace(/[\\()]/g, '\\$&')})`

function wrapped(text, width) {
  const lines = ['']
  for (const word of text.split(' ')) {
    if (lines.at(-1).length + word.length > width) lines.push('')
    lines[lines.length - 1] += `${word} `
  }
  return lines
}

// A PDF of one page: a title, then paragraphs.
export function pdf(title, paragraphs) {
  const lines = paragraphs.flatMap(text => [...wrapped(text, 82), ''])
  const page = `BT /F1 22 Tf 60 770 Td ${quoted(title)} Tj /F1 11 Tf 0 -40 Td 16 TL ${lines.map(line => `${quoted(line)} Tj T*`).join(' ')} ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ]
  let text = '%PDF-1.4\n'
  const offsets = objects.map((object, i) => {
    const offset = text.length
    text += `${i + 1} 0 obj\n${object}\nendobj\n`
    return offset
  })
  const table = offsets.map(offset => `${String(offset).padStart(10, '0')} 00000 n \n`).join('')
  text += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF\n`
  return Buffer.from(text, 'latin1')
}

export const manuals = ({ name, author, version, description }) => [
  { id: 'manual', path: 'Manuel.pdf', role: 'manual', title: `Manuel de ${name}`, data: pdf(name, [`Version ${version}, par ${author}.`, ...description.fr]) },
  { id: 'handbook', path: 'en/Handbook.pdf', role: 'manual', title: `${name} handbook`, data: pdf(name, [`Version ${version}, by ${author}.`, ...description.en]) },
  { id: 'changes', path: 'changements.txt', role: 'changelog', title: 'Changements', data: `${version}\n- Première version publiée sur Talvena.\n` },
  { id: 'license', path: 'licence.txt', role: 'license', title: 'Licence', data: `${name}, ${author}. Usage personnel.\n` },
]
