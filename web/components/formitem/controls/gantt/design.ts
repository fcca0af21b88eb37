/*
 * Describes the Gantt chart to the designer, with the same rows and events on forms and portal
 * pages. The tasks come from one data source, and the field rows say which of its fields hold the
 * label, ID, start, duration, progress and parent. The table's columns are a list of their own
 * under options.items, edited in a dialog with a smaller set of rows.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, titleRow } from '@/components/designer/panel/common-rows'
import { dialogList } from '@/components/designer/panel/dialog-list'
import {
  buttons,
  colour,
  dataSet,
  heading,
  list,
  number,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'

/**
 * Paths here are relative to one column, not to the control: label stands for the label of one
 * entry in options.items.
 */
const columnRows: readonly PanelRow[] = [
  { label: '列标题', path: 'label' },
  { label: '绑定字段', path: 'value' },
  { label: '宽度', path: 'width', editor: number() },
  { label: '位置', path: 'align', editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']) },
]

/**
 * Progress is a percentage, so 80 means 80 percent, not 0.8. The date column's width is limited to
 * 10 to 22, and the default of 20 lies within that.
 */
const rows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  { label: '最大高度', path: 'options.maxheight', editor: number() },
  { label: '行高', path: 'options.rowheight', editor: number(), placeholder: '默认20' },
  {
    label: '日期列宽',
    path: 'options.colwidth',
    editor: number({ min: 10, max: 22 }),
    placeholder: '10-22之间,默认20',
  },
  { label: '显示工具栏', path: 'options.displayheader', editor: onOff() },
  { label: '显示时间', path: 'options.displayhour', editor: onOff() },
  { label: '显示操作列', path: 'options.displayoperation', editor: onOff() },
  { label: '进度条颜色', path: 'options.fillcolor', editor: colour({ opacity: true }) },
  { label: '分割线颜色', path: 'options.strokecolor', editor: colour({ opacity: true }) },
  {
    label: '数据源名称',
    path: 'datasource',
    editor: dataSet(['datalist', 'vobody', 'refer', 'userdef', 'ajax']),
  },
  { label: '字段', editor: heading() },
  { label: '*Label字段', path: 'options.labelfield' },
  { label: '*ID字段', path: 'options.idfield' },
  { label: '颜色字段', path: 'options.colorfield' },
  { label: '*开始日期字段', path: 'options.startfield' },
  { label: '*任务天数字段', path: 'options.durationfield' },
  { label: '*进度字段(百分比，如80)', path: 'options.percentfield' },
  { label: '*进度条类型字段(取值task或project)', path: 'options.typefield' },
  { label: '*自动展开标识字段(取值true或false)', path: 'options.collapsedfield' },
  { label: '*父任务ID字段', path: 'options.parentfield' },
  {
    path: 'options.items',
    editor: list(
      dialogList({
        path: 'options.items',
        title: '甘特图-列管理',
        shown: 'label',
        add: '添加列',
        // A function, so that each call gives an object of its own; with a shared one, editing one
        // added column would change the others.
        fresh: () => ({ label: 'ID', value: 'id', width: 40 }),
        rows: () => columnRows,
      }),
    ),
  },
]

/**
 * Each key has its counterpart in ganttEvents, which names the same two parameters, data and
 * column.
 */
const events: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '节点点击,参数:data,column' },
  { key: 'addevent', label: '新增同级事件', title: '节点点击,参数:data,column' },
  { key: 'addchildrenevent', label: '新增下级事件', title: '节点点击,参数:data,column' },
]

/**
 * The Description column carries expander and html, for which the dialog has no rows; a column
 * added there in its place starts without them.
 */
export const gantt = defineDesign({
  type: 'gantt',
  defaults: {
    title: '甘特图',
    icon: 'icon iconfont qelu-common-liebiao',
    accordion: false,
    defaultValue: '',
    datasource: '',
    options: {
      colwidth: 20,
      rowheight: 20,
      labelfield: '',
      idfield: '',
      startfield: '',
      durationfield: '',
      parentfield: '',
      displayhour: false,
      maxheight: 500,
      displayoperation: false,
      items: [
        { id: 1, label: 'ID', value: 'id', width: 40 },
        { id: 2, label: 'Description', value: 'label', width: 200, expander: true, html: true },
      ],
    },
  },
  rows: { form: rows, portal: rows },
  events: { form: events, portal: events },
})
