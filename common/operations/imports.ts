/*
 * Types the requests of an import: checking the rows, sending them in pieces, saving them, and
 * looking after column aliases.
 */
import type { OpReply } from '../reply'
import type { ImportFieldsReply } from '../wire/import-fields'
import type { CheckedRows, ImportRequest, SavedRows } from '../wire/import-row'
import { post } from './way'

/**
 * Keys are matched letter by letter and go out as `type`, so the capital in
 * `savebatchImportdatapre` beside `savebatchimportdata` matters.
 */
export const importOperations = {
  uploadimportdatacheck: post<
    { vo: string; formid: string; data: string; colref: string; class: string },
    CheckedRows
  >({ typeid: false }),
  /** The rows of an import, piece by piece before the save that names them by `guid`. */
  savebatchImportdatapre: post<{ vo: string; data: string; guid: string; bfast: string }>({ typeid: false }),
  savebatchimportdata: post<ImportRequest, SavedRows>({ typeid: false }),
  sysrun_getbatchcolalias: post<{ vo: string; flag: string }, OpReply<Record<string, unknown>[]>>(),
  sysrun_delbatchcolalias: post<{ ids: string }>(),
  sysrun_vouchermeta: post<{ formid: string }, ImportFieldsReply>(),
}
