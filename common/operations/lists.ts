import { post } from './way'

export const listOperations = {
  referdata: post<{ query: string; where: string; reftype: string; limit: number }>({ plain: true }),
  sysdesign_refercheck: post<{
    refertype: string
    field: string
    val: string
    con: string
    reffields: string
  }>(),
  sysrun_getreferdata: post({ calledBy: 'referdata1', inAddress: ['typeid'], plain: true }),
  sysrun_getvolistdata: post({ calledBy: 'listdata', inAddress: ['typeid', 'listkey'], plain: true }),
  sysrun_printmodeldata: post<{ vo: string; listkey?: string; printkey?: string }>(),
  Sysrun_savemddata: post<{ guid: string; cols?: string; data: string }>(),
  sysrun_saveprintvoucherkey: post<{
    formid?: string
    shownfields?: string
    columnwords?: string
    listkey: string
    printkey: string
  }>(),
  sysrun_userdefdata: post<{
    start?: number
    limit?: number
    sort?: string
    formid: string
    dscode: string
    params: string
  }>(),
  userdefexport: post<{ rescode: string }>(),
  userdefexportdown: post(),
}
