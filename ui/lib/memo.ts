/** Computes again only when an argument changed (by identity), so that a store selector can answer the same object. */
export const memoizeLast = <Args extends unknown[], Value>(compute: (...args: Args) => Value) => {
  let last: { args: Args; value: Value } | undefined
  return (...args: Args): Value => {
    if (last?.args.length !== args.length || !last.args.every((arg, index) => Object.is(arg, args[index])))
      last = { args, value: compute(...args) }
    return last.value
  }
}

/** A `memoizeLast` for each first argument, kept for as long as that object lives. */
export const memoizeEach = <Args extends [object, ...unknown[]], Value>(compute: (...args: Args) => Value) => {
  const memos = new WeakMap<object, typeof compute>()
  return (...args: Args): Value => {
    const memo = memos.get(args[0]) ?? memoizeLast(compute)
    memos.set(args[0], memo)
    return memo(...args)
  }
}
