import { getLang } from '@/lib/translation'
import {
  buttons,
  colour,
  list,
  onByDefault,
  onOff,
  partOfList,
  readOnly,
  select,
  type Choice,
  type Editor,
  type EventRow,
  type PanelRow,
} from './rows'
import { unstoredInput } from './unstored-warnings'

/** Rows that several types share, and the values that their editors offer. */

export const nameRow: PanelRow = { label: '名称', path: 'name' }

/** For types that keep the name which the drop gave them. */
export const fixedName: PanelRow = { ...nameRow, editor: readOnly() }

export const titleRow: PanelRow = { label: '标题', path: 'title' }

/** A control that says nothing of it is shown. */
export const shownRow: PanelRow = { label: '是否显示', path: 'visible', editor: onByDefault() }

export const mobileHidden: PanelRow = { label: '移动端隐藏', path: 'mobilehidden', editor: onOff() }

export const display: PanelRow = {
  label: '行内显示方式',
  path: 'display',
  editor: buttons(['block', '块级元素'], ['inline-block', '内联块元素']),
}

export const verticalAlign: PanelRow = {
  label: '纵向对齐方式',
  path: 'valign',
  editor: buttons(['', '无'], ['bottom', '底部对齐'], ['top', '顶部对齐'], ['middle', '居中对齐']),
}

/** How a control lies on its page, and how far from its edges. */
export const position: PanelRow = {
  label: '定位方式',
  path: 'position',
  editor: select([
    ['absolute', '绝对'],
    ['relative', '相对'],
  ]),
}

export const distances: readonly PanelRow[] = [
  { label: '上边距', path: 'top' },
  { label: '左边距', path: 'left' },
  { label: '右边距', path: 'right' },
]

/** Outer and inner space, as buttons and inputs name them. */
export const spacing: readonly PanelRow[] = [
  { label: '外边距(Margin)', path: 'margin', placeholder: '2px 5px 2px 5px' },
  { label: '内边距(padding)', path: 'padding', placeholder: '2px 5px 2px 5px' },
]

/** The same, as blocks and menus name them. */
export const plainSpacing: readonly PanelRow[] = [
  { label: '外边距', path: 'margin' },
  { label: '内边距', path: 'padding' },
]

/** The sizes of buttons and inputs. */
export const sizes: readonly Choice[] = [
  ['', '最大'],
  ['medium', '大'],
  ['small', '中'],
  ['mini', '小'],
]

/** What portal pages and big screens offer. */
export const namedSizes = sizes.slice(1)

/** For controls that follow their page as long as they have no size. */
export const ownSizes: readonly Choice[] = [[null, '默认'], ...sizes]

/** The empty text doesn't count on phones: a control has the size then that it has elsewhere. */
export const phoneSizes: readonly Choice[] = [[null, '跟PC一致'], ['large', '最大'], ...namedSizes]

export const size: readonly PanelRow[] = [
  { label: '元素大小', path: 'size', editor: buttons(...ownSizes) },
  { label: '元素大小-移动端', path: 'size1', editor: buttons(...phoneSizes) },
]

/** The kinds of buttons and links, by their Chinese names. */
export const buttonKinds: readonly Choice[] = [
  ['primary', '主要'],
  ['success', '成功'],
  ['info', '信息'],
  ['warning', '警告'],
  ['danger', '危险'],
  ['text', '文本'],
]

/** The kinds of buttons and tags. */
export const colourKinds = ['primary', 'success', 'warning', 'danger', 'info', 'text'] as const

/** Every data set but that of the filters, those of the record included. */
export const anyDataSet = (): Editor =>
  select(
    (_target, { datasource }) =>
      datasource.filter(({ type }) => type !== 'filter').map(({ sourcecode, title }) => [sourcecode, title]),
    { free: true, warning: partOfList },
  )

/** The field of the record, of its line or of the filter, that a control is bound to. */
const bindableField = select(
  (_target, { bindableFields }) =>
    bindableFields.map(({ field, title }) => [field, `${getLang(title ?? '')}(${field ?? ''})`] as const),
  { free: true, warning: unstoredInput },
)

export const boundField: PanelRow = { label: '绑定字段名', path: 'field', editor: bindableField }

/** With the button that copies the field's name. */
export const copiedField: PanelRow = {
  ...boundField,
  beside: {
    text: '复制字段名',
    icon: 'el-icon-document-copy',
    run: (_target, panel) => panel.copyField(),
  },
}

/** For controls whose label becomes a link when it has a script. */
export const labelClickEvent: EventRow = {
  key: 'labelclickevent',
  label: '标签点击事件',
  title: '标签点击事件,参数:config',
}

/** Of the rows that another designer's panel has, those of the given paths, in that order. */
export const rowsAt = (rows: readonly PanelRow[], ...paths: string[]) => pick(rows, 'path', paths)

/** The same for events, by their keys. */
export const eventsAt = (events: readonly EventRow[], ...keys: string[]) => pick(events, 'key', keys)

function pick<Row extends object>(rows: readonly Row[], name: keyof Row, wanted: string[]): Row[] {
  return wanted.map((value) => {
    const row = rows.find((one) => one[name] === value)
    if (!row) throw new Error(`Nothing here edits ${value}`)
    return row
  })
}

/** Blocks and boxes without a colour of their own take any of these. */
export const colourCollection: PanelRow = {
  label: '图标颜色集合',
  path: 'colors',
  editor: list({
    inputs: [{ path: 'color', editor: colour() }],
    add: { text: '添加颜色', entry: () => ({ color: '#cccccc' }) },
  }),
  note: '如果数据源未指定颜色，系统默认从颜色集合随机取色',
}
