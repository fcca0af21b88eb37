/*
 * Sets out what can be configured on an organisation chart, with the same rows and events for
 * forms and portal pages. The rows fall into three groups: how a node looks, how the chart is laid
 * out, and which fields of the data set feed it. Conditions hide what the chosen layout or
 * template switch makes pointless. The node template is written in a code editor that opens from
 * its row and hands the text back to the panel.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'
import { is, on } from '@/components/designer/panel/conditions'
import {
  action,
  buttons,
  colour,
  dataSet,
  heading,
  number,
  onOff,
  type PanelRow,
  type EventRow,
  type Target,
} from '@/components/designer/panel/rows'
import type { Panel } from '@/components/designer/panel/panel'
import { textOf } from '@/lib/format/text'

/**
 * Guards the heading and the four distances between nodes. A new chart has the layout "force", so
 * they are hidden until "tree" is chosen, and then start with the defaults of 100 and 200.
 */
const isTree = is('layoutname', 'tree')
/**
 * The constant assertion keeps each entry a pair of literal texts, which can be spread into
 * buttons as they stand.
 */
const sides = [
  ['left', '左'],
  ['top', '上'],
  ['right', '右'],
  ['bottom', '下'],
] as const
/**
 * Shown beside the rows for the expand button and the line ends, whose settings have to suit the
 * direction chosen in "from".
 */
const directionNote = '与 "展开方向" 配置结项合使用'

/**
 * Opens the editor with the template so far, turned into text because a chart without one has
 * nothing stored under nodetemplate.
 */
function openNodeTemplate(chart: Target, panel: Panel): void {
  panel.openCode({
    title: '显示模板定义(参数：nodedata 节点数据 nodeid 节点id)',
    language: 'html',
    text: textOf(chart.nodetemplate),
    // Goes through panel.edit and does not assign to the chart directly, so the panel takes part
    // in the change as it does for other edits.
    keep: (template) => panel.edit(chart, 'nodetemplate', template),
  })
}

/**
 * The template's row shows only while usetemplate is on. The defaults leave that switch out, so a
 * new chart has to be switched to its own template first.
 */
const nodeRows: readonly PanelRow[] = [
  { label: '节点自定义模板显示', path: 'usetemplate', editor: onOff() },
  {
    label: '模板内容',
    path: 'nodetemplate',
    editor: action('定义模板', openNodeTemplate, 'nodetemplate'),
    when: on('usetemplate'),
  },
  { label: '默认节点形状', path: 'nodeshape', editor: buttons(['1', '矩形'], ['0', '圆形']) },
]

/**
 * The direction stays visible in every layout, and its label tells that it works for the tree
 * only. The distances, by contrast, are hidden outside the tree.
 */
const layoutRows: readonly PanelRow[] = [
  {
    label: '布局方式',
    path: 'layoutname',
    editor: buttons(['tree', '树状'], ['center', '中心布局'], ['force', '自动布局']),
  },
  { label: '调整节点间紧凑程度', editor: heading(), when: isTree },
  { label: '节点之间横向最小距离', path: 'minwidth', editor: number(), when: isTree },
  { label: '节点之间横向最大距离', path: 'maxwidth', editor: number(), when: isTree },
  { label: '节点之间纵向最小距离', path: 'minheight', editor: number(), when: isTree },
  { label: '节点之间纵向最大距离', path: 'maxheight', editor: number(), when: isTree },
  {
    label: '连线样式',
    path: 'lineshape',
    editor: buttons(
      ['1', '直线'],
      ['2', '样式2'],
      ['3', '样式3'],
      ['4', '折线'],
      ['5', '样式5'],
      ['6', '样式6'],
    ),
  },
  {
    label: '展开方向(树状布局有效)',
    path: 'from',
    editor: buttons(['left', '从左到右'], ['top', '从上到下'], ['right', '从右到左'], ['bottom', '从下到上']),
  },
  { label: '展开按钮位置', path: 'holderpos', editor: buttons(...sides), note: directionNote },
  {
    label: '连线与节点接触方式',
    path: 'funpoint',
    editor: buttons(['border', '边缘'], ['ltrb', '上下左右'], ['tb', '上下'], ['lr', '左右']),
    note: directionNote,
  },
  { label: '默认节点宽度', path: 'nodewidth', editor: number() },
  { label: '默认节点高度', path: 'nodeheight', editor: number() },
  { label: '默认连线粗细', path: 'linewidth', editor: number() },
  { label: '线条颜色', path: 'linecolor', editor: colour({ opacity: true }) },
  { label: '文字颜色', path: 'fontcolor', editor: colour({ opacity: true }) },
  { label: '节点颜色', path: 'nodecolor', editor: colour({ opacity: true }) },
]

