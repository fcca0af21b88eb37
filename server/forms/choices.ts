import { fieldPath } from '../../common/following-fields'
import type { FieldChoice } from '../../common/wire/form'
import { findModel } from '../company/company'
import { sectionsOf, type DataModel } from '../company/model'
import { bare, flag, operation, refuse, required, text, type CallContext } from '../core/operation'
import { mayUse } from '../core/rights'
import { valuesOfModel } from '../form-words/held-values'
import { inputsOf } from '../form-words/field-inputs'
import { lookedUp } from '../form-words/queried-choices'

const mostValues = 1000

export const choiceOperations = [
  // The choices of a head or body field, for cells that take them from the model.
  operation(
    'sysrun_getvofieldenum',
    { fields: { vo: required, field: required, table: text, held: flag }, right: 'user' },
    async (asked, context) => {
      const model = findModel(context.db, asked.vo)
      if (asked.held) return bare(await heldBy(context, model, asked))
      const all = sectionsOf(model).flatMap(({ fields }) => fields)
      return bare(all.find(({ name, choices }) => name === asked.field && choices)?.choices ?? [])
    },
  ),
]

/** All that the field can hold, for conditions: one more than can be shown says that there are others. */
async function heldBy(
  context: CallContext,
  model: DataModel,
  { table, field }: { table: string; field: string },
): Promise<FieldChoice[]> {
  const { db, user } = context
  if (!mayUse(user, 'designer')) refuse('没有使用这项功能的权限')
  const held = valuesOfModel(context, model)(table, field)
  if (!held) {
    const inputs = inputsOf(db, model).get(fieldPath(table, field)) ?? []
    const found = await lookedUp(context, inputs)
    return Array.isArray(found) ? found.slice(0, mostValues + 1) : refuse(found)
  }
  const { text, values } = held.rows
  return db.all(`select distinct code || '' as code, name from ${text} limit ${mostValues + 1}`, ...values)
}
