import { isEmptyText } from '@common/blank'
import { printConstant, printField } from '@common/condition/print'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { askedText, boundText, faultOf, type Fault, type Question } from './column-condition'
import type { FilterColumn } from './columns'
import { isComparison } from './comparisons'
import type { CommonField } from './solution'

/** A row of the advanced conditions. */
export interface ConditionRow {
  and: string
  left: string
  field: string
  compare: string
  value: unknown
  /** The value that came from a reference list, until another is typed. */
  picked?: unknown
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
  /** The columns that are offered, by their fields. */
  offered: ReadonlyMap<string, FilterColumn>
  /** The list's own fields; all others are columns of its data set. */
  own: ReadonlySet<string>
  /** The host's data sets. */
  dataSets?: Row | undefined
}

/** What was typed for a value and is none. It stays in its box until somebody corrects it. */
export class UnreadValue {
  constructor(
    readonly typed: string,
    readonly fault: Fault,
  ) {}
  toString(): string {
    return this.typed
  }
}

type Entry = Pick<ConditionRow, 'field' | 'compare' | 'value' | 'picked'>

/** What an entry of the dialog asks. Whatever is no known field asks nothing. */
function questionOf({ field, compare, value, picked }: Entry, { offered, dataSets }: ConditionFields) {
  const column = offered.get(field)
  // People may type into the box of a reference, too.
  const isPicked = column?.dbtype !== 'refer' || value === picked
  return column && { column, compare, value, isPicked, dataSets }
}

const nameOf = ({ column: { field } }: Question, { own }: ConditionFields) =>
  printField(field, own.has(field))

/** The first value that its column can't be compared with, or a column that the list has lost since. */
export function unreadEntry(entries: readonly Entry[], fields: ConditionFields) {
  for (const entry of entries) {
    if (entry.value instanceof UnreadValue) return entry.value
    const question = questionOf(entry, fields)
    if (!question && entry.field && !isEmptyText(entry.value))
      return { typed: entry.field, fault: 'choice' as const }
    const fault = question && faultOf(question)
    if (fault) return { typed: textOf(entry.value), fault }
  }
  return undefined
}

/** The rows as one bracketed group that narrows what stands before it; nothing when brackets don't match. */
export function advancedText(rows: readonly ConditionRow[], fields: ConditionFields): string | undefined {
  let depth = 0
  let text = ''
  for (const row of rows) {
    const { and, left, compare, value, right } = row
    const question = questionOf(row, fields)
    const isSound =
      isComparison(compare) &&
      ['and', 'or'].includes(and) &&
      ['', '('].includes(left) &&
      ['', ')'].includes(right)
    if (!question || !isSound || isEmptyText(value)) continue
    const pieces = [text && and, left, askedText(nameOf(question, fields), question), right]
    text += pieces.map((piece) => piece && ` ${piece}`).join('')
    depth += Number(left !== '') - Number(right !== '')
    if (depth < 0) return undefined
  }
  if (depth) return undefined
  return text && ` and (${text} )`
}

const comparedAsText = (dbtype: string) => !['number', 'date', 'time', 'datetime'].includes(dbtype)
const isRange = ({ brange }: CommonField) => String(brange) === '1'

/** The values of a solution's fields, each with what it is compared by. */
export const commonEntries = (items: readonly CommonField[]): Entry[] =>
  items.flatMap((item) =>
    isRange(item)
      ? [
          { ...item, compare: ">='*'" },
          { ...item, compare: "<='*'", value: item.value1 },
        ]
      : item,
  )

/** The fields of a solution, each joined by "and". */
export function commonText(items: readonly CommonField[], fields: ConditionFields): string {
  return items.map((item) => commonPart(item, fields)).join('')
}

function commonPart(item: CommonField, fields: ConditionFields): string {
  const { dbtype, compare, value, value1 } = item
  const question = questionOf(item, fields)
  if (!question) return ''
  const name = nameOf(question, fields)
  if (isRange(item)) {
    const [from, to] = [
      boundText({ ...question, value }, '>='),
      boundText({ ...question, value: value1 }, '<='),
    ]
    const part = (comparison: string) => `and ${name} ${comparison} `
    if (from && to) return part(`between ${printConstant(from)} and ${printConstant(to)}`)
    if (from) return part(`>=${printConstant(from)}`)
    return to ? part(`<=${printConstant(to)}`) : ''
  }
  // Not equal to nothing means that a text is there.
  const isAsked = !isEmptyText(value) || (compare.includes('!=') && comparedAsText(dbtype))
  return isAsked && (!compare || isComparison(compare)) ? `and ${askedText(name, question)} ` : ''
}
