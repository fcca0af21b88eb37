import { asText } from '@common/heard'
import type { DataSetDefinition } from '@common/wire/data-set'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import { askAddress } from '@/lib/actions/data-sets'
import { alertBox } from '@/lib/messages'
import { failureText, failureWords } from '@/lib/request/failure'
import { Refusal } from '@/lib/request/operation'
import { compileScript } from '@/lib/scripts/compile'
import { scriptScope } from '@/lib/scripts/library'
import { tellFailure } from '@/lib/tell-failure'

/** Loads a data set once as it is being written. Nothing when there is no result; what failed is told unless given up. */
export async function testRun(
  draft: DataSetDefinition,
  isGivenUp: () => boolean,
): Promise<{ result: unknown } | undefined> {
  const run = draft.ctype === 'ajax' ? runRequest : runScript
  try {
    const answer = await run(draft)
    const isRefusal = draft.ctype === 'ajax' && isRefused(answer?.result) && !isGivenUp()
    if (isRefusal) tellFailure(new Refusal(answer?.result as OpReply))
    return answer
  } catch (error) {
    if (isGivenUp()) return undefined
    if (draft.ctype === 'ajax') tellFailure(error)
    else void alertBox(failureText(error))
    return undefined
  }
}

/** The reply as it comes: the data set's script, which makes data of it, is being written by it. */
async function runRequest(draft: DataSetDefinition): Promise<{ result: unknown } | undefined> {
  const { cdscode, cjsonurl = '', cjsonurl1 = '', cmethod = '', creqtype = '' } = draft
  if (!creqtype && !cjsonurl) {
    void alertBox('请填写请求地址')
    return undefined
  }
  let params: unknown
  try {
    params = paramsOf(draft)
  } catch {
    return undefined
  }
  const request = { name: cdscode, url: cjsonurl, url1: cjsonurl1, method: cmethod, reqtype: creqtype }
  return { result: await askAddress(request, params) }
}

async function runScript(draft: DataSetDefinition): Promise<{ result: unknown }> {
  let params: unknown
  try {
    params = paramsOf(draft)
  } catch (error) {
    throw new Error(asText(say`请求参数有误：${failureWords(error)}`), { cause: error })
  }
  const fail = (error: unknown) => {
    throw error
  }
  const script = compileScript({
    owner: '数据集',
    name: draft.cdscode,
    params: ['para'],
    body: draft.cscript ?? '',
    async: true,
    host: scriptScope({ getDsConfig }),
    onCompileError: fail,
    onError: fail,
  })
  // It is stored with the definition, so it has to be plain data.
  const text = JSON.stringify(await script?.(params)) as string | undefined
  return { result: text === undefined ? '' : JSON.parse(text) }
}

const paramsOf = ({ cparams }: DataSetDefinition): unknown => (cparams ? parseRecord(cparams) : {})

/** Scripts find the configuration of a form's data sets by it; here there is no form. */
function getDsConfig(code: string): null {
  void alertBox(say`数据集${code}不存在`)
  return null
}
