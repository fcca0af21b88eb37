import { get, post } from './way'

export const outsideOperations = {
  callwebapi: post<{ data: string }>(),
  execrespone: post<{ rescode: string }>(),
  execrespone1: post<{ rescode: string }>(),
  getinvoiceveryinfo: get<{ inv_key: string }>(),
  sysrun_conntest: post<{ connstr: string; dbtype: string }>(),
  sysrun_formulaparainfo: post<{ classcode: string }>(),
  sysrun_getcorpid: post<{ fw?: string }>(),
  sysrun_getwxinfo: post<{ url: string; mtype: string; code: string; agentid: string; fw?: string }>(),
  sysrun_jsconfig: post<{ url: string; mtype: string; agentid: string; fw: string }>(),
  sysrun_qichacha: get<{ path: string; keyval: string }>(),
  testftp: post(),
  verifyinvoice: get<{ inv_key: string }>(),
}
