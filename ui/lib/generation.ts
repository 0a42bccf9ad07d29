/** Drops late answers: take `next()` before a call, and use its answer only while `isCurrent` says so. */
export class Generation {
  #current = 0

  /** For a call that newer ones supersede, but that supersedes none itself. */
  get current(): number {
    return this.#current
  }

  next(): number {
    return ++this.#current
  }

  isCurrent(generation: number): boolean {
    return generation === this.#current
  }
}
