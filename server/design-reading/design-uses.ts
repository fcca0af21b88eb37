import { isBlank } from '../../common/blank'
import { columnTitles } from '../../common/column-titles'
import {
  childLists,
  isOff,
  isOn,
  recordsIn,
  rowControls,
  walkStored,
  type ControlDescriptor,
  type GridColumn,
} from '../../common/design'
import { holdsData } from '../../common/fields/column-kinds'
import { shownAs, showsNumbers } from '../../common/fields/value-kinds'
import { fieldPath, type FieldLink } from '../../common/following-fields'
import { fieldOf, type DateForm, type Field } from '../../common/fields/field'
import type { EditType, InputKind } from '../../common/fields/input-kinds'
import { foldCase } from '../../common/fold-case'
import { formulaTriggers } from '../../common/formula-fields'
import type { InputLimits } from '../../common/input-limits'
import { shownFields, tableTitles, type ShownField } from '../../common/shown-fields'
import { listName } from '../../common/source-names'
import type { PublicFunction } from '../../common/wire/frame'
import type { FieldChoice } from '../../common/wire/form'
import type { DrawnAs } from '../company/model'
import { fieldLinks } from './field-links'
import { withFunctions, wordsOf } from './named-words'
import { openedForms } from './opened-forms'

/** What others want to know of a design: worked out once for each save, since designs are long. */
export interface DesignUses {
  /** What it shows of its record. */
  shown: ShownField[]
  /** What it calls the rows of a body. */
  tables: [body: string, title: string][]
  /** What stands for a field: of the head, and of rows. */
  inputs: DesignInput[]
  columns: DesignInput[]
  /** What narrows the queries and lists of its page. */
  filters: DesignInput[]
  /** Fields of the head whose values people can't read without their control. */
  drawnFields: { name: string; as: DrawnAs }[]
  /** The keys of its grids and cards, for which people keep layouts and filters. */
  grids: ReadonlySet<string>
  /** Grid columns that hold files. */
  fileColumns: GridColumn[]
  /** Fields that an upload control fills, of the head or of rows. */
  uploadFields: ReadonlySet<string>
  /** Fields that it shows as pictures or files, in small letters, and whatever its code names: that may show them, too. */
  drawn: ReadonlySet<string>
  /** The ids of the forms that it opens, as far as its settings, its scripts and the company's functions write them out. */
  opened: ReadonlySet<string>
  /** What references bring into its fields. */
  references: Omit<DesignReference, 'isChecked'>[]
  /** Office documents that the form edits. */
  documents: { docpath: string; filename: string }[]
  /** What the form changes by itself. */
  links: FieldLink[]
  /** What its grids compute in each row. */
  formulas: GridFormula[]
}

/** Fields go by their paths in the record. */
export interface GridFormula {
  field: string
  formula: string
  /** It is computed when one of these changes. */
  triggers: string[]
  /** Decimals of the result; without a number those of the model, and none where it names none. */
  digits?: number | 'model' | undefined
  /** What is missing counts as 0. */
  takesBlanks: boolean
}

/** What a form asks of the values of a field. */
export interface DesignInput {
  datasource: string
  field: string
  /** Somebody has to fill it, which begins empty: in each record, or in those where a condition shows it. */
  demanded?: 'always' | 'sometimes' | undefined
  /** Users may write there. */
  isOpen: boolean
  /** Approvers may, where their step opens the field. */
  isOpenToApprovers: boolean
  /** People may get to see it: by the design, under a condition, or where code names it. */
  isReachable: boolean
  limits?: InputLimits | undefined
  /** The form that its texts must have, as a regular expression. */
  pattern?: string | undefined
  /** The editor with which cells take the same texts. */
  textEditor?: EditType | undefined
  /** Decimals of a number. */
  precision?: number | undefined
  /** The plain texts before and behind it. */
  affixes?: readonly [before: string, behind: string] | undefined
  /** What is picked in its calendar. */
  dateKind?: DateForm['kind'] | undefined
  /** How its dates and times are written, where it asks for years, months or minutes. */
  datePattern?: string | undefined
  reference?: DesignReference | undefined
  /** The field may hold several values, joined by commas. */
  isSeveral: boolean
  /** They are stored in the order in which they are offered. */
  isInOrder?: boolean
  /** What can be chosen. */
  choices?: FieldChoice[]
  /** Nothing but the choices may stand there. */
  isListed?: boolean
  /** People may add words of their own to them. */
  takesOthers?: boolean
  /** Rows of a data set that can be chosen. */
  choiceRows?: ChoiceRows | undefined
  /** What a column or a label calls codes where nobody chooses them. */
  names?: FieldChoice[] | undefined
}

