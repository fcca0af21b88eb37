import type { DesignerName } from '@/components/designer/core/control-design'
import {
  copiedField,
  display,
  fixedName,
  mobileHidden,
  spacing,
  titleRow,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { any, filled, off } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import {
  area,
  buttons,
  buttonsOf,
  colour,
  number,
  onOff,
  select,
  type Choice,
  type EventRow,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { numberFormats, timeFormats } from '@/components/designer/panel/value-formats'
import { getLang } from '@/lib/translation'
import { isUnchosen } from '@/components/host/record/defaults'
import { anyDefault, pageDefault } from './default-values'

/** The groups of rows in the panel of an input, in this order. */
const order = [
  'naming',
  'title',
  // The field, and how its values are found and written.
  'binding',
  'space',
  'size',
  'defaultValue',
  // Its choices, or the text of a label.
  'content',
  // What stands in the box beside the value.
  'entry',
  // Whether it can be written into, or has to be.
  'states',
] as const

type InputGroups = Record<(typeof order)[number], readonly PanelRow[]>

/** The fields to choose from are others now. */
export function emptyField(target: Target, panel: Panel): void {
  panel.edit(target, 'field', '')
}

/** What inputs were bound to on the other side of the switch: whoever turns it back finds that again. */
const otherFields = new WeakMap<Target, unknown>()

const filterSwitch: PanelRow = {
  label: '查询条件',
  path: 'isfilter',
  editor: onOff(),
  afterEdit(target, panel) {
    const { field } = target
    panel.edit(target, 'field', otherFields.get(target) ?? '')
    otherFields.set(target, field)
    if (isUnchosen(target)) panel.edit(target, 'options.defaultValue', '')
  },
}

/** The field that an input of a form edits, which can be taken away again. */
export const formField: PanelRow = {
  ...copiedField,
  when: off('frommasterdata'),
}

/** The same on portal pages and big screens. */
export const pageField: PanelRow = { label: '绑定字段名', path: 'field', placeholder: '主数据集字段名' }

export const titleSize: PanelRow = { label: '标题字体大小', path: 'options.labelfontsize', editor: number() }

export const width: PanelRow = { label: '宽度', path: 'options.width' }
export const placeholder: PanelRow = { label: '占位字符', path: 'options.placeholder' }

export const disabledSwitch: PanelRow = { label: '不可用', path: 'options.disabled', editor: onOff() }
const readOnlySwitch: PanelRow = { label: '只读', path: 'options.breadonly', editor: onOff() }
export const requiredSwitch: PanelRow = { label: '必填', path: 'options.required', editor: onOff() }
const lockedAndRequired: readonly PanelRow[] = [
  { label: '锁定', path: 'options.locked', editor: onOff() },
  requiredSwitch,
]

/** With rows of a type's own in their middle. */
export const statesWith = (...rows: PanelRow[]) => [
  disabledSwitch,
  readOnlySwitch,
  ...rows,
  ...lockedAndRequired,
]

/** For inputs without a box: they have no width and no placeholder, and are never read-only. */
export const noBox = {
  size: [],
  entry: [],
  states: [disabledSwitch, ...lockedAndRequired],
} satisfies Partial<InputGroups>

const onPages: InputGroups = {
  naming: [],
  title: [titleRow, { label: '标题颜色', path: 'options.labelcolor', editor: colour() }, titleSize],
  binding: [filterSwitch, pageField],
  space: [display, ...spacing],
  size: [width],
  defaultValue: [pageDefault],
  content: [],
  entry: [placeholder],
  states: statesWith(),
}

/** "None" is no place of its own: the label stands where the form has them all. */
const labelPositions = (): Choice[] => [
  ['top', '居上'],
  ['', getLang('无', 'labelPosition')],
]

/** What most inputs have. */
export const inputGroups: Record<DesignerName, InputGroups> = {
  form: {
    naming: [
      mobileHidden,
      fixedName,
      { label: '标签位置', path: 'labelPosition', editor: buttonsOf(labelPositions) },
      { label: '提示信息', path: 'memo', editor: area(3) },
    ],
    title: [
      titleRow,
      {
        label: '标签宽度',
        path: 'labelwidth',
        placeholder: '如100px',
        note: '不填写则继承Form窗体统一宽度设定',
      },
    ],
    binding: [filterSwitch, formField],
    space: [display, verticalAlign, ...spacing],
    size: [width],
    defaultValue: [anyDefault],
    content: [],
    entry: [placeholder],
    states: statesWith(),
  },
  portal: { ...onPages, naming: [fixedName] },
  // Every widget of a screen has its name above these.
  screen: onPages,
}

/** The properties of an input in one designer. Groups that are not given are those of `inputGroups`. */
export function inputRows(designer: DesignerName, own: Partial<InputGroups> = {}): readonly PanelRow[] {
  const groups = { ...inputGroups[designer], ...own }
  return order.flatMap((name) => groups[name])
}

/** The same for portal pages and big screens. */
export const pageRows = (own?: Partial<InputGroups>) => ({
  portal: inputRows('portal', own),
  screen: inputRows('screen', own),
})

/** Years and days are small letters in the patterns of pickers. */
const pickerFormats: readonly Choice[] = [
  ['', '无'],
  ['yyyy', '年YYYY'],
  ['yyyy-MM', '年月YYYY-MM'],
  ['yyyy-MM-dd', '短日期YYYY-MM-DD'],
  ['yyyy-MM-dd HH:mm:ss', '长日期YYYY-MM-DD HH:mm:ss'],
  ...timeFormats,
  ...numberFormats,
]

/** How dates and numbers are written. */
export const format: PanelRow = {
  label: '格式化字符串',
  path: 'options.formatter',
  editor: select(pickerFormats),
  when: filled('field'),
}

export const textLength: PanelRow = { label: '输入长度', path: 'textlength', editor: number() }
export const password: PanelRow = { label: '密文显示', path: 'options.showpwd', editor: onOff() }

const affixKinds = buttons(['text', '文本'], ['icon', '图标'], ['button', '按钮'])

/** Of the buttons that stand there. */
export const partEvent: EventRow = {
  key: 'txtbtnclickevent',
  label: '按钮点击事件',
  title: '按钮点击事件,参数:pos 位置 pre或end',
  when: any(filled('prechar'), filled('endchar')),
}

/** What stands before and after the text in the box. */
export const affixes: readonly PanelRow[] = [
  { label: '前置内容/图标', path: 'prechar' },
  { label: '前置显示方式', path: 'predisplay', editor: affixKinds },
  { label: '后置内容/图标', path: 'endchar' },
  { label: '后置显示方式', path: 'enddisplay', editor: affixKinds },
]
