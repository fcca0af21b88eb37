import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang, listed } from '@/lib/translation'

/** The texts of a paste, an import or a change in bulk that their cells didn't take as they are. */
export interface CellFaults {
  /** No numbers or dates. */
  unread: string[]
  /** Dates that could be two: nothing tells which number is the month. */
  twoDates: string[]
  /** Not in their reference list, or among the choices. */
  unknown: string[]
  /** Names of more than one row of their reference list. */
  several: string[]
  /** Too long, too small or too great. */
  limited: string[]
  /** Numbers with more decimals than their column has. */
  rounded: string[]
  /** Dates without a year that were taken for last year's, as others beside them tell. */
  lastYear: string[]
  /** The same of this year's, where another year's would be nearer. */
  thisYear: string[]
  /** Any of the first four, where the cell keeps what it had. */
  refused: string[]
  /** Lines whose code was there already, and that follow the name beside it, which is that of another row of their list. */
  replaced: string[]
  /** Numbers for cells that nobody fills in: beside a code they may be quantities that have their column elsewhere. */
  closed: string[]
}

export function tellFaults({
  unread = [],
  twoDates = [],
  unknown = [],
  several = [],
  limited = [],
  rounded = [],
  lastYear = [],
  thisYear = [],
  refused = [],
  replaced = [],
  closed = [],
}: Partial<CellFaults>): void {
  warn('以下内容不是有效的值，单元格已留空', unread)
  warn('以下内容可能是两个不同的日期，单元格已留空，请先写四位数的年份', twoDates)
  warn('以下内容没有找到，单元格已留空', unknown)
  warn('以下内容对应多条记录，请逐个选取', several)
  warn('以下内容超出允许的范围，已经调整', limited)
  warn('以下数字已四舍五入', rounded)
  warn('以下日期没有年份，已按去年填入', lastYear)
  warn('以下日期没有年份，已按今年填入', thisYear)
  warn('以下内容不能填入，单元格没有修改', refused)
  warn('编码与名称不是同一条记录，以下行已按名称更换', replaced)
  warn('以下内容所在的列不能填写，没有录入', closed)
}

function warn(reason: string, texts: readonly string[]): void {
  if (!texts.length) return
  const first = [...new Set(texts)].slice(0, 3).map((text) => shortened(text, 20))
  const more = texts.length > first.length ? ` … (${texts.length})` : ''
  toast.warning(asMarkup(`${getLang(reason)}: ${listed(first)}${more}`), 6000)
}
