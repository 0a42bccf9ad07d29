// Hydrates what an install needs: the chosen add-ons, then wave by wave the add-ons that they require.
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from './addon'
import { hydrateCatalogAddon } from './hydrate'

const groupSize = 4
export const maxSelectionSize = 128
export const maxSelectionBytes = 32 * 1024 * 1024

type Options = { maxPublications?: number; dependencies?: boolean; isCancelled?: () => boolean }

/** Answers the catalogue with what could be hydrated. Fails when a chosen add-on cannot be hydrated; one that is only required is left out. */
export const hydrateSelection = async (
  roots: readonly CatalogAddon[],
  catalog: readonly CatalogAddon[],
  { maxPublications = maxSelectionSize, dependencies = true, isCancelled = () => false }: Options = {},
): Promise<CatalogAddon[]> => {
  const rootIds = new Set(roots.map(({ id }) => id))
  const catalogById = new Map(catalog.map((addon) => [addon.id, addon]))
  const attempted = new Set<string>()
  const hydrated = new Map<string, CatalogAddon>()
  let bytes = 0

  const stopWhenCancelled = () => {
    if (isCancelled()) throw new Error('cancelled')
  }

  const accept = (addon: CatalogAddon) => {
    const size = addon.catalogEntry?.descriptor.envelopeByteSize ?? 0
    if (bytes + size <= maxSelectionBytes) {
      bytes += size
      hydrated.set(addon.id, addon)
    } else if (rootIds.has(addon.id)) {
      throw new Error(
        translate('Les informations de cette installation sont trop volumineuses. Contactez le support Talvena.'),
      )
    }
  }

  const hydrateGroup = async (group: readonly CatalogAddon[]) => {
    stopWhenCancelled()
    const results = await Promise.allSettled(group.map(hydrateCatalogAddon))
    stopWhenCancelled()
    results.forEach((result, index) => {
      if (result.status === 'fulfilled') accept(result.value)
      else if (rootIds.has(group[index]?.id ?? '')) throw result.reason
    })
  }

  const requiredBy = (addon: CatalogAddon | undefined): CatalogAddon[] =>
    (addon?.package.dependencies ?? [])
      .filter(({ kind, required }) => kind === 'addon' && required)
      .flatMap(({ addonId = '' }) => catalogById.get(addonId) ?? [])

  let wave = [...roots]
  while (wave.length > 0) {
    stopWhenCancelled()
    const byId = new Map(wave.filter(({ id }) => !attempted.has(id)).map((addon) => [addon.id, addon]))
    const left = maxPublications - attempted.size
    if (byId.size > left && [...byId.keys()].some((id) => rootIds.has(id))) {
      throw new Error(translate('Cette sélection est trop volumineuse pour être préparée en une seule fois.'))
    }
    wave = [...byId.values()].slice(0, left)
    for (const { id } of wave) attempted.add(id)
    for (let start = 0; start < wave.length; start += groupSize)
      await hydrateGroup(wave.slice(start, start + groupSize))
    wave = dependencies ? wave.flatMap(({ id }) => requiredBy(hydrated.get(id))) : []
  }

  return catalog.map((addon) => hydrated.get(addon.id) ?? addon)
}
