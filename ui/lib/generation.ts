/** Drops late answers: take `next()` before a call, and use its answer only while `isCurrent` says so. */
export class Generation {
  #current = 0

  /** For a call that gives way to newer ones without being one itself. */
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
