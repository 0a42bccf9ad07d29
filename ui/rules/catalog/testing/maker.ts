// Both sides that the page talks to, in memory: the maker's service over `fetch`, and the native side that verified
// what it hands over.
import { vi } from 'vitest'
import { fakeNative } from '../../../bridge/testing/native'
import type { Catalog } from './documents'

export const serveCatalog = (first: Catalog) => {
  const maker = {
    catalog: first,
    /** Returns instead of the display index. */
    answer: undefined as ((request?: RequestInit) => Response) | undefined,
    /** Fails the next calls of the native side. */
    refusals: [] as { code: string; message: string }[],
    fetched: 0,
    publicationCalls: 0,
  }
  const verified = () => {
    const refusal = maker.refusals.shift()
    if (refusal) throw refusal
    return { catalogUrl: maker.catalog.indexUrl, trust: maker.catalog.trust }
  }
  fakeNative({
    fetch_creator_catalog_index: () => ({ ...verified(), catalogJson: maker.catalog.compactText }),
    fetch_creator_publication: ({ publicationId }: { publicationId: string }) => {
      const answer = { ...verified(), publicationJson: maker.catalog.publications.get(publicationId) }
      maker.publicationCalls++
      return answer
    },
  })
  vi.stubGlobal('location', { href: 'talvena://localhost/' })
  vi.stubGlobal('fetch', async (_: string, request?: RequestInit) => {
    maker.fetched++
    return maker.answer?.(request) ?? Response.json(maker.catalog.display)
  })
  return maker
}
