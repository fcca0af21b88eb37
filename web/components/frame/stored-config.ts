import { parseRecord } from '@common/record-text'
import type { OpReply } from '@common/reply'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { FrameConfig } from './config'

/** The stored record of a configured frame; none when nothing is stored under the key. */
export async function loadFrameConfig(key: string): Promise<FrameConfig | undefined> {
  const { result } = accepted(await callOperation<OpReply<FrameConfig | string>>('vue_getmainform', { key }))
  if (!result) return undefined
  try {
    return parseRecord<FrameConfig>(result)
  } catch {
    throw new TransportError('garbled')
  }
}
