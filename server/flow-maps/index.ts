/*
 * Holds the operations for opening, saving, testing and computing flows, which are maps or rules
 * kept in one table and told apart by their kind. Opening and saving tell a designer about faults
 * in a notice, whereas testing refuses because of them. A graph travels as text and is parsed only
 * where something has to be checked or computed. Computing starts from one record, finds its node
 * in the map and leaves the rest to relatedRecords.
 */
import type { FlowMap } from '../../common/flow/map'
import type { RuleFlow } from '../../common/flow/rules'
import { say, type Words } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import { tableOf } from '../company/model'
import type { Db } from '../core/database'
import { bare, operation, rawText, refuse, reply, required, text } from '../core/operation'
import { mayUse } from '../core/rights'
import { Refused } from '../core/refusal'
import { noticeOf, oneAfterAnother } from '../core/said'
import { saveShared, stamped } from '../core/stamps'
import { readLongFlow, sentGraph } from '../flows/flow'
import { allowedRecord, formsWithModel, mayOpen, namedModel, type Caller } from '../rights/forms'
import { faultsOf, strictNodes } from '../rules/rules'
import { checkMap, mapFaults } from './check-map'
import { checkBeforeSave, checkRuleFlow } from './check-rules'
import { listedFields } from './fields'
import { relatedRecords } from './related'

interface StoredFlow {
  code: string
  kind: 'map' | 'rules'
  title: string
  model: string
  graph: string
  stamp: number
}

const mapTitles = { map: '业务流程图', rules: '业务规则流程' }

/**
 * A flow of another kind counts as missing, so an operation for maps can't reach rules. Without a
 * kind either one is found.
 */
function findFlow(db: Db, code: string, kind?: StoredFlow['kind']): StoredFlow {
  const found = db.one<StoredFlow>('select * from flow_maps where code = ?', code)
  if (found && (!kind || found.kind === kind)) return found
  return refuse(say`${mapTitles[kind ?? 'map']}[${code.slice(0, 100)}]不存在`)
}

/** A map with 300 nodes names the fields of their models too. */
const flowLimit = 20 * 1024 * 1024

/**
 * Stands in for the empty text of a flow that has no graph yet, so that the checks get two empty
 * lists rather than a text that is no JSON.
 */
const undrawn = '{"nodeList":[],"linkList":[]}'

/** Whoever mends these reads the next ones. */
const mostTold = 20

/** What a designer has to know of a flow although it is stored. */
const noticeAbout = async (caller: Caller, flow: StoredFlow, graph: string) =>
  noticeOf(await (flow.kind === 'map' ? saidOfMap : saidOfRules)(caller, flow, graph || undrawn))

/**
 * The number covers all faults, the list only the first ones: with 35 faults it says 35 and names
 * 20.
 */
async function saidOfMap({ db }: Caller, _: StoredFlow, graph: string): Promise<Words> {
  const faults = await mapFaults(db, await readLongFlow<FlowMap>(graph))
  return faults.length
    ? say`流程图有 ${faults.length} 处错误，相关单据无法正常显示或打开：${oneAfterAnother(faults.slice(0, mostTold))}`
    : ''
}

/**
 * Without its model nothing can be said about the rules, so the notice stays empty. Nodes in idle
 * come last, under words of their own, because they don't check anything when a record is saved.
 */
async function saidOfRules(caller: Caller, { model: code }: StoredFlow, graph: string): Promise<Words> {
  const model = companyOf(caller.db).models.get(code)
  if (!model) return ''
  const flow = await readLongFlow<RuleFlow>(graph)
  const { idle, doubts } = await faultsOf(caller, flow, model)
  const unchecked = idle.length ? [say`保存单据时不会按以下节点检查：${oneAfterAnother(idle)}`] : []
  return oneAfterAnother([...doubts, ...(await strictNodes(caller, flow, model)), ...unchecked])
}

