import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'

/** The texts of a paste or an import that their cells didn't take. */
export interface EmptiedCells {
  /** No numbers or dates. */
  unread: string[]
  /** Not in their reference list, or among the choices. */
  unknown: string[]
}

export function warnOfEmptied({ unread = [], unknown = [] }: Partial<EmptiedCells>): void {
  warn('以下内容不是数字或日期，单元格已留空', unread)
  warn('以下内容没有找到，单元格已留空', unknown)
}

function warn(reason: string, texts: readonly string[]): void {
  if (!texts.length) return
  const first = texts.slice(0, 3).map((text) => shortened(text, 20))
  const more = texts.length > first.length ? ` … (${texts.length})` : ''
  toast.warning(asMarkup(`${getLang(reason)}: ${first.join('、')}${more}`), 6000)
}
