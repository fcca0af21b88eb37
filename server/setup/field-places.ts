/** Where designs hold what the company's files say of a field: its title, and the names of its choices. */
import { isOff, isOn, recordsIn, rowControls, walkStored, type GridColumn } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { splitFilterKey } from '../../common/filter-key'
import { apart, listName } from '../../common/source-names'
import type { FieldChoice } from '../../common/wire/form'
import type { Company } from '../company/company'
import { approvalStates, sectionsOf, type ModelField } from '../company/model'
import type { Form } from '../rights/stored-forms'

export interface FieldWords {
  title: string
  choices: FieldChoice[]
}

/** All fields by the names of their tables and their own, such as "model loan.town", with the file in which they stand. */
export function fieldsIn({ models, lists, refers }: Company): Map<string, FieldWords & { file: string }> {
  const found = new Map<string, FieldWords & { file: string }>()
  const add = (table: string, file: string, fields: Iterable<ModelField>) => {
    for (const { name, title, choices = [] } of fields)
      found.set(`${table}.${name}`, { file, title, choices: choices === approvalStates ? [] : choices })
  }
  for (const model of models.values())
    for (const { body, fields } of sectionsOf(model))
      add(body ? `body ${body}` : `model ${model.code}`, `models/${model.code}.json`, fields)
  for (const [kind, sources] of Object.entries({ list: lists, refer: refers }))
    for (const { name, model, fields } of sources.values())
      add(`${kind} ${name}`, model ? `models/${model.code}.json` : `${kind}s/${name}.json`, fields.values())
  return found
}

/** An input or a grid column. */
export interface FieldPlace {
  /** As `fieldsIn` names it. */
  field: string
  isFilter: boolean
  /** People write there, or read there what a list shows. */
  isOpen: boolean
  title: unknown
  rename(title: string): void
  /** None where there are none, or where they come from elsewhere. Columns have those of their cells and of their editor. */
  choiceLists: ChoiceList[]
}

interface ChoiceList {
  choices: FieldChoice[]
  replace(choices: readonly FieldChoice[]): void
}

export function fieldPlaces(company: Company, form: Form, list: unknown): FieldPlace[] {
  const controls = [...walkStored(list)]
  const inRows = rowControls(controls)
  const columns = new Set<object>()
  return controls.flatMap((control): FieldPlace[] => {
    const { type, datasource = '', field, options = {} } = control
    if (type === 'table') {
      const table = tableOfRows(company, form, datasource)
      return recordsIn<GridColumn>(control.cols).flatMap((column) => {
        columns.add(column)
        return column.field ? columnPlace(`${table}.${column.field}`, column) : []
      })
    }
    if (!field || columns.has(control)) return []
    const isFilter = isOn(control.isfilter)
    const rows = inRows.get(control)
    const table = rows ? tableOfRows(company, form, rows) : `model ${form.models[0] ?? ''}`
    return [
      {
        field: isFilter ? filteredField(form, field) : `${table}.${field}`,
        isFilter,
        isOpen: fieldOf(control).isOpen,
        title: control.title,
        rename: (title) => (control.title = title),
        // Ticks and switches have values of their own, and some lists get theirs from elsewhere.
        choiceLists: fieldOf(control).choicesFrom === 'design' ? choiceList(options, 'options') : [],
      },
    ]
  })
}

const columnPlace = (field: string, column: GridColumn): FieldPlace => ({
  field,
  isFilter: false,
  isOpen: field.startsWith('body ') ? isOn(column.editable) : !isOff(column.visible),
  title: column.label,
  rename: (title) => (column.label = title),
  choiceLists: [...choiceList(column, 'enumarr'), ...choiceList(fieldOf(column).settings, 'options')],
})

/** The record's own rows come first. What is neither these nor a list may have been such rows. */
export function tableOfRows(
  { models, lists }: Company,
  { models: [code = ''], definitions }: Form,
  source: string,
): string {
  const name = listName(source).toLowerCase()
  const isBody = !source.startsWith(apart) && models.get(code)?.bodies?.some((body) => body.name === name)
  if (isBody) return `body ${name}`
  const refer = definitions.find(({ ctype, cdscode }) => ctype === 'refer' && cdscode.toLowerCase() === name)
  if (refer) return `refer ${refer.crefertype?.toLowerCase()}`
  return `${lists.has(name) ? 'list' : 'body'} ${name}`
}

function filteredField({ definitions }: Form, filter: string): string {
  const codes = definitions.map(({ cdscode }) => cdscode)
  const { field, code } = splitFilterKey(filter, codes) ?? { field: filter }
  const list = definitions.find(({ ctype, cdscode }) => ctype === 'datalist' && cdscode === code)
  return `list ${list?.clistcode?.toLowerCase() ?? ''}.${field}`
}

/** What an entry calls the code and the name of a choice. */
const entryNames = { enumarr: ['code', 'name'], options: ['value', 'label'] } as const

function choiceList(holder: unknown, key: keyof typeof entryNames): ChoiceList[] {
  const [owner] = recordsIn<Record<string, unknown>>([holder])
  const entries = recordsIn<Record<string, unknown>>(owner?.[key])
  if (!owner || !entries.length) return []
  const [code, name] = entryNames[key]
  return [
    {
      choices: entries.map((entry) => ({
        code: String(entry[code]),
        name: String(entry[name] ?? entry[code]),
      })),
      replace(choices) {
        owner[key] = choices.map((choice) => {
          const entry = entries.find((one) => String(one[code]) === choice.code)
          return { [code]: choice.code, ...entry, [name]: choice.name }
        })
      },
    },
  ]
}
