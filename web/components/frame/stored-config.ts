import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { callOperation } from '@/lib/request/operation'
import type { FrameConfig } from './config'

/** The stored record of a configured frame; none when nothing is stored under the key. */
export async function loadFrameConfig(key: string): Promise<FrameConfig | undefined> {
  const reply = await callOperation<OpReply<FrameConfig | string>>('vue_getmainform', { key })
  return isRefused(reply) || !reply.result ? undefined : parseRecord<FrameConfig>(reply.result)
}

export function saveFrameConfig(key: string, config: FrameConfig): Promise<OpReply> {
  return callOperation('vue_savemainform', { key, config: JSON.stringify(config) })
}
