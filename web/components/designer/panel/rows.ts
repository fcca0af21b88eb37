import { needsAllRows } from '@/components/formitem/control'
import { pagesItself } from '@/components/host/list-query'
import { textOf } from '@/lib/format/text'
import type { DataSource } from '../core/data-source'
import type { Holder } from './holders'
import type { Panel } from './panel'

/** What a row edits: the selected control, or an entry of one of its lists. */
export type Target = Record<string, unknown>

/** A property. All panels are tables of these, drawn by one engine. */
export interface PanelRow {
  /** An absent one leaves the editor the whole width. */
  label?: string
  /** 'name', 'header.visible', 'titles.0'. An edit creates the records on its way. */
  path?: string
  /** Most are typed into a single line, and say nothing here. */
  editor?: Editor
  when?: RowCondition
  placeholder?: string
  /** A short text above the editor. */
  note?: string
  /** A button that belongs to the editor, such as the one that copies a field's name. */
  beside?: RowAction
  /** Where others hold the value of this row, such as the name of the tab that is open at first: there it follows. */
  heldAt?: string | ((target: Target, panel: Panel) => readonly Holder[])
  /** For the few keys that move others. The value is written already. */
  afterEdit?(target: Target, panel: Panel): void
  /** The same, for typed texts: once the user is done, since an emptied box may be on its way to another text. */
  afterTyping?(target: Target, panel: Panel): void
}

/** A script that a control can have: a link in the events tab. Which method it becomes stands in the control's `events.ts`. */
export interface EventRow {
  key: string
  /** The link. */
  label: string
  /** Follows "事件-" in the title of the script's dialog. */
  title: string
  /** Stands above the script. */
  note?: string
  when?: RowCondition
}

export interface RowAction {
  text: string
  /** Class list; the text is its tooltip then. */
  icon?: string
  run(target: Target, panel: Panel): void
}

export type Choice = readonly [value: unknown, label: string]
/** A lone text is value and label. */
export type Choices =
  readonly (Choice | string)[] | ((target: Target, panel: Panel) => readonly (Choice | string)[])

export type Editor =
  /** `isCode`: for a short script, in the font of the code editor. */
  | { kind: 'text'; lines?: number; maxLength?: number; isReadOnly?: boolean; isCode?: boolean }
  /** Stores a number when it reads as one, else the text. */
  | { kind: 'numeric' }
  | { kind: 'number'; min?: number; max?: number; step?: number; plain?: boolean }
  /** `blankIsOn`: what was never set counts as on. */
  | { kind: 'switch' | 'check'; on: unknown; off: unknown; blankIsOn?: boolean }
  /** `isMany`: stores the list of those that are pressed. `unset`: what a missing key acts as, where that isn't the empty text. */
  | { kind: 'buttons'; choices: Choices; isMany?: boolean; unset?: unknown }
  | {
      kind: 'select'
      choices: Choices
      free?: boolean
      clearable?: boolean
      /** A warning about what is chosen. */
      warning?(value: unknown, panel: Panel): string
    }
  | { kind: 'colour'; opacity?: boolean }
  | { kind: 'date' | 'time' | 'datetime' }
  /** Dots, with a button that reveals them. */
  | { kind: 'secret' }
  /** A text that is worked out and not edited. */
  | { kind: 'info'; text(target: Target, panel: Panel): string }
  /** A button; `filled` names a text that turns it green when it is there. */
  | { kind: 'action'; action: RowAction; filled?: string }
  /** A line with the row's label above the rows that follow. */
  | { kind: 'heading' }
  | { kind: 'list'; list: ListEditor }
  /** Draws itself; gets `OwnProps`. */
  | { kind: 'own'; component: OwnEditor }

export interface OwnProps {
  id: string
  target: Target
  panel: Panel
  row: PanelRow
}

/** Any component. The compiler gives up comparing one that takes a panel with Vue's own type for them. */
export type OwnEditor = (new (...given: never[]) => { $props: object }) | ((...given: never[]) => unknown)

/** The entries of a list, one below the other: dragged by their handle, edited in place. */
export interface ListEditor {
  /** Inputs of an entry. Their labels, where they have one, stand beside them. */
  inputs?: readonly PanelRow[]
  /** They stand below each other. */
  stacked?: boolean
  /** Shows an entry as a link that opens more of it. */
  link?: {
    text(entry: Target, panel: Panel): string
    open(entry: Target, index: number, panel: Panel): void
    /** So many inputs stand before it. */
    after?: number
    /** Class list, say to mark an entry that has more than it shows. */
    look?(entry: Target): string
  }
  add?: {
    text: string
    /** Makes the entry that is appended. */
    entry?(list: readonly Target[], target: Target): Target
    /** In place of appending one, say for a dialog. */
    run?(target: Target, panel: Panel): void
  }
  /** Asked before an entry goes. One that holds others is always asked about. */
  confirm?: string
  /** Entries have no handle to drag them by. */
  fixed?: boolean
  /** Entries have no button that removes them. */
  keeps?: boolean
  /** A line above the entries: these texts, and over each input its label, or else its placeholder. */
  head?: { handle?: string; link?: string }
  /** Entries move between the lists of one group that are shown together. */
  group?: string
  /** Entries of an entry, indented below it. */
  children?: { path: string; list: ListEditor; when?(entry: Target): boolean }
  shows?(entry: Target, panel: Panel): boolean
  /** Further buttons of an entry, before the one that removes it. */
  buttons?: readonly {
    text: string
    icon: string
    when?(entry: Target): boolean
    run(entry: Target, index: number, list: Target[], panel: Panel): void
  }[]
  moved?(target: Target, panel: Panel): void
}

