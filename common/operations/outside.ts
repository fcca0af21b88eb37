import type { OpReply } from '../reply'
import type { Corporation, PlatformSignOn, Signature } from '../wire/platform'
import { get, post } from './way'

/** A page that a messaging platform is to serve. */
interface PageOf {
  url: string
  mtype: string
  agentid: string
  fw?: string
}

export const outsideOperations = {
  callwebapi: post<{ data: string }>(),
  execrespone: post<{ rescode: string }>(),
  execrespone1: post<{ rescode: string }>(),
  getinvoiceveryinfo: get<{ inv_key: string }>(),
  sysrun_conntest: post<{ connstr: string; dbtype: string }>(),
  sysrun_formulaparainfo: post<{ classcode: string }>(),
  sysrun_getcorpid: post<{ fw?: string }, OpReply<Corporation>>(),
  sysrun_getwxinfo: post<PageOf & { code: string | null }, OpReply<PlatformSignOn>>(),
  sysrun_jsconfig: post<PageOf, OpReply<Signature>>(),
  sysrun_qichacha: get<{ path: string; keyval: string }>(),
  testftp: post(),
  verifyinvoice: get<{ inv_key: string }>(),
}
