// `with --pages`: makes desktop/open-page the handler that GIO starts for https addresses.

import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { origin } from './settings.mjs'

const handler = fileURLToPath(new URL('desktop/open-page', import.meta.url))
const entry = 'talvena-service-pages.desktop'

// Registers the handler below `folder`, and returns the variables that put it into effect.
export function pageHandlerEnvironment(folder) {
  const { XDG_CONFIG_HOME, XDG_CONFIG_DIRS, XDG_DATA_DIRS } = process.env
  const ownConfig = XDG_CONFIG_HOME || join(homedir(), '.config')
  const config = join(folder, 'config')
  mkdirSync(config)
  mkdirSync(join(folder, 'applications'))
  writeFileSync(
    join(folder, 'applications', entry),
    `[Desktop Entry]\nType=Application\nName=Talvena service pages\nNoDisplay=true\nExec="${handler}" %u\n`,
  )
  writeFileSync(join(config, 'mimeapps.list'), `[Default Applications]\nx-scheme-handler/https=${entry}\n`)
  // The user's theme and other settings still apply.
  for (const name of existsSync(ownConfig) ? readdirSync(ownConfig) : [])
    if (!name.endsWith('mimeapps.list')) symlinkSync(join(ownConfig, name), join(config, name))
  return {
    XDG_CONFIG_HOME: config,
    XDG_CONFIG_DIRS: `${ownConfig}:${XDG_CONFIG_DIRS || '/etc/xdg'}`,
    XDG_DATA_DIRS: `${folder}:${XDG_DATA_DIRS || '/usr/local/share:/usr/share'}`,
    TALVENA_DESKTOP_CONFIG_HOME: ownConfig,
    TALVENA_SERVICE_SITE: origin.web,
  }
}
