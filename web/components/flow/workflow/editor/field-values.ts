import { accepted, callOperation } from '@/lib/request/operation'

/** A value as records hold it and as people know it. */
export interface HeldValue {
  code: string
  name: string
}

/** What the fields of a model can hold, asked for once for each of them. */
export function createFieldValues(voucherno: string) {
  const known = new Map<string, Promise<HeldValue[]>>()
  return (table: string, field: string): Promise<HeldValue[]> => {
    const key = `${table}.${field}`
    const found =
      known.get(key) ??
      callOperation<HeldValue[]>('sysrun_getvofieldenum', { vo: voucherno, table, field, held: '1' })
        .then(accepted)
        .catch((error: unknown) => {
          // The value can be typed all the same.
          console.error(error)
          known.delete(key)
          return []
        })
    known.set(key, found)
    return found
  }
}
