import { reactive } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { panelRows, type PanelKind } from '@/components/controlset/panel-kind'
import type { Designer } from '@/components/designer/core/designer'
import { valueAt } from '@/components/designer/panel/conditions'
import { createPanel, type OpenPanel } from '@/components/designer/panel/create-panel'
import { editorChoices } from '@/components/designer/panel/editors/choices'
import type { Panel } from '@/components/designer/panel/panel'
import { writeAt } from '@/components/designer/panel/write'
import { editorOf, type ListEditor, type PanelRow, type Target } from '@/components/designer/panel/rows'
import { copyObject, textOf } from '@/lib/format/text'
import type { Case } from './pages'

/** A panel that is open, and how its rows are filled in. */
interface Work extends OpenPanel {
  /** The same panel of a design without data. */
  bare: Panel
  dataSet: keyof typeof columns
  /** Which of several choices is taken. */
  round: number
}

/** The columns of the data sets that widgets are bound to, by what a row's label asks for. */
const columns = {
  carousel_news: [
    [/数据源编号/, 'company'],
    [/图片/, 'picture'],
    [/./, 'text'],
  ],
  gantt_tasks: [
    [/数据源编号/, 'company'],
    [/上级|父/, 'parent'],
    [/开始|结束|时间|日期/, 'begin'],
    [/值|进度|大小|数量|最大|百分/, 'days'],
    [/编码|主键|id/i, 'id'],
    [/./, 'name'],
  ],
  orders: [[/./, 'ccustomername']],
} as const

function open(config: ControlDescriptor, kind: PanelKind, designer: Designer, round = 0): Work {
  const showsPictures = panelRows(config, kind).some(({ label = '' }) => /图片.*字段/.test(label))
  return {
    ...createPanel(() => config, designer),
    bare: createPanel(() => config, { ...designer, DataSource: [], gridControls: [] }).panel,
    dataSet: config.type === 'table' ? 'orders' : showsPictures ? 'carousel_news' : 'gantt_tasks',
    round,
  }
}

const isShown = ({ when }: PanelRow, target: Target, { panel }: Work) => !when || when(target, panel)

function edit(row: PanelRow, target: Target, value: unknown, { panel }: Work): void {
  panel.edit(target, row.path ?? '', value)
  row.afterEdit?.(target, panel)
  row.afterTyping?.(target, panel)
}

/** What binds a row to data of the form. */
function dataFor(row: PanelRow, target: Target, work: Work): unknown {
  const { path, label = '' } = row
  const editor = editorOf(row)
  if (path === 'field' && target.field) return target.field
  const filled = `${textOf(target.type)}_filled`
  if (editor.kind === 'text' && /字段|主键|数据源编号|^\*/.test(label)) {
    const isOfRecord = path === 'field' && work.panel.bindableFields.some(({ field }) => field === filled)
    return isOfRecord ? filled : columns[work.dataSet].find(([words]) => words.test(label))?.[1]
  }
  if (editor.kind !== 'select') return undefined
  const [known, offered] = [work.bare, work.panel].map((panel) =>
    editorChoices(editor.choices, target, panel).map(([value]) => value),
  )
  const values = offered?.filter((value) => !known?.includes(value)) ?? []
  // Fields of the form are named by the types that edit them.
  return (
    values.find((value) => textOf(value).startsWith(filled)) ??
    values.find((value) => textOf(value).endsWith('_filled')) ??
    values.find((value) => value === work.dataSet) ??
    values[0]
  )
}

/** Binds a control to data of the form, as far as its rows offer that and nothing is chosen yet. */
export function bind(control: ControlDescriptor, kind: PanelKind, designer: Designer): void {
  const work = open(control, kind, designer)
  for (const row of panelRows(control, kind)) {
    if (!row.path || !isBlank(valueAt(control, row.path)) || !isShown(row, control, work)) continue
    if (/选填|图标/.test(row.label ?? '')) continue
    const value = dataFor(row, control, work)
    if (!isBlank(value)) edit(row, control, value, work)
  }
}

/**
 * Settings that are left alone. They take away what a control shows by itself, need a file or columns that only a
 * designer can name, lead to another page, or are what others find the control by.
 */
