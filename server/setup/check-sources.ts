import { companyOf } from '../company/company'
import { bindParameters } from '../company/parameters'
import { columnOf, whereOf } from '../company/where'
import type { Db } from '../core/database'
import { guest } from '../core/operation'
import { unknownField } from '../rights/limits'

/** Finds queries, fields and conditions of lists and references with which nobody could ever read a row. */
export function checkSources(db: Db): void {
  const { folder, lists, refers } = companyOf(db)
  for (const [subfolder, sources] of Object.entries({ lists, refers })) {
    for (const source of sources.values()) {
      folder.within(`${subfolder}/${source.name}.json`, () => {
        const stranger = unknownField(source.condition, source.fields)
        if (stranger !== undefined) throw new Error(`"condition" names no field: "${stranger}"`)
        const rows = bindParameters(source, guest)
        const where = whereOf([source.condition], source.fields)
        // Behind "m." an unknown name is a fault, not a text.
        const columns = [...source.fields.values()].map((field) => `m.${columnOf(field)}`).join(', ')
        db.all(
          `select ${columns} from ${rows.text} m where ${where.text || 1} limit 0`,
          ...rows.values,
          ...where.values,
        )
      })
    }
  }
}
