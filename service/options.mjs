// The options before a command: --addons N, --account FILE, --pages.

const readers = {
  addons(text) {
    const addons = Number(text)
    if (!text || !Number.isInteger(addons) || addons < 0 || addons > 10000)
      throw new Error('--addons takes a number from 0 to 10000.')
    return { addons }
  },
  account(accountFile) {
    if (!accountFile) throw new Error('--account takes a file.')
    return { accountFile }
  },
}

// Returns { options, command }; exits on an invalid option.
export function readOptions([...given]) {
  const options = {}
  try {
    while (given[0]?.startsWith('--')) {
      const name = given.shift().slice(2)
      if (name === 'pages') options.pages = true
      else if (readers[name]) Object.assign(options, readers[name](given.shift()))
      else throw new Error(`Unknown option --${name}.`)
    }
  } catch (error) {
    console.error(error.message)
    process.exit(2)
  }
  return { options, command: given }
}
