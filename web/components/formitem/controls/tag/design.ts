import { defineDesign } from '@/components/designer/core/control-design'
import {
  boundField,
  colourKinds,
  copiedField,
  display,
  namedSizes,
  nameRow,
  rowsAt,
  ownSizes,
  phoneSizes,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { all, any, filled, is, not, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  buttons,
  colour,
  dataSet,
  number,
  onOff,
  select,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'
import { sampled } from '../../design/preview'
import Tag from './Tag.vue'

const isFree = not(is('isbind', true))
const hasDataSet = all(isFree, on('options.fromdatasource'))
const hasRows = all(isFree, on('options.browdata'))
const hasBadge = on('showbadge')

const sourceRows: readonly PanelRow[] = [
  {
    label: '内容',
    path: 'title',
    when: all(isFree, not(on('options.fromdatasource')), not(on('options.browdata'))),
  },
  { label: '字段绑定', path: 'isbind', editor: onOff() },
  { ...copiedField, when: is('isbind', true) },
  {
    label: '从数据源加载',
    path: 'options.fromdatasource',
    editor: onOff(),
    when: isFree,
    afterEdit: (config, panel) => panel.edit(config, 'options.browdata', false),
  },
  {
    label: '行数据源 [数据绑定容器内部可用]',
    path: 'options.browdata',
    editor: onOff(),
    when: isFree,
    afterEdit: (config, panel) => panel.edit(config, 'options.fromdatasource', false),
  },
  { label: '数据源字段', path: 'options.datasourcefield', when: hasRows },
  {
    label: '数据源',
    path: 'options.datasource',
    editor: dataSet(['ajax', 'userdef']),
    when: hasDataSet,
  },
  { label: '显示字段', path: 'options.field', when: any(hasRows, hasDataSet) },
  {
    label: '标记显示类型',
    path: 'options.badgetype',
    editor: buttons('primary', 'success', 'warning', 'danger', 'info'),
    when: all(any(hasRows, hasDataSet), hasBadge, filled('badgefield')),
  },
  { label: '外边距(Margin)', path: 'options.margin', placeholder: '2px 5px 2px 5px', when: isFree },
]

const badgeRows: readonly PanelRow[] = [
  { label: '显示数字标记', path: 'showbadge', editor: onOff() },
  ...onlyWhen(hasBadge, [
    { label: '数字标记字段', path: 'badgefield', note: '数据模型或者主数据集数据源字段' },
    { label: '标记显示类型', path: 'badgetype', editor: select(colourKinds), placeholder: '请选择' },
    {
      label: '主题',
      path: 'options.effect',
      editor: buttons(['dark', '深色'], ['light', '亮色'], ['plain', '简约']),
    },
    { label: '标记最大值', path: 'badgemax', editor: number() },
    { label: '只显示标记点', path: 'showbadgedot', editor: onOff() },
  ]),
]

const theme: PanelRow = {
  label: '主题',
  path: 'options.effect',
  editor: select([
    ['dark', '深色'],
    ['light', '亮色'],
    ['plain', '无'],
  ]),
}

const rows: readonly PanelRow[] = [
  nameRow,
  ...sourceRows,
  ...badgeRows,
  { label: '背景色', path: 'options.color', editor: colour() },
  { label: '边框描边', path: 'options.hit', editor: onOff() },
  {
    label: '类型',
    path: 'options.tagtype',
    editor: select([['', 'primary'], 'success', 'info', 'warning', 'danger']),
  },
  { label: '尺寸', path: 'options.size', editor: select(ownSizes) },
  { label: '尺寸-移动端', path: 'options.size1', editor: select(phoneSizes) },
  theme,
  display,
  verticalAlign,
]

const portalRows: readonly PanelRow[] = [
  nameRow,
  ...sourceRows.map((row) => (row.path === 'field' ? { ...boundField, when: row.when } : row)),
  ...badgeRows.filter(({ path }) => path !== 'options.effect'),
  ...rowsAt(rows, 'options.color', 'options.hit', 'options.tagtype'),
  { label: '尺寸', path: 'options.size', editor: select(namedSizes) },
  theme,
  display,
  verticalAlign,
]

const events: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '点击事件,参数config,item(选择从数据源加载时有效)' },
]

/** The tag with its title, whatever it is bound to, and a sample number. */
const preview = sampled(Tag, (item) => ({
  formdata: { count: 2 },
  get config() {
    const options = { ...item.config.options, fromdatasource: false, browdata: false }
    return { ...item.config, isbind: false, badgefield: 'count', options }
  },
}))

export const tag = defineDesign({
  type: 'tag',
  defaults: {
    title: '标签',
    icon: 'icon iconfont qelu-common-zitiyanse',
    display: 'inline-block',
    field: '',
    isbind: false,
    options: {
      tagtype: '',
      closable: false,
      hit: false,
      color: '',
      effect: 'light',
      locked: false,
      customClass: '',
    },
  },
  preview: { component: preview },
  rows: { form: rows, portal: portalRows },
  events: { form: events, portal: events },
})
