import { say } from '@common/sentence'
import { decode } from '../encoding'
import { toast } from '../messages'

/**
 * The parameters that a form is opened with by an address. `sys_para` holds a whole record of them in encoded form;
 * those that stand in the query by themselves win.
 */
export function openingParameters(query: Record<string, unknown>): Record<string, unknown> {
  return { ...packed(query.sys_para), ...query }
}

function packed(parameters: unknown): object | undefined {
  if (!parameters) return undefined
  try {
    // The phone app escapes it twice, and the router has undone that once.
    return JSON.parse(decode(decodeURIComponent(String(parameters)))) as object
  } catch {
    toast.warning(say`参数解码失败:${String(parameters)}`)
    return undefined
  }
}
