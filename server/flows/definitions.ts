/*
 * Answers the requests around approval flows: designers save a draft, publish it and try it out,
 * while others read the flow, its progress and the fields it may name. A draft lives in
 * flow_drafts, where an empty graph means none; of the rows in flows, the one with the highest id
 * is in use. Publications and trials pass through the same checks in publishable, which begin
 * again whenever a Pause is thrown. A trial then plays the engine inside a transaction that ends
 * in an exception, so its result leaves with the error and its writes are undone.
 */
import type { FieldRight, FlowDetail, FlowInUse, FlowTrial } from '../../common/flow/approval'
import { fieldPath, followingFields, type FieldLink } from '../../common/following-fields'
import { say, typed, type Words } from '../../common/sentence'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { Pause, rememberedLookups } from '../core/lookups'
import { yieldToOthers } from '../core/pace'
import { quoteName } from '../core/quote-name'
import { bare, operation, rawText, refuse, reply, required, text } from '../core/operation'
import { mayUse } from '../core/rights'
import { insertRow } from '../core/rows'
import { noticeOf, oneAfterAnother } from '../core/said'
import { checkSeen, saveShared, stamped, stampOf, type SharedRow } from '../core/stamps'
import { inputsOf } from '../form-words/field-inputs'
import { titlesIn } from '../form-words/titles'
import { allowedModel, allowedRecord, formsWithModel, namedModel, type Caller } from '../rights/forms'
import { colleagues, hasColleague } from '../company/colleagues'
import { tableOf, type DataModel, type ModelBody, type ModelField } from '../company/model'
import { holdsIn } from '../company/patterns'
import { findModel } from '../company/company'
import { readHead, setState } from '../records/store'
import { readCaptions, withPresentNames } from './captions'
import { checkFlow, checkSize } from './check'
import { agree, agreeAll, start } from './engine'
import { readFlow, sentGraph, type Flow } from './flow'
import { approvalRecords } from './history'
import { rolesOf } from './missing'
import { doubtsByForms, stopsOf } from './obstacles'
import { nowhere } from './outside'
import { finish, type FlowInstance, type Outcome } from './steps'
import { isWaiting, storedTask, type StoredTask } from './task'
import { doubtsByRecords } from './tried-records'
import { worldOf } from './world'
import { beginRun, flowOf, lastRun, noteState, storeFlow, type Actor, type Run } from './runs'

/** A flow with 300 nodes has some 300 KB. */
const flowLimit = 5 * 1024 * 1024

/**
 * Reading hands out a stamp for this row, and saving and publishing refer to the same row again;
 * all three must name it by the same key.
 */
const draftRow = (model: string): SharedRow => ({ table: 'flow_drafts', key: { model } })

/** What nobody has published yet. */
const draftOf = (db: Db, model: string) =>
  db.value("select graph from flow_drafts where model = ? and graph <> ''", model)

/**
 * Undefined means that nothing was ever published, which callers tell apart from a stored graph.
 */
const publishedOf = (db: Db, model: string) =>
  db.value('select graph from flows where model = ? order by id desc limit 1', model)

/** What the next publication replaces. Records on their way keep the flow that they set out on. */
const inUse = (db: Db, model: string): FlowInUse | null =>
  db.one<FlowInUse>(
    `select (select count(*) from flows where model = ?1) as version, published as time, coalesce(name, '') as person,
       (select count(*) from flow_runs where model = ?1 and running = 1) as running,
       not exists (select 1 from flow_drafts where model = ?1 and graph <> '') as latest
     from flows left join people on code = publisher where model = ?1 order by id desc limit 1`,
    model,
  ) ?? null

/** The flow as its designer left it. */
const storedFlow = (db: Db, model: DataModel): string =>
  draftOf(db, model.code) ?? publishedOf(db, model.code) ?? refuse(say`${model.title}还没有审批流程`)

/**
 * Clients get cgrade under the name igrade. A trial passes the tasks it holds in memory;
 * sysrun_getflowdetail passes none.
 */
const detailsOf = (db: Db, run: Run, tasks?: StoredTask[]): FlowDetail[] =>
  approvalRecords(db, run, tasks).map(({ cgrade, ...row }) => ({ ...row, igrade: cgrade }))

/** Takes a trial out of the transaction that undoes it. */
class TrialEnd extends Error {
  constructor(readonly trial: FlowTrial) {
    super('trial')
  }
}

/**
 * Nodes that merely tell people or act by themselves don't count: a flow with a cc node alone asks
 * nobody.
 */
const asksAnybody = ({ nodeList }: Flow) => nodeList.some(({ meta }) => /^(approval|work)$/.test(meta.prop))

