// The maker's hosts, keys and version, from the one file that the product is built from.

import { readFileSync } from 'node:fs'

export const settings = JSON.parse(readFileSync(new URL('../config/settings.json', import.meta.url), 'utf8'))
export const { hosts } = settings
export const origin = Object.fromEntries(Object.entries(hosts).map(([name, host]) => [name, `https://${host}`]))
