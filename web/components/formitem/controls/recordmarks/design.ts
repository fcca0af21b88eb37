/*
 * Describes four controls that mark or count a record to the designer: tags, likes, views and
 * favourites. The last three build their panels on `countedObject` and their starting settings on
 * `defaults`. The tags have their own rows and settings.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  display,
  fixedName,
  labelClickEvent,
  nameRow,
  phoneSizes,
  spacing,
  titleRow,
} from '@/components/designer/panel/common-rows'
import { buttons, number, onByDefault, onOff, type PanelRow } from '@/components/designer/panel/rows'

/** What the counters and marks count: an object of a kind, by its key in the record. */
const countedObject: readonly PanelRow[] = [
  { label: '*标识字段', path: 'options.keyfield', note: '关联的唯一标识字段名' },
  { label: '*类型名称', path: 'options.vouchtype' },
  { label: '图标大小', path: 'options.fontsize', placeholder: '默认 16px' },
  display,
  { label: '外边距', path: 'options.margin' },
]

const hiddenIcon: PanelRow = { label: '隐藏图标', path: 'hideicon', editor: onOff() }

const tagSizes = buttons(['', '默认'], ['medium', '大'], ['small', '中'], ['mini', '小'])

/**
 * Tags name their object by `keyfield` and `target` on the config itself, whereas the counters use
 * `options.keyfield` and `options.vouchtype`. The two sets of paths can't be swapped.
 */
const tagRows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  { label: '只读', path: 'readonly', editor: onOff() },
  { label: '按钮大小', path: 'btnsize', editor: tagSizes },
  { label: '按钮大小-移动端', path: 'btnsize1', editor: buttons(...phoneSizes) },
  { label: '*标签分类编号', path: 'tagclass' },
  { label: '*类型名称', path: 'target', note: '区分不同的标签对象，如客户或者人员' },
  { label: '*标识字段', path: 'keyfield', note: '标记对象的唯一标识，如客户编号或者人员编号字段' },
  display,
  { label: '宽度', path: 'width', placeholder: '300px' },
  { label: '选择弹窗宽度', path: 'popwidth', editor: number(), placeholder: '默认 300' },
  ...spacing,
]

/**
 * `logtype` is stored as the word `view`, `write` or `count`.
 */
const countRows: readonly PanelRow[] = [
  nameRow,
  { label: '允许查看明细', path: 'showdetail', editor: onByDefault() },
  {
    label: '类型',
    path: 'logtype',
    editor: buttons(['view', '访问量显示'], ['write', '访问登记'], ['count', '访问计数']),
    note: '1 访问登记:记录访问者信息,包括用户名信息；2 访问量显示:只用于显示访问数量 3 访问计数:只进行计数统计，不记录具体访问人员',
  },
  hiddenIcon,
  ...countedObject,
]

export const tagdata = defineDesign({
  type: 'tagdata',
  defaults: {
    title: '数据标签',
    icon: 'icon iconfont el-icon-tickets',
    datasource: '',
    codefield: '',
    namefield: '',
    typefield: '',
    btntype: 'primary',
    btnsize: 'small',
    display: 'block',
    size: '',
    field: '',
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
  rows: { form: tagRows },
  events: { form: [labelClickEvent] },
})

/**
 * Spread into three designs. The spread is shallow, so the three are handed the same `options`
 * object, and changing it in place would reach them all.
 */
const defaults = {
  display: 'inline-block',
  size: '',
  field: '',
  isbind: false,
  options: { fontsize: '16px', keyfield: '', vouchtype: '' },
}

export const support = defineDesign({
  type: 'support',
  defaults: {
    title: '点赞',
    icon: 'icon iconfont qelu-common-zantianchong',
    ...defaults,
  },
  rows: { form: [nameRow, ...countedObject] },
})

/**
 * `showdetail` is written out as `false` because its row has the editor `onByDefault`: a new
 * counter starts without details.
 */
export const viewcount = defineDesign({
  type: 'viewcount',
  defaults: {
    title: '查看计数',
    icon: 'icon iconfont el-icon-view',
    ...defaults,
    showdetail: false,
  },
  rows: { form: countRows },
})

/**
 * Has the row that hides the icon, as the view counter does; likes go without it.
 */
export const mystore = defineDesign({
  type: 'mystore',
  defaults: {
    title: '我的收藏',
    icon: 'icon iconfont el-icon-star-off',
    ...defaults,
  },
  rows: { form: [nameRow, hiddenIcon, ...countedObject] },
})
