// One version of an add-on, with its ids and the defaults of its optional members.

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
