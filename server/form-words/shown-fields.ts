import { isDeepStrictEqual } from 'node:util'
import { fieldPath } from '../../common/following-fields'
import { sectionsOf, withFields, type DataModel, type ModelField } from '../company/model'
import type { Source } from '../company/source'
import type { FieldChoice, FormNames } from '../../common/wire/form'
import type { Db, Row } from '../core/database'
import { formsWithModel, type Caller } from '../rights/forms'
import { codesOf } from './codes'
import { severalIn, shortPattern } from './field-inputs'
import { lookedUpNames } from './queried-choices'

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
  const codes = codesOf(caller.db, model, form)
  const found = new Map<string, FieldChoice[]>()
  const written = withWrittenWords(caller.db, model, form, codes)
  for (const { body, fields } of sectionsOf(written)) {
    for (const field of fields) {
      const { inputs } = codes(field, body)
      if (field.choices || !inputs.some(({ choiceRows }) => choiceRows)) continue
      const values = rowsOf(body).map((row) => String(row[field.name] ?? ''))
      found.set(fieldPath(body, field.name), await lookedUpNames(caller, inputs, { values, until }))
    }
  }
  return withFields(written, ({ body, fields }) =>
    fields.map((field) => {
      const choices = found.get(fieldPath(body, field.name))
      return choices?.length ? { ...field, choices } : field
    }),
  )
}

/** The same as far as it stands in the forms themselves, and nobody has to look it up. */
export function withWrittenWords(
  db: Db,
  model: DataModel,
  form?: string,
  codes = codesOf(db, model, form),
): DataModel {
  const drawn = new Map(
    formsWithModel(db, model.code).flatMap(({ uses }) => uses.drawnFields.map(({ name, as }) => [name, as])),
  )
  const shown = (field: ModelField, body: string): ModelField => {
    const { inputs, named } = codes(field, body)
    const datePattern = shortPattern(field.type, inputs)
    const precision = inputs[0]?.precision
    const [affixes, ...others] = inputs.flatMap((input) => (input.isReachable ? [input.affixes] : []))
    const drawnAs = field.type === 'text' && !body ? drawn.get(field.name) : undefined
    const isSeveral = field.type === 'text' ? severalIn(inputs) : undefined
    return {
      ...field,
      ...(isSeveral !== undefined && { isSeveral }),
      ...((named.length || field.choices) && { choices: named }),
      ...(affixes && others.every((other) => isDeepStrictEqual(other, affixes)) && { affixes }),
      ...(drawnAs && { drawnAs }),
      ...(datePattern && { datePattern }),
      ...(precision !== undefined && { shownDigits: precision }),
    }
  }
  return withFields(model, ({ body, fields }) => fields.map((field) => shown(field, body)))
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

/** What forms call the codes in the rows that a page shows. Names that the list's own file has for them count before these. */
export async function namesFromForms(caller: Caller, source: Source, page = ''): Promise<FormNames> {
  const { model, fields } = source
  const found: FormNames = {}
  if (!model) return found
  const codes = codesOf(caller.db, model, page)
  const ofModel = new Set(model.fields.map(({ choices }) => choices))
  const until = soon()
  let room = mostNamed
  for (const field of fields.values()) {
    if (field.choices && !ofModel.has(field.choices)) continue
    const { inputs, named } = codes(field)
    const names = named.length ? named : await lookedUpNames(caller, inputs, { until })
    const size = named.length ? 0 : JSON.stringify(names).length
    if (size > room || isDeepStrictEqual(names, field.choices ?? [])) continue
    room -= size
    found[field.name] = names
  }
  return found
}
