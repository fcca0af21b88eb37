import { foldCase } from '../../common/fold-case'
import { fieldPath } from '../../common/following-fields'
import { once } from '../../common/read-once'
import type { FieldChoice } from '../../common/wire/form'
import { colleagues } from '../company/colleagues'
import { companyOf } from '../company/company'
import { openCompanies, openDepartments } from '../company/departments'
import { columnFor, type DataModel, type ModelField } from '../company/model'
import { bindParameters } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField, holdsText } from '../company/where'
import type { Sql } from '../core/database'
import type { Caller } from '../rights/forms'
import { codesOf, settled, type FormerChoice } from './codes'
import { inputsOf, sourcesIn, takesOthers, type FieldInput } from './field-inputs'
import { offeredSource } from './queried-choices'

export type HeldColumn = 'code' | 'name' | 'other'

/**
 * What a field can hold: rows of "code", as it is stored, and "name", as people know it. "other" is what people also call
 * it: the key of somebody whose name is stored, or the former name of a choice.
 */
export interface HeldValues {
  rows: Sql
  /** Where a part of a text is looked for: in what forms show, and in the next column where nothing there has it. */
  shown: readonly HeldColumn[]
  /** Nothing else can stand there. */
  isClosed: boolean
  /** Records hold several of them, joined by "," in any order. */
  isMany?: boolean
  /** Names that stored conditions may know, and new ones don't take. */
  former?: readonly FormerChoice[]
}

/** By body, which is empty for the head, and field, in any case. Nothing where any text, number or date may stand. */
export type ValuesOf = (body: string, field: string) => HeldValues | undefined

const yesOrNo = [
  { code: '1', name: '是', other: 'true' },
  { code: '0', name: '否', other: 'false' },
]

/** Choices whose code has another name in some form, or whose name another code. With each comes what all call the code. */
function disputedChoices(inputs: readonly FieldInput[]): (FieldChoice & { everywhere: string })[] {
  // Where one form looks names up, its codes may be others.
  if (inputs.length < 2 || inputs.some(({ choiceRows }) => choiceRows)) return []
  const said = inputs.flatMap(({ form, choices = [] }) =>
    choices.map(({ code, name }) => ({ code, name, full: `${name}（${form.title}）` })),
  )
  const codes = new Set(settled('code', [said]).map(({ code }) => code))
  const names = new Set(settled('name', [said]).map(({ name }) => name))
  const isClear = ({ code, name }: FieldChoice) => codes.has(code) && names.has(name)
  const disputed = new Set(said.filter((choice) => !isClear(choice)).map(({ code }) => code))
  const namesFor = (code: string) => new Set(said.flatMap((one) => (one.code === code ? one.full : [])))
  const everywhere = new Map(Array.from(disputed, (code) => [code, [...namesFor(code)].join(' / ')]))
  return said.flatMap(({ code, name }) => {
    const found = everywhere.get(code)
    return found ? { code, name, everywhere: found } : []
  })
}

export function valuesOfModel(caller: Caller, model: DataModel): ValuesOf {
  const inputs = once(() => inputsOf(caller.db, model))
  const codes = once(() => codesOf(caller.db, model))
  const known = new Map<string, HeldValues | undefined>()
  return (body, written) => {
    const name = foldCase(written)
    const path = fieldPath(body, name)
    if (!known.has(path)) known.set(path, heldBy(body, name))
    return known.get(path)
  }

  function heldBy(body: string, name: string): HeldValues | undefined {
    const { fields } = model.bodies?.find((each) => each.name === body) ?? model
    const field = fields.find((each) => each.name === name)
    const held = field && heldByField(field, body, fields)
    return held && { ...held, isMany: field.type === 'list' }
  }

  function heldByField(
    field: ModelField,
    body: string,
    fields: readonly ModelField[],
  ): HeldValues | undefined {
    const { name } = field
    if (field.type === 'flag' && !field.choices) return listed(yesOrNo, true)

    const inputsAt = (other: string) => inputs().get(fieldPath(body, other)) ?? []
    const own = inputsAt(name)
    const { named, meant, former, isChosen } = codes()(field, body)
    const disputed = disputedChoices(own)
    if (meant.length || disputed.length) {
      const names = new Map(named.map((choice) => [choice.code, choice.name]))
      for (const { code, everywhere } of disputed) names.set(code, everywhere)
      const since = new Map(former.map((choice) => [choice.name, choice.now[0]]))
      const others = [...meant, ...disputed].flatMap(({ code, name }) =>
        names.get(code) === name
          ? []
          : { code, name: names.get(code) ?? since.get(name) ?? name, other: name },
      )
      const all = [...Array.from(names, ([code, name]) => ({ code, name })), ...others]
      return { ...listed(all, isChosen && !takesOthers(own)), former }
    }
    if (!holdsText(field)) return undefined

    const { source: reference, lenders } = sourcesIn(fields, inputsAt)(name)
    const source = reference && companyOf(caller.db).refers.get(reference.refer.type.toLowerCase())
    const column = reference && columnFor(reference, name)
    const isTyped = own.some(({ isOpen }) => isOpen)
    if (!source || !column) {
      const held = macroValues[String(field.value)]
      return chosenRows(caller, own) ?? (held && { ...held, isClosed: !isTyped })
    }
    const isLookedUp = reference.name === name || !isTyped
    const isClosed = isLookedUp && !reference.takesOthers && !lenders.length
    return columnValues(caller, source, { column, isClosed })
  }
}

