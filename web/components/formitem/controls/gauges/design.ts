/*
 * Describes five figure widgets to the designer: the values that a new one starts with, the rows
 * of its settings panel on screens and, for all but the ring, a click script. The rows that
 * several widgets share are built first, as constants and through binding and placing, and are
 * then spread into each list, so the place of a spread decides where its rows stand in the panel.
 * Conditions on the switches isbindparent and isbind decide which of the data rows show. The paths
 * in the rows are the keys that the defaults fill, so both must be changed together.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, distances, position, rowsAt, spacing } from '@/components/designer/panel/common-rows'
import { all, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  colour,
  dataSet,
  number,
  onOff,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'

/**
 * The shared click row; circle spreads it and replaces only the title, so the key clickevent stays
 * the same for every widget that uses it.
 */
const click: EventRow = { key: 'clickevent', label: '点击事件', title: '点击事件,参数:data' }
const colors = 'green,skyblue,orange'

/**
 * True while the widget doesn't take its data from the parent container; the switch for its own
 * binding makes sense only then.
 */
const ownData = off('isbindparent')
/**
 * The two places where binding puts the field rows exclude each other. With isbindparent on, the
 * fields follow that first switch; with it off and isbind on, they follow the data source; with
 * both off, no field row shows. So the same path never has two visible rows, although it is listed
 * twice.
 */
const boundToSet = all(ownData, on('isbind'))
export const contentField: PanelRow = { label: '内容字段名', path: 'field' }
const numberField: PanelRow = { label: '数值字段名', path: 'numfield' }
const width: PanelRow = { label: '宽度', path: 'width' }
const height: PanelRow = { label: '高度', path: 'height' }

/** Where the figures of a panel or gauge come from, by the fields that it has. */
export const binding = (...fields: PanelRow[]): readonly PanelRow[] => [
  { label: '使用父容器数据源', path: 'isbindparent', editor: onOff() },
  ...onlyWhen(on('isbindparent'), fields),
  { label: '数据绑定', path: 'isbind', editor: onOff(), when: ownData },
  { label: '数据源', path: 'datasource', editor: dataSet(), when: boundToSet },
  ...onlyWhen(boundToSet, fields),
]

/**
 * A fixed figure for a widget without a data binding. For percentguage, the check in index.ts
 * accepts this text in place of a data source.
 */
const numberText: PanelRow = { label: '数字', path: 'numtext', when: off('isbind') }

/**
 * Rows for distances, font and spacing. Without weight, an empty array is spread, so the list gets
 * no undefined entry; percentguage leaves the row out and circle has it.
 */
export const placing = ({ weight }: { weight: boolean }): readonly PanelRow[] => [
  ...distances,
  { label: '字体大小', path: 'fontsize' },
  ...(weight ? [{ label: '字体粗细', path: 'fontweight', editor: number() }] : []),
  { label: '字体颜色', path: 'fontcolor', editor: colour() },
  display,
  ...spacing,
]

/**
 * Position defaults that percentguage and circle spread behind their own values. A key that stood
 * in both would take its value from here, so a default font size for one widget has to come after
 * the spread.
 */
const place = { position: 'relative', left: '', top: '', right: '', fontsize: '' }

/**
 * The angles 90 and 450 lie 360 degrees apart, which makes a full turn; a smaller end angle leaves
 * an open arc. In the formatter, {value} stands for the figure, so 40 reads 销售占比40%. The rows for
 * color2 and color3 carry no label because 趋势颜色 at color1 heads all three, and they must stay
 * right below it.
 */
export const percentguage = defineDesign({
  type: 'percentguage',
  defaults: {
    title: '百分比圆环',
    text: '圆环',
    fontcolor: '#1ed3e5',
    width: '100%',
    height: '300px',
    radius: '60%',
    min: 0,
    max: 100,
    arclinewidth: 20,
    formatter: '销售占比{value}%',
    color1: '#03c2fd',
    color2: '#1ed3e5',
    color3: '#2fded6',
    startangle: 90,
    endangle: 450,
    options: {},
    ...place,
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      height,
      width,
      position,
      ...binding(numberField),
      { label: '格式化', path: 'formatter', note: '{value}代表值，如 {value}%' },
      numberText,
      { label: '弧度半径(10%-90%之间)', path: 'radius' },
      { label: '起始角度', path: 'startangle', editor: number() },
      { label: '显示刻度', path: 'showaxistick', editor: onOff() },
      { label: '显示刻度值', path: 'showaxislabel', editor: onOff(), when: on('showaxistick') },
      { label: '刻度值颜色', path: 'axislabelcolor', editor: colour(), when: on('showaxistick') },
      { label: '刻度值字体大小', path: 'axislabelfontsize', editor: number(), when: on('showaxistick') },
      { label: '显示指针', path: 'showpointer', editor: onOff() },
      { label: '指针颜色', path: 'pointercolor', editor: colour(), when: on('showpointer') },
      { label: '终止角度', path: 'endangle', editor: number() },
      { label: '趋势颜色', path: 'color1', editor: colour() },
      { path: 'color2', editor: colour() },
      { path: 'color3', editor: colour() },
      { label: '最小值', path: 'min', editor: number() },
      { label: '最大值', path: 'max', editor: number() },
      { label: '圆弧宽度', path: 'arclinewidth', editor: number() },
      ...placing({ weight: false }),
    ],
  },
  events: { screen: [click] },
})

