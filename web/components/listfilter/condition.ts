import { printComparison, printConstant, printField } from '@common/condition/print'
import { formatDate, type DateValue } from '@/lib/format/dates'
import { isComparison } from './comparisons'
import type { CommonField } from './solution'

/** A row of the advanced conditions. */
export interface ConditionRow {
  and: string
  left: string
  field: string
  compare: string
  value: unknown
  right: string
  /** The kind of its field, which says how a value is entered and written. */
  dbtype: string
  reftype?: string | undefined
  retfield?: string | undefined
  f_enumstr?: string | undefined
}

export const freshRow = (compare: string): ConditionRow => ({
  and: 'and',
  left: '',
  field: '',
  compare,
  value: '',
  right: '',
  dbtype: 'text',
})

/** What a list can be filtered by. */
export interface ConditionFields {
  /** The columns that are offered. */
  offered: ReadonlySet<string>
  /** The list's own fields; all others are columns of its data set. */
  own: ReadonlySet<string>
}

/** Whatever is no known field adds nothing to a condition. */
function fieldText(field: string, { offered, own }: ConditionFields): string | undefined {
  return offered.has(field) ? printField(field, own.has(field)) : undefined
}

/** A value as it is compared; the empty text when there is none. */
export function valueText(value: unknown, dbtype: string): string {
  const text = value === undefined || value === null ? '' : String(value)
  if (!text.trim()) return ''
  const pattern = { date: 'YYYY/MM/DD', time: 'YYYY/MM/DD HH:mm:ss' }[dbtype]
  return (pattern && formatDate(value as DateValue, pattern)) || text
}

/** The rows as one bracketed group that narrows what stands before it; nothing when brackets don't match. */
export function advancedText(rows: readonly ConditionRow[], fields: ConditionFields): string | undefined {
  let depth = 0
  let text = ''
  for (const { and, left, field, compare, value, right, dbtype } of rows) {
    const name = fieldText(field, fields)
    const isSound =
      isComparison(compare) &&
      ['and', 'or'].includes(and) &&
      ['', '('].includes(left) &&
      ['', ')'].includes(right)
    const compared = valueText(value, dbtype)
    if (!name || !isSound || !compared) continue
    const pieces = [text && and, left, name, printComparison(compare, compared), right]
    text += pieces.map((piece) => piece && ` ${piece}`).join('')
    depth += Number(left !== '') - Number(right !== '')
    if (depth < 0) return undefined
  }
  if (depth) return undefined
  return text && ` and (${text} )`
}

const comparedAsText = (dbtype: string) => !['number', 'date', 'time'].includes(dbtype)

/** The fields of a solution, each joined by "and". */
export function commonText(items: readonly CommonField[], fields: ConditionFields): string {
  return items.map((item) => commonPart(item, fields)).join('')
}

function commonPart(item: CommonField, fields: ConditionFields): string {
  const { field, dbtype, compare } = item
  const name = fieldText(field, fields)
  if (!name) return ''
  const [from, to] = [valueText(item.value, dbtype), valueText(item.value1, dbtype)]
  const part = (comparison: string) => `and ${name} ${comparison} `
  if (String(item.brange) === '1') {
    if (from && to) return part(`between ${printConstant(from)} and ${printConstant(to)}`)
    if (from) return part(`>=${printConstant(from)}`)
    return to && part(`<=${printConstant(to)}`)
  }
  // Not equal to nothing means that a text is there.
  const isAsked = from || (compare.includes('!=') && comparedAsText(dbtype))
  if (!isAsked) return ''
  if (!compare) return part(`= ${printConstant(from)}`)
  return isComparison(compare) ? part(printComparison(compare, from)) : ''
}
