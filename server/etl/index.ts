/*
 * Answers the designer's pages for processes and task flows: opening, saving and publishing
 * drawings, trying a process out and naming a node's fields. Stored flows are reached through
 * findProcessing and the save functions, which work with stamps. A trial keeps its rows in memory
 * and replies with a version, and the page needs that version and a node's id to fetch rows
 * afterwards.
 */
import { randomUUID } from 'node:crypto'
import type { ProcessTrial } from '../../common/etl/process'
import type { ListedProcess } from '../../common/wire/etl'
import { allConnections, ownConnection } from '../company/connections'
import type { Row } from '../core/database'
import { createMemory } from '../core/memory'
import { bare, operation, rawText, record, records, refuse, remark, reply, text } from '../core/operation'
import { saveShared, stamped, stampOf } from '../core/stamps'
import { kindOf } from './columns'
import {
  findProcessing,
  headerRow,
  mayPublish,
  publishProcessing,
  saveProcessing,
  type FlowKind,
  type ProcessingFlow,
} from './flows'
import { offeredColumns } from './inputs'
import { parameterValues } from './parameters'
import { createReader } from './reader'
import { storedMeta, storedParameter } from './stored'
import { runTrial, sizeOf } from './trial'

/** A process with 300 nodes names the fields of each. */
const flowLimit = 10 * 1024 * 1024

/** What a trial has produced, by its version and the node's id on the canvas. */
const producedRows = createMemory<Row[]>(200_000_000)

/** What tells the designer's page whether to offer publishing. */
const publishable = (flow: ProcessingFlow) => ({ result1: Number(mayPublish(flow)) })

/**
 * Both kinds save and publish alike, so they share these two operations under different names.
 */
const drawingOperations = (
  kind: FlowKind,
  save: 'sysrun_saveprodata' | 'sysrun_saveproflowdata',
  publish: 'sysrun_processpub' | 'sysrun_processflowpub',
) => [
  operation(
    save,
    {
      fields: { code: text, data: rawText, paralist: rawText, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: flowLimit,
    },
    async (sent, context) => {
      // This is the row as read after the save, so its stamp is the one to send next. For a task
      // flow the spread false adds nothing, and the reply has no result1.
      const flow = await saveProcessing(kind, sent, context)
      return reply({ ...(kind === 'process' && publishable(flow)), stamp: String(flow.stamp) })
    },
  ),
  operation(
    publish,
    { fields: { code: text, stamp: text }, right: 'designer', changes: 'again' },
    (sent, { db }) => publishProcessing(kind, sent, db),
  ),
]

/**
 * In the list of connections, breadonly is present just for the company's own one, which
 * offeredColumns also refuses as a target of tableout.
 */
export const etlOperations = [
  ...drawingOperations('process', 'sysrun_saveprodata', 'sysrun_processpub'),
  ...drawingOperations('task', 'sysrun_saveproflowdata', 'sysrun_processflowpub'),
  operation('sysrun_conninfo', { right: 'designer' }, (_, { db }) =>
    allConnections(db).map(({ code, name }) => ({
      cdscode: code,
      cdsname: name,
      ...(code === ownConnection.code && { breadonly: 1 }),
    })),
  ),

  operation('sysrun_getpro', { fields: { code: text }, right: 'designer' }, ({ code }, { db }) => {
    const flow = findProcessing(db, 'process', code)
    const { name, memo, graph, parameters } = flow
    // Two stamps go out because name and memo are saved apart from the drawing: stamp goes with
    // the graph and parameters, headerstamp with the header.
    return reply({
      result: { cprocode: flow.code, cproname: name, cmemo: memo, cdata: graph, cparalist: parameters },
      ...publishable(flow),
      stamp: String(flow.stamp),
      headerstamp: stampOf(db, headerRow(code)),
    })
  }),

  // Makes the process when there is none with this code.
  operation(
    'sysrun_savepro',
    {
      fields: { code: text, name: text, memo: remark, ...stamped },
      right: 'designer',
      changes: 'again',
    },
    ({ code, name, memo, ...sent }, context) => {
      // This has to come before the save. findProcessing would refuse an empty code as well, but
      // only after saveShared had written the row.
      if (!code) refuse('编号不能为空')
      if (!name) refuse('名称不能为空')
      const next = saveShared(headerRow(code), { name, memo }, sent, context)
      // The stamp is the header's, not the drawing's. A process just made has an empty graph, so
      // its result1 is 0.
      return reply({ ...publishable(findProcessing(context.db, 'process', code)), stamp: next })
    },
  ),

  operation(
    'datacore_test',
    { fields: { taskcode: text }, right: 'designer' },
    async ({ taskcode }, context) => {
      // Only the code is sent, so the trial runs what is stored, and changes not yet saved on the
      // page have no part in it.
      const results = await runTrial(findProcessing(context.db, 'process', taskcode), context)
      // A new version for each trial keeps its rows apart from those of earlier trials.
      // dataCore_nodedata builds the same key from version, space and node id, so both places must
      // change together. Rows are also kept by user, and another user's request doesn't find them.
      const version = randomUUID()
      for (const { node, rows } of results)
        producedRows.keep(context.user.code, `${version} ${node.id}`, rows, sizeOf(rows))
      // Rows stay out of this reply. A node with 3 rows has have_ret_data 1, one with none has 0.
      const trial: ProcessTrial = {
        ret_version: version,
        nodeList: results.map(({ node, query, rows, fault }) => ({
          meta: { id: node.meta.id },
          ret_querysql: String(query),
          have_ret_data: Number(rows.length > 0),
          ret_error: String(fault),
        })),
      }
      // Queries and faults that aren't plain strings go out once more as they are, since nodeList
      // has them only as strings. With two string queries and one composed fault, said has one
      // entry.
      const said = results
        .flatMap(({ query, fault }) => [query, fault])
        .filter((text) => typeof text !== 'string')
      return reply({ DcProcessMeta: trial, said })
    },
  ),

  operation(
    'dataCore_nodedata',
    { fields: { ver: text, nodeid: text }, right: 'designer' },
    ({ ver, nodeid }, { user }) =>
      bare(producedRows.find(user.code, `${ver} ${nodeid}`) ?? refuse('测试数据已失效，请重新进行流程测试')),
  ),

  operation(
    'datacore_schema',
    { fields: { data: record, paralist: (value, name) => records(value || '[]', name) }, right: 'designer' },
    async ({ data, paralist }, context) => {
      // Node and parameters come from the page, not from the table, so fields can be fetched
      // before anything is saved.
      const parameters = paralist.map(storedParameter)
      const source = { reader: createReader(context), ...parameterValues(parameters, context, true) }
      // Nodes other than sqlin, tablein and tableout are refused there, and a table's condition is
      // ignored.
      const columns = await offeredColumns(storedMeta(data), source)
      return columns.map((column) => ({ cfieldname: column.name, cdbtype: kindOf(column) }))
    },
  ),

  // Task flows run published processes, whatever the flow's code is.
  operation('sysrun_tasklist', { fields: { code: text }, right: 'designer' }, (_, { db }) =>
    db.all<ListedProcess>(
      `select code as id, name as cproname from processing_flows
       where kind = 'process' and published_graph <> '' order by code`,
    ),
  ),

  operation('sysrun_getproflow', { fields: { code: text }, right: 'designer' }, ({ code }, { db }) => {
    const flow = findProcessing(db, 'task', code)
    const { name, graph, parameters } = flow
    return reply({
      result: { cflowcode: flow.code, cflowname: name, cdata: graph, cparalist: parameters },
      stamp: String(flow.stamp),
    })
  }),
]
