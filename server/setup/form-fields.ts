/** The inputs and grid columns of a first form: what designers drop for a field, with the settings that they would make. */
import type { ControlDescriptor, GridColumn } from '../../common/design'
import { showsNumbers } from '../../common/fields/value-kinds'
import { longestName } from '../../common/input-limits'
import type { DataModel, ModelField } from '../company/model'
import { shownStates } from '../company/tables'
import { holdsText } from '../company/where'
import { gridFor, inputFor, shownLength, type GridSource } from '../designing/field-controls'

const perRow = 3
/** Of the window in which the row of a reference is picked. */
const dialogwidth = '860px'

/** A text that takes several lines, and a row for itself. */
const isLong = ({ type, choices, length = 0 }: ModelField) =>
  type === 'text' && !choices && length > longestName

/** The head of a record: grids whose fields flow on where a row has room for two. */
export function headRows(model: DataModel): ControlDescriptor[] {
  const states = shownStates(model)
  // Of what a reference fills, numbers are only a proposal.
  const filled = [...filledFields(model.fields)].filter(holdsText)
  const locked = new Set([...states, ...filled])
  const inputOf = (field: ModelField) => {
    const isKey = field.name === model.key
    const isLocked = locked.has(field) || (isKey && model.numbering)
    return headInput(field, model.code, isLocked ? { breadonly: true } : isKey ? { required: true } : {})
  }
  const grids: ModelField[][] = []
  let isFull = false
  for (const row of rowsOf([...referenceGroups(model.fields), ...states.map((field) => [field])])) {
    if (isFull) grids.at(-1)?.push(...row)
    else grids.push([...row])
    isFull = row.length === perRow || row.some(isLong)
  }
  return grids.map((fields) => ({
    type: 'layout',
    gutter: 16,
    cols: fields.map((field) => ({
      ...(isLong(field) ? { span: 24 } : { span: 24 / perRow, span1: 12, span2: 24 }),
      items: [inputOf(field)],
    })),
  }))
}

function headInput(field: ModelField, model: string, options: Record<string, unknown>): ControlDescriptor {
  const { name, type, value, choices, refer } = field
  const isList = type === 'list'
  // What a reference brings along is called as where it comes from, and nobody picks any.
  const isPicked = isList && (choices !== undefined || !options.breadonly)
  const picked = isPicked ? { choices: choices ?? [] } : {}
  const input = inputFor(isList ? { ...field, type: 'text', ...picked } : field, model)
  return {
    ...input,
    name,
    textlength: shownLength(field),
    ...(isLong(field) && { type: 'textarea' }),
    options: {
      ...input.options,
      ...(isLong(field) && { rows: 3 }),
      ...(isPicked && { multiple: true, bcreate: !choices }),
      // The data model says what a new record begins with.
      ...(value !== undefined && { defaultValue: '' }),
      ...(refer && { dialogwidth }),
      ...options,
    },
  }
}

/** What references fill that is no reference itself. */
const filledFields = (fields: readonly ModelField[]) =>
  new Set(fields.flatMap((field) => filledBy(field, fields)))

const filledBy = ({ name, refer }: ModelField, fields: readonly ModelField[]) =>
  fields.filter((other) => !other.refer && other.name !== name && refer?.to.split(',').includes(other.name))

/** The fields in their order, but each that references fill behind the first of these. */
function referenceGroups(fields: readonly ModelField[]): ModelField[][] {
  const filled = filledFields(fields)
  const placed = new Set<ModelField>()
  return fields
    .filter((field) => !filled.has(field))
    .map((field) => {
      const group = [field, ...filledBy(field, fields)].filter((one) => !placed.has(one))
      for (const one of group) placed.add(one)
      return group
    })
}

/** A group that doesn't fit behind others begins a row. */
function rowsOf(groups: ModelField[][]): ModelField[][] {
  const rows: ModelField[][] = []
  let row: ModelField[] = []
  const beginRow = () => rows.push((row = []))
  for (const group of groups) {
    if (!rows.length || row.length + Math.min(group.length, perRow) > perRow) beginRow()
    for (const field of group) {
      if (row.length === perRow || (row.length && [field, ...row].some(isLong))) beginRow()
      row.push(field)
    }
  }
  return rows
}

export function columnsFor(source: GridSource): GridColumn[] {
  const { cols } = gridFor(source) as { cols: GridColumn[] }
  return source.fields.map((field, place) => {
    const { options, ...column } = cols[place] as GridColumn
    return {
      ...column,
      ...(['date', 'datetime', 'flag'].includes(field.type) && { align: 'center' }),
      // One line, or a remark would push the other rows off the page.
      ...(mayBeLong(field, source) && { showoverflow: true }),
      options: {
        ...options,
        options: { ...(options?.options as object), ...(field.refer && { dialogwidth }) },
      },
    }
  })
}

/** A free text that may be longer than its column. Codes are never cut. */
const mayBeLong = ({ name, type, choices, refer, length = longestName }: ModelField, { key }: GridSource) =>
  type === 'text' && !choices && !refer && name !== key && length > 20

const perUnit = /(?<![总合造])价格?$|[率比%]$|比例$|系数$|折扣$|\b(?:price|rate|ratio|discount|factor)$/i

/** Sums of prices and rates say nothing. Their titles tell them, and prices are what references bring. */
export function withTotals(columns: GridColumn[], fields: readonly ModelField[]): GridColumn[] {
  const single = fields.filter(({ title }) => perUnit.test(title))
  const left = new Set([...filledFields(fields), ...single].map(({ name }) => name))
  return columns.map((column) =>
    showsNumbers(column) && !left.has(column.field ?? '') ? { ...column, autosum: true } : column,
  )
}
