import { Fault } from '../fault'
import { say } from '../sentence'
import { findComparison, type ComparisonChoice } from '../condition/comparisons'
import type { Condition } from '../condition/parse'
import { literal } from '../condition/print'

/** A line of a condition as people put it together in a flow designer. */
export interface ConditionRow {
  and?: string
  left?: string
  field?: string
  /** See `comparisons`. */
  compare?: string
  value?: unknown
  /** What people know the value by, where it was chosen. */
  valuename?: string
  right?: string
  /** "0": about the rows of the body named by `table`. */
  head?: string
  table?: string
  /** "number", "date" or "time". */
  dbtype?: string
}

/** The body whose rows a line is about; empty for the head. */
export const bodyOfLine = ({ head, table = '' }: ConditionRow): string => (head === '0' ? table : '')

const unmatched = say`左右括号不匹配`

/** Lines without a field or a comparison say nothing, not even by their brackets. */
const written = (rows: readonly ConditionRow[]) => rows.filter(({ field, compare }) => field && compare)

/** Whether each bracket that opens is closed later; a line without a value has its brackets all the same. */
export function bracketsMatch(rows: readonly ConditionRow[]): boolean {
  let depth = 0
  for (const { left, right } of written(rows)) {
    depth += Number(left?.trim() === '(') - Number(right?.trim() === ')')
    if (depth < 0) return false
  }
  return depth === 0
}

/** One of the two forms of a condition says something, whichever of them is in force. */
export function isConditionSet(rows: readonly ConditionRow[] | undefined, text: string | undefined): boolean {
  return Boolean(rows?.length) || Boolean(text?.trim())
}

/** What stands for a value of the record's head, or for something about the submitter and the day. */
export const placeholder = /\{(\w+)\}|@@\w+/g
const placeholderOrSign = new RegExp(`${placeholder.source}|[[%_]`, 'g')

/**
 * What a line looks for: its value letter by letter, but for what stands for others. A value that begins with "%" was written
 * as a pattern, in which "%" is any text.
 */
export function constantOf({ comparison, pattern }: ComparisonChoice, value: string): string {
  const isPattern = /^%./.test(value)
  const read = (found: string) => (found.length > 1 || (isPattern && found === '%') ? found : literal(found))
  return pattern.replace('*', () => (comparison === 'like' ? value.replace(placeholderOrSign, read) : value))
}

interface Group {
  /** What joins it to the part before it. */
  word: string
  parts: { word: string; part: Condition }[]
}

/**
 * The lines as one condition, with their values as data. Those without a value say nothing, unless they ask for what is
 * empty.
 */
export function conditionOfRows(rows: readonly ConditionRow[], asksForEmpty = false): Condition | undefined {
  const whole: Group = { word: 'and', parts: [] }
  const open: Group[] = [whole]
  const inner = () => open[open.length - 1] as Group

  for (const { and = 'and', left = '', field = '', compare = '', value, right = '' } of written(rows)) {
    const isGroup = left.trim() === '('
    if (isGroup) open.push({ word: and, parts: [] })
    const text = String(value ?? '').trim()
    if (text || asksForEmpty) {
      const found = findComparison(compare)
      if (!found) throw new Fault(say`比较方式“${compare}”无法识别`)
      const constant = constantOf(found, String(value))
      const part: Condition = { kind: 'compare', field, comparison: found.comparison, value: constant }
      inner().parts.push({ word: isGroup ? 'and' : and, part })
    }
    if (right.trim() !== ')') continue
    const closed = open.pop()
    if (!closed || !open.length) throw new Fault(unmatched)
    const part = joined(closed)
    if (part) inner().parts.push({ word: closed.word, part })
  }
  if (open.length > 1) throw new Fault(unmatched)
  return joined(whole)
}

/** "and" binds closer than "or". */
function joined({ parts }: Group): Condition | undefined {
  const choices: Condition[][] = []
  for (const { word, part } of parts) {
    const last = choices.at(-1)
    if (last && word !== 'or') last.push(part)
    else choices.push([part])
  }
  const all = choices.map((each): Condition => only(each) ?? { kind: 'and', parts: each })
  return all.length ? (only(all) ?? { kind: 'or', parts: all }) : undefined
}

const only = <Part>(parts: Part[]): Part | undefined => (parts.length === 1 ? parts[0] : undefined)
