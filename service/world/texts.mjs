// The add-ons' descriptions: paragraphs between blank lines; one whose lines begin with "- " is a list.

/** French sets a space before these signs, where a line must not break. */
export const withFixedSpaces = (text) => text.replace(/ (?=[:;?!»])|(?<=«) /g, '\u00a0')

const blocks = (text) =>
  text.split('\n\n').map((block) => (block.startsWith('- ') ? block.slice(2).split('\n- ') : block))

export const asHtml = (text) =>
  blocks(text)
    .map((block) =>
      Array.isArray(block) ? `<ul>${block.map((item) => `<li>${item}</li>`).join('')}</ul>` : `<p>${block}</p>`,
    )
    .join('')

// Lines of at most `width` characters, with an empty one after each paragraph.
export function asLines(text, width) {
  const lines = []
  for (const block of blocks(text)) {
    for (const item of Array.isArray(block) ? block.map((item) => `- ${item}`) : [block]) {
      lines.push('')
      for (const word of item.split(' ')) {
        if (lines.at(-1).length + word.length > width) lines.push('')
        lines.push(`${lines.pop()}${word} `)
      }
    }
    lines.push('')
  }
  return lines
}
