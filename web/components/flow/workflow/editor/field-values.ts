import { parseRecord } from '@common/record-text'
import type { FieldChoice } from '@common/wire/form'
import { accepted, callOperation } from '@/lib/request/operation'

/** What the fields of a model can hold, asked for once for each of them. */
export function createFieldValues(voucherno: string) {
  const known = new Map<string, Promise<FieldChoice[]>>()
  return (table: string, field: string): Promise<FieldChoice[]> => {
    const key = `${table}.${field}`
    const found =
      known.get(key) ??
      callOperation('sysrun_getvofieldenum', { vo: voucherno, table, field, held: '1' })
        .then((reply) => parseRecord<FieldChoice[]>(accepted(reply)))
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
