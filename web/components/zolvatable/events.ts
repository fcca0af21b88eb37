/*
 * Describes the events for which a grid's design can carry scripts, as data alone: nothing runs
 * here. An entry ties the key of an event to a method name and to the parameter names in their
 * order, with flags for how it is run. The events of the whole grid are gathered in one list,
 * where each gets a fault sentence if it brings none. Those of single columns stand apart, because
 * their method names hold placeholders such as {field} that differ from column to column.
 */
import { say } from '@common/sentence'
import type { EventScript } from '@/lib/scripts/events'

/**
 * Only `title` is filled in here. `{name}` has no dollar sign, so it reaches `say` as a
 * placeholder.
 */
const faultOf = (title: string) => say`{name}挂载${title}事件出错，原因:`

/**
 * Keys and methods are separate sets of names that overlap: "batcheditevent1" is the method of
 * `batcheditevent` and also the key of the next entry, whose method is "batcheditevent11". Look an
 * event up by one of the two, never by either. Most methods are the key with a 1 behind it, but
 * not all: `valuechanged` has "cellvaluechanged", so the name can't be worked out from the key.
 * `as const satisfies` checks each entry against EventScript and still keeps the literal keys and
 * parameter names in the type. An entry's own `fault` wins over the general one, as it is spread
 * after it.
 */
const events = [
  { key: 'selectionchange', method: 'selectionchange1', params: ['selection', 'tablename'], async: true },
  { key: 'selectall', method: 'selectall1', params: ['selection'], async: true },
  { key: 'select', method: 'select1', params: ['selection', 'row', 'zolvatable'], async: true },
  {
    key: 'celldblclick',
    method: 'celldblclick1',
    params: ['row', 'column', 'cell', 'event', 'zolvatable'],
    async: true,
  },
  {
    key: 'headercssstyle',
    method: 'headercssstyle1',
    params: ['row', 'column', 'rowIndex', 'columnIndex'],
    whileDrawing: true,
  },
  { key: 'headerrowstyle', method: 'headerrowstyle1', params: ['row', 'rowIndex'], whileDrawing: true },
  {
    key: 'rowclick',
    click: true,
    method: 'rowclick1',
    params: ['row', 'column', 'event', 'zolvatable'],
    async: true,
  },
  { key: 'rowbind', method: 'rowbind1', params: ['row', 'ctl'], whileDrawing: true },
  {
    key: 'cellclick',
    click: true,
    method: 'cellclick1',
    params: ['row', 'column', 'cell', 'event', 'zolvatable'],
  },
  {
    key: 'rowdblclick',
    method: 'rowdblclick1',
    params: ['row', 'column', 'event', 'zolvatable'],
    async: true,
  },
  { key: 'currentchange', method: 'currentchange1', params: ['currentRow', 'oldCurrentRow'], async: true },
  { key: 'rowstyle', method: 'rowstyle1', params: ['row', 'rowIndex'], whileDrawing: true },
  {
    key: 'cellstyle',
    method: 'cellstyle1',
    params: ['row', 'column', 'rowIndex', 'columnIndex'],
    whileDrawing: true,
  },
  { key: 'customtag', method: 'customtag1', params: ['row', 'name'], whileDrawing: true },
  { key: 'custombtnclick', method: 'custombtnclick1', params: ['row', 'name'], async: true },
  { key: 'tbbtnclick', method: 'tbbtnclick1', params: ['name', 'zolvatable'], async: true },
  { key: 'beforeaddrow', method: 'beforeaddrow1', params: ['zolvatable'], async: true },
  { key: 'afteraddrow', method: 'afteraddrow1', params: ['rows', 'zolvatable'], async: true },
  { key: 'beforedelrow', method: 'beforedelrow1', params: ['rows', 'zolvatable'], async: true },
  { key: 'afterdelrow', method: 'afterdelrow1', params: ['rows', 'zolvatable'], async: true },
  {
    key: 'batcheditevent',
    method: 'batcheditevent1',
    params: ['rows', 'oldrows', 'colname', 'zolvatable'],
    async: true,
  },
  {
    key: 'batcheditevent1',
    method: 'batcheditevent11',
    params: ['rows', 'colname', 'zolvatable'],
    async: true,
  },
  {
    key: 'beforrefer',
    method: 'beforrefer1',
    params: ['refertype', 'row', 'field', 'zolvatable'],
    async: true,
  },
  {
    key: 'afterrefer',
    method: 'afterrefer1',
    params: ['refertype', 'row', 'field', 'zolvatable'],
    async: true,
  },
  {
    key: 'formatter',
    method: 'formatter1',
    params: ['row', 'column', 'cellvalue', 'index'],
    whileDrawing: true,
  },
  { key: 'pageclick', method: 'pageclick1', params: ['pageno', 'config', 'zolvatable'] },
  { key: 'selectvalidate', method: 'selectvalidate1', params: ['selection'] },
  {
    key: 'valuechanged',
    method: 'cellvaluechanged',
    params: ['row', 'field', 'value'],
    async: true,
    fault: faultOf('值变更'),
  },
  {
    key: 'customsumevent',
    method: 'customSum',
    params: ['field', 'values'],
    fault: faultOf('合计值计算'),
    whileDrawing: true,
  },
  {
    key: 'toolbarbtnVisibleevent',
    method: 'toolbarBtnVisible1',
    params: ['btn'],
    fault: faultOf('工具栏按钮控制'),
    whileDrawing: true,
  },
] as const satisfies readonly EventScript[]

/** The events of a grid's design. Most faults name an event by its key. */
export const gridEvents = events.map((event) => ({ fault: faultOf(event.key), ...event }))

/** Whether a column is shown. */
export const columnVisible: EventScript = {
  key: 'visibleformula',
  method: 'visible_{label}',
  params: ['row'],
}

/** The style of a column's cells. */
export const columnCellStyle: EventScript = {
  key: 'cellcolorset',
  method: '{field}_cellstyle',
  params: ['row', 'column', 'rowIndex', 'columnIndex'],
}

/** What the button of a reference column runs where it opens no list; it stands in the column's options. */
export const columnReferClick: EventScript = {
  key: 'clickevent',
  click: true,
  method: 'refbtn_{key}_click',
  params: ['referinfo'],
  async: true,
  fault: '挂载[{label}]参照按钮点击事件出错:',
}
