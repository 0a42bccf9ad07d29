// Both sides that the page talks to, in memory: the maker's service over `fetch`, and the native side that verified
// what it hands over.
import { vi } from 'vitest'
import type { Catalog } from './documents'

type Call = { command: string; args: { request: { catalogUrl?: string; publicationId?: string } } }

export const serveCatalog = (first: Catalog) => {
  const maker = {
    catalog: first,
    /** Returns instead of the display index. */
    answer: undefined as (() => Response) | undefined,
    /** Fails the next calls of the native side. */
    refusals: [] as { code: string; message: string }[],
    fetched: 0,
    publicationCalls: 0,
  }
  const native = ({ command, args }: Call) => {
    const refusal = maker.refusals.shift()
    if (refusal) return { error: refusal }
    const { compactText, indexUrl, publications, trust } = maker.catalog
    if (command === 'fetch_creator_catalog_index')
      return { ok: { catalogJson: compactText, catalogUrl: indexUrl, trust } }
    maker.publicationCalls++
    const publicationJson = publications.get(args.request.publicationId ?? '')
    return { ok: { publicationJson, catalogUrl: indexUrl, trust } }
  }
  const postMessage = async (call: string) => JSON.stringify(native(JSON.parse(call)))
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('webkit', { messageHandlers: { hub: { postMessage } } })
  vi.stubGlobal('location', { href: 'talvena://localhost/' })
  vi.stubGlobal('fetch', async () => {
    maker.fetched++
    return maker.answer?.() ?? Response.json(maker.catalog.display)
  })
  return maker
}
