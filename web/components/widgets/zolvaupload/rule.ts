import type { ControlDescriptor } from '@common/design'
import type { AttachmentRule, Host } from '@/components/host'
import { readSettings } from './settings'

/** Tells the host what a save demands of an upload control. The function that it returns is for the control's end. */
export function enterRule(host: Host, config: ControlDescriptor): () => void {
  const { isClass, notempty, classCode, className } = readSettings(config)
  const { field, title = '' } = config
  const rule: AttachmentRule = isClass ? { notempty, data: [], title: className } : { notempty, title }
  if (isClass) host.attachment[`att_${classCode || 'file'}`] = rule
  else if (field) host.headattachment[field] = rule
  // Nobody can fill what is not there. Another control may have taken the place meanwhile.
  return () => void (rule.notempty = false)
}