type Shown = NonNullable<DesignInput['demanded']>

interface ChoiceRows {
  dataSet: string
  /** The columns that are stored and shown. */
  code: string
  name: string
}

/** A typed value stands for a row of a reference list, whose columns `from` fill the fields `to`. */
interface DesignReference {
  type: string
  from: string
  to: string
  /** Nothing but what the list holds may stay. */
  isChecked: boolean
}

export function usesOf(
  list: unknown,
  settings?: unknown,
  publicFunctions: readonly PublicFunction[] = [],
): DesignUses {
  const controls = [...walkStored(list)]
  const rowInputs = rowControls(controls)
  const shownIn = new Map(shownControls(list))
  const drawn = withFunctions(publicFunctions, drawnIn([list, settings]))
  const isNamed = ({ name, key, field }: ControlDescriptor | GridColumn) =>
    [name, key, field].some((word) => !isBlank(word) && drawn.has(foldCase(String(word))))
  const reachable = new Map(shownControls(list, isNamed))
  const isReachable = (input: ControlDescriptor) => reachable.has(input) && fieldOf(input).holds !== 'nothing'
  const functions = publicFunctions
    .filter(({ cfunname }) => drawn.has(foldCase(cfunname)))
    .map(({ cfunname, cpara, cbody }) => `function ${cfunname}(${cpara ?? ''}) {\n${cbody ?? ''}\n}`)
  const columns = controls.flatMap(({ type, datasource = '', cols }) =>
    type === 'table' ? recordsIn<GridColumn>(cols).map((column) => ({ datasource, column })) : [],
  )
  // Columns have no type.
  const inputs = controls.filter(({ type, isfilter }) => type && !isOn(isfilter))
  const headInputs = inputs.filter((input) => !rowInputs.has(input))
  return {
    shown: [
      ...shownFields(list, {
        isHidden: ({ visible }) => isOff(visible),
        columnsOf: ({ cols }) => recordsIn<GridColumn>(cols).filter(({ visible }) => !isOff(visible)),
        titlesOf: columnTitles,
      }),
    ],
    tables: [...tableTitles(list)],
    inputs: headInputs.flatMap((input) => inputOf(input, shownIn.get(input), isReachable(input))),
    columns: [
      ...columns.flatMap(({ datasource, column }) =>
        // A grid demands hidden columns, too, unless a condition hides them.
        datasource && holdsData(column)
          ? inputOf(
              column,
              isBlank(column.visibleformula) ? 'always' : 'sometimes',
              !isOff(column.visible) || !isBlank(column.visibleformula) || isNamed(column),
              datasource,
            )
          : [],
      ),
      ...inputs.flatMap((input) => {
        const datasource = rowInputs.get(input)
        return datasource ? inputOf(input, shownIn.get(input), isReachable(input), datasource) : []
      }),
    ],
    filters: controls.flatMap((control) =>
      isOn(control.isfilter) ? inputOf(control, undefined, false) : [],
    ),
    drawnFields: headInputs.flatMap(drawnField),
    grids: new Set(
      inputs.flatMap(({ key, type, cols }) => (type && key && Array.isArray(cols) ? String(key) : [])),
    ),
    fileColumns: columns.flatMap(({ column }) => (fieldOf(column).holds === 'file' ? [column] : [])),
    uploadFields: new Set(
      inputs.flatMap((input) => (input.field && fieldOf(input).holds === 'file' ? [input.field] : [])),
    ),
    drawn,
    opened: new Set(openedForms([list, settings, functions]).map(({ id }) => id)),
    references: [...partsOf(list)].flatMap(({ refertype, referfield, retfield }) =>
      isBlank(refertype) ? [] : [{ type: textIn(refertype), from: textIn(referfield), to: textIn(retfield) }],
    ),
    documents: controls
      .filter(({ type, savemode, readonly }) => type === 'office' && savemode !== 'blob' && !isOn(readonly))
      .map(({ docpath, filename }) => ({
        docpath: String(docpath ?? ''),
        filename: String(filename ?? ''),
      })),
    links: fieldLinks(controls, settings, publicFunctions),
    formulas: controls.flatMap(formulasOf),
  }
}