/** The flow as records can take it, or the reason why it can't be published. */
async function publishable(
  caller: Caller,
  graph: string,
  model: DataModel,
  now: Date,
): Promise<{ flow: Flow; doubts: Words[] }> {
  // Made outside the loop so that what was looked up before a Pause is still known in the next
  // round. With a new one for each round, the same lookup could pause again and again.
  const lookups = rememberedLookups(caller.db, true)
  for (;;) {
    try {
      // Each round parses the text anew, so that no half-treated flow of an interrupted round is
      // carried on.
      const flow = readFlow(graph)
      checkSize(flow, model)
      readCaptions(caller, flow, model, lookups)
      // Other requests run here and may save another draft, which is why sysrun_pubflowdata
      // compares the draft again before it stores anything.
      await yieldToOthers()
      const doubts = checkFlow(caller.db, flow, model, lookups)
      const published = publishedOf(caller.db, model.code)
      const before = published === undefined ? undefined : readFlow(published)
      const tried = await doubtsByRecords(flow, model, { ...caller, lookups, now, before })
      // Warns where the approval nodes are missing for the first time: on a first publication, or
      // if the published flow still asked somebody. Publishing such a flow once more adds no
      // warning.
      const isUnasked = !asksAnybody(flow) && (!before || asksAnybody(before))
      const unasked: Words[] = isUnasked ? ['流程中没有审批节点，单据提交后直接通过'] : []
      const inForms = doubtsByForms(caller.db, model, flow)
      // Doubts don't prevent a publication. They are returned beside the flow, the missing
      // approval first, while whatever must prevent it is thrown.
      return { flow, doubts: [...unasked, ...doubts, ...inForms, ...tried] }
    } catch (error) {
      // A refusal leaves the loop and reaches the caller; a Pause alone leads to another round.
      if (!(error instanceof Pause)) throw error
      await yieldToOthers()
    }
  }
}

/** Submits a record as somebody would, tells its way, and leaves nothing behind. */
async function tryFlow(
  caller: Caller,
  model: DataModel,
  key: string,
  submitter: string,
  now: Date,
): Promise<FlowTrial> {
  const { db } = caller
  // A trial goes through the checks of a publication, so a flow that is refused there can't be
  // tried either. The doubts are dropped here.
  const { flow } = await publishable(caller, storedFlow(db, model), model, now)
  const actor = { person: submitter, now, outside: nowhere, lookups: rememberedLookups(db, true) }
  for (;;) {
    // The transaction's callback is synchronous, so other requests get their turn before it
    // starts, in each round.
    await yieldToOthers()
    try {
      db.transaction(() => {
        // The record sets out from an empty state, even if it is on its way or has passed already;
        // the rollback brings its state back.
        setState(db, model, key, { cstate: '' })
        // Has to come before beginRun, which isn't handed the flow.
        storeFlow(db, model, flow, now)
        const run = beginRun(db, model, { key, form: '', urgent: false }, actor)
        // Thrown on success, too: the callback has no normal end, so the transaction has nothing
        // to commit.
        throw new TrialEnd(tryRun(db, run, flow, actor))
      })
    } catch (error) {
      if (error instanceof TrialEnd) return error.trial
      // After a Pause the writes of this round are undone, and the next one starts from the
      // beginning with the lookups made so far.
      if (!(error instanceof Pause)) throw error
    }
  }
}

/** Goes the whole way in memory: nothing of it has to be stored, and nobody told. */
function tryRun(db: Db, run: Run, flow: Flow, actor: Actor): FlowTrial {
  const world = worldOf(db, run, actor)
  const instance: FlowInstance = { flow, tasks: [], time: timeOf(actor.now), world }
  let outcome = start(instance)
  if (outcome !== 'running') finish(instance)
  // Taken before anybody agrees, so the designer sees the steps as they stand right after
  // submission. The agreements below decide nothing but "passed".
  const flowdetail = detailsOf(db, run, instance.tasks.map(storedTask))

  // Conditions may name the record's state, which the first agreement is the last to change.
  for (const goOn of [agreeFirst, agreeAll]) {
    // Nobody writes here what the rest of the way depends on.
    if (outcome !== 'running' || instance.isOpen) break
    // The state is written before the world is renewed, and both come before the next agreement;
    // otherwise conditions would be judged by the state from before. With A and then B to ask, A's
    // agreement is the first turn of the loop and B's the second.
    noteState(db, run, outcome, instance.tasks)
    world.renew()
    outcome = goOn(instance)
  }
  return { flowdetail, passed: outcome !== 'running' }
}

