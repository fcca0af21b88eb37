import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, nameRow, rowsAt, titleRow } from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import { dataSet, number, onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'
import { rowTemplate } from '@/components/designer/panel/row-template'

const hasTemplate = on('istemplate')

const rows: readonly PanelRow[] = [
  nameRow,
  titleRow,
  { label: '数据源', path: 'options.datasource', editor: dataSet(['ajax', 'userdef']) },
  { label: '宽度', path: 'options.width', editor: number() },
  { label: '卡片式显示', path: 'options.cardview', editor: onOff() },
  { label: '时间戳显示在下方', path: 'options.datebottom', editor: onOff() },
  { label: '时间戳字段', path: 'options.datefield' },
  { label: '节点自定义模板显示', path: 'istemplate', editor: onOff() },
  { label: '定义模板', path: 'usertemplate', editor: rowTemplate('usertemplate'), when: hasTemplate },
  { label: '描述字段', path: 'options.desfield', when: not(hasTemplate) },
  { label: '图标字段', path: 'options.iconfield' },
  { label: '节点尺寸字段(可选normal/large)', path: 'options.sizefield' },
  { label: '节点类型字段(可选primary/success/warning/danger/info)', path: 'options.typefield' },
  { label: '颜色值字段', path: 'options.colorfield' },
]

const portalRows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  ...rowsAt(rows, 'options.width', 'options.cardview', 'options.datebottom'),
  { label: '数据源', path: 'options.datasource', editor: dataSet() },
  ...rowsAt(rows, 'options.datefield'),
  { label: '描述字段', path: 'options.desfield' },
  ...rowsAt(rows, 'options.iconfield', 'options.sizefield', 'options.typefield', 'options.colorfield'),
]

const events: readonly EventRow[] = [{ key: 'clickevent', label: '点击事件', title: '点击事件,参数:item' }]

const options = {
  datasource: '',
  datefield: 'timestamp',
  desfield: 'content',
  iconfield: 'icon',
  sizefield: 'size',
  typefield: 'type',
  colorfield: 'color',
  options: [
    {
      content: '支持使用图标',
      timestamp: '2018-04-12 20:46',
      size: 'large',
      type: 'primary',
      icon: 'el-icon-more',
    },
    { content: '支持自定义颜色', timestamp: '2018-04-03 20:46', color: '#0bbd87' },
    { content: '支持自定义尺寸', timestamp: '2018-04-03 20:46', size: 'large' },
    { content: '默认样式的节点', timestamp: '2018-04-03 20:46' },
  ],
}

export const timeline = defineDesign({
  type: 'timeline',
  defaults: {
    title: '时间线',
    icon: 'icon iconfont qelu-common-qingdantianchong',
    options,
  },
  rows: { form: rows, portal: portalRows },
  events: { form: events, portal: events },
})
