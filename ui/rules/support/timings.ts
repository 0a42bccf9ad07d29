/** How long the last catalogue loads, descriptions and searches took; for the support report only. */
const metrics = ['catalogue', 'description', 'search'] as const
type TimingMetric = (typeof metrics)[number]

const keptSamples = 40
const samples = new Map<TimingMetric, number[]>()

export const recordTiming = (metric: TimingMetric, milliseconds: number): void => {
  if (!metrics.includes(metric) || !Number.isFinite(milliseconds) || milliseconds < 0) return
  const last = samples.get(metric) ?? []
  samples.set(metric, [...last, Math.round(milliseconds)].slice(-keptSamples))
}

export const timingSummaryLines = (): string[] =>
  [...samples].map(([metric, durations]) => {
    const sorted = durations.toSorted((a, b) => a - b)
    const median = sorted[Math.floor(sorted.length / 2)]
    return `${metric}: n=${sorted.length}; last=${durations.at(-1)} ms; median=${median} ms; max=${sorted.at(-1)} ms`
  })
