/*
 * Sets out what can be configured on a marquee in the designer. Portal pages and big screens share
 * one list of rows and one set of look values, which is spread into the defaults of both. The
 * fromdatasource switch decides whether the text comes from a field of a data set or is typed in.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName } from '@/components/designer/panel/common-rows'
import { not, on, onlyWhen } from '@/components/designer/panel/conditions'
import { buttons, colour, dataSet, number, onOff, type PanelRow } from '@/components/designer/panel/rows'

/**
 * Used once as it is and once negated, so that the rows of the data set and the row of the fixed
 * text take turns.
 */
const hasDataSet = on('fromdatasource')

const rows: readonly PanelRow[] = [
  fixedName,
  { label: '高度', path: 'height', editor: number() },
  { label: '宽度', path: 'width' },
  {
    label: '行进方向',
    path: 'direction',
    editor: buttons(['left', '左'], ['right', '右'], ['up', '上'], ['down', '下']),
  },
  { label: '从数据源加载', path: 'fromdatasource', editor: onOff() },
  ...onlyWhen(hasDataSet, [
    { label: '数据源格式', editor: { kind: 'info', text: () => "数组，如[{text:'通知公告'}]" } },
    { label: '数据源', path: 'datasource', editor: dataSet() },
    { label: '*内容字段', path: 'field' },
  ]),
  { label: '显示内容', path: 'text', when: not(hasDataSet) },
  { label: '文字上边距', path: 'vspace', editor: number() },
  { label: '文字滚动速度', path: 'scrollamount', editor: number() },
  { label: '文字滚动延时', path: 'scrolldelay', editor: number() },
  { label: '背景色', path: 'bgcolor', editor: colour() },
  { label: '文字颜色', path: 'color', editor: colour() },
  { label: '字体加粗', path: 'bold', editor: onOff() },
  { label: '字体大小', path: 'fontsize' },
  { label: '字体粗细', path: 'fontweight', editor: number() },
  {
    label: '水平对齐方式',
    path: 'align',
    editor: buttons(['left', '左'], ['center', '中'], ['right', '右']),
  },
  {
    label: '垂直对齐方式',
    path: 'valign',
    editor: buttons(['top', '上'], ['middle', '中'], ['bottom', '下']),
  },
]

/**
 * Spreading copies one level only, so the defaults of both variants refer to the same cols array.
 */
const look = {
  position: 'relative',
  left: '',
  top: '',
  right: '',
  text: '通知公告',
  width: '100%',
  height: 40,
  scrollamount: '10',
  scrolldelay: '150',
  hspace: '0',
  vspace: '20',
  bgcolor: '#ccc',
  align: 'center',
  valign: 'middle',
  direction: 'left',
  color: '#ff0000',
  fontsize: '20px',
  fontweight: 200,
  cols: [],
}

/**
 * Screens get the rows without fixedName. The filter compares object identity, so the list must
 * hold the imported row itself; a copy of it would stay in.
 */
export const marquee = defineDesign({
  type: 'marquee',
  defaults: { title: '跑马灯', icon: 'icon iconfont qelu-RectangleCopy200', ...look },
  variants: { screen: { defaults: { title: '跑马灯', ...look } } },
  preview: { frame: 'grid' },
  rows: { portal: rows, screen: rows.filter((row) => row !== fixedName) },
})
