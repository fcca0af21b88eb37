import type { RecordFromClient } from '../../common/wire/record'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { columnsNaming, laterNames } from '../form-words/naming-columns'

/** A page or a draft may have been filled in before somebody got another name, and nobody is called like that any more. */
export function renewNames(db: Db, model: DataModel, key: string, { head, bodies }: RecordFromClient): void {
  const received = [head, ...Object.values(bodies).flat()].flatMap((row) => Object.values(row ?? {}))
  // A field may name several people, joined by ",".
  const former = db.list(
    "select distinct former from former_names where instr(?, ',' || former || ',')",
    `,${received.join()},`,
  )
  if (!former.length) return
  for (const kind of ['people', 'departments'] as const) {
    const isInUse = (name: string) => db.has(`select 1 from ${kind} where name = ?`, name)
    const columns = columnsNaming(db, kind, model)
    for (const before of former) {
      const [name, ...others] = isInUse(before) ? [] : laterNames(db, before).filter(isInUse)
      if (name === undefined || others.length) continue
      for (const { table, column } of columns) {
        const record = table === tableOf(model) ? 'keyid' : 'headid'
        const names = `',' || ${quoteName(column)} || ','`
        db.run(
          `update ${table} set ${quoteName(column)} = trim(replace(${names}, ?2, ?3), ',')
           where ${record} = ?1 and instr(${names}, ?2)`,
          ...[key, `,${before},`, `,${name},`],
        )
      }
    }
  }
}
