import type { ControlDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import type { EventScript } from '@/lib/scripts/events'
import { scriptsOn } from '@/components/host/scripts'
import type { FormItem } from './item'

/** Gives the item, or its host, the methods of a descriptor's scripts. */
export function addScripts(
  item: FormItem,
  events: readonly EventScript[],
  config: ControlDescriptor = item.config,
  around?: Readonly<Record<string, unknown>>,
): void {
  const owner = config.name ?? config.type ?? ''
  for (const event of events) {
    const host = event.onHost ? item.form : item
    Object.assign(host, scriptsOn(item.form, [event], config, { owner, host, holder: item, around }))
  }
}

/** For what the script of a click throws. */
export function tellClickFault(error: unknown): void {
  console.error('自定义代码错误,原因:', error)
  toast.note(say`自定义代码错误,原因:${failureText(error)}`)
}
