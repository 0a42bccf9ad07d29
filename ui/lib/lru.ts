/** Keeps the most recently used entries, within a number of items, a total size and (optionally) an age. */
export class LruCache<Value> {
  readonly #entries = new Map<string, { value: Value; bytes: number; storedAt: number }>()
  #bytes = 0

  constructor(
    readonly maxItems: number,
    readonly maxBytes = Infinity,
    readonly maxAgeMs = Infinity,
  ) {}

  get(key: string): Value | undefined {
    const entry = this.#entries.get(key)
    if (!entry) return undefined
    this.#entries.delete(key)
    if (Date.now() - entry.storedAt >= this.maxAgeMs) {
      this.#bytes -= entry.bytes
      return undefined
    }
    this.#entries.set(key, entry)
    return entry.value
  }

  set(key: string, value: Value, bytes = 0): void {
    this.delete(key)
    this.#entries.set(key, { value, bytes, storedAt: Date.now() })
    this.#bytes += bytes
    for (const oldest of this.#entries.keys()) {
      if (this.#entries.size <= this.maxItems && this.#bytes <= this.maxBytes) break
      this.delete(oldest)
    }
  }

  delete(key: string): void {
    this.#bytes -= this.#entries.get(key)?.bytes ?? 0
    this.#entries.delete(key)
  }
}
