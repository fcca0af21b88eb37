import { isEmptyText } from '../../common/blank'
import type { ImportMarks } from '../../common/wire/import-row'
import type { ImportRow } from './check'
import type { ImportField } from './fields'
import type { SheetRow } from './limits'

/** What the file and its user say. Of what was filled in, only the cells stay named that the user has emptied. */
export function givenRow(row: SheetRow): SheetRow {
  if (!('_filled' in row)) return row
  const { _filled: filled, ...given } = row
  const marks = Object.entries(filled ?? {})
  for (const [name, value] of marks) if (String(given[name]) === String(value)) given[name] = ''
  const emptied = marks.filter(([name, value]) => value === '' && isEmptyText(given[name]))
  return emptied.length ? { ...given, _filled: Object.fromEntries(emptied) } : given
}

export const isEmptied = ({ _filled: filled }: ImportMarks, name: string): boolean => filled?.[name] === ''

/** Notes what a check has filled in. What no column shows stands only there: its user could not correct it. */
export function noteFilled(row: ImportRow, given: SheetRow, fields: readonly ImportField[]): void {
  const names = fields.flatMap(({ name }) =>
    isEmptyText(given[name]) && !isEmptyText(row[name]) ? name : [],
  )
  if (names.length)
    row._filled = { ...row._filled, ...Object.fromEntries(names.map((name) => [name, row[name]])) }
  for (const name of names) if (!(name in given)) Reflect.deleteProperty(row, name)
}

/** The row with everything that is stored. */
export const wholeRow = (row: ImportRow): ImportRow => ({ ...row, ...row._filled })