const rowsOf = (table: string): { codes: HeldValues; names: HeldValues } => {
  const closed = (code: string, other: string): HeldValues => ({
    rows: { text: `(select ${code} as code, name, ${other} as other from ${table})`, values: [] },
    shown: ['code'],
    isClosed: true,
  })
  return { codes: closed('code', 'null'), names: closed('name', 'code') }
}
const positions = `(select distinct position as code, position_name as name from ${colleagues} where position <> '')`

/** What is known of people and of departments, for conditions that look for some. */
const aboutPeople = new Map([
  ['copercode', rowsOf(colleagues).codes],
  ['copername', rowsOf(colleagues).names],
  ['cdepcode', rowsOf(openDepartments).codes],
  ['ccorpcode', rowsOf(openCompanies).codes],
  ['cposition', rowsOf(positions).codes],
])
const aboutDepartments = new Map([
  ['cdepcode', rowsOf(openDepartments).codes],
  ['cdepname', rowsOf(openDepartments).names],
  ['ccorpcode', rowsOf(openCompanies).codes],
])
/**
 * Where a new record begins with its writer, or with their department, others of their kind can stand, also those who have
 * left since.
 */
const people = rowsOf('people')
const departments = rowsOf('departments')
const macroValues: Record<string, HeldValues> = {
  '@@opercode': people.codes,
  '@@maker': people.names,
  '@@depcode': departments.codes,
  // Their codes tell by their beginnings which of them belong together.
  '@@depname': { ...departments.names, shown: ['code', 'other'] },
}

export const personValues: ValuesOf = (_, field) => aboutPeople.get(foldCase(field))
export const departmentValues: ValuesOf = (_, field) => aboutDepartments.get(foldCase(field))

const listed = (choices: readonly FieldChoice[], isClosed: boolean): HeldValues => ({
  rows: {
    text: "(select value ->> 'code' as code, value ->> 'name' as name, value ->> 'other' as other from json_each(?))",
    values: [JSON.stringify(choices)],
  },
  shown: ['name', 'other'],
  isClosed,
})

/** Where a form offers the rows of a list or reference. */
function chosenRows(caller: Caller, inputs: readonly FieldInput[]): HeldValues | undefined {
  for (const input of inputs) {
    const { choiceRows } = input
    const source = offeredSource(caller, input)
    if (source && choiceRows)
      return columnValues(caller, source, {
        column: choiceRows.code,
        label: choiceRows.name,
        isClosed: false,
      })
  }
  return undefined
}

/** What a field can hold by itself, also one that only a list has. */
export const heldByChoices = (field?: ModelField): HeldValues | undefined =>
  field?.choices && listed(field.choices, true)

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
  const name = findField(source.fields, label ?? '') ?? (keys.includes(code.name) ? (named ?? code) : code)
  const rows = bindParameters(source, user)
  const key = source.fields.get(source.key)
  const other = name === code && key ? columnOf(key) : 'null'
  const columns = `${columnOf(code)} as code, ${columnOf(name)} as name, ${other} as other`
  const text = `(select distinct ${columns} from ${rows.text} m where ${columnOf(code)} <> '')`
  return { rows: { text, values: rows.values }, shown: [label ? 'name' : 'code'], isClosed }
}
