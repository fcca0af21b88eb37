import { isDeepStrictEqual } from 'node:util'
import { fieldPath } from '../../common/following-fields'
import { sectionsOf, withFields, type DataModel, type ModelField } from '../company/model'
import type { Source } from '../company/source'
import type { FormNames } from '../../common/wire/form'
import type { Db, Row } from '../core/database'
import {
  allInputsOf,
  asNamed,
  formerNames,
  inputsOf,
  namedOnce,
  severalIn,
  writtenChoices,
  type FieldInput,
} from './field-inputs'
import { formsWithModel, type Caller } from '../rights/forms'
import { foundChoices, listedChoices } from './queried-choices'

/** By body, which is empty for the head: the rows of which something will be shown. */
type RowsOf = (body: string) => readonly Row[]

interface Naming {
  /** The one in which the record is open. Others speak for what it doesn't show. */
  form?: string | undefined
  /** Names that have to be looked up come by then, in the time of `performance.now()`, or not at all. */
  until?: number
}

/** Nobody waits longer for a page of work or a map because its summaries would name a choice. */
export const soon = () => performance.now() + 1000

const wordsOf = (db: Db, model: DataModel, form?: string): Map<string, FieldInput[]> =>
  new Map([...inputsOf(db, model), ...inputsOf(db, model, form)])

type Choices = NonNullable<ModelField['choices']>

/** Names the codes in a field: as its own forms do, as its model does, and as others did that have been given up. */
function choiceNamer(db: Db, model: DataModel) {
  const groups = [inputsOf(db, model), allInputsOf(db, model)]
  return (path: string, own: readonly FieldInput[], choices?: Choices): Choices => {
    const names = choices ? asNamed(choices, own) : writtenNames(own)
    if (own.some(({ choiceRows }) => choiceRows)) return names
    const known = new Set(choices?.map(({ code }) => code))
    const former = formerNames(
      own,
      groups.map((inputs) => inputs.get(path) ?? []),
    )
    return [...names, ...former.filter(({ code }) => !known.has(code))]
  }
}

/**
 * The model as people know it from its forms: with the choices that only these have, and with what they make of texts.
 * Whoever shows records outside of a form takes the fields from here, and the words of values from `company/value-words.ts`.
 */
export async function withFormWords(
  caller: Caller,
  model: DataModel,
  rowsOf: RowsOf,
  { form, until }: Naming = {},
): Promise<DataModel> {
  const inputs = wordsOf(caller.db, model, form)
  const written = withWrittenWords(caller.db, model, form)
  const found: ChoicesByPath = new Map()
  for (const { body, fields } of sectionsOf(written)) {
    for (const { name, choices } of fields) {
      if (choices) continue
      const path = fieldPath(body, name)
      const own = inputs.get(path) ?? []
      const isOpen = own.some(({ choiceRows }) => choiceRows)
      const values = isOpen ? rowsOf(body).map((row) => String(row[name] ?? '')) : []
      found.set(path, await foundChoices(caller, own, { values, until }))
    }
  }
  return withChoices(written, found)
}

type ChoicesByPath = Map<string, Choices | undefined>

const withChoices = (model: DataModel, found: ChoicesByPath): DataModel =>
  withFields(model, ({ body, fields }) =>
    fields.map((field) => {
      const choices = found.get(fieldPath(body, field.name))
      return choices?.length ? { ...field, choices } : field
    }),
  )

/** What stands in the forms themselves. Where one of them looks names up, its codes may be others. */
const writtenNames = (inputs: readonly FieldInput[]) =>
  inputs.some(({ choiceRows }) => choiceRows) ? [] : namedOnce(writtenChoices(inputs))

/** The same as far as it stands in the forms themselves, and nobody has to look it up. */
export function withWrittenWords(db: Db, model: DataModel, form?: string): DataModel {
  const inputs = wordsOf(db, model, form)
  const drawn = new Map(
    formsWithModel(db, model.code).flatMap(({ uses }) => uses.drawnFields.map(({ name, as }) => [name, as])),
  )
  const namesOf = choiceNamer(db, model)
  const shown = (field: ModelField, body: string): ModelField => {
    const path = fieldPath(body, field.name)
    const own = inputs.get(path) ?? []
    const choices = namesOf(path, own, field.choices)
    const { datePattern, precision } = own[0] ?? {}
    const isPeriod =
      ['date', 'text'].includes(field.type) && own.every((input) => input.datePattern === datePattern)
    const drawnAs = field.type === 'text' && !body ? drawn.get(field.name) : undefined
    const isSeveral = field.type === 'text' ? severalIn(own) : undefined
    return {
      ...field,
      ...(isSeveral !== undefined && { isSeveral }),
      ...(choices.length && { choices }),
      ...(drawnAs && { drawnAs }),
      ...(isPeriod && datePattern && { datePattern }),
      ...(precision !== undefined && { shownDigits: precision }),
    }
  }
  return withFields(model, ({ body, fields }) => fields.map((field) => shown(field, body)))
}

/** The model with names for all that its records hold: the form in which they open may have given some up. */
export function withNamedCodes(db: Db, model: DataModel, form: string): DataModel {
  const named = sectionsOf(withWrittenWords(db, model, form)).flatMap(({ body, fields }) =>
    fields.map(({ name, choices }) => [fieldPath(body, name), choices] as const),
  )
  return withChoices(model, new Map(named))
}

/**
 * A list or reference over a model, for pages that show its rows. What it says of a field itself counts. Choices that only
 * forms have are for the room of their names: pages ask for these each time.
 */
export function sourceAsShown(db: Db, source: Source): Source {
  const { fields = [] } = source.model ? withWrittenWords(db, source.model) : {}
  const shown = fields.flatMap(({ name, choices, datePattern, shownDigits }): [string, ModelField][] => {
    const field = source.fields.get(name)
    const isNamedByForms = choices !== undefined && field?.choices === undefined
    return field
      ? [[name, { choices, datePattern, shownDigits, ...(isNamedByForms && { isNamedByForms }), ...field }]]
      : []
  })
  return { ...source, fields: new Map([...source.fields, ...shown]) }
}

/** In characters, of all names that were looked up for a list: pages send them with each of its queries. */
const mostNamed = 40_000

/** What forms call the codes in a list's rows now. Names that the list's own file has for them count before these. */
export async function namesFromForms(caller: Caller, source: Source): Promise<FormNames> {
  const { model } = source
  const inputs = model ? inputsOf(caller.db, model) : new Map<string, FieldInput[]>()
  const namesOf = model && choiceNamer(caller.db, model)
  const ofModel = new Set(model?.fields.map(({ choices }) => choices))
  const until = soon()
  const found: FormNames = {}
  let room = mostNamed
  for (const { name, choices } of source.fields.values()) {
    const own = inputs.get(name) ?? []
    if (choices) {
      const offered = (ofModel.has(choices) && namesOf?.(name, own, choices)) || choices
      if (!isDeepStrictEqual(offered, choices)) found[name] = offered
      continue
    }
    const written = namesOf?.(name, own) ?? []
    const names = written.length ? written : await listedChoices(caller, own, until)
    const size = written.length ? 0 : JSON.stringify(names).length
    if (!names.length || size > room) continue
    room -= size
    found[name] = names
  }
  return found
}
