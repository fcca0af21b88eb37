/** The distinct values of a list, in their order. */
export function unique<Value>(list: Iterable<Value>): Value[] {
  return [...new Set(list)]
}
