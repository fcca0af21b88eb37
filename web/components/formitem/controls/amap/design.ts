/*
 * Describes the map control to the form designer: its starting settings, the rows of its property
 * panel and the events that can carry scripts. The conditions at the top decide which rows show,
 * and they build on one another, so switching the markers off hides everything about labels,
 * pointers and lines as well. The rows are put together in two steps, general ones first and
 * marker rows after them, and the definition at the end takes them for forms. One row has a button
 * that reads the canvas instead of the keyboard to fill in the centre.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow, titleRow } from '@/components/designer/panel/common-rows'
import { all, any, is, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  buttons,
  colour,
  dataSet,
  number,
  onOff,
  type PanelRow,
  type EventRow,
  type Target,
} from '@/components/designer/panel/rows'
import type { Panel } from '@/components/designer/panel/panel'
import { textOf } from '@/lib/format/text'

/**
 * The root of the conditions below; the other three include it, so none of them holds while
 * markers are off.
 */
const hasMarks = on('showmarker')
const isLabel = all(hasMarks, is('markertype', 'label'))
const isPointer = all(hasMarks, is('markertype', 'pointer'))
/**
 * Needs both switches: a map that still has blink on but showmarker off offers no line colour or
 * width.
 */
const hasLine = all(hasMarks, on('blink'))

/** Takes the point that was clicked last on the canvas. */
function getPos(config: Target, panel: Panel): void {
  // Maps are filed under the control's name, so the name has to match the one the map was drawn
  // with. Without an entry the button does nothing and the centre keeps its value.
  const map = panel.form.maps[textOf(config.name)]
  if (map) panel.edit(config, 'centerpos', textOf((map as { pos?: unknown }).pos))
}

/**
 * The order here is the order in the panel. Rows inside onlyWhen share the marker condition, while
 * those after it name their own, as some need a marker type or the line too.
 */
const markRows: readonly PanelRow[] = [
  ...onlyWhen(hasMarks, [
    { label: '数据源', path: 'datasource', editor: dataSet(['ajax', 'userdef', 'datalist']) },
    { label: '标记类型', path: 'markertype', editor: buttons(['pointer', '点标记'], ['label', '文本标记']) },
    {
      label: '图标地址',
      path: 'markericon',
      note: '根路径相对地址或者完整http地址，如不填写，系统采用默认图标',
    },
    { label: '图片宽度', path: 'iconwidth', editor: number() },
    { label: '图片高度', path: 'iconheight', editor: number() },
    {
      label: '图标偏移量',
      path: 'iconoffset',
      note: '由于图标大小不同，自定义的图标需要定义偏移量，保证图标指在正确的坐标点',
    },
    { label: '文本偏移量', path: 'labelffset', note: '相对于图标的偏移量' },
  ]),
  { label: '字体颜色', path: 'textcolor', editor: colour({ opacity: true }), when: isLabel },
  { label: '字体大小', path: 'textfontsize', editor: number(), placeholder: '默认 12', when: isLabel },
  { label: '文本绑定字段', path: 'textfield', when: any(isLabel, isPointer) },
  {
    label: '文本绑定字段显示模板',
    path: 'textfieldtemp',
    note: '支持html混编，使用{v}代替字段值，例如: <a>{v}</a> ,必须先设定文本绑定字段',
    when: isPointer,
  },
  { label: '坐标值字段', path: 'lnglatfield', note: '值格式应为经纬度，如 116.21,37.832', when: hasMarks },
  { label: '坐标自动连线', path: 'blink', editor: onOff(), when: hasMarks },
  { label: '线条颜色', path: 'linecolor', editor: colour({ opacity: true }), when: hasLine },
  { label: '线条粗细', path: 'lineweight', editor: number(), when: hasLine },
  {
    label: '标记显示范围',
    path: 'markdistance',
    editor: number(),
    note: '只显示距离中心点多少米之内的标记，0为不控制',
    when: hasMarks,
  },
]

/**
 * The switch for markers comes last so that the rows it reveals open directly below it.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  titleRow,
  { label: '宽度', path: 'width' },
  { label: '高度', path: 'height' },
  { label: '鼠标选点', path: 'gbetpos', editor: onOff() },
  {
    label: '默认中心坐标',
    path: 'centerpos',
    placeholder: '经纬度,例如 116.397,39.918',
    beside: { text: '获取坐标', run: getPos },
  },
  { label: '显示搜索框', path: 'showsearch', editor: onOff() },
  { label: '显示标记', path: 'showmarker', editor: onOff() },
  ...markRows,
]

const events: readonly EventRow[] = [
  { key: 'clickevent', label: '标记点击事件', title: '标记点击事件,参数:data' },
  { key: 'posevent', label: '坐标拾取事件(需开启鼠标选点)', title: '坐标拾取事件,参数:data' },
  { key: 'loadevent', label: '地图加载后事件', title: '地图加载后事件,参数:map' },
  { key: 'aftermarker', label: '标记显示后事件', title: '标记显示后事件,参数:map' },
]

/**
 * Each key is the path of a row above or a general setting, so a renamed path must change in both
 * places, odd spellings such as labelffset included. There is no default for showmarker or
 * markertype.
 */
export const amap = defineDesign({
  type: 'amap',
  defaults: {
    title: '地图',
    icon: 'icon iconfont qelu-RectangleCopy211',
    text: '地图',
    gbetpos: false,
    showsearch: false,
    labelffset: '-27, -5',
    iconwidth: 50,
    iconheight: 50,
    width: '100%',
    height: '300px',
    centerpos: '',
    blink: false,
    linecolor: '#3366FF',
    markdistance: 0,
    iconoffset: '',
    lineweight: 2,
    textcolor: '#22886f',
    textfontsize: 12,
    textfieldtemp: '',
    textfield: '',
    options: {},
  },
  preview: { raised: true },
  rows: { form: rows },
  events: { form: events },
})