function agreeFirst(instance: FlowInstance): Outcome {
  const waiting = instance.tasks.find(isWaiting)
  // With nobody waiting the outcome stays "running"; agreeAll then says the same, and the trial
  // counts as not passed.
  return waiting ? agree(instance, waiting, { memo: '', signature: '' }) : 'running'
}

/** Designers know a record by its number; its key stands on no form. */
const keyOf = (db: Db, model: DataModel, keyOrNumber: string): string =>
  db.value(
    `select keyid from ${tableOf(model)} where keyid = ? or ${quoteName(model.key)} = ? order by keyid = ? desc limit 1`,
    keyOrNumber,
    keyOrNumber,
    keyOrNumber,
  ) ?? refuse(say`${model.title}[${typed(keyOrNumber.slice(0, 100))}]不存在`)

/** What the designer's "测试" asks for: nothing is sent, and nothing stays. */
export async function trialOf(
  { db, user, now }: Caller & { now: Date },
  { vo, key, userid }: { vo: string; key: string; userid: string },
): Promise<string> {
  const model = findModel(db, vo)
  if (!model.flow) refuse(say`${model.title}不需要审批`)
  // An empty userid is no mistake: the caller is then the submitter.
  if (userid && !hasColleague(db, userid)) refuse(say`人员[${typed(userid)}]不存在`)
  // Where the text is the key of one record and the number of another, keyOf takes the one with
  // that key.
  const trial = await tryFlow({ db, user }, model, keyOf(db, model, key), userid || user.code, now)
  await yieldToOthers()
  return JSON.stringify(trial)
}

/** What forms over a model have for its fields, and what they change with them. */
interface FormUses {
  titles: ReadonlyMap<string, string>
  /**
   * Just the presence of a path matters here: a field without an input on the forms is marked
   * Absent.
   */
  inputs: ReadonlyMap<string, unknown>
  links: readonly FieldLink[]
}

/**
 * Without a body the field belongs to the head of the record. The rights start out as neither
 * editable, required nor hidden.
 */
function fieldEntry(
  { name, title }: ModelField,
  { titles, inputs, links }: FormUses,
  body?: ModelBody,
): FieldRight {
  // The body's name is part of the path, so fields of the same name in the head and in a body keep
  // their own titles, inputs and links.
  const path = fieldPath(body?.name ?? '', name)
  return {
    FieldName: name,
    FieldTitle: titles.get(path) ?? title,
    IsHead: body ? '否' : '是',
    Tabtext: body?.title ?? '',
    ViewName: body?.name ?? '',
    Editable: false,
    Notnull: false,
    Hidden: false,
    Following: [...followingFields(links, [path])],
    Absent: !inputs.has(path),
  }
}

