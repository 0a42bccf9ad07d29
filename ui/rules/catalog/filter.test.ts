import { beforeAll, expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import type { CatalogAddon } from './addon'
import { type CatalogFilters, filterCatalog, noCatalogFilters } from './filter'
import { makeCards } from './testing/addons'

let addons: CatalogAddon[]

beforeAll(async () => {
  setLanguagePreference('fr')
  const changes: Partial<CatalogAddon>[] = [
    { name: 'Élan 10', author: 'Zoé', type: 'aircraft', updatedAt: '2026-01-01' },
    { name: 'élan 9', author: 'Ève', tags: ['neige'], updatedAt: 'some day' },
    {
      name: 'Fjord',
      author: 'abel',
      compatibility: ['msfs-2020'],
      summary: 'Au-dessus_des crêtes d’Ossau',
      updatedAt: '2026-05-01',
    },
  ]
  addons = (await makeCards({}, {}, {})).map((addon, index) => ({ ...addon, ...changes[index] }))
})

test.each<[Partial<CatalogFilters>, string]>([
  [{}, 'Élan 10, élan 9, Fjord'],
  [{ query: 'ela' }, 'Élan 10, élan 9'],
  [{ query: '  ÉLAN   zoe ' }, 'Élan 10'],
  [{ query: 'dessus des crete' }, 'Fjord'],
  [{ query: "d'ossau" }, 'Fjord'],
  [{ query: 'microsoft flight simulator 2020' }, 'Fjord'],
  [{ query: 'msfs-2024' }, 'Élan 10, élan 9'],
  [{ query: 'nothing' }, ''],
  [{ type: 'aircraft' }, 'Élan 10'],
  [{ simulator: 'msfs-2020' }, 'Fjord'],
  [{ feature: 'neige' }, 'élan 9'],
  [{ savedOnly: true }, 'Fjord'],
  [{ sort: 'newest' }, 'Fjord, Élan 10, élan 9'],
  [{ sort: 'name' }, 'élan 9, Élan 10, Fjord'],
  [{ sort: 'author', query: 'a' }, 'Fjord, élan 9, Élan 10'],
])('%j finds %s', (filters, names) => {
  const found = filterCatalog(addons, { ...noCatalogFilters, ...filters }, new Set([addons[2]?.id ?? '']))
  expect(found.map(({ name }) => name).join(', ')).toBe(names)
})

test('a hydrated add-on takes its card’s place in the order', () => {
  const byName = { ...noCatalogFilters, sort: 'name' } as const
  filterCatalog(addons, byName)
  const changed = addons.map((addon, index) => (index === 1 ? { ...addon } : addon))
  expect(filterCatalog(changed, byName)[0]).toBe(changed[1])
})

test('a new catalogue with new dates has a new order', () => {
  const newest = { ...noCatalogFilters, sort: 'newest' } as const
  filterCatalog(addons, newest)
  const renewed = addons.map((addon, index) => ({ ...addon, updatedAt: `2026-0${index + 1}-01` }))
  expect(filterCatalog(renewed, newest).map(({ name }) => name)).toEqual(['Fjord', 'élan 9', 'Élan 10'])
})

test('typing on narrows what was found, and taking a letter back widens it', () => {
  const names = (query: string, change: Partial<CatalogFilters> = {}) =>
    filterCatalog(addons, { ...noCatalogFilters, ...change, query }).map(({ name }) => name)
  expect(names('e').length).toBe(3)
  expect(names('ela')).toEqual(['Élan 10', 'élan 9'])
  expect(names('ela', { simulator: 'msfs-2020' })).toEqual([])
  expect(names('elan 9')).toEqual(['élan 9'])
  expect(names('elan')).toEqual(['Élan 10', 'élan 9'])
})
