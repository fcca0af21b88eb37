/*
 * Lists what can be set for a tree chart: layout, margins, lines, node icons and labels. Label
 * placement is kept apart for two kinds of nodes, so `labelRows` is called twice with the same
 * four settings: 'label' gives `options.series.label.rotate` and its siblings, 'leaves' gives
 * `options.series.leaves.rotate` and so on. The font rows exist for 'label' alone.
 */
import { buttons, colour, number, type Choice, type PanelRow } from '../rows'

/**
 * Each pair is the stored value and then the name shown. Only the position rows use these four;
 * the alignment rows bring three choices each, where the same "中" stores `center` across and
 * `middle` down.
 */
const sides: readonly Choice[] = [
  ['top', '上'],
  ['bottom', '下'],
  ['left', '左'],
  ['right', '右'],
]

/** The labels of the last level, or of those above it. */
const labelRows = (level: string, group: string): PanelRow[] => [
  { label: `${level}标签旋转角度`, path: `options.series.${group}.rotate`, editor: number() },
  { label: `${level}标签位置`, path: `options.series.${group}.position`, editor: buttons(...sides) },
  {
    label: `${level}标签横向对齐方式`,
    path: `options.series.${group}.align`,
    editor: buttons(['left', '左'], ['center', '中'], ['right', '右']),
  },
  {
    label: `${level}标签垂直对齐方式`,
    path: `options.series.${group}.verticalAlign`,
    editor: buttons(['top', '上'], ['middle', '中'], ['bottom', '下']),
  },
]

/**
 * No row here has a condition, so shape and direction can be set whichever layout is chosen. The
 * four margins name no number editor, unlike sizes and widths.
 */
export const treeRows: readonly PanelRow[] = [
  {
    label: '布局方式',
    path: 'options.series.layout',
    editor: buttons(['orthogonal', '正交'], ['radial', '径向']),
  },
  {
    label: '形状',
    path: 'options.series.edgeShape',
    editor: buttons(['curve', '圆角'], ['polyline', '直角']),
  },
  {
    label: '显示方式',
    path: 'options.series.orient',
    editor: buttons(['TB', '上下'], ['BT', '下上'], ['LR', '左右'], ['RL', '右左']),
  },
  { label: '圆点大小', path: 'options.series.symbolSize', editor: number() },
  { label: '默认显示深度', path: 'options.series.initialTreeDepth', editor: number() },
  { label: '上边距', path: 'options.series.top' },
  { label: '下边距', path: 'options.series.bottom' },
  { label: '左边距', path: 'options.series.left' },
  { label: '右边距', path: 'options.series.right' },
  { label: '线条颜色', path: 'options.series.line.color', editor: colour() },
  { label: '线条粗细', path: 'options.series.line.width', editor: number() },
  { label: '线条阴影颜色', path: 'options.series.line.shadowColor', editor: colour() },
  { label: '阴影大小', path: 'options.series.line.shadowBlur', editor: number() },
  {
    label: '节点图标样式',
    path: 'options.series.symbol',
    editor: buttons('circle', 'rect', 'roundRect', 'triangle', 'diamond', 'pin', 'arrow'),
  },
  { label: '标签字体大小', path: 'options.series.label.fontSize', editor: number() },
  { label: '标签字体粗细', path: 'options.series.label.fontWeight', editor: number() },
  { label: '标签字体颜色', path: 'options.series.label.color', editor: colour() },
  { label: '图标颜色', path: 'options.series.itemStyle.color', editor: colour() },
  { label: '图标边框颜色', path: 'options.series.itemStyle.borderColor', editor: colour() },
  { label: '图标边框宽度', path: 'options.series.itemStyle.borderWidth', editor: number() },
  ...labelRows('父级', 'label'),
  ...labelRows('末级', 'leaves'),
]
