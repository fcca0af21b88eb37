import { say } from '@common/sentence'
import { alertBox } from '../messages'
import { callOperation } from '../request/operation'
import { ask } from './ask'
import { mobile } from './mobile'

/** Fetches the company's ids in the messaging platforms unless the page has them; false when the server refuses. */
export async function knowCorporation(params: { fw?: string } = {}): Promise<boolean> {
  const known = mobile()
  if (known.wxcorpid && known.ddcorpid) return true
  const answer = await ask(callOperation('sysrun_getcorpid', params))
  if (answer.failure !== undefined) {
    void alertBox(say`获取corpid错误:${answer.failure}`)
    return false
  }
  known.wxcorpid = answer.result.wxcorpid ?? ''
  known.ddcorpid = answer.result.ddcorpid ?? ''
  known.appid = answer.result.appid ?? ''
  return true
}
