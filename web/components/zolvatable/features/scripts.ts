import { alertBox } from '@/lib/messages'
import { compileScript, type Script } from '@/lib/scripts/compile'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'

interface EventScript {
  params: readonly string[]
  /** The grid needs its answer at once. */
  atOnce?: boolean
  /** The grid's member that runs it, unless that is the event's name and "1". */
  member?: string
  /** What users read of it when it is faulty, unless that is the event's name. */
  title?: string
}

/** The events of a grid's design, and what their scripts are given. */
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
  valuechanged: { params: ['row', 'field', 'value'], member: 'cellvaluechanged', title: '值变更' },
  customsumevent: { params: ['field', 'values'], atOnce: true, member: 'customSum', title: '合计值计算' },
  toolbarbtnVisibleevent: {
    params: ['btn'],
    atOnce: true,
    member: 'toolbarBtnVisible1',
    title: '工具栏按钮控制',
  },
} as const satisfies Record<string, EventScript>

type EventName = keyof typeof events
type MemberOf<Name extends EventName> = (typeof events)[Name] extends { member: infer Member extends string }
  ? Member
  : `${Name}1`

/** The scripts of the design, compiled. */
export type EventScripts = { [Name in EventName as MemberOf<Name>]?: Script }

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
  for (const [key, event] of Object.entries<EventScript>(events)) {
    const { params, atOnce = false, member = `${key}1`, title = key } = event
    const body = textOf(config[key])
    if (!body || (key === 'rowclick' && props.tbrowclick)) continue
    found[member] = compileScript({
      owner: config.name,
      name: key,
      params,
      body,
      async: !atOnce,
      host: grid,
      onCompileError: ({ message }) => void alertBox(`${config.name}挂载${title}事件出错，原因:${message}`),
      onError: logScriptError(key),
    })
  }
  return found as EventScripts
}
