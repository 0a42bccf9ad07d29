// The signed publication of the newest Hub, and its installer.

import { readFileSync } from 'node:fs'
import { merge } from './merge.mjs'
import { document, json } from './responses.mjs'
import { route } from './routes.mjs'
import { origin, settings } from './settings.mjs'
import { sha256, signature } from './signing.mjs'

const day = 86_400_000

export function createUpdates(clock) {
  // Until a test or a demonstration offers another, the newest version is the one that runs.
  let offer = { version: settings.version, installer: Buffer.from('This version runs already.\n') }

  function publication() {
    const { version, installer, payload: changes = {}, key = 'update', signature: signatureChanges } = offer
    const fileName = `Talvena-Hub-${version}-x64-setup.exe`
    const payload = merge(
      {
        appId: settings.applicationId,
        channel: 'production',
        version,
        platform: 'windows-x64',
        publishedAt: new Date(clock.now() - day).toISOString(),
        expiresAt: new Date(clock.now() + 30 * day).toISOString(),
        installer: {
          fileName,
          downloadUrl: `${origin.web}/media/com_talvena_hub/downloads/${fileName}`,
          sizeBytes: installer.length,
          sha256: sha256(installer),
        },
      },
      changes,
    )
    return json({
      schemaVersion: 'talvena-hub-update-1',
      signedPayload: payload,
      signature: signature(payload, key, signatureChanges),
    })
  }

  return {
    // installerFile: the program that the Hub will run to replace itself.
    offer({ version, installerFile, ...changes }) {
      offer = {
        version,
        installer: installerFile ? readFileSync(installerFile) : Buffer.from(`Hub ${version}\n`),
        ...changes,
      }
    },
    routes: [
      route('GET', ['web'], '/media/talvena-hub/updates/production.json', publication),
      route('GET', ['web'], '/media/com_talvena_hub/downloads/:file', (request) =>
        document(request, offer.installer, { type: 'application/octet-stream' }),
      ),
    ],
  }
}