/** What stands in the line of an entry: its inputs and, as nothing, its link. */
export function withLink({ inputs = [], link }: ListEditor, shown = inputs): (PanelRow | undefined)[] {
  const after = link?.after ?? 0
  return link ? [...shown.slice(0, after), undefined, ...shown.slice(after)] : [...shown]
}

export type RowCondition = (target: Target, panel: Panel) => boolean

export const text = (): Editor => ({ kind: 'text' })
export const editorOf = ({ editor = text() }: PanelRow): Editor => editor
export const readOnly = (): Editor => ({ kind: 'text', isReadOnly: true })
export const area = (lines = 2): Editor => ({ kind: 'text', lines })
export const codeArea = (lines = 3): Editor => ({ kind: 'text', lines, isCode: true })
export const numeric = (): Editor => ({ kind: 'numeric' })
export const number = (
  bounds: { min?: number; max?: number; step?: number; plain?: boolean } = {},
): Editor => ({
  kind: 'number',
  ...bounds,
})
export const onOff = (on: unknown = true, off: unknown = false): Editor => ({ kind: 'switch', on, off })
/** For settings that hold until they are switched off. */
export const onByDefault = (): Editor => ({ kind: 'switch', on: true, off: false, blankIsOn: true })
export const check = (on: unknown = true, off: unknown = false): Editor => ({ kind: 'check', on, off })
export const buttons = (...choices: (Choice | string)[]): Editor => ({ kind: 'buttons', choices })
export const buttonsOf = (choices: Choices, more: { isMany?: boolean; unset?: unknown } = {}): Editor => ({
  kind: 'buttons',
  choices,
  ...more,
})
export const select = (choices: Choices, more: SelectOptions = {}): Editor => ({
  kind: 'select',
  choices,
  ...more,
})
export const colour = (more: { opacity?: boolean } = {}): Editor => ({ kind: 'colour', ...more })
export const action = (label: string, run: RowAction['run'], filled?: string): Editor => ({
  kind: 'action',
  action: { text: label, run },
  filled,
})
export const heading = (): Editor => ({ kind: 'heading' })
export const own = (component: OwnEditor): Editor => ({ kind: 'own', component })
export const list = (editor: ListEditor): Editor => ({ kind: 'list', list: editor })

type SelectOptions = Omit<Extract<Editor, { kind: 'select' }>, 'kind' | 'choices'>

/** The data sets of the given types; all but those of a record and of filters when none are given. */
export const dataSet = (
  types?: readonly DataSource['type'][],
  more: SelectOptions = { free: true, clearable: true },
): Editor => ({
  kind: 'select',
  choices: (_target, { datasource }) =>
    datasource
      .filter(({ type }) => types?.includes(type) ?? !['vohead', 'vobody', 'filter'].includes(type))
      .map(({ sourcecode, title }) => [sourcecode, title]),
  warning: partOfList,
  ...more,
})

/** Controls without pages share the rows that a grid has loaded of its list, and get the first ones where none has. */
export function partOfList(code: unknown, { config, form, datasource, gridcontrols }: Panel): string {
  const name = textOf(code).toLowerCase()
  const isNamed = (other: unknown) => textOf(other).toLowerCase() === name
  if (!datasource.some(({ type, sourcecode }) => type === 'datalist' && isNamed(sourcecode))) return ''
  const grids = gridcontrols.filter((grid) => isNamed(grid.datasource))
  if (!grids.length) {
    const control = form.kind.renderers.find(textOf(config.type))
    return needsAllRows(control, config) ? '' : '只显示列表的前100行'
  }
  return grids.some(pagesItself) ? '' : '只显示表格当前页的行'
}

/** The names of the design's grids. */
export const grids = (more: { free?: boolean; clearable?: boolean } = { clearable: true }): Editor =>
  select((_target, { gridcontrols }) => gridcontrols.map(({ name }) => String(name ?? '')), more)

/** The names of the display blocks that can pop up. */
export const popUpViews = (more: { clearable?: boolean } = { clearable: true }): Editor =>
  select((_target, { form }) => {
    const views = form.viewsControl.filter((view) => view.mobiledistype || view.mobiledistypepc)
    return views.map(({ name }) => String(name ?? ''))
  }, more)
