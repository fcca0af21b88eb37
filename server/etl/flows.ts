/*
 * Keeps the drawings of processes and task flows in one table, told apart by kind and code. A save
 * checks the sent texts, writes them through the shared stamps and reads the row back, so the
 * caller gets the new stamp. Publishing copies the saved texts into the published columns of the
 * same row, and a later save leaves that copy alone until the next publishing.
 */
import type { ProcessParameter } from '../../common/etl/process'
import { parseRecord } from '../../common/record-text'
import { say, typed, type Words } from '../../common/sentence'
import type { Db } from '../core/database'
import { isRecordList, parseSent, refuse, reply, type CallContext, type Reply } from '../core/operation'
import { checkSeen, saveShared, type SentSave, type SharedRow } from '../core/stamps'
import { sentGraph } from '../flows/flow'
import { storedParameter } from './stored'

export interface ProcessingFlow {
  code: string
  name: string
  memo: string
  /** JSON texts, letter for letter as their designer's page sent them; empty until something is saved. */
  graph: string
  parameters: string
  published_graph: string
  published_parameters: string
  /**
   * Given back to the page, which sends it along when publishing so that checkSeen can compare.
   */
  stamp: number
}

/** Data-processing processes, and task flows that run them one after the other. */
export type FlowKind = 'process' | 'task'

const titles: Record<FlowKind, string> = { process: '数据处理流程', task: '任务流' }

/** For a page that was opened without a code, or was never given one. */
const withAdvice: Record<FlowKind, (fault: Words) => Words> = {
  process: (fault) => say`${fault}，请先在工具栏的“属性”中填写编号和名称并确定`,
  task: (fault) => say`${fault}，请在“表单设计”中新建或打开`,
}

const table = 'processing_flows'
/**
 * The kind belongs to the key, so a process and a task flow may share a code.
 */
const drawingRow = (kind: FlowKind, code: string): SharedRow => ({ table, key: { kind, code } })

/** Name and description are saved by themselves. */
export const headerRow = (code: string): SharedRow => ({
  table,
  key: { kind: 'process', code },
  part: 'header_',
})

/**
 * A row is certain on return, since both an empty and an unknown code end in a refusal. The
 * message quotes at most 100 characters of the code.
 */
export function findProcessing(db: Db, kind: FlowKind, code: string): ProcessingFlow {
  if (!code) refuse(withAdvice[kind](say`没有指明${titles[kind]}的编号`))
  return (
    db.one<ProcessingFlow>('select * from processing_flows where kind = ? and code = ?', kind, code) ??
    refuse(withAdvice[kind](say`${titles[kind]}[${typed(code.slice(0, 100))}]不存在`))
  )
}

/**
 * Empty parameters, as before the first save, are read as an empty list.
 */
export const parametersOf = ({ parameters }: Pick<ProcessingFlow, 'parameters'>): ProcessParameter[] =>
  parseRecord<unknown[]>(parameters || '[]').map(storedParameter)

/** Whether publishing would change anything. */
export const mayPublish = (flow: ProcessingFlow): boolean =>
  flow.graph !== '' && (flow.graph !== flow.published_graph || flow.parameters !== flow.published_parameters)

export async function saveProcessing(
  kind: FlowKind,
  { code, data, paralist, ...sent }: { code: string; data: string; paralist: string } & SentSave,
  context: Pick<CallContext, 'db' | 'user' | 'now'>,
): Promise<ProcessingFlow> {
  // An unknown code is refused before the sent texts are parsed.
  findProcessing(context.db, kind, code)
  await sentGraph(data)
  if (paralist && !isRecordList(await parseSent(paralist))) refuse('参数格式无效，没有保存')
  saveShared(drawingRow(kind, code), { graph: data, parameters: paralist }, sent, context)
  return findProcessing(context.db, kind, code)
}

/**
 * Nothing here awaits, so no other request of this server process can change the row between
 * checkSeen and the update.
 */
export function publishProcessing(
  kind: FlowKind,
  { code, stamp }: { code: string; stamp: string },
  db: Db,
): Reply {
  // An empty published_graph means unpublished to the task list, so an empty drawing must not be
  // published.
  if (!findProcessing(db, kind, code).graph) refuse(say`${titles[kind]}还没有保存过，不能发布`)
  checkSeen(db, drawingRow(kind, code), stamp)
  db.run(
    `update processing_flows set published_graph = graph, published_parameters = parameters
     where kind = ? and code = ?`,
    kind,
    code,
  )
  return reply({ notice: '本服务器不运行已发布的流程' })
}
