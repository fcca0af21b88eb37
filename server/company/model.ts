import { sourceTypes } from '../../common/fields/source-types'
import { longestName } from '../../common/input-limits'

/** What a kind of business record consists of. Tables, forms and checks are all made from this. */
export interface DataModel {
  code: string
  title: string
  /** The field that names a record to people. */
  key: string
  fields: ModelField[]
  bodies?: ModelBody[]
  /** The records number themselves: prefix, year and month, and a running number of so many digits. */
  numbering?: { prefix: string; digits: number }
  /** The fields that tell an approver what a record is about. */
  summary?: string[]
  /** Records that share a meaning, such as those that count as sold: queries read them by a name of their own. */
  views?: Record<string, string>
  /** Who may use the records, joined by ",", whatever forms there are over them. */
  rights?: string
  /** Records go through an approval flow and keep `cversion` and `cstate`. */
  flow?: boolean
  /** Records are audited outside a flow and keep `cvery`. */
  audit?: boolean
}

export interface ModelBody {
  /** Unique among the bodies of all models: grids know the body by it. */
  name: string
  title: string
  /** Records must have rows in it. */
  required?: boolean
  fields: ModelField[]
}

export interface ModelField {
  name: string
  title: string
  /** Numbers may be missing; a "list" holds several texts joined by ",". */
  type: 'text' | 'number' | 'integer' | 'flag' | 'date' | 'datetime' | 'list'
  /** Decimals of a number. */
  precision?: number
  /** The most characters of a text, where that is less than any field takes. */
  length?: number
  /** What a new record begins with; may hold macros such as "@@date". */
  value?: string | number
  /** Filled from a row of a reference list: its columns and the fields that take them, joined by ",". */
  refer?: { type: string; from: string; to: string }
  /** The choices, as stored and as shown. */
  choices?: { code: string; name: string }[]
  /** The choices are what forms offer today: no design keeps them. */
  isNamedByForms?: boolean
  /** Whether the model itself has choices for it, where a list has named them otherwise. */
  isCoded?: boolean
  /**
   * Whether people can choose several values for a text, which holds them joined by ",", as a "list" does, or one alone.
   * Absent where nobody says.
   */
  isSeveral?: boolean
  /** How its dates and times are written, where forms ask for less than they hold: "yyyy/MM", "HH:mm". */
  datePattern?: string
  /** What forms write before and behind it, such as "¥" or "元". */
  affixes?: readonly [before: string, behind: string]
  /** What forms make of its texts, where these say little by themselves. */
  drawnAs?: DrawnAs
  /** Forms show dots in a list's field, and so does whatever shows its rows. Exports carry the value. */
  isSecret?: boolean
  /** The decimals with which a list or form shows it, where the model leaves them open. Searches find what is stored, too. */
  shownDigits?: number | undefined
  /** Its sum stands below the rows of a list or form. */
  isSummed?: boolean | undefined
  /** A form shows it as a code for cameras. */
  isCode?: boolean | undefined
  /** How long the numbers are that the records get, where this is their number: it has an index by length. */
  numberLength?: number
}

/** Texts may hold markup, the keys of files or pictures, the way through a tree, or what nobody should read over a shoulder. */
export type DrawnAs = 'formatted' | 'files' | 'path' | 'secret'

/** The model, where the field that names its records takes only a short text. */
export function withShortNames(model: DataModel): DataModel {
  const fields = model.fields.map((field) =>
    field.name === model.key ? { length: longestName, ...field } : field,
  )
  return { ...model, fields }
}

export function isNumber({ type }: Pick<ModelField, 'type'>): boolean {
  return type === 'number' || type === 'integer'
}

/** How many decimals a number keeps; undefined where the model leaves that open. */
export function decimalsOf({ type, precision }: Pick<ModelField, 'type' | 'precision'>): number | undefined {
  return type === 'integer' ? 0 : precision
}

/** What clients call the type of a column. */
export function columnTypeOf({ type }: Pick<ModelField, 'type'>): string {
  if (isNumber({ type })) return sourceTypes.number
  return type === 'date' || type === 'datetime' ? sourceTypes[type] : sourceTypes.text
}

/** The column of a reference list that fills a field. */
export function columnFor({ refer }: Pick<ModelField, 'refer'>, field: string): string | undefined {
  return refer?.from.split(',')[refer.to.split(',').indexOf(field)]
}

/** Names of tables and columns can't be bound as values, so nothing but these ever reaches a statement. */
export const identifier = /^[a-z][a-z0-9_]{0,59}$/

/** Business tables stand apart from the platform's own ones, whatever a model is called. */
export function tableOf(model: Pick<DataModel, 'code'>): string {
  return `vo_${model.code}`
}

/** The conditions of a model's views, by the names under which queries read them. */
export const viewsOf = (model: DataModel): [name: string, condition: string][] =>
  Object.entries(model.views ?? {}).map(([name, condition]) => [`${tableOf(model)}_${name}`, condition])

export function bodyTableOf(body: Pick<ModelBody, 'name'>): string {
  return `vb_${body.name}`
}

/** A head or a body, with the table that holds its part of the records. */
export interface Section {
  /** Empty for the head. */
  body: string
  table: string
  /** Where the table has the record's key. */
  record: 'keyid' | 'headid'
  fields: ModelField[]
}

/** Of what the records of a model consist: the head comes first. */
export const sectionsOf = (model: DataModel): Section[] => [
  { body: '', table: tableOf(model), record: 'keyid', fields: model.fields },
  ...(model.bodies ?? []).map((body): Section => ({
    body: body.name,
    table: bodyTableOf(body),
    record: 'headid',
    fields: body.fields,
  })),
]

/** The model with other fields in its head and bodies. A body that gets none is left out. */
export function withFields(model: DataModel, fieldsOf: (section: Section) => ModelField[]): DataModel {
  const [fields = [], ...others] = sectionsOf(model).map(fieldsOf)
  const bodies = model.bodies?.map((body, place) => ({ ...body, fields: others[place] ?? [] }))
  return { ...model, fields, ...(bodies && { bodies: bodies.filter((body) => body.fields.length) }) }
}

/** The largest request that carries a whole record, in bytes. */
export const recordLimit = 32 * 1024 * 1024

/** The columns that every record has beside its model's fields. */
export const recordColumns = [
  'keyid',
  'zolva_timstamp',
  'zolva_maker',
  'zolva_order',
  'zolva_company',
  'zolva_department',
] as const
/** By which the rows of bodies and other tables name a record. */
export const recordKey: ModelField = { name: 'keyid', title: '内码', type: 'text' }
/** The columns that every row of a body has: its own key, its record's, and its place in steps of 5. */
export const rowColumns = ['linekey', 'headid', 'line_sortno'] as const

/** How people read and write a yes or no. */
export const flagChoices = [
  { code: '1', name: '是' },
  { code: '0', name: '否' },
]

/** What a record's approval state is called in lists and forms. */
export const approvalStates = [
  { code: '提交', name: '已提交' },
  { code: '审批中', name: '审批中' },
  { code: '通过', name: '已通过' },
  { code: '驳回', name: '已驳回' },
  { code: '退回', name: '已退回' },
]