const leftAlone = new Set(
  `visible mobilehidden showtime hideicon options.browdata containerbind isbindparent
  bpivot videourl url path autodisplay name`.split(/\s+/),
)

function isEditable(row: PanelRow): boolean {
  const editor = editorOf(row)
  return (
    !leftAlone.has(row.path ?? '') &&
    !['info', 'heading', 'own'].includes(editor.kind) &&
    !('isReadOnly' in editor && editor.isReadOnly)
  )
}

/** The control as often as it takes to set each row to something else, and the rows that never showed. */
export function changesOf(control: ControlDescriptor, kind: PanelKind, designer: Designer) {
  const rows = panelRows(control, kind).filter(isEditable)
  const waiting = new Set(rows)
  const changed: Case[] = []
  for (let round = 0; waiting.size && round < 13; round++) {
    const record = reactive(copyObject(control))
    const before = waiting.size
    const inOrder = [...waiting, ...rows.filter((row) => !waiting.has(row))]
    const done = changeRows(inOrder, record, open(record, kind, designer, round))
    for (const row of done) waiting.delete(row)
    const changes = done.map(
      ({ label, path = '' }) => `${label ?? ''} ${path}=${JSON.stringify(valueAt(record, path))}`,
    )
    if (waiting.size < before) changed.push({ control: record, changes: changes.join('; ') })
  }
  return { changed, rows, waiting }
}

/** A row of a control's panel, and how the control may be set up while the row is there. */
export interface Setting {
  row: PanelRow
  type: string
  starts: readonly ControlDescriptor[]
  /** The same control with another value there; nothing where there is no other to choose. */
  change(start: ControlDescriptor, round: number): ControlDescriptor
}

export function settingsOf(
  control: ControlDescriptor,
  kind: PanelKind,
  designer: Designer,
  conditions: readonly object[] = [],
): Setting[] {
  const { changed, rows } = changesOf(control, kind, designer)
  const made = [control, ...changed.map((one) => one.control)]
  const starts = [
    ...made,
    ...conditions.flatMap((condition) =>
      made.map((start) => ({ ...copyObject(start), ...copyObject(condition) })),
    ),
  ]
  // Others open what has rows of its own.
  return rows
    .filter(({ path }) => path)
    .map((row) => ({
      row,
      type: textOf(control.type),
      starts: starts.filter((start) => isShown(row, start, open(start, kind, designer))),
      change(start, round) {
        const record = reactive(copyObject(start))
        if (row.path === 'visibleformula') return Object.assign(record, { visibleformula: 'return false' })
        const isChanged = changeRow(row, record, open(record, kind, designer, round))
        if (!isChanged || JSON.stringify(record) === JSON.stringify(start))
          writeAt(record, row.path ?? '', '')
        return record
      },
    }))
}

/** Changes all rows that can stand beside each other, and gives them. */
function changeRows(rows: readonly PanelRow[], record: Target, work: Work): PanelRow[] {
  const tried = new Set<PanelRow>()
  const changed: PanelRow[] = []
  for (let next; (next = rows.find((row) => !tried.has(row) && isShown(row, record, work)));) {
    tried.add(next)
    const before = copyObject(record)
    if (!changeRow(next, record, work)) continue
    if (changed.every((row) => isShown(row, record, work))) changed.push(next)
    else {
      for (const key of Object.keys(record)) if (!(key in before)) Reflect.deleteProperty(record, key)
      Object.assign(record, before)
    }
  }
  return changed
}

/** Says whether there was something else to choose. */
function changeRow(row: PanelRow, record: Target, work: Work): boolean {
  const { path = '' } = row
  const editor = editorOf(row)
  if (editor.kind === 'action') {
    editor.action.run(record, work.panel)
    fillDialogs(work)
  } else if (editor.kind === 'list') {
    addEntry(editor.list, path, record, work)
  } else {
    const value = otherValue(row, record, work)
    if (value === undefined) return false
    edit(row, record, value, work)
  }
  return true
}

