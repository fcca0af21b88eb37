import { companyOf } from '../company/company'
import { columnFor, type ModelBody } from '../company/model'
import type { Row } from '../core/database'
import { referRows } from '../lists/refers'
import { mayUseSource } from '../rights/access'
import type { Caller } from '../rights/forms'

/**
 * Fills columns such as "cproduct$ccategory": the category of the product that the row names. They are no fields of
 * the body, grids show them beside what a reference filled in. They stay empty for those who may not use the reference.
 */
export function addDisplayColumns(caller: Caller, body: ModelBody, rows: Row[], asked: string[]): void {
  const { refers } = companyOf(caller.db)
  const wanted = new Set(asked)
  for (const field of body.fields) {
    const { name, refer } = field
    const keyColumn = columnFor(field, name)
    const source = refer && refers.get(refer.type.toLowerCase())
    const shown = [...(source?.fields.keys() ?? [])].filter((column) => wanted.has(`${name}$${column}`))
    if (!source || !keyColumn || !shown.length) continue
    const values = rows.map((row) => String(row[name] ?? ''))
    const found = mayUseSource(source, caller)
      ? referRows(caller, refer.type, keyColumn, { values, shown })
      : undefined
    for (const column of shown) {
      for (const row of rows) row[`${name}$${column}`] = found?.get(String(row[name] ?? ''))?.[column] ?? ''
    }
  }
}
