import type { Params } from '../../../common/operations'
import { callOperation } from '../../lib/request/operation'

/** Nobody waits longer for a sign-in; requests in general may take as long as a report does. */
const longestWait = 60_000

/** Calls an operation for its record. Some servers send it as record text, whose reader loads when it is needed. */
export async function ask<Reply extends object>(name: string, values: Params): Promise<Reply> {
  const reply = await callOperation<unknown>(name, values, { timeout: longestWait })
  const record = typeof reply === 'string' ? await readText(reply) : reply
  if (typeof record !== 'object' || record === null) throw new Error('服务器返回的内容无法识别')
  return record as Reply
}

async function readText(text: string): Promise<unknown> {
  const { parseRecord } = await import('../../../common/record-text')
  try {
    return parseRecord(text)
  } catch {
    return undefined
  }
}
