/** Forms that designers have saved follow their models no more. What they ask for in vain, or lack, a start tells. */
import { walkStored } from '../../common/design'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf, type Company } from '../company/company'
import { lostFieldsOf } from '../company/lost-fields'
import type { DataModel } from '../company/model'
import { rightsOf } from '../company/source'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import type { Right } from '../core/operation'
import { isClosedTo } from '../core/rights'
import { unknownField } from '../rights/limits'
import { designOf, formsOf, type Form } from '../rights/stored-forms'
import { fieldPlaces, fieldsIn, type FieldPlace } from './field-places'
import { goneChoices } from './field-words'

/** Each in a line. */
export function outdatedForms(db: Db): string[] {
  const company = companyOf(db)
  const { models } = company
  // Suspended forms are left out of every check below, so a button that stands on such a form
  // alone counts as absent for lostSteps too.
  const forms = [...formsOf(db).values()].filter(({ isSuspended }) => !isSuspended)
  // Keyed by the form objects themselves: the loop below looks designs up by them, and lostSteps
  // goes through the pairs. A form can be without a design, so readers allow for undefined.
  const designs = new Map(forms.map((form) => [form, designOf(db, form.id)]))
  const fields = fieldsIn(company)
  const lost = lostIn(db)
  const gone = goneChoices(db)
  const lines = forms.flatMap((form) => {
    const places = fieldPlaces(company, form, designs.get(form)?.list)
    // A field can have several places on one form, so the same line may come up more than once
    // here. A model code that the company doesn't know adds nothing.
    return [
      ...places.flatMap((place) => lostField(form, place, lost)),
      ...lostLimits(company, form),
      ...closedReferences(company, form),
      ...form.models.flatMap((code) => models.get(code) ?? []).flatMap((model) => lostLines(form, model)),
      ...places.flatMap((place) => ownChoices(form, place, fields, gone.get(place.field))),
    ]
  })
  // The set keeps the first of equal lines and their order. Steps are asked per model, over all
  // forms at once, since one form with the button is enough.
  return [...new Set(lines), ...[...models.values()].flatMap((model) => lostSteps(model, designs))]
}

/** What people do with a record where its model says so. For deciding, each form has a place by itself. */
const steps = [
  { entry: 'flow', button: '提交', command: 'commit', call: 'commitVoucher' },
  { entry: 'audit', button: '审核', command: 'very', call: 'verifyVoucher' },
] as const

/**
 * Finds steps that a model asks for and none of its forms offers. With forms A and B for one
 * model, a button on A satisfies both; if neither has it, one line names "A" or "B" as the place
 * for it.
 */