/**
 * The first four are what the control can't do without, and it names the first that is missing:
 * with only datasource set, that is idfield. The others are marked as optional in their labels.
 * Several paths end in "filed"; they are the keys under which designs store the setting, so rows
 * and defaults must agree on them letter by letter.
 */
const fieldRows: readonly PanelRow[] = [
  { label: '数据源', path: 'datasource', editor: dataSet(['ajax', 'userdef']) },
  { label: '主键', path: 'idfield' },
  { label: '描述字段', path: 'textfield' },
  { label: '子项字段', path: 'itemsfield' },
  { label: '连线描述字段[选填]', path: 'linetextfield' },
  { label: '节点背景颜色字段[选填]', path: 'nodecolorfiled' },
  { label: '节点字体颜色字段[选填]', path: 'nodefontcolorfiled' },
  { label: '节点宽度字段(数字类型)[选填]', path: 'nodewidthfiled' },
  { label: '节点高度字段(数字类型)[选填]', path: 'nodeheightfiled' },
  { label: '展开/折叠字段[选填]', path: 'nodeexpandfiled', note: '字段值为1：展开 ； 0：折叠' },
]

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '高度', path: 'height' },
  { label: '隐藏工具栏', path: 'hidtoolbar', editor: onOff() },
  { label: '显示缩略图', path: 'miniview', editor: onOff() },
  { label: '折叠/展开后自动布局', path: 'autorefresh', editor: onOff() },
  ...nodeRows,
  ...layoutRows,
  ...fieldRows,
]

/**
 * The keys must be those of relationEvents, which also fixes the parameter names. The titles tell
 * script writers these names, so both have to change together.
 */
const events: readonly EventRow[] = [
  { key: 'nodehtmlevent', label: '自定义节点格式', title: '自定义节点格式,参数:nodedata(返回html内容)' },
  { key: 'clickevent', label: '节点点击事件', title: '节点点击事件,参数:nodeid,nodedata' },
]

/**
 * Both kinds of page take the very same arrays, so a row that suits only one of them needs a list
 * of its own.
 */
export const orgrelation = defineDesign({
  type: 'orgrelation',
  defaults: {
    title: '组织图',
    icon: 'icon iconfont qelu-common-liebiao',
    label: '组织图',
    labelwidth: '100px',
    labelcolor: 'orange',
    layoutname: 'force',
    linecolor: 'rgba(0, 186, 189, 1)',
    nodecolor: 'rgba(0, 206, 209, 1)',
    holderpos: 'bottom',
    linewidth: 1,
    from: 'top',
    funpoint: 'border',
    fontcolor: '#ffffff',
    datasource: '',
    idfield: '',
    textfield: '',
    itemsfield: '',
    linetextfield: '',
    nodecolorfiled: '',
    nodefontcolorfiled: '',
    nodewidthfiled: '',
    nodeheightfiled: '',
    nodeexpandfiled: '',
    autorefresh: true,
    minwidth: 100,
    maxwidth: 200,
    minheight: 100,
    maxheight: 200,
    lineshape: 1,
    nodeshape: 1,
    options: {},
    defaultValue: '',
    cols: [],
  },
  rows: { form: rows, portal: rows },
  events: { form: events, portal: events },
})
