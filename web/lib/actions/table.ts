/** The actions that send their caller's values and hand the answer back. Every name here is known to scripts. */
import type { Params } from '@common/operations'
import { calling, replying, responding, withCode } from './call'

/**
 * Packs the value into one text field: `{ a: 1 }` is sent as `data: '{"a":1}'`. A value that
 * refers to itself throws here, before anything is sent.
 */
const withText = (data: unknown) => ({ data: JSON.stringify(data) })

export const doResponse = calling('execrespone', withCode('rescode'))
export const doResponse1 = calling('execrespone1', withCode('rescode'))
/**
 * Asks for the same operation as `doResponse`, but gives a promise of the reply instead of taking
 * a callback.
 */
export const doResponseAsync = replying('execrespone', withCode('rescode'))
export const doResponse1Async = replying('execrespone1', withCode('rescode'))
export const doCompute = calling('docompute', withCode('code'))

export const callWebApi = calling('callwebapi', withText)
export const callWebApiAsync = responding('callwebapi', withText)
/**
 * `para` goes into the request as it is, not as text like the data of `callWebApi`.
 */
export const reflect = calling(
  'exreflection',
  (assembly: string, classname: string, method: string, para: unknown) => ({
    assembly,
    classname,
    method,
    para,
  }),
)

/**
 * Takes one object, where its neighbours take separate arguments. Other fields of that object are
 * not sent.
 */
export const qichacha = calling('sysrun_qichacha', ({ path, keyval }: { path: string; keyval: string }) => ({
  path,
  keyval,
}))
export const getInvoiceCheckInfo = calling('getinvoiceveryinfo', (inv_key: string) => ({ inv_key }))
export const VerifyInvoice = calling('verifyinvoice', (inv_key: string) => ({ inv_key }))

export const getFormulaParaInfo = calling('sysrun_formulaparainfo', (classcode: string) => ({ classcode }))
export const getFormulaParaInfoAsync = replying('sysrun_formulaparainfo', (classcode: string) => ({
  classcode,
}))
export const connTest = responding('sysrun_conntest', (connstr: string, dbtype: string) => ({
  connstr,
  dbtype,
}))
/**
 * The caller's own keys become the fields of the request.
 */
export const ftpConnect = calling('testftp', (params: Params) => params)

export const resetAuthData = calling('sysrun_authset', () => ({}))
export const menuLog = calling('sysrun_menulog', (menucode: string) => ({ menucode }))