/** Whatever a design consists of, with settings and the elements of columns. */
function* partsOf(value: unknown): Generator<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null) return
  if (!Array.isArray(value)) yield value as Record<string, unknown>
  for (const inner of Object.values(value)) yield* partsOf(inner)
}

/** What shows pictures that others have brought. */
const pictureTypes = new Set<unknown>(['image', 'carousel', 'data-img'])
/** Scripts, templates and addresses. A mere name has none of these. */
const code = /[.(<{[/]/

function* drawnIn(design: unknown): Generator<string> {
  for (const part of partsOf(design)) {
    const { type, field, options } = part
    const { field: column, src } = Object(options) as Record<string, unknown>
    const isPicture = pictureTypes.has(type) || fieldOf(part).holds === 'file'
    for (const name of isPicture ? [field, column, src] : [])
      if (typeof name === 'string') yield foldCase(name)
    for (const [key, text] of Object.entries(part))
      if (key !== 'title' && typeof text === 'string' && code.test(text)) yield* wordsOf(text)
  }
}

function formulasOf({ type, datasource = '', cols, bpivot }: ControlDescriptor): GridFormula[] {
  if (type !== 'table' || !datasource || isOn(bpivot)) return []
  const path = (field: string) => fieldPath(datasource.toLowerCase(), field)
  const columns = recordsIn<GridColumn>(cols)
  return columns.flatMap((column): GridFormula[] => {
    const { field, formula, targetfield } = column
    if (!field || typeof formula !== 'string' || !formula.trim()) return []
    // Either all columns that it names bring about its own value, or its own value that of another one.
    const isOwn = isBlank(targetfield) || targetfield === field
    const target = isOwn ? column : columns.find((other) => other.field === targetfield)
    if (!target?.field) return []
    const triggers = isOwn ? [...formulaTriggers(column)] : [field]
    return [
      {
        field: path(target.field),
        formula,
        triggers: triggers.map(path),
        digits: isOwn && !showsNumbers(column) ? undefined : decimalsShown(target),
        takesBlanks: !isOwn,
      },
    ]
  })
}

/** The digits behind the point of a pattern such as "#,###.00". */
function decimalsShown({ viewformatter }: GridColumn): number | 'model' {
  if (isBlank(viewformatter)) return 'model'
  const pattern = String(viewformatter)
  const point = pattern.indexOf('.')
  return point > 0 ? pattern.length - point - 1 : 0
}

/** The controls that people get to see, each with whether that depends on a condition. Code may show what is hidden. */
function* shownControls(
  list: unknown,
  isNamed: (control: ControlDescriptor) => boolean = () => false,
  around: Shown = 'always',
): Generator<[control: ControlDescriptor, shown: Shown]> {
  for (const control of recordsIn<ControlDescriptor>(list)) {
    const isConditional = !isBlank(control.visibleformula)
    const isHidden = (visible: unknown) => !isBlank(visible) && isOff(visible)
    // The condition decides in place of the switch.
    const isOut = (!isConditional && isHidden(control.visible)) || isHidden(control.options?.visible)
    if (isOut && !isNamed(control)) continue
    const shown = isConditional || isOut ? 'sometimes' : around
    yield [control, shown]
    for (const children of childLists(control)) yield* shownControls(children, isNamed, shown)
  }
}

function inputOf(
  design: ControlDescriptor,
  shown: Shown | undefined,
  isReachable: boolean,
  datasource = design.datasource ?? '',
): DesignInput[] {
  if (!design.field) return []
  const field = fieldOf(design)
  const { kind, pattern } = field.dateForm ?? {}
  const isShort = kind === 'month' || kind === 'year' || pattern === 'HH:mm'
  return [
    {
      datasource,
      field: design.field,
      // Files don't come by imports.
      demanded:
        field.isRequired && field.holds !== 'file' && isBlank(design.options?.defaultValue)
          ? shown
          : undefined,
      isOpen: field.isOpen,
      isOpenToApprovers: field.isOpenToApprovers,
      isReachable,
      limits: field.limits,
      pattern: field.pattern,
      textEditor: field.textEditor,
      precision: field.decimals,
      affixes: affixesOf(design),
      dateKind: kind,
      datePattern: isShort ? pattern : undefined,
      reference: field.holds === 'reference' ? referenceOf(field.settings) : undefined,
      isSeveral: field.isSeveral,
      isInOrder: field.isInOrder,
      ...choicesOf(field),
      names: namesIn(design),
    },
  ]
}

function affixesOf({ type, ...design }: ControlDescriptor): DesignInput['affixes'] {
  if (type !== 'text' && type !== 'number') return undefined
  const { prechar, endchar, predisplay, enddisplay } = design
  const usual = type === 'number' ? 'text' : undefined
  const textOf = (content: unknown, display: unknown = usual) => (display === 'text' ? textIn(content) : '')
  const affixes = [textOf(prechar, predisplay), textOf(endchar, enddisplay)] as const
  return affixes.some(Boolean) ? affixes : undefined
}

const drawnAs: Partial<Record<InputKind['holds'], DrawnAs>> = {
  file: 'files',
  markup: 'formatted',
  path: 'path',
}

function drawnField(control: ControlDescriptor): DesignUses['drawnFields'] {
  const { type, field, options } = control
  const isPicture = type === 'image'
  const name = isPicture ? options?.field : field
  const as = isOn(options?.showpwd)
    ? 'secret'
    : isPicture
      ? 'files'
      : drawnAs[fieldOf(control).holds ?? 'nothing']
  return as && name ? [{ name: String(name), as }] : []
}

const textIn = (value: unknown) => String(value ?? '')

function choicesOf({
  holds,
  settings,
  choicesFrom,
}: Field): Pick<DesignInput, 'choices' | 'isListed' | 'takesOthers' | 'choiceRows'> {
  if (holds === 'tick') {
    const { trueval = settings.truelabel, falseval = settings.falselabel, trueview, falseview } = settings
    if (isBlank(trueval) || isBlank(falseval)) return {}
    const choices = [
      { code: textIn(trueval), name: textIn(trueview ?? '是') },
      { code: textIn(falseval), name: textIn(falseview ?? '否') },
    ]
    return { choices, isListed: true }
  }
  if (holds !== 'choice' || choicesFrom === 'record') return {}
  const takesOthers = isOn(settings.bcreate)
  if (choicesFrom !== 'design') {
    const { datasource, valuename, labelname } = settings
    const columns = {
      dataSet: listName(textIn(datasource)),
      code: textIn(valuename),
      name: textIn(labelname),
    }
    return { choiceRows: columns.dataSet && columns.code ? columns : undefined, takesOthers }
  }
  const choices = recordsIn<{ value?: unknown; label?: unknown }>(settings.options).map(
    ({ value, label }) => ({
      code: textIn(value),
      name: textIn(label ?? value),
    }),
  )
  return { choices, isListed: choices.length > 0 && !takesOthers, takesOthers }
}

function namesIn(design: ControlDescriptor): FieldChoice[] | undefined {
  const { type, options } = design
  if (type && type !== 'label') return undefined
  const isNamed = type ? options?.formatter === 'custome' : shownAs(design) === 'text'
  const names = isNamed ? (type ? options?.enumarr : design.enumarr) : []
  return recordsIn<{ code?: unknown; name?: unknown }>(names).map(({ code, name }) => ({
    code: textIn(code),
    name: textIn(name ?? code),
  }))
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