export const definitionOperations = [
  operation(
    'sysrun_getflowdata',
    { fields: { voucherno: required, flowview: text, key: text }, right: 'user' },
    async ({ voucherno, flowview, key }, { db, user }) => {
      // A record shows the flow that it is on, a new one the flow that it will take.
      if (flowview === '1') {
        // Called for their refusal: rights are checked against the record if there is one,
        // otherwise against the model, before anything is read.
        if (key) allowedRecord(voucherno, key, { db, user })
        else allowedModel(voucherno, { db, user })
        // A record that has no run yet is shown the published flow, like a new one.
        const run = key ? lastRun(db, { code: voucherno }, key) : undefined
        // Clients take a refusal without a reason for "no flow yet".
        return {
          cflowdata: run ? JSON.stringify(flowOf(db, run)) : (publishedOf(db, voucherno) ?? refuse('')),
        }
      }
      const model = namedModel(voucherno, { db, user })
      if (!model.flow) refuse(say`${model.title}不经过审批流程`)
      // Others than designers get the published flow, even while a draft exists.
      const draft = mayUse(user, 'designer') ? draftOf(db, voucherno) : undefined
      // Read even without a draft and sent along with the refusal, too, so that a designer who
      // starts from nothing has a stamp for the first save.
      const stamp = stampOf(db, draftRow(voucherno))
      const stored = draft ?? publishedOf(db, voucherno) ?? refuse('', { stamp })
      const cflowdata = await withPresentNames({ db, user }, stored, model)
      const stops = mayUse(user, 'designer') ? stopsOf({ db, user }, model) : []
      const said = stops.length ? say`正在使用的流程有误，请修改后发布：${oneAfterAnother(stops)}` : ''
      return reply({ result: { cflowdata }, stamp, inuse: inUse(db, voucherno), ...noticeOf(said) })
    },
  ),

  operation(
    'sysrun_saveflowdata',
    {
      fields: { voucherno: required, data: rawText, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: flowLimit,
    },
    async ({ voucherno, data, ...sent }, context) => {
      const model = findModel(context.db, voucherno)
      if (!model.flow) refuse(say`${model.title}不经过审批流程`)
      // The checks of publishable don't run here, so a draft may be saved before it is fit for
      // publication.
      const graph = await sentGraph(data)
      return reply({ stamp: saveShared(draftRow(voucherno), { graph }, sent, context) })
    },
  ),

  operation(
    'sysrun_pubflowdata',
    { fields: { voucherno: required, stamp: text }, right: 'designer', changes: 'again' },
    async ({ voucherno, stamp }, { db, user, now }) => {
      checkSeen(db, draftRow(voucherno), stamp)
      // The text is kept to be compared after the checks, which let other requests in between.
      const draft = draftOf(db, voucherno)
      // Who got no answer publishes again what has been published since.
      if (!draft) return { icount: Number(publishedOf(db, voucherno) !== undefined) }
      const model = findModel(db, voucherno)
      const { flow, doubts } = await publishable({ db, user }, draft, model, now)
      // Both writes belong together: if the draft outlived the publication, it would still be
      // shown to designers in place of the published flow.
      db.transaction(() => {
        // Somebody may have saved another one meanwhile.
        if (draftOf(db, voucherno) !== draft) refuse('流程刚刚被修改，没有发布，请重试')
        storeFlow(db, model, flow, now, user.code)
        db.run("update flow_drafts set graph = '' where model = ?", voucherno)
      })
      const told = oneAfterAnother(doubts)
      return reply({ result: { icount: 1 }, msg: String(told), said: told })
    },
  ),

  // Takes a published flow up again: from now on it has a draft beside it, which changes nothing for other designers.
  operation('editflow', { fields: { key: required }, right: 'designer' }, ({ key }, { db, user, now }) => {
    const { title } = findModel(db, key)
    // A draft that exists already stays as it is, so calling this twice loses no work.
    if (draftOf(db, key)) return
    const graph = publishedOf(db, key) ?? refuse(say`${title}还没有审批流程`)
    const draft = { model: key, graph, saved: timeOf(now), saver: user.code }
    // A row can be there already with an empty graph, as publishing leaves it. Its graph alone is
    // replaced; saved and saver keep their values.
    insertRow(db, 'flow_drafts', draft, 'on conflict do update set graph = excluded.graph')
  }),

  operation(
    'sysrun_getflowdetail',
    { fields: { vo: required, key: required }, right: 'user' },
    ({ vo, key }, { db, user }) => {
      const model = allowedRecord(vo, key, { db, user })
      const run = lastRun(db, model, key)
      if (!run) return []
      // Read from the record itself, not from the run; without a head row it is false.
      const passed = readHead(db, model, key, ['cstate'])?.cstate === '通过'
      return reply({ result: detailsOf(db, run), passed })
    },
  ),

  operation(
    'sysrun_getvofields',
    { fields: { voucherno: required }, right: 'user' },
    ({ voucherno }, { db, user }) => {
      const model = namedModel(voucherno, { db, user })
      const { fields, bodies = [] } = model
      const links = formsWithModel(db, voucherno).flatMap(({ uses }) => uses.links)
      const forms = { titles: titlesIn(db, model), inputs: inputsOf(db, model), links }
      return bare([
        ...fields.map((field) => fieldEntry(field, forms)),
        ...bodies.flatMap((body) => body.fields.map((field) => fieldEntry(field, forms, body))),
      ])
    },
  ),

  operation('sysrun_getposition', { fields: { filter: text }, right: 'user' }, ({ filter }, { db }) => {
    const named = holdsIn(['position', 'position_name'], filter)
    const data = db.all<{ cposcode: string; cposname: string }>(
      `select distinct position as cposcode, position_name as cposname from ${colleagues}
       where position <> '' and ${named.text} order by position`,
      ...named.values,
    )
    return { data, count: data.length }
  }),

  operation('sysrun_getgroup', { fields: { filter: text }, right: 'designer' }, ({ filter }, { db }) => {
    // Searches code and name together, regardless of case: "ADMIN" finds "admin", and an empty
    // filter finds every role.
    const data = rolesOf(db)
      .map((role) => ({ cgroupcode: role, cgroupname: roleNames[role] ?? role }))
      .filter(({ cgroupcode, cgroupname }) =>
        `${cgroupcode} ${cgroupname}`.toLowerCase().includes(filter.toLowerCase()),
      )
    return { data, count: data.length }
  }),
]

/**
 * The handler above reads this when it is called, after the module has loaded, so it may stand
 * below. Roles without an entry are shown by their code.
 */
const roleNames: Record<string, string> = { user: '全体用户', designer: '应用设计人员', admin: '系统管理员' }
