/** Forms that designers have saved follow their models no more. What they ask for in vain, or lack, a start tells. */
import { walkStored } from '../../common/design'
import { companyOf } from '../company/company'
import { lostFieldsOf } from '../company/lost-fields'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { designOf, formsOf, type Form } from '../rights/stored-forms'
import { lostChoices } from './field-choices'

/** Each in a line. */
export function outdatedForms(db: Db): string[] {
  const { models } = companyOf(db)
  const forms = [...formsOf(db).values()].filter(({ isSuspended }) => !isSuspended)
  const designs = new Map(forms.map((form) => [form, designOf(db, form.id)]))
  return [
    ...forms.flatMap((form) => {
      const used = form.models.flatMap((code) => models.get(code) ?? [])
      return [
        ...used.flatMap((model) => [...lostFields(db, form, model), ...lostLines(form, model)]),
        ...lostChoices(db, form, designs.get(form)?.list),
      ]
    }),
    ...[...models.values()].flatMap((model) => lostSteps(model, designs)),
  ]
}

/** What people do with a record where its model says so. For deciding, each form has a place by itself. */
const steps = [
  { entry: 'flow', button: '提交', command: 'commit', call: 'commitVoucher' },
  { entry: 'audit', button: '审核', command: 'very', call: 'verifyVoucher' },
] as const

function lostSteps(model: DataModel, designs: ReadonlyMap<Form, ReturnType<typeof designOf>>): string[] {
  const forms = [...designs].filter(([form]) => form.models.includes(model.code))
  if (!forms.length) return []
  const titles = forms.map(([{ title }]) => `"${title}"`).join(' or ')
  return steps
    .filter(({ entry }) => model[entry])
    .filter(({ command, call }) =>
      forms.every(
        ([, design]) =>
          [...walkStored(design?.list)].every(({ btnfun }) => btnfun !== command) &&
          !JSON.stringify(design ?? {}).includes(call),
      ),
    )
    .map(
      ({ entry, button }) =>
        `models/${model.code}.json says "${entry}", but no form has the button for it: in the form designer, add one with the function "${button}" to ${titles}`,
    )
}

function lostFields(db: Db, form: Form, model: DataModel): string[] {
  const { head } = lostFieldsOf(db, model)
  return form.uses.inputs
    .filter(({ field, isOpen }) => isOpen && head.includes(field))
    .map(
      ({ field }) =>
        `The form "${form.title}" asks for "${field}", which models/${model.code}.json has no more: take it out in the form designer`,
    )
}

function lostLines({ title, uses }: Form, { code, bodies = [] }: DataModel): string[] {
  return bodies
    .filter(({ name, required }) => required && !uses.columns.some(({ datasource }) => datasource === name))
    .map(
      (body) =>
        `The form "${title}" lacks the lines "${body.title}", without which models/${code}.json lets nobody save`,
    )
}
