import { addressPart } from '../address-part'
import { accountOperations } from './accounts'
import type { HttpMethod, Params, Way } from './way'

export type { HttpMethod, Params }

const operations = {
  ...accountOperations,
}

type Operations = typeof operations
export type OperationName = keyof Operations

type TypesOf<Name extends OperationName> =
  Operations[Name] extends Way<infer Sends, infer Answer> ? [Sends, Answer] : never
/** What an operation takes. */
export type Sends<Name extends OperationName> = TypesOf<Name>[0]
/** What is answered, refusals included. */
export type Answer<Name extends OperationName> = TypesOf<Name>[1]

export interface OperationEntry {
  method: HttpMethod
  /** What follows the operation's address, from the parameter values as the caller gave them. */
  query: (params: Params) => string
}

/** Operations whose server-side name differs, or whose query carries values. */
const withOwnQuery: Record<string, OperationEntry> = {
  design_datamodel: { method: 'get', query: () => '?type=sysdesign_datamodel' },
  exreflection: { method: 'post', query: () => '?type=reflection&typeid=' },
  sysrun_getvolistdata: {
    method: 'post',
    query: ({ typeid, listkey }) =>
      `?type=listdata&typeid=${addressPart(typeid)}&listkey=${addressPart(listkey)}`,
  },
  sysrun_getreferdata: {
    method: 'post',
    query: ({ typeid }) => `?type=referdata1&typeid=${addressPart(typeid)}`,
  },
  sysrun_refertree: {
    method: 'post',
    query: ({ typeid }) => `?type=refertree&typeid=${addressPart(typeid)}`,
  },
}