const saving = (name: 'sysrun_saveflowmap' | 'sysrun_saveruleflow', kind: StoredFlow['kind']) =>
  operation(
    name,
    {
      fields: { flowcode: required, data: rawText, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: flowLimit,
    },
    async ({ flowcode, data, ...sent }, context) => {
      // Looked up by kind before the sent data is read, so a wrong code is refused first.
      const flow = findFlow(context.db, flowcode, kind)
      const row = { table: 'flow_maps', key: { code: flowcode } }
      const graph = await sentGraph(data)
      if (kind === 'rules')
        await checkBeforeSave(context, await readLongFlow<RuleFlow>(graph), findModel(context.db, flow.model))
      // Made from the graph that was sent, not the stored one. It has to come before saveShared:
      // if making it throws, nothing is stored.
      const notice = await noticeAbout(context, flow, graph)
      return reply({ stamp: saveShared(row, { graph }, sent, context), ...notice })
    },
  )

export const flowMapOperations = [
  operation(
    'sysrun_getflowmap',
    { fields: { flowcode: required, bshow: text }, right: 'user' },
    async ({ flowcode, bshow }, context) => {
      const { db, user } = context
      const isShown = bshow === '1'
      // Who could not save a map is told before drawing on it.
      if (!isShown && !mayUse(user, 'designer')) refuse('没有使用这项功能的权限')
      // From here on it is either a designer or somebody who only looks at the map; the latter
      // gets no notice.
      const flow = findFlow(db, flowcode, 'map')
      const { graph, title, stamp } = flow
      const notice = isShown ? {} : await noticeAbout(context, flow, graph)
      return reply({ result: { cflowdata: graph, cflowname: title }, stamp: String(stamp), ...notice })
    },
  ),
  operation(
    'sysrun_getruleflow',
    { fields: { flowcode: required }, right: 'designer' },
    async ({ flowcode }, context) => {
      const flow = findFlow(context.db, flowcode, 'rules')
      const { graph, title, model, stamp } = flow
      // The title is looked up without refusing, so rules whose model is gone can still be opened.
      const named = {
        cflowname: title,
        cvoucherno: model,
        cvouchername: companyOf(context.db).models.get(model)?.title,
      }
      // Whoever is to mend a query that fails has to see it.
      const notice = await noticeAbout(context, flow, graph).catch((error: unknown) => {
        // Only a refusal turns into a notice. Other errors are thrown on, so they don't pass for
        // something that the designer could mend.
        if (error instanceof Refused) return noticeOf(error.reason)
        throw error
      })
      return reply({ result: { cflowdata: graph, ...named }, stamp: String(stamp), ...notice })
    },
  ),
  saving('sysrun_saveflowmap', 'map'),
  saving('sysrun_saveruleflow', 'rules'),

  operation(
    'sysrun_testflowmap',
    { fields: { flowcode: required }, right: 'designer' },
    async ({ flowcode }, context) => {
      // Checks what is stored, not what a designer has open. The code may belong to either kind,
      // and the kind found decides on the check. An answer without content means that nothing was
      // refused.
      const { db } = context
      const { kind, model, graph } = findFlow(db, flowcode)
      if (kind === 'map') await checkMap(db, await readLongFlow<FlowMap>(graph || undrawn))
      else await checkRuleFlow(context, await readLongFlow<RuleFlow>(graph || undrawn), findModel(db, model))
      return reply({})
    },
  ),

  operation(
    'sysrun_getvofields1',
    { fields: { voucherno: required }, right: 'user' },
    ({ voucherno }, { db, user }) => bare(listedFields(namedModel(voucherno, { db, user }))),
  ),

  operation('sysrun_getformbymodel', { fields: { vo: required }, right: 'user' }, ({ vo }, { db, user }) => {
    // Designers get all forms that use the model, others only those they may open.
    const { code } = namedModel(vo, { db, user })
    return formsWithModel(db, code)
      .filter((form) => mayUse(user, 'designer') || mayOpen(form, { db, user }))
      .map(({ id, title }) => ({ formid: id, ctitle: title }))
  }),

  operation(
    'sysrun_computeflowmap',
    {
      fields: { flowcode: required, vo: required, formid: text, key: required },
      right: 'user',
    },
    async ({ flowcode, vo, formid, key }, { db, user, now }) => {
      // Comes before the look into the table, so that whoever may not open the record isn't told
      // whether it exists.
      const model = allowedRecord(vo, key, { db, user })
      const { title } = model
      if (!db.has(`select 1 from ${tableOf(model)} where keyid = ?`, key)) refuse(say`这张${title}不存在`)
      const { graph, title: name } = findFlow(db, flowcode, 'map')
      const map = await readLongFlow<FlowMap>(graph || undrawn)
      const own = map.nodeList.filter(({ meta }) => meta.data?.voucherno === vo)
      // Several nodes can show the same model. The one with the caller's form is preferred, then
      // the first in the map; a map without this model is refused.
      const current =
        own.find(({ meta }) => meta.data?.formid === formid) ?? own[0] ?? refuse(say`${name}中没有${title}`)
      // curnodeid is the id in the node's meta, which can differ from the node's own id that the
      // links refer to.
      return reply({
        result: await relatedRecords(map, current, key, { db, user, now }),
        result1: { curnodeid: current.meta.id },
      })
    },
  ),
]
