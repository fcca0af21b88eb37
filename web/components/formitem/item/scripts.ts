import type { ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { compileEvents, type EventOptions, type EventScript } from '@/lib/scripts/events'
import type { FormItem } from './item'

/** Gives the item, or its host, the methods of a descriptor's scripts. */
export function addScripts(
  item: FormItem,
  events: readonly EventScript[],
  config: ControlDescriptor = item.config,
  around?: Readonly<Record<string, unknown>>,
): void {
  const owner = config.name ?? config.type ?? ''
  const during: EventOptions['during'] = (work, row) => item.form.pending.during(work, row)
  for (const event of events) {
    const host = event.onHost ? item.form : item
    Object.assign(host, compileEvents([event], config, { owner, host, holder: item, around, during }))
  }
}

/** For what the script of a click throws. */
export function tellClickFault(error: unknown): void {
  console.error('自定义代码错误,原因:', error)
  toast.note(asMarkup(`自定义代码错误,原因:${failureText(error)}`))
}
