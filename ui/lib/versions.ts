// A piece counts as its leading integer, so that "10-beta" is 10 and "beta" is 0.
const pieces = (version: string) => version.split('.').map((piece) => Number.parseInt(piece, 10) || 0)

export const compareVersions = (a: string, b: string): -1 | 0 | 1 => {
  const [left, right] = [pieces(a), pieces(b)]
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  return 0
}
