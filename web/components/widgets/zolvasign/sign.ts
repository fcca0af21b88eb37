import type { ControlDescriptor } from '@common/design'
import { scriptScope } from '@/lib/scripts/library'
import type { Host } from '@/components/host'
import { scriptsOn } from '@/components/host/scripts'
import { signEvents } from './events'

/** What the script of a signature control runs as. */
export interface SignControl {
  readonly form: Host | null
  readonly config: ControlDescriptor
  /** The design's script: it says where the picture goes. */
  sign_click?(imgdata: string): unknown
}

export function createSign(form: Host | null, config: ControlDescriptor): SignControl {
  const control = scriptScope({ form, config }) as SignControl
  return Object.assign(
    control,
    scriptsOn(form, signEvents, config, { owner: config.name ?? '', host: control }),
  )
}
