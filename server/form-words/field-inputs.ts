import { addTo } from '../../common/add-to'
import { fieldPath } from '../../common/following-fields'
import { foldCase } from '../../common/fold-case'
import type { DataModel, ModelField } from '../company/model'
import type { Source } from '../company/source'
import type { Db } from '../core/database'
import type { DesignInput } from '../design-reading/design-uses'
import { formsWithModel, speakingForms } from '../rights/forms'
import type { Form } from '../rights/stored-forms'

export interface FieldInput extends DesignInput {
  form: Form
}

/** What forms have for the fields of a model, by their paths. */
type Inputs = Map<string, FieldInput[]>

/** What the forms that speak for a model have. */
export const inputsOf = (db: Db, model: DataModel, asking?: string): Inputs =>
  inputsIn(speakingForms(db, model.code, asking), model)

/** What all of them have, suspended ones too. */
export const allInputsOf = (db: Db, model: DataModel): Inputs =>
  inputsIn(formsWithModel(db, model.code), model)

function inputsIn(forms: readonly Form[], model: DataModel): Inputs {
  const bodies = new Map(model.bodies?.map(({ name, fields }) => [name, fields]))
  const found: Inputs = new Map()
  for (const form of forms) {
    const add = (name: string, input: DesignInput) =>
      found.set(name, [...(found.get(name) ?? []), { ...input, form }])
    for (const input of form.uses.inputs) if (!bodies.has(input.datasource)) add(input.field, input)
    for (const input of form.uses.columns) {
      const body = input.datasource.toLowerCase()
      const field = bodies.get(body)?.find(({ name }) => name === input.field)
      if (bodies.has(body)) add(fieldPath(body, input.field), field?.type === 'list' ? several(input) : input)
    }
  }
  return found
}

/** Grids offer several choices in such a field, though most designs take its column for a plain text. */
function several(column: DesignInput): DesignInput {
  const { names, choices = names ?? [], takesOthers } = column
  return names
    ? { ...column, choices, isSeveral: true, isListed: choices.length > 0 && !takesOthers }
    : column
}

/** Whether people can choose several values for a field or one alone; nothing where some input takes any text. */
export function severalIn(inputs: readonly DesignInput[]): boolean | undefined {
  if (inputs.some(({ isSeveral }) => isSeveral)) return true
  const isChosen =
    inputs.length > 0 && inputs.every(({ choices, choiceRows }) => choices?.length || choiceRows)
  return isChosen ? false : undefined
}

/** How forms write the times of day or the dates in a field, where all of them leave out the seconds or the days. */
export function shortPattern(type: ModelField['type'], inputs: readonly DesignInput[]): string | undefined {
  const [pattern = '', ...others] = new Set(inputs.map(({ datePattern }) => datePattern))
  const isShown = pattern.startsWith('H') ? type === 'text' : type === 'date'
  return !others.length && isShown ? pattern : undefined
}

/** What forms have for the fields of rows that come from their models, whatever part of a record these belong to. */
function inputsByName(forms: readonly Form[]): ReadonlyMap<string, DesignInput[]> {
  const found = new Map<string, DesignInput[]>()
  for (const { uses } of forms)
    for (const input of [...uses.inputs, ...uses.columns]) addTo(found, input.field, input)
  return found
}

/**
 * The rows with word of what forms have people enter: what nobody should read over their shoulders, choices, where a text may
 * hold several or one alone, and times of day and months, as they are written in the forms that speak on a page.
 */
export function withEntries(db: Db, source: Source, page?: string): Source {
  const forms = source.origins.flatMap(({ code }) => formsWithModel(db, code))
  const all = inputsByName(forms)
  const speaking = inputsByName(source.origins.flatMap(({ code }) => speakingForms(db, code, page)))
  const secret = new Set(
    forms.flatMap(({ uses }) => uses.drawnFields.flatMap(({ name, as }) => (as === 'secret' ? name : []))),
  )
  const marked = [...source.fields].map(([name, field]): [string, ModelField] => {
    const isSeveral = field.type === 'text' ? severalIn(all.get(name) ?? []) : undefined
    const datePattern = shortPattern(field.type, speaking.get(name) ?? [])
    return [
      name,
      {
        ...(isSeveral !== undefined && { isSeveral }),
        ...(datePattern && { datePattern }),
        ...(secret.has(name) && { isSecret: true }),
        ...field,
      },
    ]
  })
  return { ...source, fields: new Map(marked) }
}

/** Whether people may write words of their own beside what a field offers. */
export const takesOthers = (inputs: readonly DesignInput[]): boolean =>
  inputs.some((input) => input.takesOthers)

interface Reference {
  /** The field that rows are looked up by. */
  name: string
  refer: NonNullable<ModelField['refer']>
  takesOthers: boolean
}

const placeIn = ({ refer }: Reference, field: string) => refer.to.split(',').indexOf(field)
const fills = (reference: Reference, field: string) => placeIn(reference, field) >= 0

/** Whether two stand for one row of a list: a name is looked up in the same one as the code beside it. */
const areTwins = (one: Reference, other: Reference) =>
  foldCase(one.refer.type) === foldCase(other.refer.type) && fills(one, other.name) && fills(other, one.name)

/** Those that the data model declares, then those that only its forms have. */
function referencesOf(
  fields: readonly ModelField[],
  inputsOf: (field: string) => DesignInput[],
): Reference[] {
  const declared = fields.flatMap(({ name, refer }) => (refer ? [{ name, refer, takesOthers: false }] : []))
  const designed = fields.flatMap(({ name }): Reference[] => {
    const reference = inputsOf(name).find((input) => input.reference)?.reference
    if (!reference) return []
    const { type, isChecked } = reference
    const [from = '', to = ''] = [reference.from, reference.to].map((names) => names.replace(/\s/g, ''))
    const found = { name, refer: { type, from, to }, takesOthers: !isChecked }
    return declared.some((other) => other.name === name || areTwins(other, found)) ? [] : [found]
  })
  return [...declared, ...designed]
}

/**
 * Whether one has a field's value only from the other's list, as a customer has the name of its salesperson. A customer
 * and a contact may bring each other along: what stands nearer to the contact's code is the contact's.
 */
function lends(one: Reference, other: Reference, field: string): boolean {
  if (!fills(one, other.name) || areTwins(one, other)) return false
  const distanceIn = (reference: Reference) =>
    Math.abs(placeIn(reference, field) - placeIn(reference, reference.name))
  return !fills(other, one.name) || distanceIn(one) > distanceIn(other)
}

interface Sources {
  /** The reference by which the field gets a value of its own. */
  source?: Reference | undefined
  /** Those that bring one along where it gets none. */
  lenders: Reference[]
}

/** Tells which references fill a field of a head or body. */
export function sourcesIn(
  fields: readonly ModelField[],
  inputsOf: (field: string) => DesignInput[],
): (field: string) => Sources {
  const references = referencesOf(fields, inputsOf)
  return (field) => {
    const filling = references.filter((reference) => fills(reference, field))
    const picked = filling.filter(({ name }) => inputsOf(name).some(({ isOpen }) => isOpen))
    const source = picked.find((one) => !picked.some((other) => lends(one, other, field))) ?? filling[0]
    return { source, lenders: filling.filter((other) => source && lends(other, source, field)) }
  }
}
