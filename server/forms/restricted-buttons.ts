/*
 * Compares the button restrictions of one form with those of the other forms on its first model,
 * and names the forms that leave a button open which this one restricts. Suspended forms are
 * passed over, as nobody works in them.
 */
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { isRestricted } from '../rights/button-rights'
import { formsWithModel } from '../rights/forms'
import { fixedRows } from '../rights/limits'
import { formsOf } from '../rights/stored-forms'

const commands = ['add', 'edit', 'del', 'commit', 'uncommit', 'very', 'unvery'].map(
  (name) => `button_${name}`,
)

/** For the designer of a form that restricts buttons: other forms where people can't use theirs any more. */
export function restrictedElsewhere(db: Db, id: string): Sentence[] {
  const form = formsOf(db).get(id)
  const model = companyOf(db).models.get(form?.models[0] ?? '')
  // Where `fixedRows` finds the form's records limited by fixed conditions, nothing is told; the
  // sentence below advises setting just such a condition.
  if (!form || !model || fixedRows(form.limits.records.get(model.code), recordFields(model))) return []
  const restricted = commands.filter((button) => isRestricted(form, button))
  const others = formsWithModel(db, model.code).filter(
    (other) => !other.isSuspended && restricted.some((button) => !isRestricted(other, button)),
  )
  return sayOf(
    others.map(({ title }) => title),
    (names) => say`按钮权限也限制${names}中的单据。只限制本表单的单据时，请在数据集中设置限定条件`,
  )
}
