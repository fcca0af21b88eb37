/** Fields as controls and grid columns that stand ready to be dropped onto a designer's canvas. */
import {
  cellEditorOptions,
  controlOptions,
  gridColumnDefaults,
  tableDefaults,
} from '../../common/control-options'
import type { ControlDescriptor, GridColumn } from '../../common/design'
import type { EditType } from '../../common/fields/input-kinds'
import { longestName } from '../../common/input-limits'
import { twoLineWidth } from '../../common/two-lines'
import type { DataModelField } from '../../common/wire/data-model'
import { writtenDates } from '../../common/written'
import { columnFor, flagChoices, isNumber, type ModelField } from '../company/model'
import type { Sources } from '../company/source'
import { holdsText } from '../company/where'

type InputType = 'text' | 'number' | 'date' | 'datetime' | 'switch' | 'select' | 'checkboxgroup' | 'refer'

function inputTypeOf({ type, choices, refer }: ModelField): InputType {
  if (refer) return 'refer'
  if (type === 'flag') return 'switch'
  if (type === 'list') return 'checkboxgroup'
  if (choices) return 'select'
  if (isNumber({ type })) return 'number'
  return type as 'text' | 'date' | 'datetime'
}

/** A number whose model says nothing of decimals is no whole number yet: a price must not lose its cents. */
const digitsOf = ({ type, shownDigits, precision = shownDigits }: ModelField) =>
  precision ?? (type === 'number' ? 2 : 0)

/** Only where it is short: the data model holds every text to its length, and nobody counts up to a thousand. */
export const shownLength = ({ length = longestName }: ModelField) => (length < longestName ? length : '')

const choicesOf = ({ choices = [] }: ModelField) =>
  choices.map(({ code, name }) => ({ value: code, label: name }))

/** How a field is filled from a reference: the settings that inputs and cells share. */
function referSettings({ name, refer }: ModelField) {
  if (!refer) return {}
  return {
    refertype: refer.type,
    referformid: `form_refer_${refer.type}`,
    referfield: refer.from,
    retfield: refer.to,
    keyfield: columnFor({ refer }, name) ?? '',
    autorefer: true,
    autocheck: true,
  }
}

/** The input for a field of a record. */
export function inputFor(field: ModelField, datasource: string): ControlDescriptor {
  const type = inputTypeOf(field)
  const { name, title } = field
  return {
    type,
    title,
    name: '',
    field: name,
    datasource,
    visible: true,
    ...(type === 'text' && {
      textlength: shownLength(field),
      prechar: '',
      endchar: '',
      predisplay: 'text',
      enddisplay: 'text',
    }),
    options: {
      ...structuredClone(controlOptions[type] as Record<string, unknown>),
      ...(type === 'number' && { precision: digitsOf(field), defaultValue: '' }),
      ...(field.choices && { options: choicesOf(field) }),
      ...referSettings(field),
    },
  }
}

/** The names of the fields that only references of others fill: whoever picks a product may pick another store for it. */
function filledByReference(fields: readonly ModelField[]): Set<string> {
  const filled = new Set(fields.flatMap(({ refer }) => refer?.to.split(',') ?? []))
  return new Set(fields.flatMap(({ name, refer }) => (!refer && filled.has(name) ? name : [])))
}

/** The fields of a head: a reference stands with all that it fills. */
export function inputsFor(fields: ModelField[], datasource: string): DataModelField[] {
  const filled = filledByReference(fields)
  return fields
    .filter(({ name }) => !filled.has(name))
    .map((field): DataModelField => {
      if (!field.refer) return inputFor(field, datasource)
      const names = field.refer.to.split(',')
      const others = fields.filter((other) => !other.refer && names.includes(other.name))
      return {
        HaveChildren: 1,
        FieldTitle: field.title,
        field: field.name,
        title: field.title,
        Items: [field, ...others].map((item) => inputFor(item, datasource)),
      }
    })
}

const editTypes: Record<InputType, EditType> = {
  text: 'text',
  number: 'number',
  date: 'date',
  datetime: 'datetime',
  switch: 'checkbox',
  select: 'select',
  checkboxgroup: 'text',
  refer: 'refer',
}

const viewFormat = (type: InputType, digits: number, datePattern?: string) =>
  type === 'date' || type === 'datetime'
    ? writtenDates[type].slice(0, datePattern?.length)
    : digits > 0
      ? `#,###.${'0'.repeat(digits)}`
      : ''

/** Of a text, in pixels, on the generous side: a Chinese character takes the room of two others. */
const textRoom = (text: string) => text.replace(/[^\x20-\u2e7f]/g, '..').length * 7.5

/** Beside the text of a cell, and beside a title, which may have a star and the arrows for sorting. */
const besideText = 24
const besideTitle = 36

