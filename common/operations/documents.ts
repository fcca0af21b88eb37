import { get, post } from './way'

export const documentOperations = {
  sysrun_builddoc: post<{ keyid: string; tempid: string; path: string }>(),
  sysrun_checkvodocument: get<{ key: string; vo: string; f: string; editor: string }>(),
  sysrun_doccompare: post<{ fromdoc: string; todoc: string }>(),
  sysrun_getdocid: post<{ path: string; filename: string }>(),
}