function lostSteps(model: DataModel, designs: ReadonlyMap<Form, ReturnType<typeof designOf>>): string[] {
  const forms = [...designs].filter(([form]) => form.models.includes(model.code))
  // Without a form there is no place to send the designer to, so the model is passed over.
  if (!forms.length) return []
  const titles = forms.map(([{ title }]) => `"${title}"`).join(' or ')
  // A step counts as offered in two ways: a control anywhere in the design has its function, or
  // the design's text contains its call, as in a script of a custom button. The text is searched
  // whole, wherever the call stands in it.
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

/**
 * What a line says about a lost field: the name as a designer knows it, and the model file that
 * has dropped it.
 */
interface LostField {
  name: string
  file: string
}

/** The fields that models have lost, and with them the lists over these, by the names of `fieldsIn`. */
function lostIn(db: Db): Map<string, LostField> {
  const { models, lists, refers } = companyOf(db)
  // Keys have to be spelled as the places spell their fields, such as "model deal.month" or "body
  // helpers.who", or lostField finds nothing.
  const found = new Map<string, LostField>()
  for (const model of models.values()) {
    const file = `models/${model.code}.json`
    const { head, bodies } = lostFieldsOf(db, model)
    for (const name of head) found.set(`model ${model.code}.${name}`, { name, file })
    // Lists and references over this model lose the field with it, unless they still have one of
    // that name among their own fields. Sources are matched by the model object, not by its code.
    for (const [kind, sources] of Object.entries({ list: lists, refer: refers }))
      for (const source of sources.values())
        for (const name of source.model === model ? head : [])
          if (!source.fields.has(name)) found.set(`${kind} ${source.name}.${name}`, { name, file })
    for (const [body, names] of Object.entries(bodies)) {
      // If the whole body is gone, each of its fields is reported under the body's name: the lines
      // come out equal, and the set in outdatedForms leaves one. If "helpers" is still there and
      // has lost "who", the line says "helpers.who".
      const isWhole = !model.bodies?.some(({ name }) => name === body)
      for (const name of names)
        found.set(`body ${body}.${name}`, { name: isWhole ? body : `${body}.${name}`, file })
    }
  }
  return found
}

function lostField(
  { title }: Form,
  { field, isOpen }: FieldPlace,
  fields: ReadonlyMap<string, LostField>,
): string[] {
  const lost = fields.get(field)
  return lost && isOpen
    ? [
        `The form "${title}" asks for "${lost.name}", which ${lost.file} has no more: take it out in the form designer`,
      ]
    : []
}

/** Nobody can read anything through a limit by a field that is not there. */
function lostLimits({ models, lists }: Company, { title, limits }: Form): string[] {
  // A limit on a model or list that the company doesn't have gives undefined, as does one whose
  // fields are all known, and neither makes a line.
  const ofRecords = [...limits.records].map(([code, { condition }]) => {
    const model = models.get(code)
    return model && unknownField(condition, recordFields(model))
  })
  const ofLists = [...limits.lists].map(([name, { condition }]) => {
    const list = lists.get(name)
    return list && unknownField(condition, list.fields)
  })
  return [...ofRecords, ...ofLists].flatMap((name) =>
    name === undefined
      ? []
      : `The form "${title}" can't show its data, for its "Condition" (限定条件) names "${name}", which is no field any more: change it in the form designer`,
  )
}

/** What people can't pick any more on a form that they may use, since the records that it shows are closed to them. */
function closedReferences({ refers }: Company, { title, rights, uses }: Form): string[] {
  // Each right in the comma-separated text stands for somebody who holds that one alone. With
  // "sales,stock", a reference closed to "stock" is reported even if "sales" may read it.
  const users = rights.split(',').map((right) => ({ rights: [right as Right] }))
  return [...uses.inputs, ...uses.columns].flatMap(({ isOpen, reference }) => {
    // References are looked up in lower case. A control without one, or with a type that isn't
    // among the refers, finds no source and is passed over.
    const name = reference?.type.toLowerCase() ?? ''
    const source = refers.get(name)
    const isClosed = source && rightsOf(source).some((asked) => users.some((user) => isClosedTo(user, asked)))
    return isOpen && isClosed
      ? `Not everybody who may use the form "${title}" can pick from refers/${name}.json, since its records are closed to them: give the reference "rights" of its own, such as "${rights}"`
      : []
  })
}

/** Where a designer has changed choices. Filters may offer fewer. */
function ownChoices(
  form: Form,
  { field, isFilter, isOpen, choiceLists }: FieldPlace,
  fields: ReturnType<typeof fieldsIn>,
  gone: readonly FieldChoice[] = [],
): string[] {
  // A field that fieldsIn doesn't know counts as one without choices, and the next line ends the
  // check for it.
  const { file, title, choices: all } = fields.get(field) ?? { choices: [] }
  if (isFilter || !all.length) return []
  const namesOf = (choices: readonly FieldChoice[]) => choices.map(({ name }) => `"${name}"`).join(', ')
  // Compares codes, not names: a choice that a designer has merely given another wording is still
  // the same one.
  const among = (choices: readonly FieldChoice[]) => (choice: FieldChoice) =>
    choices.some(({ code }) => code === choice.code)
  // Each list of choices at this place is judged by itself. If the field has A, B and C, and a
  // list has A, B and X, it lacks C; X is reported just if it is among the choices that are gone.
  return choiceLists.flatMap(({ choices }) => {
    const missing = all.filter((choice) => !among(choices)(choice))
    // Lists only show them.
    const former = isOpen && /^(model|body) /.test(field) ? choices.filter(among(gone)) : []
    return [
      ...(missing.length
        ? [
            `The form "${form.title}" has choices of its own for "${title}" and lacks ${namesOf(missing)}, which ${file} has: add in the form designer what people should choose or read there`,
          ]
        : []),
      ...(former.length
        ? [
            `The form "${form.title}" goes on offering ${namesOf(former)} for "${title}", which ${file} has no more: take it out in the form designer`,
          ]
        : []),
    ]
  })
}

/**
 * One column with the body as its datasource is enough for its lines to count as present. Bodies
 * that aren't required may be left out of a form.
 */
function lostLines({ title, uses }: Form, { code, bodies = [] }: DataModel): string[] {
  return bodies
    .filter(({ name, required }) => required && !uses.columns.some(({ datasource }) => datasource === name))
    .map(
      (body) =>
        `The form "${title}" lacks the lines "${body.title}", without which models/${code}.json lets nobody save`,
    )
}
