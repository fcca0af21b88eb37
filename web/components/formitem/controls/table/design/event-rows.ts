import { eventsAt } from '@/components/designer/panel/common-rows'
import type { EventRow } from '@/components/designer/panel/rows'

/** For the buttons that portal pages and parts draw above a grid. */
export const buttonEvent: EventRow = {
  key: 'clickevent',
  label: '按钮点击事件',
  title: '按钮点击,参数 btnname',
}

/** The scripts that a grid can have; `zolvatable/events.ts` makes methods of them. */
export const gridEventRows: readonly EventRow[] = [
  { key: 'valuechanged', label: '值变更事件', title: '值变更,参数:row,field,value' },
  {
    key: 'customsumevent',
    label: '合计行计算事件',
    title: '合计行计算,自定义显示合计行内容,此函数需要有一个字符串类型返回值,参数:field,values',
  },
  {
    key: 'toolbarbtnVisibleevent',
    label: '工具栏按钮控制',
    title: '工具栏按钮控制,自定工具栏按钮属性，同时通过return true/false可控制隐藏或显示,参数:btn',
  },
  {
    key: 'rowbind',
    label: '自定义列元素显示控制;',
    title: '自定义列元素显示控制,参数:row,ctl,如要不显示，使用 return false',
  },
  { key: 'beforeaddrow', label: '增行前事件', title: '增行前,参数zolvatable，return false 取消增行' },
  { key: 'afteraddrow', label: '增行后事件', title: '增行后,参数:rows[新增行集合],zolvatable' },
  { key: 'beforedelrow', label: '删行前事件', title: '删行前,参数:rows,zolvatable, return false 取消删行' },
  { key: 'afterdelrow', label: '删行后事件', title: '删行后,参数:rows,zolvatable' },
  {
    key: 'pageclick',
    label: '分页点击事件',
    title: '分页点击,参数:pageno[页号], config[表格json定义],zolvatable',
  },
  {
    key: 'headercssstyle',
    label: '标题单元格样式事件',
    title: '标题单元格样式事件,参数row, column, rowIndex, columnIndex，最终return 样式字符串',
  },
  { key: 'headerrowstyle', label: '标题行样式事件', title: '标题行样式事件,参数row, rowIndex 样式字符串' },
  {
    key: 'beforrefer',
    label: '参照前事件',
    title: '参照前,参数:refertype,row,field,zolvatable,最终 return 条件，return false 禁止参照',
  },
  { key: 'afterrefer', label: '参照后事件', title: '参照后,参数:refertype,row,field,zolvatable' },
  { key: 'formatter', label: '单元格格式化事件', title: '单元格格式化,参数:row, column, cellvalue, index' },
  { key: 'selectionchange', label: '选择项发生变化事件', title: '选择项发生变化,参数:tablename,selection' },
  {
    key: 'selectvalidate',
    label: '选择项校验函数(结合上一个事件使用)',
    title:
      '选择项校验函数(返回类型：数组),参数:selection,选择时校验该行是否禁止被选择，如 return selection.filter(item=>item.iquan<100)',
  },
  { key: 'selectall', label: '全选事件', title: '全选,参数:selection' },
  { key: 'select', label: '勾选数据行事件', title: '勾选数据行,参数:selection, row,zolvatable' },
  {
    key: 'batcheditevent1',
    label: '批改前事件（异步）',
    title: '批改数据行,参数:rows,colname,zolvatable, return false 禁止批改',
  },
  {
    key: 'batcheditevent',
    label: '批改后事件（异步）',
    title: '批改数据行,参数:rows,oldrows,colname,zolvatable',
  },
  {
    key: 'cellclick',
    label: '单元格点击事件',
    title: '单元格点击,参数:row, column, cell, event ,zolvatable,禁止编辑:return false',
  },
  {
    key: 'celldblclick',
    label: '单元格双击事件',
    title: '单元格双击,参数:row, column, cell, event,zolvatable',
  },
  { key: 'rowclick', label: '行点击事件', title: '行点击,参数:row, column, event,zolvatable' },
  { key: 'rowdblclick', label: '行双击事件', title: '行双击,参数:row, column, event,zolvatable' },
  { key: 'currentchange', label: '当前行变更事件', title: '当前行变更,参数:currentRow, oldCurrentRow' },
  {
    key: 'rowstyle',
    label: '行样式事件',
    title: "行样式,参数:row, rowIndex，返回值示例: return {background:'red'}",
  },
  {
    key: 'cellstyle',
    label: '单元格样式事件',
    title: "单元格样式,参数:row, column, rowIndex, columnIndex，返回值示例: return {background:'red'}",
  },
  {
    key: 'customtag',
    label: '自定义列标签/按钮颜色',
    title: '自定义列标签颜色,参数:row, name,可返回值:primary/success/warning/danger/info/text',
  },
  { key: 'custombtnclick', label: '自定义列按钮点击', title: '自定义列按钮点击,参数:row, name' },
  { key: 'tbbtnclick', label: '工具栏按钮点击', title: '工具栏按钮点击,参数:name,zolvatable' },
]

/** Big screens offer what makes the buttons of a table work. */
export const screenTableEvents: readonly EventRow[] = [
  buttonEvent,
  ...eventsAt(gridEventRows, 'custombtnclick'),
]
