/** A line of a condition as people put it together in the flow designer. */
export interface ConditionRow {
  and?: string
  left?: string
  field?: string
  /** Such as "='*'" or "like '%*%'": the value replaces the "*". */
  compare?: string
  value?: string | number | null
  right?: string
  /** "0": about the rows of the body named by `table`. */
  head?: string
  table?: string
}

/** What a record must meet: its head, and some row of each body that is named. */
export interface RecordCondition {
  /** Whether all parts must hold, or one of them. Without parts every record meets it. */
  mode: 'all' | 'one'
  parts: { body: string; text: string }[]
}

/** Conditions are stored twice, as lines and as a text: the guide decides which of them holds. */
export function conditionOf(
  guide: string | undefined,
  rows: ConditionRow[] | undefined,
  text: string | undefined,
  mode: string | undefined,
): RecordCondition {
  const parts = guide === 'guide' ? partsOf(rows ?? []) : [{ body: '', text: text ?? '' }]
  return {
    mode: guide === 'guide' && mode === 'or' ? 'one' : 'all',
    parts: parts.filter((part) => part.text.trim()),
  }
}

function partsOf(rows: ConditionRow[]): RecordCondition['parts'] {
  const bodyOf = (row: ConditionRow) => (row.head === '0' ? (row.table ?? '') : '')
  return [...new Set(rows.map(bodyOf))].map((body) => ({
    body,
    text: textOfRows(rows.filter((row) => bodyOf(row) === body)),
  }))
}

/** The lines as one text; a line without a value says nothing. */
export function textOfRows(rows: ConditionRow[]): string {
  return rows
    .filter(({ field, compare, value }) => field && compare && String(value ?? '').trim())
    .map(({ and = 'and', left = '', field = '', compare = '', value, right = '' }) => {
      const quoted = String(value).replaceAll("'", "''")
      const test = compare.includes('*') ? compare.replace('*', () => quoted) : `${compare} '${quoted}'`
      return `${and} ${left} ${field} ${test} ${right}`
    })
    .join(' ')
}
