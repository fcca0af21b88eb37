import { parseCondition, type Condition } from '../../common/condition/parse'
import type { ConditionPlace } from '../../common/flow/condition-places'
import { bodyOfLine, conditionOfRows, type ConditionRow } from '../../common/flow/conditions'

/** What a record must meet: its head, and the rows of the bodies that are named. */
export interface RecordCondition {
  /** Whether all tests must hold, and those of a body for each of its rows; or one test, for one row. */
  mode: 'all' | 'one'
  /** Without tests every record meets it. */
  tests: { body: string; condition: Condition }[]
}

/** Conditions are stored twice, as lines and as a text: the guide decides which of them holds. */
export function conditionAt(owner: object, place: ConditionPlace): RecordCondition {
  const stored = owner as Record<string, unknown>
  const rows = (stored[place.rows] ?? []) as ConditionRow[]
  const isGuided = stored[place.form] === 'guide'
  const parts = isGuided
    ? bodiesOf(rows).map((body) => ({ body, condition: conditionOfRows(rows.filter(isAbout(body))) }))
    : [{ body: '', condition: readFlowCondition((stored[place.text] ?? '') as string) }]
  return {
    mode: isGuided && place.mode && stored[place.mode] === 'or' ? 'one' : 'all',
    tests: parts.flatMap(({ body, condition }) => (condition ? { body, condition } : [])),
  }
}

const bodiesOf = (rows: ConditionRow[]) => [...new Set(rows.map(bodyOfLine))]
const isAbout = (body: string) => (row: ConditionRow) => bodyOfLine(row) === body

const pieces = /'[^']*(?:''[^']*)*'|@@\w+|\{\w+\}(?=\s*(?:,|\)|$|and\b|or\b))/giu

/** Designers write a macro or a field's value with quotes or without. Before a comparison, {name} is a field. */
export function readFlowCondition(text: string): Condition | undefined {
  if (!text.trim()) return undefined
  return parseCondition(text.replace(pieces, (piece) => (piece.startsWith("'") ? piece : `'${piece}'`)))
}
