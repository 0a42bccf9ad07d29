/** Drops late answers: take `next()` before a call, and use its answer only while `isCurrent` says so. */
export class Generation {
  #current = 0

  next(): number {
    return ++this.#current
  }

  isCurrent(generation: number): boolean {
    return generation === this.#current
  }
}
