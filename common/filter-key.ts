export interface FilterKey {
  field: string
  /** That of a data set. */
  code: string
}

/** A filter's key is a field, "_" and the code of a data set. Both may hold "_", so the longest code counts that ends the key. */
export function splitFilterKey(key: string, codes: Iterable<string>): FilterKey | undefined {
  const ending = [...codes].filter((code) => code && key.endsWith(`_${code}`))
  const [code] = ending.sort((a, b) => b.length - a.length)
  const field = code && key.slice(0, -code.length - 1)
  return field ? { field, code } : undefined
}
