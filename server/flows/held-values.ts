/*
 * Works out which values can stand in a field, as a query for rows of code and name together with
 * whether that set is closed. The model's lookup tries the most certain knowledge first: choices
 * of the field, then of its form inputs, then a reference's column, then rows a form offers, and
 * last the field's macro. Two fixed tables answer the same question for conditions on people and
 * departments. Each query is a select in parentheses that carries its own values to bind.
 */
import { companyOf } from '../company/company'
import { columnFor, type DataModel } from '../company/model'
import { bindParameters } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField, holdsText } from '../company/where'
import type { Sql } from '../core/database'
import type { Choice } from '../rights/design-uses'
import { choicesOf, inputsOf, referencesOf, type FieldInput } from '../rights/field-inputs'
import type { Caller } from '../rights/forms'

/** What a field can hold: rows of "code", as it is stored, and "name", as people know it. */
export interface HeldValues {
  rows: Sql
  /** Nothing else can stand there. */
  isClosed: boolean
}

/** By body, which is empty for the head, and field. Nothing where any text, number or date may stand. */
export type ValuesOf = (body: string, field: string) => HeldValues | undefined

const yesOrNo = [
  { code: '1', name: '是' },
  { code: '0', name: '否' },
]

/**
 * The inputs are gathered once, and the returned function keeps them for its later calls. It must
 * be made anew to notice changed forms.
 */
export function valuesOfModel(caller: Caller, model: DataModel): ValuesOf {
  const inputs = inputsOf(caller.db, model)
  return (body, name) => {
    // An empty or unknown body falls back to the head's fields.
    const { fields } = model.bodies?.find((each) => each.name === body) ?? model
    const field = fields.find((each) => each.name === name)
    if (!field) return undefined
    if (field.choices) return listed(field.choices, true)
    if (field.type === 'flag') return listed(yesOrNo, true)

    // Inputs of a body are keyed by both names: field "qty" of body "lines" is found under
    // "lines.qty", a head field under "qty" alone.
    const inputsAt = (other: string) => inputs.get(body ? `${body}.${other}` : other) ?? []
    const own = inputsAt(name)
    const choices = own.flatMap((input) => input.choices ?? [])
    // Choices of several inputs are joined, but the list is closed only if `choicesOf` finds an
    // answer for the inputs together.
    if (choices.length) return listed(choices, choicesOf(own) !== undefined)
    if (!holdsText(field)) return undefined

    // One reference can fill several fields: `to` is a comma list, so "a,b" serves both a and b.
    const reference = referencesOf(fields, inputsAt).find(({ refer }) => refer.to.split(',').includes(name))
    const source = reference && companyOf(caller.db).refers.get(reference.refer.type.toLowerCase())
    const column = reference && columnFor(reference, name)
    // A field without a default becomes the key "undefined", which has no entry, so the result is
    // undefined.
    if (!source || !column) return chosenRows(caller, own) ?? macroValues[String(field.value)]
    // A field with no inputs counts as looked up too, because `some` is false for an empty list.
    const isLookedUp = reference.name === name || !own.some(({ isOpen }) => isOpen)
    return columnValues(caller, source, { column, isClosed: isLookedUp && !reference.takesOthers })
  }
}

/**
 * The text goes into SQL as it stands with nothing bound, so pass only constants. The tables below
 * call this while the module loads, so it has to stay above them.
 */
const closed = (text: string): HeldValues => ({ rows: { text: `(${text})`, values: [] }, isClosed: true })
const departmentCodes = closed('select code, name from departments')
const companyCodes = closed('select code, name from companies')

/** What is known of people and of departments, for conditions that look for some. */
const aboutPeople: Record<string, HeldValues> = {
  copercode: closed('select code, name from people'),
  copername: closed('select name as code, name from people'),
  cdepcode: departmentCodes,
  ccorpcode: companyCodes,
  cposition: closed(
    "select distinct position as code, position_name as name from people where position <> ''",
  ),
}
const aboutDepartments: Record<string, HeldValues> = {
  cdepcode: departmentCodes,
  cdepname: closed('select name as code, name from departments'),
  ccorpcode: companyCodes,
}
/** Where a new record begins with its writer, or with their department, others of their kind can stand. */
const macroValues: Record<string, HeldValues> = Object.fromEntries(
  Object.entries({
    '@@opercode': aboutPeople.copercode,
    '@@maker': aboutPeople.copername,
    '@@depcode': departmentCodes,
    '@@depname': aboutDepartments.cdepname,
  }).flatMap(([macro, held]) => (held ? [[macro, { ...held, isClosed: false }]] : [])),
)

export const personValues: ValuesOf = (_, field) => aboutPeople[field]
export const departmentValues: ValuesOf = (_, field) => aboutDepartments[field]

/**
 * The whole list travels as one JSON parameter, so its length and the quotes in its names don't
 * affect the SQL.
 */
const listed = (choices: readonly Choice[], isClosed: boolean): HeldValues => ({
  rows: {
    text: "(select value ->> 'code' as code, value ->> 'name' as name from json_each(?))",
    values: [JSON.stringify(choices)],
  },
  isClosed,
})

/** Where a form offers the rows of a list or reference. */
function chosenRows(caller: Caller, inputs: readonly FieldInput[]): HeldValues | undefined {
  const { lists, refers } = companyOf(caller.db)
  // The first input with a known source decides, even if that source lacks the column and the
  // result is undefined.
  for (const { form, choiceRows } of inputs) {
    const set = form.definitions.find(({ cdscode }) => cdscode === choiceRows?.dataSet)
    const { ctype, clistcode = '', crefertype = '' } = set ?? {}
    const source =
      ctype === 'datalist'
        ? lists.get(clistcode.toLowerCase())
        : ctype === 'refer'
          ? refers.get(crefertype.toLowerCase())
          : undefined
    if (source && choiceRows)
      return columnValues(caller, source, {
        column: choiceRows.code,
        label: choiceRows.name,
        isClosed: false,
      })
  }
  return undefined
}

/** Codes are known by the name beside them, other texts by themselves. */
function columnValues(
  { user }: Caller,
  source: Source,
  { column, label, isClosed }: { column: string; label?: string; isClosed: boolean },
): HeldValues | undefined {
  const keys = ['keyid', source.identity, source.key]
  const code = findField(source.fields, column)
  if (!code) return undefined
  const named = [...source.fields.values()].find((field) => holdsText(field) && !keys.includes(field.name))
  // The label wins if the source has it. Otherwise a key column takes the first text field that
  // isn't a key, and other columns name themselves.
  const name = findField(source.fields, label ?? '') ?? (keys.includes(code.name) ? (named ?? code) : code)
  const rows = bindParameters(source, user)
  const columns = `${columnOf(code)} as code, ${columnOf(name)} as name`
  // `distinct` covers the pair, so a code with two names gives two rows. Empty codes are left out.
  const text = `(select distinct ${columns} from ${rows.text} m where ${columnOf(code)} <> '')`
  return { rows: { text, values: rows.values }, isClosed }
}
