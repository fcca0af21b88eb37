import { defineDesign } from '@/components/designer/core/control-design'
import { colourKinds, nameRow, size } from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import {
  dataSet,
  grids,
  list,
  number,
  onOff,
  select,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'

const isLazy = on('options.blazy')

const rows: readonly PanelRow[] = [
  nameRow,
  {
    label: '数据源',
    path: 'options.datasource',
    editor: dataSet(['ajax', 'userdef']),
    note: '数据源可以为[ajax类型]或者[自定义类型]',
  },
  { label: '关联列表', path: 'options.tablename', editor: grids({}) },
  { label: '超长提示', path: 'options.tooltip', editor: onOff() },
  { label: '显示选择框', path: 'options.showcheck', editor: onOff() },
  {
    label: '禁止父子级关联选择',
    path: 'options.checklink',
    editor: onOff(),
    when: on('options.showcheck'),
  },
  { label: '字数大于', path: 'options.maxwords', editor: number(), when: on('options.tooltip') },
  { label: '显示搜索框', path: 'options.showfilter', editor: onOff() },
  { label: '支持节点拖拽', path: 'options.allowdrag', editor: onOff() },
  ...size,
  { label: 'Label字段', path: 'options.labelname' },
  { label: 'Value字段', path: 'options.valuename' },
  { label: '子项属性名', path: 'options.childrenname', when: not(isLazy) },
  { label: '显示行高', path: 'options.rowheight', placeholder: '默认26px', when: not(isLazy) },
  {
    label: '自定义按钮列',
    path: 'options.btnfields',
    editor: list({
      inputs: [
        { path: 'btnid', placeholder: 'ID' },
        { path: 'btntitle', placeholder: '名称' },
        { path: 'btntype', editor: select(colourKinds), placeholder: '类型' },
      ],
      add: { text: '添加按钮', entry: () => ({ btnid: '', btntitle: '', btntype: '' }) },
    }),
  },
  {
    label: '其他列示字段',
    path: 'options.otherfields',
    editor: list({
      inputs: [{ path: 'field' }],
      add: { text: '添加', entry: () => ({ field: '' }) },
    }),
  },
  { label: '外边距', path: 'options.margin' },
  { label: '内边距', path: 'options.padding' },
  { label: '字体颜色字段', path: 'options.colorfield' },
  { label: '字体大小字段', path: 'options.fontsizefield' },
  {
    label: '懒加载',
    path: 'options.blazy',
    editor: onOff(),
    note: '数据源中必须有code参数[上级节点编号]',
  },
  { label: '末级标识字段', path: 'options.levelflagname', when: isLazy },
  { label: '默认全部展开', path: 'options.expandall', editor: onOff() },
  { label: '点击节点收缩', path: 'options.expandonclicknode', editor: onOff() },
  { label: '手风琴模式', path: 'options.accordion', editor: onOff() },
]

const events: readonly EventRow[] = [
  {
    key: 'nodeclick',
    label: '节点点击事件',
    title: '节点点击,参数:data,node,通过console.log(data)查看结构',
  },
  {
    key: 'drangend',
    label: '拖拽完成事件',
    title:
      '节点点击,参数:draggingNode(当前拖拽的节点), dropNode(最终进入的节点), dropType(节点放置位置[before、after、inner]),通过console.log(data)查看结构',
  },
  {
    key: 'btnclick',
    label: '按钮点击事件',
    title: '按钮点击,参数:btnname(按钮ID),node(节点对象),data(节点数据), 通过console.log(data)查看结构',
  },
  {
    key: 'checkchange',
    label: '节点选中状态变化事件',
    title: '节点选中状态发生变化,参数:item(节点数据),checked(是否选中), 通过console.log(item)查看结构',
  },
  {
    key: 'afterload',
    label: '加载后事件',
    title: '加载后事件,参数:item(节点数据),checked(是否选中), 通过console.log(item)查看结构',
  },
]

export const tree = defineDesign({
  type: 'tree',
  defaults: {
    title: '树形菜单',
    icon: 'icon iconfont qelu-common-icon_wangye',
    nodeclick: '',
    size: 'mini',
    options: {
      showfilter: true,
      datasource: '',
      expandonclicknode: false,
      accordion: true,
      valuename: 'value',
      tablename: '',
      labelname: 'label',
      childrenname: 'children',
      width: '100%',
      tooltip: false,
      maxwords: 30,
      disabled: false,
    },
  },
  preview: { still: true },
  rows: { form: rows },
  events: { form: events },
})
