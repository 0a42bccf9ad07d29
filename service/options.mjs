// The options that `start` and `with` share, and the command after them.

import { parseArgs } from 'node:util'

export function readOptions(given) {
  const end = given.findIndex((text, i) => !text.startsWith('--') && !given[i - 1]?.match(/^--\w+$/))
  const [before, command] = end < 0 ? [given, []] : [given.slice(0, end), given.slice(end)]
  try {
    const { values } = parseArgs({ args: before, options: { addons: { type: 'string' } } })
    const addons = values.addons === undefined ? undefined : Number(values.addons)
    if (addons !== undefined && !(Number.isInteger(addons) && addons >= 0 && addons <= 10000)) throw new Error('--addons takes a number from 0 to 10000.')
    return { options: { addons }, command }
  } catch (error) {
    console.error(error.message)
    process.exit(2)
  }
}
