// A JSON merge patch (RFC 7396): the given members replace, null removes.

const isObject = (value) => value !== null && typeof value === 'object' && !Array.isArray(value)

export function merge(value, changes) {
  if (!isObject(changes)) return changes
  const merged = isObject(value) ? { ...value } : {}
  for (const [name, change] of Object.entries(changes)) {
    if (change === null) delete merged[name]
    else merged[name] = merge(merged[name], change)
  }
  return merged
}
