import type { ControlDescriptor } from '@common/design'
import { findDesign } from '@/components/formitem/design'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** What a designer calls a control: its own title, else that of its kind. */
export function captionOf({ type, title, text }: ControlDescriptor): string {
  const own = textOf(title || text).replace(/<[^>]*>/g, '')
  return getLang(own || findDesign(type)?.defaults.title || textOf(type))
}
