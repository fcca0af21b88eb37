import { isBlank } from '../../common/blank'
import {
  isOn,
  recordsIn,
  rowControls,
  walkStored,
  type ControlDescriptor,
  type GridColumn,
} from '../../common/design'
import { fieldLinks, type FieldLink } from '../../common/following-fields'
import { columnLimits, limitsOf, type InputLimits } from '../../common/input-limits'
import type { PublicFunction } from '../../common/wire/frame'

/** What others want to know of a design: worked out once for each save, since designs are long. */
export interface DesignUses {
  /** What stands for a field: of the head, and of rows. */
  inputs: DesignInput[]
  columns: DesignInput[]
  /** Grid columns that hold files. */
  fileColumns: GridColumn[]
  /** Office documents that the form edits. */
  documents: { docpath: string; filename: string }[]
  /** What the form changes by itself. */
  links: FieldLink[]
}

/** What a form asks of the values of a field. */
export interface DesignInput {
  datasource: string
  field: string
  /** Somebody has to fill it: it begins empty. */
  isRequired: boolean
  /** Users may write there. */
  isOpen: boolean
  limits?: InputLimits | undefined
  /** Decimals of a number. */
  precision?: number | undefined
  reference?: DesignReference | undefined
  /** All that can be chosen, where nothing else may stand. */
  choices?: { code: string; name: string }[] | undefined
}

/** A typed value stands for a row of a reference list, whose columns `from` fill the fields `to`. */
export interface DesignReference {
  type: string
  from: string
  to: string
  /** Nothing but what the list holds may stay. */
  isChecked: boolean
}

export function usesOf(
  list: unknown,
  settings?: unknown,
  publicFunctions?: readonly PublicFunction[],
): DesignUses {
  const controls = [...walkStored(list)]
  const rowInputs = rowControls(controls)
  const columns = controls.flatMap(({ type, datasource = '', cols }) =>
    type === 'table' ? recordsIn<GridColumn>(cols).map((column) => ({ datasource, column })) : [],
  )
  const isColumn = new Set<ControlDescriptor>(columns.map(({ column }) => column))
  const inputs = controls.filter((control) => !isColumn.has(control) && !isOn(control.isfilter))
  return {
    inputs: inputs.filter((input) => !rowInputs.has(input)).flatMap(inputOf),
    columns: [
      ...columns.flatMap(columnInputOf),
      ...inputs.flatMap((input) => {
        const datasource = rowInputs.get(input)
        return datasource ? inputOf({ ...input, datasource }) : []
      }),
    ],
    fileColumns: columns.flatMap(({ column }) => (column.edittype === 'image' ? [column] : [])),
    documents: controls
      .filter(({ type, savemode, readonly }) => type === 'office' && savemode !== 'blob' && !isOn(readonly))
      .map(({ docpath, filename }) => ({
        docpath: String(docpath ?? ''),
        filename: String(filename ?? ''),
      })),
    links: fieldLinks(controls, settings, publicFunctions),
  }
}

function inputOf(control: ControlDescriptor): DesignInput[] {
  const { type, datasource = '', field, options = {} } = control
  if (!field) return []
  return [
    {
      datasource,
      field,
      isRequired: isOn(options.required) && isBlank(options.defaultValue),
      isOpen: ![options.disabled, options.breadonly, options.locked].some(isOn),
      limits: limitsOf(control),
      precision: type === 'number' ? decimalsOf(options) : undefined,
      reference: type === 'refer' ? referenceOf(options) : undefined,
      choices: choicesOf(type, options),
    },
  ]
}

function columnInputOf({ datasource, column }: { datasource: string; column: GridColumn }): DesignInput[] {
  const { field, coltype, allownull, edittype, editable } = column
  if (!datasource || !field || coltype) return []
  const options = (column.options?.options ?? {}) as Record<string, unknown>
  return [
    {
      datasource,
      field,
      isRequired: allownull !== true,
      isOpen: isOn(editable),
      limits: columnLimits(column),
      precision: edittype === 'number' ? decimalsOf(options) : undefined,
      reference: edittype === 'refer' ? referenceOf(options) : undefined,
      choices: choicesOf(edittype, options),
    },
  ]
}

function choicesOf(type: unknown, options: Record<string, unknown>): DesignInput['choices'] {
  const { bremote, browdata, bcreate, multiple } = options
  const isFixed = ![bremote, browdata, bcreate, multiple].some(isOn)
  if (!isFixed || !['select', 'radio', 'radiogroup'].includes(String(type))) return undefined
  const choices = recordsIn<{ value?: unknown; label?: unknown }>(options.options)
  return choices.length
    ? choices.map(({ value, label }) => ({ code: String(value ?? ''), name: String(label ?? value ?? '') }))
    : undefined
}

/** "any" stands for all that there are. */
function decimalsOf({ precision }: Record<string, unknown>): number | undefined {
  const decimals = isBlank(precision) ? NaN : Number(precision)
  return Number.isInteger(decimals) && decimals >= 0 && decimals <= 20 ? decimals : undefined
}

function referenceOf(options: Record<string, unknown>): DesignReference | undefined {
  const { refertype, referfield, retfield, autorefer, autocheck, multisel } = options
  // What holds several values, or is not looked up, is a text like others.
  if (isBlank(refertype) || !isOn(autorefer) || isOn(multisel)) return undefined
  return {
    type: String(refertype),
    from: String(referfield ?? ''),
    to: String(retfield ?? ''),
    isChecked: isOn(autocheck),
  }
}
