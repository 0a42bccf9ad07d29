// The order in which add-ons and the add-ons that they require are installed: dependencies first.
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../catalog/addon'
import type { Dependency } from '../catalog/install-contract'
import type { Diagnostic } from './install-plan'

type Order = { orderedAddons: CatalogAddon[]; addedDependencyIds: string[]; diagnostics: Diagnostic[] }

/** What cannot be had is only reported: a dependency never keeps its add-on from being installed. */
export const orderDependencies = ({
  addons,
  catalog,
  installed,
}: {
  addons: readonly CatalogAddon[]
  catalog: readonly CatalogAddon[]
  installed: { has: (addonId: string) => boolean }
}): Order => {
  const catalogById = new Map(catalog.map((addon) => [addon.id, addon]))
  const asked = new Set(addons.map(({ id }) => id))
  const added = new Set<string>()
  const ordered = new Map<string, CatalogAddon>()
  const diagnostics: Diagnostic[] = []

  const warn = (id: string, label: string, message: string, plainLabel: string, plain: string) =>
    diagnostics.push({ id, severity: 'warning', label, message, display: { label: plainLabel, message: plain } })

  const warnMissing = (kind: 'missing' | 'uninstallable', addon: CatalogAddon, dependency: Dependency) =>
    warn(
      `dependency-${kind}-${addon.id}-${dependency.addonId}`,
      dependency.label,
      kind === 'missing'
        ? translate('Dependance Talvena requise introuvable dans le catalogue.')
        : translate('Dependance Talvena presente au catalogue mais sans archive installable.'),
      dependency.label,
      translate(
        'Cet add-on est indiqué comme nécessaire par l’auteur. Son installation est indisponible pour le moment ; vous pouvez continuer avec l’add-on choisi.',
      ),
    )

  const visit = (addon: CatalogAddon, path: readonly string[]): void => {
    if (ordered.has(addon.id)) return
    if (path.includes(addon.id)) {
      warn(
        `dependency-cycle-${addon.id}`,
        translate('Dependances'),
        `${translate('Cycle detecte : ')}${[...path, addon.id].join(' -> ')}.`,
        translate('Éléments associés'),
        translate('L’ordre des éléments associés n’a pas pu être déterminé. Vous pouvez continuer l’installation.'),
      )
      return
    }
    for (const dependency of addon.package.dependencies) {
      const { kind, required, addonId } = dependency
      if (kind !== 'addon' || !required || !addonId || installed.has(addonId)) continue
      const needed = catalogById.get(addonId)
      if (!needed) warnMissing('missing', addon, dependency)
      else if (!needed.package.downloadUrl || !needed.package.sha256) warnMissing('uninstallable', addon, dependency)
      else {
        if (!asked.has(addonId)) added.add(addonId)
        visit(needed, [...path, addon.id])
      }
    }
    ordered.set(addon.id, addon)
  }

  for (const addon of addons) visit(addon, [])
  return { orderedAddons: [...ordered.values()], addedDependencyIds: [...added], diagnostics }
}
