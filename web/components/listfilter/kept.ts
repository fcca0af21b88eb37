import { keptFilterKey } from '@common/browser-user'
import { store } from '@/lib/store'
import type { ListFilter } from './list-filter'

/** "quick": the quick search; "rows": the advanced conditions; "fields": the solution used last, with its values. */
type Subject = 'quick' | 'rows' | 'fields'

/** Lists of other forms may have the same name, and one browser serves several people. */
function keyOf({ form, gridinfo }: ListFilter, subject: Subject): string {
  return keptFilterKey(subject, form.loginInfo.loginCode, form.formid, gridinfo?.name ?? '')
}

/** Names the filtered list to the server, which keeps solutions and sets for it. */
export const listOf = ({ form, gridinfo }: ListFilter) => ({
  gridkey: gridinfo?.key ?? '',
  formid: form.formid,
})

/** What a filter has kept in this browser; nothing when it can't be read. */
export function readKept(filter: ListFilter, subject: Subject): unknown {
  try {
    return JSON.parse(store.get(keyOf(filter, subject)) || 'null') ?? undefined
  } catch {
    return undefined
  }
}

export function keep(filter: ListFilter, subject: Subject, value: object): void {
  store.set(keyOf(filter, subject), value)
}
