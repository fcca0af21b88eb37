import type { ControlDescriptor } from '@common/design'
import { knownOf } from '@/lib/identity'
import type { AttachmentRule, Host } from '@/components/host'
import { readSettings } from './settings'

/** What each of the controls on the page demands that share a rule. */
const demandsOf = knownOf(() => new Set<{ notempty: boolean }>())

/**
 * Tells the host what a save demands of an upload control. Controls of one class show the same files, so they share a rule.
 * The function that it returns is for the control's end.
 */
export function enterRule(host: Host, config: ControlDescriptor): () => void {
  const { isClass, notempty, classCode, className } = readSettings(config)
  const name = isClass ? `att_${classCode || 'file'}` : (config.field ?? '')
  if (!name) return () => {}
  const title = isClass ? className : (config.title ?? '')
  const rules = (isClass ? host.attachment : host.headattachment) as Record<string, AttachmentRule>
  if (!Object.hasOwn(rules, name)) rules[name] = { notempty, ...(isClass && { data: [] }), title }
  const rule = rules[name] as AttachmentRule
  const all = demandsOf(rule)
  if (notempty || !all.size) Object.assign(rule, { notempty, title })
  const own = { notempty }
  all.add(own)
  return () => {
    // Nobody can fill what is not there.
    all.delete(own)
    rule.notempty &&= [...all].some((one) => one.notempty)
  }
}
