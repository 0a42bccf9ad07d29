/** At most `limit` jobs at once; further ones wait in arrival order. */
export class Gate {
  #running = 0
  readonly #waiting: (() => void)[] = []

  constructor(readonly limit: number) {}

  get running(): number {
    return this.#running
  }

  async run<Answer>(job: () => Promise<Answer>): Promise<Answer> {
    if (this.#running < this.limit) this.#running++
    else await new Promise<void>((start) => this.#waiting.push(start))
    try {
      return await job()
    } finally {
      const next = this.#waiting.shift()
      if (next)
        next() // hands its place over
      else this.#running--
    }
  }
}

/** Callers that ask for the same key while a job runs share its outcome. */
export const shareRunning = <Answer>() => {
  const running = new Map<string, Promise<Answer>>()
  return (key: string, job: () => Promise<Answer>): Promise<Answer> => {
    const shared = running.get(key)
    if (shared) return shared
    const started = job().finally(() => running.delete(key))
    running.set(key, started)
    return started
  }
}
