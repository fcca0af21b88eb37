import type { Row } from '../core/database'
import { hasAccess } from '../forms/access'
import type { Caller } from '../forms/forms'
import { referRows } from '../lists/refers'
import { refers } from '../lists/registry'
import { columnFor, type ModelBody } from './model'

/**
 * Fills columns such as "cproduct$ccategory": the category of the product that the row names. They are no fields of
 * the body, grids show them beside what a reference filled in. They stay empty for those who may not use the reference.
 */
export function addDisplayColumns(caller: Caller, body: ModelBody, rows: Row[], asked: string[]): void {
  for (const column of new Set(asked)) {
    const [name = '', shown = ''] = column.split('$')
    const field = body.fields.find((other) => other.name === name)
    const keyColumn = field && columnFor(field, name)
    if (!field?.refer || !keyColumn) continue
    const { type } = field.refer
    const values = rows.map((row) => String(row[name] ?? ''))
    const isAllowed = hasAccess(refers.get(type.toLowerCase())?.rights, caller.user)
    const found = isAllowed ? referRows(caller, type, keyColumn, values) : undefined
    for (const row of rows) row[column] = found?.get(String(row[name] ?? ''))?.[shown] ?? ''
  }
}
