import { colourText, timeText, type TextForm } from '../text-forms'

/**
 * What one kind of input is to everybody who reads, fills, checks, searches or imports its values. Kinds are named by the
 * `type` of controls and by the `edittype` of columns. How a control is drawn stands in its folder of
 * `formitem/controls`, how a cell is edited in `zolvatable/edit/CellEditor.vue`.
 */
export interface InputKind {
  /**
   * What people enter with it. A "tick" is one of two values, a "choice" one of those that it offers, a "reference" stands
   * for a row of another list, a "path" leads through a tree. "nothing": it shows its field.
   */
  holds:
    | 'text'
    | 'markup'
    | 'number'
    | 'stars'
    | 'colour'
    | 'date'
    | 'datetime'
    | 'time'
    | 'tick'
    | 'choice'
    | 'reference'
    | 'path'
    | 'file'
    | 'nothing'
  /** Its field may hold several values, joined by commas: always, or where this setting is on. */
  several?: true | 'multiple' | 'multisel'
  /** Its choices are set in a way that no other input knows. */
  choosesOtherwise?: true
  /** What it tells people to do on phones as long as it is empty. It is of no use without a field. */
  asksFor?: 'choice' | 'text'
  /** Enter leads into it from the field before. */
  takesCursor?: true
  /** It takes texts of one form alone, wherever they are typed, pasted or imported. */
  textForm?: TextForm
  /** Its texts have several lines. */
  hasLines?: true
  /** Nobody limits their length. */
  isEndless?: true
  /** It edits the cells of grids. */
  cell?: CellInput
  /** It edits nothing else: a control of its name is no input, or isn't there. */
  isForCells?: true
}

interface CellInput {
  /** What designers choose it by. Without it, only imported rows are corrected by it. */
  name?: string
  /** The sign of the panel that it opens. */
  panel?: 'list' | 'calendar' | 'clock'
  /** Nothing can be typed into it, so that letters begin no entry. */
  isClicked?: true
}

export const inputKinds = {
  text: { holds: 'text', asksFor: 'text', takesCursor: true, cell: { name: '文本框' } },
  textarea: { holds: 'text', asksFor: 'text', hasLines: true, cell: { name: '多行文本' } },
  number: { holds: 'number', asksFor: 'text', takesCursor: true, cell: { name: '数字框' } },
  date: { holds: 'date', asksFor: 'choice', takesCursor: true, cell: { name: '短日期', panel: 'calendar' } },
  datetime: {
    holds: 'datetime',
    asksFor: 'choice',
    takesCursor: true,
    cell: { name: '长日期', panel: 'calendar' },
  },
  time: {
    holds: 'time',
    textForm: timeText,
    asksFor: 'choice',
    takesCursor: true,
    cell: { name: '时间', panel: 'clock' },
  },
  checkbox: { holds: 'tick', asksFor: 'text', cell: { name: '选择框', isClicked: true } },
  select: {
    holds: 'choice',
    several: 'multiple',
    asksFor: 'choice',
    cell: { name: '下拉框', panel: 'list' },
  },
  refer: {
    holds: 'reference',
    several: 'multisel',
    asksFor: 'choice',
    takesCursor: true,
    cell: { name: '参照' },
  },
  radio: {
    holds: 'choice',
    asksFor: 'choice',
    isForCells: true,
    cell: { name: '单选框', isClicked: true },
  },
  image: { holds: 'file', isForCells: true, cell: { name: '图片', isClicked: true } },
  switch: { holds: 'tick', asksFor: 'text' },
  radiogroup: { holds: 'choice', asksFor: 'choice' },
  checkboxgroup: { holds: 'choice', several: true, asksFor: 'text' },
  transfer: { holds: 'choice', several: true, choosesOtherwise: true },
  cascader: { holds: 'path', asksFor: 'text' },
  upload: { holds: 'file' },
  richtext: { holds: 'markup', asksFor: 'text' },
  coder: { holds: 'text', isEndless: true },
  slider: { holds: 'number' },
  rate: { holds: 'stars' },
  color: { holds: 'colour', textForm: colourText, cell: {} },
  label: { holds: 'nothing' },
  tag: { holds: 'nothing' },
  progress: { holds: 'nothing' },
  qrcode: { holds: 'nothing' },
} satisfies Record<string, InputKind>

type Kinds = typeof inputKinds
export type InputName = keyof Kinds

/** The editors of grid cells; the empty text is none. */
export type EditType =
  '' | { [Name in InputName]: Kinds[Name] extends { cell: object } ? Name : never }[InputName]

/** What can be entered into cells. */
export type CellValue = Kinds[Exclude<EditType, ''>]['holds']

export const isCellEditor = (name: unknown): name is EditType => !!kindNamed(name)?.cell

const kindNamed = (name: unknown): InputKind | undefined =>
  Object.hasOwn(inputKinds, String(name)) ? inputKinds[name as InputName] : undefined

/** Nothing for controls that have no value. */
export function controlInput(type: unknown): InputKind | undefined {
  const kind = kindNamed(type)
  return kind?.isForCells ? undefined : kind
}

/** Nothing for cells that can't be edited. An editor that nobody knows here takes texts. */
export function cellInput(edittype: unknown): InputKind | undefined {
  const kind = kindNamed(edittype)
  return kind?.cell || !edittype ? kind : inputKinds.text
}
