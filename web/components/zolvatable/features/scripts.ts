import { alertBox } from '../../../lib/messages'
import { compileScript, type Script } from '../../../lib/scripts/compile'
import { textOf } from '../core/settings'
import type { GridFeature } from '../grid'

/** The events of a grid's design: what their scripts are given, and which of them answer at once. */
const events = {
  selectionchange: { params: ['selection', 'tablename'] },
  selectall: { params: ['selection'] },
  select: { params: ['selection', 'row', 'zolvatable'] },
  celldblclick: { params: ['row', 'column', 'cell', 'event', 'zolvatable'] },
  headercssstyle: { params: ['row', 'column', 'rowIndex', 'columnIndex'], atOnce: true },
  headerrowstyle: { params: ['row', 'rowIndex'], atOnce: true },
  rowclick: { params: ['row', 'column', 'event', 'zolvatable'] },
  rowbind: { params: ['row', 'ctl'], atOnce: true },
  cellclick: { params: ['row', 'column', 'cell', 'event', 'zolvatable'], atOnce: true },
  rowdblclick: { params: ['row', 'column', 'event', 'zolvatable'] },
  currentchange: { params: ['currentRow', 'oldCurrentRow'] },
  rowstyle: { params: ['row', 'rowIndex'], atOnce: true },
  cellstyle: { params: ['row', 'column', 'rowIndex', 'columnIndex'], atOnce: true },
  customtag: { params: ['row', 'name'], atOnce: true },
  custombtnclick: { params: ['row', 'name'] },
  tbbtnclick: { params: ['name', 'zolvatable'] },
  beforeaddrow: { params: ['zolvatable'] },
  afteraddrow: { params: ['rows', 'zolvatable'] },
  beforedelrow: { params: ['rows', 'zolvatable'] },
  afterdelrow: { params: ['rows', 'zolvatable'] },
  batcheditevent: { params: ['rows', 'oldrows', 'colname', 'zolvatable'] },
  batcheditevent1: { params: ['rows', 'colname', 'zolvatable'] },
  beforrefer: { params: ['refertype', 'row', 'field', 'zolvatable'] },
  afterrefer: { params: ['refertype', 'row', 'field', 'zolvatable'] },
  formatter: { params: ['row', 'column', 'cellvalue', 'index'], atOnce: true },
  pageclick: { params: ['pageno', 'config', 'zolvatable'], atOnce: true },
  selectvalidate: { params: ['selection'], atOnce: true },
} as const satisfies Record<string, { params: readonly string[]; atOnce?: boolean }>

type EventName = keyof typeof events

/** The scripts of the design, compiled: each under its event's name and "1". */
export type EventScripts = { [Name in EventName as `${Name}1`]?: Script } & {
  cellvaluechanged?: Script
  customSum?: Script
  toolbarBtnVisible1?: Script
}

/** Scripts with names, parameters and fault texts of their own. */
const others = [
  {
    key: 'valuechanged',
    name: 'cellvaluechanged',
    params: ['row', 'field', 'value'],
    fault: '挂载值变更事件出错，原因:',
    async: true,
  },
  {
    key: 'customsumevent',
    name: 'customSum',
    params: ['field', 'values'],
    fault: '挂载合计值计算事件出错，原因:',
  },
  {
    key: 'toolbarbtnVisibleevent',
    name: 'toolbarBtnVisible1',
    params: ['btn'],
    fault: '挂载工具栏按钮控制事件出错，原因:',
  },
]

/** A script that fails says so in the console, and its event goes on as if it had given no answer. */
export function logScriptError(name: string) {
  return (error: unknown): undefined => {
    console.error(`自定义代码错误,函数名[${name}]错误原因:`, error)
  }
}

export const eventScripts: GridFeature<EventScripts> = (grid) => {
  if (grid.props.bdev) return {}
  const { config, props } = grid
  const found: Record<string, Script | undefined> = {}
  for (const [key, event] of Object.entries(events)) {
    const body = textOf(config[key])
    if (!body || (key === 'rowclick' && props.tbrowclick)) continue
    found[`${key}1`] = compileScript({
      owner: config.name,
      name: key,
      params: event.params,
      body,
      async: !('atOnce' in event),
      host: grid,
      onCompileError: ({ message }) => void alertBox(`${config.name}挂载${key}事件出错，原因:${message}`),
      onError: logScriptError(key),
    })
  }
  for (const { key, name, params, fault, async = false } of others) {
    const body = textOf(config[key])
    if (!body) continue
    found[name] = compileScript({
      owner: config.name,
      name: key,
      params,
      body,
      async,
      host: grid,
      onCompileError: ({ message }) => void alertBox(config.name + fault + message),
      onError: logScriptError(key),
    })
  }
  return found as EventScripts
}