function addEntry(list: ListEditor, path: string, record: Target, work: Work): void {
  const { add, inputs = [], link, children } = list
  const entries = () => (valueAt(record, path) ?? []) as Target[]
  add?.run?.(record, work.panel)
  fillDialogs(work)
  if (add?.entry) work.panel.edit(record, path, [...entries(), add.entry(entries(), record)])
  const entry = entries().at(-1)
  if (!entry) return
  for (const one of entries()) changeRows(inputs, one, work)
  link?.open(entry, entries().length - 1, work.panel)
  fillDialogs(work)
  if (children && (children.when?.(entry) ?? true)) addEntry(children.list, children.path, entry, work)
}

const scripts = {
  javascript: 'return undefined',
  html: '<b>{{ 1 + 1 }}</b>',
  css: 'color: #c05200',
  json: '[]',
  sql: 'select 1 as name',
}

function fillDialogs(work: Work): void {
  for (let opened; (opened = work.dialogs.pop());) {
    if (opened.kind === 'code') opened.dialog.keep(scripts[opened.dialog.language])
    if (opened.kind !== 'entry') continue
    const { rows = [], entry, fault, keep } = opened.dialog
    changeRows(rows, entry, { ...work, panel: opened.panel })
    if (!fault?.(entry)) keep?.(entry)
  }
}

function otherValue(row: PanelRow, record: Target, work: Work): unknown {
  const { path = '', label = '' } = row
  const editor = editorOf(row)
  const value = valueAt(record, path)
  const bound = dataFor(row, record, work)
  if (!isBlank(bound)) return bound
  switch (editor.kind) {
    case 'switch':
    case 'check': {
      const isSet = isBlank(value) ? editor.blankIsOn : isOn(editor.on) ? isOn(value) : value === editor.on
      return isSet ? editor.off : editor.on
    }
    case 'buttons':
    case 'select': {
      // "None" shows less than any other choice.
      const others = editorChoices(editor.choices, record, work.panel)
        .map(([offered]) => offered)
        .filter((offered) => offered !== value && !isBlank(offered))
      const other = others[work.round % others.length]
      return editor.kind === 'buttons' && editor.isMany && other !== undefined ? [other] : other
    }
    case 'number':
    case 'numeric': {
      const { min = 0, max = Infinity } = editor as { min?: number; max?: number }
      const other = Number(value) ? Number(value) + 1 : /高|宽/.test(label) ? 120 : 20
      return Math.max(min, other > max ? max - 1 : other)
    }
    case 'text':
      return otherText(row, value)
    default:
      return simple[editor.kind]
  }
}

const simple: Partial<Record<string, string>> = {
  colour: '#c05200',
  date: '2026-12-24',
  time: '08:30:00',
  datetime: '2026-12-24 08:30:00',
  secret: 'walk',
}

/** The browser finds it wherever it is looked for. */
export const picture = 'walk.png'

/** What a text is for is said by the row's label. */
const examples: readonly (readonly [words: RegExp, text: string, other?: string])[] = [
  [/表达式|脚本|函数/, 'return true'],
  [/^data/, '{"a":"甲"}'],
  [/translate/, '-40%,-40%', '-30%,-30%'],
  [/[上下左右]边距|弧度|背景图[宽高]/, '12px', '20px'],
  [/显示文本$/, '甲{v}'],
  [/图片|背景图|地址|路径|文件|imgurl/, picture],
  [/样式/, 'border: 1px solid #c05200', 'border: 2px solid #17803d'],
  [/名称|标题$/, '甲乙'],
  [/css|class/i, 'walk'],
  [/边距|间距/, '4px 8px', '6px 12px'],
  [/颜色/, '#c05200,#17803d', '#17803d,#c05200'],
  [/高|宽|大小|尺寸|半径/, '120px', '90px'],
  [/./, '甲乙', '丙丁'],
]

function otherText(row: PanelRow, value: unknown): string {
  const { path = '', label = '', placeholder = '' } = row
  const editor = editorOf(row)
  if ('isCode' in editor && editor.isCode) return 'return true'
  // An example often stands in the empty box.
  if (/^[\x20-\x7e]+$/.test(placeholder) && placeholder !== value) return placeholder
  const [, text, other = `${text} `] = examples.find(([words]) => words.test(label || path)) ?? [/./, '甲乙']
  return text === value ? other : text
}
