import { markRaw } from 'vue'
import { isOn } from '@common/design'
import { parseRecord } from '@common/record-text'
import type { DataSetDefinition } from '@common/wire/data-set'
import { copyObject } from '@/lib/format/text'
import { accepted, callOperation } from '@/lib/request/operation'

export async function askDefinitions(formid: string): Promise<DataSetDefinition[]> {
  const reply = accepted(await callOperation('sysrun_getdatacollection', { formid }))
  return parseRecord<DataSetDefinition[]>(reply.result || '[]')
}

export function newDefinition(formid: string): DataSetDefinition {
  return {
    formid,
    id: '',
    cdscode: '',
    ctype: 'ajax',
    bnotautoload: false,
    creturntype: 'array',
    cjsonurl: '',
    cmethod: 'post',
    creqtype: '',
    cparams: '{}',
    cscript: '',
    basyncfun: false,
    cvoucherno: '',
    clistcode: '',
    crefertype: '',
    cconncode: '',
    csql: '',
    testresult: '',
  }
}

/** A stored definition as the edit dialog takes it. */
export function editedCopy(row: DataSetDefinition): DataSetDefinition {
  const { testresult, ...settings } = row
  return {
    ...copyObject(settings as DataSetDefinition),
    bnotautoload: isOn(row.bnotautoload),
    ...(testresult !== undefined && { testresult: keptResult(testresult) }),
  }
}

/** Results may be long, and nobody edits them. */
export const keptResult = (result: unknown): unknown =>
  typeof result === 'object' && result !== null ? markRaw(result) : result

/** Types whose parameters are a record start with an empty one. */
export function completeType(draft: DataSetDefinition): void {
  if (['ajax', 'script', 'userdef'].includes(draft.ctype)) draft.cparams ||= '{}'
}

const outsideCall = `{
  method: 'post',
  posttype: 'form',
  url: '',
  formdata: {
    flowcode: 'aaa11'
  },
  urlpara: {
    para: 'p1'
  }
}`

/** "3td" describes the whole call in the parameters, so either kind starts with its own. */
export function takeRequestType(draft: DataSetDefinition): void {
  draft.cparams = draft.creqtype === '3td' ? outsideCall : '{}'
}
