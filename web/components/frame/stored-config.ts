import { parseRecord } from '@common/record-text'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { FrameConfig } from './config'

interface StoredConfig {
  /** None when nothing is stored under the key. */
  config?: FrameConfig
  stamp?: string | undefined
}

/** The stored record of a configured frame; a designer's page is refused where it could not save it. */
export async function loadFrameConfig(key: string, design = false): Promise<StoredConfig> {
  const asked = { key, ...(design && { design: '1' }) }
  const reply = await callOperation('vue_getmainform', asked)
  const { result, stamp } = accepted(reply)
  if (!result) return { stamp }
  try {
    return { config: parseRecord<FrameConfig>(result), stamp }
  } catch {
    throw new TransportError('garbled')
  }
}
