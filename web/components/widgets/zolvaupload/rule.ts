import { toRaw } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { AttachmentRule, Host } from '@/components/host'
import { readSettings } from './settings'

/** What the controls that share a rule demand. */
const demands = new WeakMap<object, Set<{ notempty: boolean }>>()

/** Tells the host what a save demands of an upload control. The function that it returns is for the control's end. */
export function enterRule(host: Host, config: ControlDescriptor): () => void {
  const { isClass, notempty, classCode, className } = readSettings(config)
  const { field, title = '' } = config
  const name = isClass ? `att_${classCode || 'file'}` : (field ?? '')
  const rules: Record<string, unknown> = isClass ? host.attachment : host.headattachment
  if (!name) return () => {}
  const known = Object.hasOwn(rules, name) ? (rules[name] as AttachmentRule) : undefined
  const shared = known && demands.get(toRaw(known))
  // Controls of one class show the same files: together they demand one.
  const rule: AttachmentRule =
    shared?.size && known ? known : isClass ? { notempty, data: [], title: className } : { notempty, title }
  const own = { notempty }
  const all = shared?.size ? shared : new Set<typeof own>()
  demands.set(toRaw(rule), all.add(own))
  if (rule !== known) rules[name] = rule
  else if (notempty) Object.assign(rule, { notempty, title: isClass ? className : title })
  return () => {
    // Nobody can fill what is not there.
    all.delete(own)
    rule.notempty &&= [...all].some((one) => one.notempty)
  }
}
