import { post } from './way'

export const importOperations = {
  savebatchimportdata: post<{ vo: string; data: string }>({ typeid: false }),
  savebatchImportdatapre: post<{ vo: string; data: string; guid: string; bfast: string }>({ typeid: false }),
  sysrun_delbatchcolalias: post<{ ids: string }>(),
  sysrun_getbatchcolalias: post<{ vo: string; flag: string }>(),
  sysrun_vouchermeta: post<{ formid: string }>(),
  uploadimportdatacheck: post<{ vo: string; formid: string; data: string; colref: string; class: string }>({
    typeid: false,
  }),
}
