// One version of an add-on of the world: its identities, and what the add-on leaves out.

import { uuid } from './identity.mjs'

export const release = (addon, version = addon.version) => ({
  region: '',
  tags: [],
  dependencies: [],
  conflicts: [],
  folders: [{ folder: addon.slug, size: addon.size }],
  ...addon,
  version,
  addonId: uuid('add-on', addon.slug),
  addonVersionId: uuid('version', addon.slug, version),
  publicationId: uuid('publication', addon.slug, version),
})
