import type { Db, Row } from '../core/database'
import { referRows } from '../lists/refers'
import { columnFor, type ModelBody } from './model'

/**
 * Fills columns such as "cproduct$ccategory": the category of the product that the row names. They are no fields of
 * the body, grids show them beside what a reference filled in.
 */
export function addDisplayColumns(db: Db, body: ModelBody, rows: Row[], asked: string[]): void {
  for (const column of new Set(asked)) {
    const [name = '', shown = ''] = column.split('$')
    const field = body.fields.find((other) => other.name === name)
    const keyColumn = field && columnFor(field, name)
    if (!field?.refer || !keyColumn) continue
    const found = referRows(db, field.refer.type, keyColumn, [
      ...new Set(rows.map((row) => String(row[name] ?? ''))),
    ])
    for (const row of rows) row[column] = found.get(String(row[name] ?? ''))?.[shown] ?? ''
  }
}
