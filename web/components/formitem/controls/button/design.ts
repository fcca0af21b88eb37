/*
 * Describes the button to the designer for forms, portals and big screens. The full set of rows
 * belongs to forms; the other two pick some of them by path and add a few of their own, so a
 * change to a form row can reach all three. Defaults are shared in the same way, with forms
 * overriding some. Choosing a function for a button also renames it, as long as its text is one
 * that the designer gave it.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  colourKinds,
  display,
  fixedName,
  mobileHidden,
  namedSizes,
  nameRow,
  rowsAt,
  ownSizes,
  phoneSizes,
  spacing,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { is, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  buttons,
  number,
  onOff,
  popUpViews,
  select,
  type EventRow,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import type { Panel } from '@/components/designer/panel/panel'
import { textOf, type FormItem } from '../../item/item'
import { placed } from '../placed'
import Button from './Button.vue'

/**
 * Links use the same rows, and this keeps the ones that suit only a button, such as width or size,
 * from showing for them.
 */
const isButton = is('type', 'button')
const hasBadge = on('showbadge')

/**
 * Pairs of stored value and label. They serve both as the choices in the panel and as the texts a
 * button may be given, so a changed label also changes which texts count as untouched. The choice
 * 'custom' is added only in the panel.
 */
const functions = [
  ['add', '新增'],
  ['edit', '修改'],
  ['giveup', '放弃'],
  ['del', '删除'],
  ['save', '保存'],
  ['commit', '提交'],
  ['uncommit', '撤销'],
  ['very', '审核'],
  ['unvery', '弃审'],
] as const

/** A text that nobody has written follows the function. */
function nameAfterFunction(button: Target, panel: Panel): void {
  // For 'custom' nothing is found, so the text stays as it is.
  const name = functions.find(([value]) => value === button.btnfun)?.[1]
  // Reading defaults, which is declared further down, works because this runs on an edit, long
  // after the module has loaded.
  const given: unknown[] = [defaults.text, ...functions.map(([, label]) => label)]
  // A button reading 新增 turns into 删除 when its function becomes del, but one named 提交订单 by hand
  // keeps its text.
  if (name && given.includes(button.text)) panel.edit(button, 'text', name)
}

/** Of buttons and links. */
export const buttonRows: readonly PanelRow[] = [
  nameRow,
  mobileHidden,
  { label: '点击前提示', path: 'clickwarn', editor: onOff() },
  { label: '提示信息', path: 'warnmsg', when: on('clickwarn') },
  { label: '显示数字标记', path: 'showbadge', editor: onOff(), when: isButton },
  {
    label: '关联显示容器名称',
    path: 'filterpanel',
    editor: popUpViews(),
    note: '可以在按钮事件中，通过 return false 来禁止打开关联容器',
  },
  ...onlyWhen(hasBadge, [
    { label: '数字标记字段', path: 'badgefield', note: '数据模型或者主数据集数据源字段', when: isButton },
    { label: '标记显示类型', path: 'badgetype', editor: select(colourKinds) },
    { label: '标记最大值', path: 'badgemax', editor: number() },
    { label: '只显示标记点', path: 'showbadgedot', editor: onOff() },
  ]),
  { label: '宽度', path: 'btnwidth', when: isButton },
  { label: '圆角', path: 'round', editor: onOff(), when: isButton },
  { label: '圆形', path: 'circle', editor: onOff(), when: isButton },
  { label: '简约模式', path: 'plain', editor: onOff(), when: isButton },
  { label: '按钮类型', path: 'btntype', editor: select([...colourKinds, ['', '无']]), placeholder: '请选择' },
  {
    label: '功能类型',
    path: 'btnfun',
    editor: buttons(...functions, ['custom', '自定义']),
    afterEdit: nameAfterFunction,
  },
  {
    label: '新增表体默认行数',
    path: 'newrowcount',
    editor: number(),
    placeholder: '默认10',
    when: is('btnfun', 'add'),
  },
  { label: '图标', path: 'icon', when: isButton },
  { label: '文字描述', path: 'text' },
  { label: '提示信息', path: 'notice' },
  { label: '按钮大小', path: 'size', editor: buttons(...ownSizes), when: isButton },
  { label: '按钮大小-移动端', path: 'size1', editor: buttons(...phoneSizes), when: isButton },
  ...spacing,
  display,
  verticalAlign,
]

/**
 * Exported apart from the button's definition, as are the rows; the title names itemdata, which
 * has a value only inside a bound container.
 */
export const buttonEvents: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '按钮点击,参数:itemdata(绑定容器中有效)' },
]

/**
 * Button type and size are written anew here because portals offer fewer choices, without the
 * empty type and with the named sizes.
 */
const portalRows: readonly PanelRow[] = [
  fixedName,
  mobileHidden,
  { label: '按钮类型', path: 'btntype', editor: select(colourKinds), placeholder: '请选择' },
  ...rowsAt(buttonRows, 'icon', 'text'),
  { label: '按钮大小', path: 'size', editor: buttons(...namedSizes) },
  ...spacing,
  display,
]

/**
 * Picks from the portal rows, not the form rows, so type and size have the portal's choices here.
 */
const screenRows: readonly PanelRow[] = [
  ...rowsAt(portalRows, 'btntype', 'icon', 'text', 'size'),
  ...spacing,
  display,
  verticalAlign,
]

/**
 * The common ground of all three places. Its text is also what nameAfterFunction recognises as not
 * yet written by anyone.
 */
const defaults = {
  title: '按钮',
  icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
  clickevent: '',
  disabled: false,
  btntype: 'primary',
  text: '按钮',
  margin: '',
  padding: '',
  size: 'small',
}

/**
 * Portals and screens promise scripts no itemdata, unlike the event row of forms.
 */
const pageEvents: readonly EventRow[] = [{ key: 'clickevent', label: '点击事件', title: '按钮点击' }]

/**
 * Spread order matters: the margin given after the defaults replaces their empty one. Portals and
 * screens take the defaults as they are, without a function or margin.
 */
export const button = defineDesign({
  type: 'button',
  defaults: { ...defaults, btnfun: 'custom', margin: '0 0 18px 0' },
  /** As forms have it, disabled ones included; a badge counts to two. */
  preview: {
    still: true,
    component: placed(Button, (item, config) => {
      // Builds form data with a single field, named by the badge setting of the item or else of
      // the button, so that the badge has a number to show. The new item inherits from the real
      // one and covers only formdata, and the entry is a copy, so neither the canvas item nor the
      // saved settings change.
      const formdata = { [textOf(item.config.badgefield || config.badgefield)]: 2 }
      return {
        item: Object.create(item, { formdata: { value: formdata } }) as FormItem,
        entry: { ...config, disabled: false },
      }
    }),
  },
  variants: { portal: { defaults }, screen: { defaults } },
  rows: { form: buttonRows, portal: portalRows, screen: screenRows },
  events: { form: buttonEvents, portal: pageEvents, screen: pageEvents },
})