/** Of four Chinese characters, such as 付款方式. */
const shortTitle = 60

/** Only longer titles take two lines. */
const titleRoom = (title: string) =>
  Math.max(twoLineWidth(title, textRoom), Math.min(textRoom(title), shortTitle))

const longestChoice = 20

/** An example of what the field mostly holds. */
function usualText(field: ModelField, isCode: boolean): string {
  const { type, choices, length = longestName } = field
  if (choices) {
    const names = choices.map(({ name }) => name).sort((a, b) => textRoom(b) - textRoom(a))
    return names
      .slice(0, type === 'list' ? 2 : 1)
      .join('、')
      .slice(0, longestChoice)
  }
  if (isNumber(field)) return `1,234,567${digitsOf(field) ? `.${'0'.repeat(digitsOf(field))}` : ''}`
  if (type === 'flag') return '是'
  if (type === 'date' || type === 'datetime') return writtenDates[type]
  return '0'.repeat(isCode ? (field.numberLength ?? 12) : length > longestName ? 24 : Math.min(length, 13))
}

/**
 * The room of a column, for its title and for what the field mostly holds. All columns of a grid share what
 * is left, so that none is much wider than its neighbours.
 */
function widthOf(field: ModelField, isCode: boolean): string {
  const width = Math.max(
    titleRoom(field.title) + besideTitle,
    textRoom(usualText(field, isCode)) + besideText,
  )
  return `${10 * Math.ceil(width / 10)}%`
}

/** Ten rows, with their header, their sums and the toolbar. */
const gridHeight = '480px'

export interface GridSource {
  title: string
  /** The name under which the form keeps the rows. */
  datasource: string
  fields: readonly ModelField[]
  /** The field by which people know a row. */
  key?: string | undefined
  /** The data model of rows that can be edited. */
  model?: string
  extendfields?: { field: string; title: string }[]
}

/** A grid for the rows of a body, a list or a reference. */
export function gridFor({
  title,
  datasource,
  fields,
  key,
  model,
  extendfields = [],
}: GridSource): DataModelField {
  const filled = filledByReference(fields)
  return {
    ...structuredClone(tableDefaults),
    height: gridHeight,
    title,
    datasource,
    ...(model && { pagetype: 'inner', addrow: 1, copyrow: 1 }),
    cols: fields.map((field) => ({
      ...columnOf(field, { datasource, model, isFilled: filled.has(field.name) }),
      width: widthOf(field, field.name === key || field.refer !== undefined),
    })),
    extendfields,
  }
}

function columnOf(
  field: ModelField,
  { datasource, model, isFilled }: { datasource: string; model?: string; isFilled: boolean },
): GridColumn {
  const { name, title } = field
  const type = inputTypeOf(field)
  const digits = digitsOf(field)
  const isText = !['number', 'date', 'datetime'].includes(type)
  // A price that a reference brings is only a proposal.
  const editable = model !== undefined && !(isFilled && holdsText(field))
  return {
    ...structuredClone(gridColumnDefaults),
    key: `${datasource}_${name}`,
    field: name,
    label: title,
    editable,
    edittype: editable ? editTypes[type] : '',
    viewtype: isText ? 'text' : type,
    align: isText ? 'left' : 'right',
    textlength: shownLength(field),
    ...(!isText && { viewformatter: viewFormat(type, digits, field.datePattern) }),
    // Without it 260.00 is shown as 260.
    ...(type === 'number' && (digits > 0 ? { zeroshow: true } : { ungrouped: true })),
    enumarr: (!field.isNamedByForms && field.choices) || (type === 'switch' ? flagChoices : []),
    options: {
      custom: [],
      ...(model && { modelcode: model }),
      options: {
        ...structuredClone(cellEditorOptions),
        ...(type === 'number' && { precision: digits }),
        ...(type === 'switch' && { truelabel: '1', falselabel: '0', trueview: '是', falseview: '否' }),
        ...(field.choices && { options: choicesOf(field) }),
        ...referSettings(field),
      },
    },
  }
}

/** What a grid can show of the rows that its references name: "cproduct$ccategory" is the category of the product. */
export function shownByReference(
  refers: Sources,
  fields: readonly ModelField[],
): { field: string; title: string }[] {
  return fields.flatMap(({ name, title, refer }) => {
    const columns = [...(refers.get(refer?.type.toLowerCase() ?? '')?.fields.values() ?? [])]
    const taken = new Set(['keyid', ...(refer?.from.split(',') ?? [])])
    return columns
      .filter((column) => !taken.has(column.name))
      .map((column) => ({ field: `${name}$${column.name}`, title: `${title}.${column.title}` }))
  })
}
