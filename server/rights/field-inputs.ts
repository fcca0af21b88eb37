import { fieldPath } from '../../common/following-fields'
import type { DataModel, ModelField } from '../company/model'
import type { Db } from '../core/database'
import type { Choice, DesignInput } from './design-uses'
import { formsWithModel } from './forms'
import type { Form } from './stored-forms'

export interface FieldInput extends DesignInput {
  form: Form
}

/** What the forms of a model have for its fields, by their paths. That of the form `first` comes before the others. */
export function inputsOf(db: Db, model: DataModel, first = ''): Map<string, FieldInput[]> {
  const bodies = new Set(model.bodies?.map(({ name }) => name))
  const found = new Map<string, FieldInput[]>()
  const forms = formsWithModel(db, model.code)
  for (const form of forms.sort((a, b) => Number(b.id === first) - Number(a.id === first))) {
    const add = (name: string, input: DesignInput) =>
      found.set(name, [...(found.get(name) ?? []), { ...input, form }])
    for (const input of form.uses.inputs) if (!bodies.has(input.datasource)) add(input.field, input)
    for (const input of form.uses.columns) {
      const body = input.datasource.toLowerCase()
      if (bodies.has(body)) add(fieldPath(body, input.field), input)
    }
  }
  return found
}

/** What forms call the codes that can stand in a field. The first name counts. */
export function writtenChoices(inputs: readonly DesignInput[]): Choice[] {
  const found = new Map<string, Choice>()
  for (const choice of inputs.flatMap(({ choices = [] }) => choices))
    if (!found.has(choice.code)) found.set(choice.code, choice)
  return [...found.values()]
}

/** All that a field can hold, by each name that forms have for it; nothing where some form takes any text. */
export function closedChoices(inputs: readonly DesignInput[]): ModelField['choices'] {
  const offered = inputs.flatMap(({ choices = [] }) => choices)
  const distinct = new Map(offered.map((choice) => [JSON.stringify([choice.code, choice.name]), choice]))
  return offered.length && inputs.every(({ isListed }) => isListed) ? [...distinct.values()] : undefined
}

export interface Reference {
  /** The field that rows are looked up by. */
  name: string
  refer: NonNullable<ModelField['refer']>
  takesOthers: boolean
}

/** Those that the data model declares, then those that only its forms have. */
export function referencesOf(
  fields: readonly ModelField[],
  inputsOf: (field: string) => DesignInput[],
): Reference[] {
  const declared = fields.flatMap(({ name, refer }) => (refer ? [{ name, refer, takesOthers: false }] : []))
  const filled = new Set(declared.flatMap(({ refer }) => refer.to.split(',')))
  const designed = fields.flatMap(({ name }): Reference[] => {
    const reference = inputsOf(name).find((input) => input.reference)?.reference
    if (!reference || filled.has(name)) return []
    const { type, isChecked } = reference
    const [from, to] = [reference.from, reference.to].map((names) => names.replace(/\s/g, ''))
    return [{ name, refer: { type, from: from ?? '', to: to ?? '' }, takesOthers: !isChecked }]
  })
  return [...declared, ...designed]
}
