import { shownAs } from '@common/fields/value-kinds'
import type { FilterSolution, SolutionField } from '@common/wire/filter-solution'
import { codeFor, type FilterColumn } from './columns'
import { containsPlain } from './comparisons'

/** A field of the chosen solution with what the user enters. */
export interface CommonField {
  /** Empty for a free half of a line. */
  field: string
  label: string
  dbtype: string
  reftype?: string | undefined
  f_reftype?: string | undefined
  retfield?: string | undefined
  f_retfield?: string | undefined
  f_enumstr?: string | undefined
  brange: SolutionField['brange']
  compare: string
  value: unknown
  /** The value that came from a reference list, until another is typed. */
  picked?: unknown
  value1: unknown
  /** What both values began with. */
  usual?: unknown
  /** Its width in 24ths of a line. */
  cols: number
}

/** What was entered when a solution was applied last. */
export interface LastUsed {
  id: string
  items: CommonField[]
}

export const newField = (): SolutionField => ({
  field: '',
  defvalue: '',
  brange: false,
  bpublic: '0',
  compare: containsPlain,
})

export const newSolution = (gridkey: string): FilterSolution => ({
  id: '',
  name: '',
  gridkey,
  bdefault: '0',
  bpublic: '0',
  items: [newField()],
})

/** The fields of a solution whose columns the grid still has, as they stand in the dialog. */
export function commonFields(
  { id, items }: Pick<FilterSolution, 'id' | 'items'>,
  columns: readonly FilterColumn[],
  lastUsed: LastUsed | undefined,
  translate: (value: string) => unknown,
): CommonField[] {
  const used = lastUsed?.id === id ? lastUsed.items : []
  const fields = items.flatMap(({ field, brange, compare, defvalue }): CommonField[] => {
    const column = columns.find((candidate) => candidate.field === field)
    if (!column) return []
    const { label = '', dbtype, f_reftype, f_retfield, f_enumstr } = column
    const usual = translate(codeFor(defvalue, column))
    const last = used.find((entry) => entry.field === field)
    // Nobody has entered a default, and that of a date is another one each day.
    const enteredOr = (value: unknown) => (last && value !== last.usual ? value : usual)
    return [
      {
        ...{ field, label, brange, usual, picked: last?.picked },
        value: enteredOr(last?.value),
        value1: enteredOr(last?.value1),
        // A stored field may have none, which means equality.
        compare: compare || '',
        dbtype: dbtype || shownAs(column),
        ...{ reftype: f_reftype, f_reftype, retfield: f_retfield, f_retfield, f_enumstr },
        cols: 12,
      },
    ]
  })
  return inLines(fields)
}

const filler: CommonField = {
  field: '',
  label: '',
  dbtype: '',
  brange: false,
  compare: '',
  value: '',
  value1: '',
  cols: 12,
}

/** A range fills a line of its own; the half that is free before it stays empty. */
function inLines(fields: CommonField[]): CommonField[] {
  const placed: CommonField[] = []
  let used = 0
  for (const field of fields) {
    const cols = String(field.brange) === '1' ? 24 : 12
    if (cols === 24 && used % 24) {
      placed.push({ ...filler })
      used += 12
    }
    placed.push({ ...field, cols })
    used += cols
  }
  return placed
}

/** The first field that stands in more than one line. */
export function repeatedField(items: readonly SolutionField[]): string | undefined {
  return items.find(({ field }, place) => items.some((other, at) => at > place && other.field === field))
    ?.field
}
