/*
 * Describes the search button to the designer: its defaults, its form rows and its click event.
 * The rows and the event that deal with searching are exported for other designs, so a change to
 * them reaches every design that spreads them in. Rows and events are given for forms alone.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  colourKinds,
  display,
  nameRow,
  size,
  spacing,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import {
  grids,
  onOff,
  popUpViews,
  select,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'

/** What the controls that search a list have in common. */
export const searchRows: readonly PanelRow[] = [
  { label: '禁止条件缓存', path: 'nocache', editor: onOff() },
  { label: '基于显示列过滤', path: 'onlydisplay', editor: onOff() },
  { label: '关联筛选条件容器名称', path: 'filterpanel', editor: popUpViews({}) },
  { label: '列表名称', path: 'gridconfig', editor: grids({}) },
]

/**
 * The script gets the filter as `filterinfo`, and returning false holds back the default query.
 */
export const searchEvents: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '按钮点击，参数filterinfo, return false:阻止默认查询进程' },
]

/**
 * The kinds of button gain an empty entry for none, while a new button starts as primary.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  ...searchRows,
  { label: '按钮类型', path: 'btntype', editor: select([...colourKinds, ['', '无']]), placeholder: '请选择' },
  { label: '宽度', path: 'btnwidth', note: '移动端有效' },
  ...size,
  { label: '按钮名称', path: 'text' },
  display,
  verticalAlign,
  ...spacing,
]

export const searchbutton = defineDesign({
  type: 'searchbutton',
  defaults: {
    title: '查询按钮',
    icon: 'icon iconfont qelu-common-sousuo-xianxing',
    text: '查询',
    gridconfig: '',
    btntype: 'primary',
    btnsize: 'small',
    options: { inline: 'block' },
    clickevent: '',
  },
  preview: { still: true },
  rows: { form: rows },
  events: { form: searchEvents },
})
