import type { ImportRequest } from '@common/wire/import-row'
import { userKeys } from '@common/browser-user'
import { parseRecord } from '@common/record-text'
import { store } from '@/lib/store'
import type { Row } from '../host'
import type { FileColumn } from './import-table'

/** The columns of a file in their order. Some servers send a list, others a record. */
export type FileColumns = FileColumn[] | Record<string, FileColumn>

/** An import whose save was asked for and not answered yet: the server goes on with it when the save comes again. */
export interface UnfinishedImport {
  key: string
  request: ImportRequest
  /** For the rows that come back. */
  columns: FileColumns
  fields: Row[]
}

// Not only for this page: it may be closed or loaded anew before the answer comes.
const keyOf = (model: string) => `unfinishedimport_${store.get(userKeys.user)}_${model}`

export function unfinishedImport(model: string): UnfinishedImport | undefined {
  const kept = store.get(keyOf(model))
  return kept ? (parseRecord(kept) as UnfinishedImport) : undefined
}

/** Without the rows, which the server has by then. */
export function keepUnfinished(unfinished: UnfinishedImport): void {
  const request = { ...unfinished.request, data: '[]' }
  try {
    store.set(keyOf(request.vo), { ...unfinished, request })
  } catch {
    // The browser is full: then only this page can go on with it.
  }
}

export function forgetUnfinished({ key, request: { vo } }: UnfinishedImport): void {
  if (unfinishedImport(vo)?.key === key) localStorage.removeItem(keyOf(vo))
}
