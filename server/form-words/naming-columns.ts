/** Where records name people and departments, and how these are called now. */
import { fieldPath } from '../../common/following-fields'
import { onceFor } from '../../common/read-once'
import { companyOf } from '../company/company'
import { columnFor, sectionsOf, tableOf, type DataModel, type ModelField } from '../company/model'
import type { Db } from '../core/database'
import type { Lookups } from '../core/lookups'
import { allInputsOf, sourcesIn } from './field-inputs'

/** By table: with what new records begin, the columns of references, and what each record has by itself. */
const namings = {
  people: {
    macros: ['@@maker', '@@opercode'],
    columns: ['person.cname', 'operator.copername'],
    own: 'zolva_maker',
  },
  departments: {
    macros: ['@@depname', '@@depcode'],
    columns: ['department.cname', 'department.cparentname', 'person.cdepname', 'operator.cdepname'],
    own: 'zolva_department',
  },
}
export type Kind = keyof typeof namings

interface NamingColumn {
  table: string
  column: string
  /** Tells by a code whom a record means. */
  code?: string | undefined
}

/** A name may come by way of other records: a loan has it from its device, and that from the list of people. */
export function columnsNaming(
  db: Db,
  kind: Kind,
  model: DataModel,
  borrowers: readonly DataModel[] = [],
): NamingColumn[] {
  const { macros, columns, own } = namings[kind]
  const inputs = allInputsOf(db, model)
  const lentBy = onceFor((lender: DataModel) =>
    columnsNaming(db, kind, lender, [...borrowers, model]).filter(({ table }) => table === tableOf(lender)),
  )
  /** The reference's column with the code, if the other one is a name. */
  function codeIn({ type }: NonNullable<ModelField['refer']>, column: string): string | undefined {
    if (columns.includes(`${type}.${column}`)) return column.replace('name', 'code')
    const lender = companyOf(db).refers.get(type.toLowerCase())?.model
    if (!lender || lender === model || borrowers.includes(lender)) return undefined
    const naming = lentBy(lender).find((one) => one.column === column)
    return naming && (naming.code ?? '')
  }
  return sectionsOf(model).flatMap(({ body, table, fields }) => {
    const sourceOf = sourcesIn(fields, (field) => inputs.get(fieldPath(body, field)) ?? [])
    return fields.flatMap(({ name: column, value }): NamingColumn[] => {
      if (column === model.key) return []
      const { refer } = sourceOf(column).source ?? {}
      const code = refer && codeIn(refer, columnFor({ refer }, column) ?? '')
      if (refer && code !== undefined)
        return [{ table, column, code: refer.to.split(',')[refer.from.split(',').indexOf(code)] }]
      if (value !== macros[0]) return []
      const beside = fields.find((field) => field.value === macros[1])?.name
      return [{ table, column, code: beside ?? (body ? undefined : own) }]
    })
  })
}

/** All names that whoever was called so has got since. */
export const laterNames = (db: Lookups, former: string): string[] =>
  db.list(
    `with recursive later (name) as (
         select name from former_names where former = ?
         union select f.name from former_names f join later on f.former = later.name
       ) select name from later`,
    former,
  )
