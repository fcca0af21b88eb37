import { fieldPath } from '../../common/following-fields'
import { findModel } from '../company/company'
import { isQuery } from '../company/data-sets'
import type { DataModel } from '../company/model'
import { bare, flag, operation, refuse, required, text, type CallContext } from '../core/operation'
import { mayUse } from '../core/rights'
import { valuesOfModel } from '../flows/held-values'
import { storedQuery } from '../lists/data-sources'
import { runDesignerSql } from '../lists/designer-sql'
import type { Choice } from '../rights/design-uses'
import { inputsOf } from '../rights/field-inputs'

const mostValues = 1000

export const choiceOperations = [
  // The choices of a head or body field, for cells that take them from the model.
  operation(
    'sysrun_getvofieldenum',
    { fields: { vo: required, field: required, table: text, held: flag }, right: 'user' },
    async (asked, context) => {
      const model = findModel(context.db, asked.vo)
      if (asked.held) return bare(await heldBy(context, model, asked))
      const { fields, bodies = [] } = model
      const all = [...fields, ...bodies.flatMap((body) => body.fields)]
      return bare(all.find(({ name, choices }) => name === asked.field && choices)?.choices ?? [])
    },
  ),
]

/** All that the field can hold, for conditions: one more than can be shown says that there are others. */
async function heldBy(
  context: CallContext,
  model: DataModel,
  { table, field }: { table: string; field: string },
): Promise<Choice[]> {
  const { db, user } = context
  if (!mayUse(user, 'designer')) refuse('没有使用这项功能的权限')
  const held = valuesOfModel(context, model)(table, field)
  if (!held) return queriedChoices(context, model, fieldPath(table, field))
  const { text, values } = held.rows
  return db.all(`select distinct code || '' as code, name from ${text} limit ${mostValues + 1}`, ...values)
}

/** Where a form fills its choices by a query of its designer. */
async function queriedChoices(context: CallContext, model: DataModel, name: string): Promise<Choice[]> {
  for (const { form, choiceRows } of inputsOf(context.db, model).get(name) ?? []) {
    const set = form.definitions.find((each) => each.cdscode === choiceRows?.dataSet && isQuery(each))
    if (!set || !choiceRows) continue
    const rows = await runDesignerSql(context, storedQuery(set))
    return rows.slice(0, mostValues + 1).map((row) => {
      const code = String(row[choiceRows.code] ?? '')
      return { code, name: String(row[choiceRows.name] ?? code) }
    })
  }
  return []
}
