/*
 * Describes the region map to the screen designer: its titles, data source, starting region,
 * button, colours and value scale, and its two click events. The long list of rows is put together
 * from smaller ones for the region, the button and the scale. Rows for the scale and for the
 * rotation interval depend on switches in the same list. It offers rows for big screens alone.
 */
import { regionCodes } from '@/components/chart/map/regions'
import { defineDesign } from '@/components/designer/core/control-design'
import { colourKinds, titleRow } from '@/components/designer/panel/common-rows'
import { on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  colour,
  dataSet,
  heading,
  number,
  onOff,
  select,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { textOf } from '@/lib/format/text'

/**
 * The code is not stored: the first row looks it up from areaname each time, and shows nothing if
 * no region is chosen or the name has no code. The choices are the keys of that same table, with
 * 中国 put in front.
 */
const regionRows: readonly PanelRow[] = [
  {
    label: '*默认显示地区编码',
    editor: { kind: 'info', text: ({ areaname }) => regionCodes[textOf(areaname)] ?? '' },
  },
  {
    label: '*默认显示地区名称',
    path: 'areaname',
    editor: select(['中国', ...Object.keys(regionCodes)]),
    placeholder: '请选择',
  },
]

/**
 * These settings belong to the button on the map, whose click is a separate event from a click on
 * a region.
 */
const buttonRows: readonly PanelRow[] = [
  { label: '按钮名称', path: 'btntitle' },
  { label: '按钮文字颜色', path: 'buttoncolor', editor: colour() },
  { label: '按钮类型', path: 'btntype', editor: select(colourKinds), placeholder: '请选择' },
  { label: '按钮右边距', path: 'right', placeholder: '50px' },
  { label: '按钮上边距', path: 'top', placeholder: '20px' },
]

/** The scale beside the map. */
const scaleRows = onlyWhen(on('showvisulmap'), [
  { label: '虚拟视图', editor: heading() },
  { label: '最小值', path: 'visualmap.min', editor: number() },
  { label: '最大值', path: 'visualmap.max', editor: number() },
  { label: '最小值说明', path: 'visualmap.text.1' },
  { label: '最大值说明', path: 'visualmap.text.0' },
  { label: '最小值颜色', path: 'visualmap.inrange.color.0', editor: colour() },
  { label: '中间颜色', path: 'visualmap.inrange.color.1', editor: colour() },
  { label: '最大值颜色', path: 'visualmap.inrange.color.2', editor: colour() },
  { label: '字体颜色', path: 'visualmap.textstyle.color', editor: colour() },
])

/**
 * The title row is copied to change its label, which leaves the shared one as it is for other
 * controls. The scale's rows follow directly after the switch that shows them.
 */
const rows: readonly PanelRow[] = [
  { ...titleRow, label: '*标题' },
  { label: '*子标题', path: 'subtitle' },
  { label: '*标题左边距', path: 'titleleft' },
  { label: '*标题上边距', path: 'titletop' },
  {
    label: '数据源格式',
    editor: { kind: 'info', text: () => "数组，如[{value:50,name:'销售额'},{value:60,name:'销量'}]" },
  },
  { label: '数据源', path: 'datasource', editor: dataSet() },
  ...regionRows,
  { label: '*子地名字段', path: 'namefield' },
  { label: '*值字段', path: 'valuefield' },
  { label: '快速提示信息格式', path: 'formatter' },
  ...buttonRows,
  { label: '标题颜色', path: 'titlecolor', editor: colour() },
  { label: '子标题颜色', path: 'subtitlecolor', editor: colour() },
  { label: '默认图层颜色', path: 'defcolor', editor: colour() },
  { label: '字体颜色', path: 'labelcolor', editor: colour() },
  { label: '边线颜色', path: 'bordercolor', editor: colour() },
  { label: '轮播显示', path: 'repeat', editor: onOff() },
  { label: '间隔时长(秒)', path: 'second', editor: number(), when: on('repeat') },
  { label: '显示虚拟化视图', path: 'showvisulmap', editor: onOff() },
  ...scaleRows,
  { label: '高度', path: 'height', editor: number() },
]

/**
 * Shown with both events, as either script may change the region: a click on the map to go into
 * one, the button to go back.
 */
const otherRegion = '调用 _this.setAreaName(地名) 可切换显示的地区'

/**
 * The order within visualmap matters, because the rows address it by index. text holds the caption
 * of the maximum first, so High is text.0 and Low is text.1, while the colours run from minimum
 * over middle to maximum as 0, 1 and 2. The event keys must stay equal to those in events.ts,
 * which tie them to the methods for the region and the button.
 */
export const map = defineDesign({
  type: 'map',
  defaults: {
    title: '地图',
    text: '地图',
    defcolor: '#ccc',
    bordercolor: 'green',
    titlecolor: '#ccc',
    subtitlecolor: '#ccc',
    showvisulmap: true,
    width: '100%',
    height: 400,
    datasource: '',
    formatter: '{b}<br/>{c} (万元)',
    subtitle: '子标题',
    visualmap: {
      min: 800,
      max: 50000,
      text: ['High', 'Low'],
      textstyle: { color: '#ccc' },
      realtime: false,
      inrange: { color: ['#27E5F2', '#F1F50B', '#F87205'] },
    },
  },
  preview: { frame: 'grid' },
  rows: { screen: rows },
  events: {
    screen: [
      {
        key: 'clickevent',
        label: '地图点击事件',
        title: '地图点击,参数:para[para.name:地名,para.value:值]',
        note: otherRegion,
      },
      {
        key: 'btnclickevent',
        label: '按钮点击事件',
        title: '按钮点击,无参数，一般用于返回地图最上层，',
        note: otherRegion,
      },
    ],
  },
})
