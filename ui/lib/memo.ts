/** Computes again only when an argument changed (by identity), so that a store selector can answer the same object. */
export const memoizeLast = <Args extends unknown[], Value>(compute: (...args: Args) => Value) => {
  let last: { args: Args; value: Value } | undefined
  return (...args: Args): Value => {
    if (!last?.args.every((arg, index) => Object.is(arg, args[index]))) last = { args, value: compute(...args) }
    return last.value
  }
}