/**
 * Takes two fields where percentguage takes one: a content field for the text and a number field
 * for the figure. Both are passed to binding, so they show and hide together. While isbind is off,
 * the fixed text and number can be entered instead.
 */
export const circle = defineDesign({
  type: 'circle',
  defaults: {
    title: '圆环',
    text: '圆环',
    fontcolor: '#fff',
    width: '100px',
    height: '100px',
    innerheight: '80px',
    innerwidth: '80px',
    outerborderwidth: '10px',
    bgcolor1: '#4ceaad',
    bgcolor2: '#25b8d0',
    options: {},
    ...place,
    colors,
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      width,
      position,
      ...binding(contentField, numberField),
      { label: '内容', path: 'text', editor: area(), when: off('isbind') },
      numberText,
      { ...width, placeholder: '100px' },
      { ...height, placeholder: '100px' },
      { label: '边线颜色', path: 'bordercolor', editor: colour() },
      { label: '外环半径', path: 'outerborderwidth', placeholder: '100px' },
      { label: '外环颜色', path: 'outerbordercolor', editor: colour() },
      { label: '内环宽度', path: 'innerwidth', placeholder: '100px' },
      { label: '内环高度', path: 'innerheight', placeholder: '100px' },
      { label: '内环背景颜色', path: 'bgcolor1', editor: colour() },
      { path: 'bgcolor2', editor: colour() },
      ...placing({ weight: true }),
    ],
  },
  events: { screen: [{ ...click, title: '点击点击,参数:data' }] },
})

/**
 * Has no binding switches, as it reads a list of rows and so always needs a data set, with one
 * field for names and one for values. The paths style.fontsize and style.fill reach into the
 * nested style object of the defaults. The interval is in milliseconds, so 3000 moves on every
 * three seconds.
 */
export const ring = defineDesign({
  type: 'ring',
  defaults: {
    title: '动态环图',
    datasource: '',
    radius: '50%',
    activeradius: '55%',
    linewidth: 20,
    activetimegap: 3000,
    showoriginvalue: false,
    width: '100%',
    height: '420px',
    style: { fontsize: 25, fill: '#fff' },
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      { label: '数据源', path: 'datasource', editor: dataSet() },
      { label: '名称字段', path: 'namefield' },
      { label: '值字段', path: 'valuefield' },
      { label: '字体大小', path: 'style.fontsize', editor: number() },
      { label: '文字颜色', path: 'style.fill', editor: colour() },
      { label: '环半径', path: 'radius' },
      { label: '环半径（动态）', path: 'activeradius' },
      { label: '环线条宽度', path: 'linewidth', editor: number() },
      { label: '切换间隔(ms)', path: 'activetimegap', editor: number() },
      { label: '显示原始值', path: 'showoriginvalue', editor: onOff() },
      height,
    ],
  },
})

/**
 * The data rows of percent and water. Calling binding without fields and picking one row by its
 * path takes over just the parent switch; the isbind switch is left out, so the data source shows
 * as soon as the parent's data isn't used. The value field has no condition, because it is needed
 * with either source.
 */
const poolBinding: readonly PanelRow[] = [
  ...rowsAt(binding(), 'isbindparent'),
  { label: '数据源', path: 'datasource', editor: dataSet(), when: ownData },
  { label: '*值字段', path: 'valuefield' },
]

/**
 * The formatter puts the figure in the place of {value}, so 40 reads 40%. The binding rows come
 * from poolBinding, and a change there reaches water as well.
 */
export const percent = defineDesign({
  type: 'percent',
  defaults: {
    title: '进度池',
    width: '100%',
    height: '120px',
    borderwidth: 3,
    bordergap: 3,
    linedash: [5, 1],
    textcolor: '#fff',
    borderradius: 5,
    localgradient: false,
    formatter: '{value}%',
    colors,
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      ...poolBinding,
      { label: '边框宽度', path: 'borderwidth', editor: number() },
      { label: '边框间隙', path: 'bordergap', editor: number() },
      { label: '边框半径', path: 'borderradius', editor: number() },
      { label: '文字颜色', path: 'textcolor', editor: colour() },
      { label: '信息格式化', path: 'formatter' },
      { label: '局部渐变', path: 'localgradient', editor: onOff() },
      height,
    ],
  },
  events: { screen: [click] },
})

/**
 * The default shape must be one of the values of the buttons below, or none of them would match a
 * new widget. Spacing and display come first here, while the size closes the list.
 */
export const water = defineDesign({
  type: 'water',
  defaults: {
    title: '水位图',
    width: '100%',
    shape: 'round',
    height: '260px',
    datasource: '',
    valuefield: '',
    wavenum: 3,
    waveheight: 40,
    waveopacity: 0.4,
    formatter: '{value}%',
    colors,
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      display,
      ...spacing,
      ...poolBinding,
      {
        label: '形状',
        path: 'shape',
        editor: buttons(['rect', '矩形'], ['roundRect', '圆角矩形'], ['round', '圆形']),
      },
      { label: '波浪数量', path: 'wavenum', editor: number() },
      { label: '波浪高度', path: 'waveheight', editor: number() },
      { label: '透明度', path: 'waveopacity', editor: number() },
      { label: '格式化', path: 'formatter' },
      height,
      width,
    ],
  },
  events: { screen: [click] },
})
