/*
 * Describes three big-screen boards to the designer: bars in capsules, a ranking and a scrolling
 * table. Each definition joins starting settings with a list of panel rows for screens, and the
 * rows that boards have in common are declared once at the top and reused by reference. The type
 * and the setting names tie each description to the running control of the same type, which reads
 * them from the saved settings. Only the table offers an event for scripts.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { on } from '@/components/designer/panel/conditions'
import {
  buttons,
  colour,
  dataSet,
  list,
  number,
  onOff,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'

/**
 * Shared by all three boards, so a change here changes each of their panels.
 */
const dataRow: PanelRow = { label: '数据源', path: 'datasource', editor: dataSet() }
const height: PanelRow = { label: '高度', path: 'height' }
const nameField: PanelRow = { label: '名称字段', path: 'namefield' }
/**
 * Has no path because it edits nothing; it only shows an example of the rows a data set should
 * deliver, with value and name as fields.
 */
const format: PanelRow = {
  label: '数据源格式',
  editor: { kind: 'info', text: () => "数组，如[{value:50,name:'销售额'},{value:60,name:'销量'}]" },
}

/**
 * Name and value field start unset, and the running capsule counts each one left empty as a fault,
 * as it does a missing data source. The colours are one comma-separated text and have no row here.
 */
export const capsule = defineDesign({
  type: 'capsule',
  defaults: {
    title: '胶囊图',
    width: '100%',
    height: '260px',
    unit: '',
    showvalue: true,
    colors: 'green,skyblue,orange',
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      format,
      dataRow,
      nameField,
      { label: '*值字段', path: 'valuefield' },
      { label: '单位', path: 'unit' },
      { label: '显示数值', path: 'showvalue', editor: onOff(), note: '大屏运行时总是显示数值' },
      height,
    ],
  },
})

/**
 * Shows five rows and waits 2000 ms between moves unless changed. The carousel mode, unit and
 * colours come from these defaults alone, as no row edits them.
 */
export const scrollranking = defineDesign({
  type: 'scrollranking',
  defaults: {
    title: '轮播排名',
    datasource: '',
    rownum: 5,
    waittime: 2000,
    carousel: 'single',
    unit: '',
    width: '100%',
    height: '420px',
    colors: 'green,skyblue,orange',
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      dataRow,
      nameField,
      { label: '值字段', path: 'valuefield' },
      { label: '表行数', path: 'rownum', editor: number() },
      { label: '轮播时间间隔(ms)', path: 'waittime', editor: number() },
      height,
    ],
  },
})

/**
 * The key must equal that of the event in the running control, and the title tells script writers
 * the parameter names in the order they are passed there.
 */
const clickEvent: EventRow = {
  key: 'clickevent',
  label: '点击事件',
  title: '点击事件,参数:row,cell,rowindex,colindex',
}

/**
 * The three starting columns have a label and width but no field, and a column without a field is
 * a fault when the table runs, so the list at the end of the rows is where each gets one. A column
 * added there starts with width 80, and its entry is a function, so every added column is an
 * object of its own. The rows for the number column's title and width show only while index is on.
 */
export const scrolltable = defineDesign({
  type: 'scrolltable',
  defaults: {
    title: '轮播表',
    width: '100%',
    height: '420px',
    header: [
      { label: '列1', width: 50 },
      { label: '列2', width: 50 },
      { label: '列3', width: 50 },
    ],
    rownum: 5,
    headerbgc: '#00BAFF',
    oddRowbgc: '#003B51',
    evenRowbgc: '#0A2732',
    waittime: 2000,
    options: {},
    headerheight: 35,
    autowidth: true,
    columnwidth: [],
    align: 'center',
    carousel: 'single',
    index: false,
    indexHeader: '#',
    hoverpause: true,
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      format,
      dataRow,
      { label: '显示行数', path: 'rownum', editor: number() },
      { label: '标题颜色', path: 'headerbgc', editor: colour() },
      { label: '奇数行背景色', path: 'oddRowbgc', editor: colour() },
      { label: '偶数行背景色', path: 'evenRowbgc', editor: colour() },
      { label: '轮播时间间隔(ms)', path: 'waittime', editor: number() },
      { label: '表头高度', path: 'headerheight', editor: number() },
      {
        label: '对齐方式',
        path: 'align',
        editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']),
      },
      { label: '显示行号', path: 'index', editor: onOff() },
      { label: '行号标题', path: 'indexHeader', when: on('index') },
      { label: '行号宽度', path: 'indexWidth', editor: number(), when: on('index') },
      { label: '自动列宽', path: 'autowidth', editor: onOff() },
      { label: '轮播方式', path: 'carousel', editor: buttons('single', 'page') },
      height,
      {
        path: 'header',
        editor: list({
          inputs: [
            { path: 'label', placeholder: '列名' },
            { path: 'field', placeholder: '字段' },
            { label: '宽度', path: 'width', placeholder: '宽度' },
          ],
          add: { text: '添加列', entry: () => ({ width: 80, label: '列' }) },
        }),
      },
    ],
  },
  events: { screen: [clickEvent] },
})