const groups: { method: HttpMethod; typeid: boolean; names: string }[] = [
  {
    method: 'post',
    typeid: true,
    names: `
    callwebapi datacoreflow_run delmail delmail1 delmysent docompute editflow environment execrespone
    execrespone1 getappmenulist1 referdata saveflowmsg savemail  savetemp savetmp sendmail
    setmsgcardread sysdesign_refercheck sysrun_approveread sysrun_backveryvoucher sysrun_builddoc
    sysrun_commitform sysrun_computeflowmap sysrun_conninfo sysrun_conntest sysrun_copyform
    sysrun_delbatchcolalias sysrun_deldatatag sysrun_deletemailaccount sysrun_deletetempdata
    sysrun_deletevo sysrun_delfiltersolution sysrun_doccompare sysrun_editform sysrun_entity
    sysrun_flowcommit sysrun_flowgetback sysrun_flowvery sysrun_formstate sysrun_formulaparainfo
    sysrun_getbatchcolalias sysrun_getcodedemo sysrun_getcomment sysrun_getcorpid sysrun_getcount
    sysrun_getcountperson sysrun_getcss sysrun_getdataitems sysrun_getdatatag sysrun_getdocid
    sysrun_getfavmenu sysrun_getfiltersolution sysrun_getfiltersolution1 sysrun_getfiltersolutionbykey
    sysrun_getflowdata sysrun_getflowmap sysrun_getformbymodel sysrun_getgroup sysrun_getheadhiddenfield
    sysrun_getlang sysrun_getlangver sysrun_getmailaccount sysrun_getmystore sysrun_getmywork
    sysrun_getposition sysrun_getpro sysrun_getruleflow sysrun_getschedule sysrun_getusefulmenu
    sysrun_getusergroup sysrun_getvofields sysrun_getvofields1 sysrun_getwxinfo sysrun_hidwebmsg
    sysrun_jsconfig sysrun_jwspdata sysrun_loadtempdata  sysrun_menufav sysrun_menulog
     sysrun_printmodeldata sysrun_processflowpub sysrun_processpub sysrun_pubflowdata
     sysrun_savecirculate sysrun_savecodedemo sysrun_savecomment sysrun_savecommentapprove
    sysrun_savecount sysrun_savecss sysrun_savedatatag sysrun_savefiltersolution sysrun_saveflowcheck
    sysrun_saveflowdata sysrun_saveflowmap sysrun_saveflowredirect sysrun_saveformat
    sysrun_saveheadhiddenfield sysrun_savemailaccount Sysrun_savemddata 
    sysrun_savemystore sysrun_saveprintvoucherkey sysrun_savepro sysrun_saveprodata sysrun_saveproflowdata
    sysrun_saveruleflow sysrun_saveschedule sysrun_savetempdata sysrun_saveusertmp sysrun_support
    sysrun_supportcount sysrun_tbcheck sysrun_testflowmap sysrun_testmailaccount sysrun_tzdata
    sysrun_unreamsgcount sysrun_userdefdata sysrun_volog sysrun_vouchermeta testftp userdefexport
    userdefexportdown vue_delformpara vue_getformpara vue_getmainform vue_saveformpara vue_savemainform`,
  },
  {
    method: 'get',
    typeid: true,
    names: `
    appimg dataCore_nodedata datacore_schema datacore_test downatt getinvoiceveryinfo gettmp logindate
    maildata maildata1 myaccount mycontact mydel mydraft myrec mysent person  recmail recmaildata
    recmaildata1 sysrun_addvouher sysrun_authset  sysrun_checkvodocument sysrun_date
    sysrun_deletefile sysrun_delusertmp sysrun_flowholdup sysrun_getapprove sysrun_getdeptreejson
    sysrun_getfiles sysrun_getflowdetail sysrun_getflowlog sysrun_gethistoryflow 
    sysrun_getpersonjson sysrun_getproflow sysrun_getusertmp sysrun_getusertmplist sysrun_getwebmsg
    sysrun_imgmenuinfo   sysrun_menuvalidate sysrun_platmenu
    sysrun_publicfun sysrun_qichacha sysrun_refreshcache sysrun_searchfun sysrun_tableaudit
    sysrun_tasklist sysrun_tovouher sysrun_viewaudit sysrun_viewtext sysrun_vouchervery systime
    verifyinvoice`,
  },
  {
    method: 'post',
    typeid: false,
    names: `
    clearuserdefcolumndata getuserdefcolumndata getuserdeffilter savebatchimportdata
    savebatchImportdatapre saveuserdefcolumndata saveuserdeffilter sysrun_copyvouher
    sysrun_deldatacollection sysrun_getdatalistlist sysrun_getdmlist sysrun_getreferformlist
    sysrun_getreferlist sysrun_getvofieldenum sysrun_savedatacollection sysrun_savevodata
    uploadimportdatacheck vue_savedesignmodel vue_savedesignmodelpart`,
  },
  {
    method: 'get',
    typeid: false,
    names: `
    sysrun_formdata sysrun_formula sysrun_getdatacollection sysrun_getmenu sysrun_getportalpart
    sysrun_precision sysrun_voucherdata vue_getdesignmodel vue_getdesignmodelpart`,
  },
  // These are this client's own: not every server of the platform knows them.
  {
    method: 'post',
    typeid: false,
    names: 'sysrun_getdesigns sysrun_newdesign sysrun_earlieranswer sysrun_calloffupload',
  },
]

const table = new Map(Object.entries(withOwnQuery))
for (const [name, { method, typeid, query }] of Object.entries<Way>(operations)) {
  const usual = `?type=${name}${typeid === false ? '' : '&typeid='}`
  table.set(name, { method, query: query ?? (() => usual) })
}
for (const { method, typeid, names } of groups) {
  for (const name of names.trim().split(/\s+/)) {
    const query = `?type=${name}${typeid ? '&typeid=' : ''}`
    table.set(name, { method, query: () => query })
  }
}

export const operationNames: readonly string[] = [...table.keys()]

export function findOperation(name: string): OperationEntry | undefined {
  return table.get(name)
}

/** The callback form and the promise form differ in one operation, and servers know it. */
export type RequestForm = 'callback' | 'promise'

const plainOperations = new Set(
  'sysrun_getvolistdata sysrun_getreferdata sysrun_refertree referdata docompute saveflowmsg'.split(' '),
)

/** Whether an operation's values travel as they are; all others are encoded. */
export function travelsPlain(name: string, form: RequestForm): boolean {
  return plainOperations.has(name) || (name === 'sysrun_login' && form === 'callback')
}

/** The names under which the server is asked for operations that the client calls otherwise. */
export const wireNames: ReadonlyMap<string, string> = new Map([
  ['sysdesign_datamodel', 'design_datamodel'],
  ['reflection', 'exreflection'],
  ['listdata', 'sysrun_getvolistdata'],
  ['referdata1', 'sysrun_getreferdata'],
  ['refertree', 'sysrun_refertree'],
])
