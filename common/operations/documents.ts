/*
 * Types the calls that build, find, check and compare documents; two of them answer a
 * `KnownDocument`, the other two a text.
 */
import type { OpReply } from '../reply'
import { get, post } from './way'

/** What the server knows of a document at the service. */
export interface KnownDocument {
  appid: string
  docid: string
  basepath: string
  /**
   * May be missing, as may `doctype`, so a reader has to cope without them.
   */
  filename?: string
  doctype?: string
}

export const documentOperations = {
  sysrun_builddoc: post<
    { keyid: string; tempid: string; path: unknown; formid?: string | undefined },
    OpReply<KnownDocument>
  >(),
  sysrun_getdocid: post<{ path: unknown; filename: unknown }, OpReply<KnownDocument>>(),
  sysrun_checkvodocument: get<{ key: string; vo: string; f: unknown; editor: string }, OpReply<string>>(),
  sysrun_doccompare: post<{ fromdoc: string; todoc: string }, OpReply<string>>(),
}
