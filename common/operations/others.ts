import { get, post } from './way'

/** Scripts may call them: other servers of the platform know them. */
export const otherOperations = {
  datacoreflow_run: post(),
  environment: post(),
  recmaildata1: get(),
  sysrun_addvouher: get(),
  sysrun_delusertmp: get(),
  sysrun_formstate: post(),
  sysrun_getfavmenu: post(),
  sysrun_getlang: post(),
  sysrun_getusefulmenu: post(),
  sysrun_getusergroup: post(),
  sysrun_precision: get({ typeid: false }),
  sysrun_refertree: post({ calledBy: 'refertree', inAddress: ['typeid'], plain: true }),
  sysrun_saveformat: post(),
  sysrun_tbcheck: post(),
}
