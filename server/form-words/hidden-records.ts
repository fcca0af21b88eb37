import type { Condition } from '../../common/condition/parse'
import { testsOf } from '../../common/condition/tests'
import { faultIn } from '../../common/fault'
import { say, type Sentence } from '../../common/sentence'
import { tableOf, type DataModel } from '../company/model'
import { recordFields } from '../company/tables'
import { findField } from '../company/where'
import type { Sql } from '../core/database'
import { quoteName } from '../core/quote-name'
import { sayOf } from '../core/said'
import type { Caller } from '../rights/forms'
import { limitSql } from '../rights/limits'
import { formsOf } from '../rights/stored-forms'
import { taskRecords } from '../rights/task-access'

interface Asking {
  formid?: string | undefined
  /** What its parameters hold. */
  given: Record<string, unknown>
}

/**
 * For whoever has stored these records in a form: those that it doesn't show, and by which fields its condition shuts them out.
 * The model has the titles of that form.
 */
export function hiddenRecords(
  { formid = '', given }: Asking,
  model: DataModel,
  keys: readonly string[],
  { db, user }: Caller,
): Sentence | undefined {
  const { condition, defaults = {} } = formsOf(db).get(formid)?.limits.records.get(model.code) ?? {}
  if (!condition) return undefined
  const fields = recordFields(model)
  // A task opens its record in any case.
  const tasks = taskRecords(user, model.code)
  const failing = (part: Condition): Sql => {
    const { text, values } = limitSql({ condition: part, defaults }, fields, user, given)
    return {
      text: `${tableOf(model)} where keyid in (select value from json_each(?)) and (${text}) is not true
        and keyid not in (${tasks.text})`,
      values: [JSON.stringify(keys), ...values, ...tasks.values],
    }
  }
  // The records are stored, whether or not this form can read its condition.
  if (faultIn(() => failing(condition))) return undefined
  const hidden = failing(condition)
  const names = db.list(`select ${quoteName(model.key)} from ${hidden.text} order by 1`, ...hidden.values)
  if (!names.length) return undefined
  const parts = condition.kind === 'and' ? condition.parts : [condition]
  const inVain = parts.filter((part) => {
    const { text, values } = failing(part)
    return db.has(`select 1 from ${text}`, ...values)
  })
  const titles = new Set(inVain.flatMap(testsOf).map(({ field }) => findField(fields, field)?.title ?? field))
  return sayOf(
    names,
    (records) => say`${records} 已经保存，但不在此窗体的范围内，这里不显示（限定条件：${[...titles]}）`,
  )[0]
}
