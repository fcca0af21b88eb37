import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { FrameConfig } from './config'

/** The stored record of a configured frame; none when nothing is stored under the key. */
export async function loadFrameConfig(key: string): Promise<FrameConfig | undefined> {
  const reply = await callOperation<OpReply<FrameConfig | string>>('vue_getmainform', { key })
  if (isRefused(reply) || !reply.result) return undefined
  try {
    return parseRecord<FrameConfig>(reply.result)
  } catch {
    throw new TransportError('garbled')
  }
}
