import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang, listed } from '@/lib/translation'

/** Why cells didn't take texts of a paste, an import or a change in bulk as they are, as the user reads it. */
const reasons = {
  /** No numbers or dates. */
  unread: '以下内容不是有效的值，单元格已留空',
  /** Nothing tells which number is the month. */
  twoDates: '以下内容可能是两个不同的日期，单元格已留空，请先写四位数的年份',
  /** Not in their reference list, or among the choices. */
  unknown: '以下内容没有找到，单元格已留空',
  /** Names of more than one row of their reference list. */
  several: '以下内容对应多条记录，请逐个选取',
  limited: '以下内容超出允许的范围，已经调整',
  rounded: '以下数字已四舍五入',
  /** As other dates beside them tell. */
  lastYear: '以下日期没有年份，已按去年填入',
  /** Another year's would be nearer. */
  thisYear: '以下日期没有年份，已按今年填入',
  /** Any of the first four, where the cell keeps what it had. */
  refused: '以下内容不能填入，单元格没有修改',
  /** The code was there already. */
  replaced: '编码与名称不是同一条记录，以下行已按名称更换',
  /** Numbers that may be quantities, beside a code, and have their column elsewhere. */
  closed: '以下内容所在的列不能填写，没有录入',
}

export type CellFaults = Record<keyof typeof reasons, string[]>

export const noFaults = () =>
  Object.fromEntries(Object.keys(reasons).map((name) => [name, []])) as unknown as CellFaults

export function tellFaults(faults: Partial<CellFaults>): void {
  for (const [name, reason] of Object.entries(reasons)) warn(reason, faults[name as keyof CellFaults])
}

function warn(reason: string, texts: readonly string[] = []): void {
  if (!texts.length) return
  const first = [...new Set(texts)].slice(0, 3).map((text) => shortened(text, 20))
  const more = texts.length > first.length ? ` … (${texts.length})` : ''
  toast.warning(asMarkup(`${getLang(reason)}: ${listed(first)}${more}`), 6000)
}
