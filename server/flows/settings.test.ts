/*
 * Publishes small flows through the server's own requests, sends a purchase request along them and
 * checks who is asked, what is stored and what other servers are told. One test server and its
 * database are shared by all the tests, as is a tiny HTTP server that plays the outside service
 * and notes each request body in `calls`. Before each test a new record is saved and its key kept
 * in `key`, which the helpers for submitting, deciding and looking up tasks read when they are
 * called. A test therefore publishes first, submits next and decides last, and undoes whatever it
 * does to people, forms or templates.
 */
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { readFileSync } from 'node:fs'
import { afterAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import type { ControlDescriptor } from '../../common/design'
import type { ApproverEntry, FlowInUse, NodeKind, NodeSettings } from '../../common/flow/approval'
import type { ConditionRow } from '../../common/flow/conditions'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf, findModel, type DocumentTemplate } from '../company/company'
import { sendMessage } from '../core/messages'
import { demoCompany } from '../demo'
import { outboxFile } from '../outside/outbox'
import { fieldLinks } from '../design-reading/field-links'
import { formsOf, rereadForm } from '../rights/stored-forms'
import { hasTask } from '../rights/task-access'
import { storeFormFile, type FormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import type { Run } from './runs'
import { worldOf } from './world'

/** Every setting of a flow's nodes acts on a record's way, or keeps the flow from being published. */

const calls: string[] = []
/**
 * What a request to "/slow" waits for. While it is undefined, or once its promise has been
 * fulfilled, such a request is answered at once. It is not reset between tests, so whoever needs a
 * pending answer has to set a new promise first.
 */
let held: Promise<unknown> | undefined
/**
 * The body is noted before the answer is due, so tests can poll `calls` to learn that a request
 * has arrived although its answer is still held back. "/no" refuses with a message, and other
 * paths agree, "/slow" after its wait.
 */
const neighbour = createServer((request, response) => {
  let body = ''
  request.on('data', (part) => (body += String(part)))
  request.on('end', () => {
    calls.push(body)
    const answer = request.url === '/no' ? { bsuc: false, msg: '库存不足' } : { bsuc: true }
    void Promise.resolve(request.url === '/slow' && held).then(() => response.end(JSON.stringify(answer)))
  })
})
// Port 0 lets the system choose a free port. The listening has to be awaited here, because the
// address is read on the next line and goes into the settings of the server under test.
await new Promise<void>((ready) => neighbour.listen(0, '127.0.0.1', ready))
const neighbourAt = `http://127.0.0.1:${(neighbour.address() as AddressInfo).port}`

/** Writes something else into the record each time. */
const flowComponents: typeof demoCompany.flowComponents = new Map([
  [
    'Test/Number',
    ({ db, key }) => db.run('update vo_request set cmemo = ? where keyid = ?', randomUUID(), key),
  ],
])
/**
 * The neighbour's host, port included, is handed over as a relay host, and the component that
 * writes a random memo replaces those of the demo company. Both have to exist before the server
 * starts.
 */
const server = startTestServer(
  { RELAY_HOSTS: new URL(neighbourAt).host },
  {},
  { ...demoCompany, flowComponents },
)
const { db } = server
// The server under test stops first, so that the neighbour is still there for whatever it may have
// to finish.
afterAll(async () => {
  await server.stop()
  neighbour.close()
})

/**
 * Signs the person in anew for each request, so that one test can act as several people in turn.
 * Refusals come back as values with a `msg` and do not throw: a test that ignores the answer does
 * not notice that a step was refused.
 */
async function call<Result = unknown>(person: string, name: string, values: Record<string, unknown>) {
  const answer = await server.ask(name, values, server.signIn(person))
  return answer.json<{ bsuc: boolean; msg: string; result: Result; inuse?: FlowInUse }>()
}

/**
 * `prop` and `desc` belong to the node itself and the rest to its settings; `flowOf` separates
 * them again.
 */
type Node = NodeSettings & { prop?: NodeKind; desc?: string }

/** Nodes one after another, "n1", "n2" …, each with what is said of it. */
function flowOf(...nodes: Node[]) {
  // The start takes index 0, so the first node given is "n1", and the end comes after the last
  // one. A node without settings is an approval by huangbo; as its own settings are spread last,
  // they replace these defaults.
  const metas = [
    { prop: 'start' },
    ...nodes.map(({ prop = 'approval', desc = '审批', ...data }) => ({
      prop,
      desc,
      data: { pertype: '2', veryperson: [{ copercode: 'huangbo' }], ...data },
    })),
    { prop: 'end' },
  ]
  // There is one link fewer than there are nodes. For a single approval the nodes are n0, n1 and
  // n2, and the links l0 from n0 to n1 and l1 from n1 to n2.
  return {
    nodeList: metas.map((meta, index) => ({
      id: `n${index}`,
      width: 1,
      height: 1,
      coordinate: [0, 0],
      meta,
    })),
    linkList: metas
      .slice(1)
      .map((_, index) => ({ id: `l${index}`, startId: `n${index}`, endId: `n${index + 1}` })),
  }
}

/**
 * Publishing takes the draft that was saved last, hence the two requests in this order. The full
 * answer is returned for tests that read the remarks which may come with a successful publication.
 */
async function published(flow: object, voucherno = 'request') {
  await call('sheji', 'sysrun_saveflowdata', { voucherno, data: flow })
  return call<{ icount: number } | undefined>('sheji', 'sysrun_pubflowdata', { voucherno })
}

/** Why the flow is not published. */
async function publish(flow: object): Promise<string> {
  // A count in the result means that the flow was published, and then remarks are dropped. An
  // empty text thus says "published", not "published without remarks"; tests of remarks call
  // `published` instead.
  const { msg, result } = await published(flow)
  return result?.icount ? '' : msg
}

let key = ''
// Each test gets a record of its own, as the database keeps those of earlier tests. Many
// expectations rest on these numbers: a total of 12000, and two lines with quantities 5 and 50.
// The calls noted so far are forgotten, so that counts start at zero.
beforeEach(async () => {
  calls.length = 0
  const { result } = await call<{ KeyID: string }>('dengtao', 'sysrun_savevodata', {
    vo: 'request',
    head: {
      keyid: '',
      ddate: '2026/03/02',
      cperson: '邓涛',
      cdept: '仓储物流部',
      ctypecode: 'stock',
      itotal: 12000,
    },
    body: {
      request_lines: [
        { cproduct: 'P0102', iquantity: 5 },
        { cproduct: 'P0103', iquantity: 50 },
      ],
    },
    bodydel: {},
  })
  key = result.KeyID
})

/**
 * The default is evaluated at each call, so it is the record of the current test and not the empty
 * key from when the module was loaded.
 */
const commit = (record = key) =>
  call('dengtao', 'sysrun_flowcommit', { vo: 'request', key: record, comtype: '1', formid: 'request' })
/**
 * The run is looked up at the moment of the decision and is the record's latest. After a
 * withdrawal or a second submission the same call therefore decides on the new run, while a test
 * that needs an outdated page has to pass the earlier task or stamp itself.
 */
const decide = async (person: string, node: string, decision: Record<string, string>) => {
  const run = db.one<{ id: number }>('select max(id) as id from flow_runs where record_key = ?', key)
  const info = `request^${key}^${node}^${run?.id}^sp^`
  return call(person, 'sysrun_flowvery', { info, ...decision })
}
/**
 * Without a stamp the decision counts as made from a list, which shows no content, and is not
 * compared with later changes. Passing the stamp that a page was opened with turns that comparison
 * on.
 */
const agree = (person: string, node: string, zolva_timstamp = '') =>
  decide(person, node, { ispass: '1', zolva_timstamp })
/**
 * Whether the outside call of a node has been recorded as told, read from the database and not
 * from `calls`: the request may have arrived long before its answer could be stored.
 */
const told = (node: string) =>
  db.all("select 1 from flow_actions where record_key = ? and node = ? and told <> ''", key, node)
/**
 * Lists everybody with a task on the record, whether done, waiting or still to come, in the order
 * of the steps. Notices are left out, but an automatic step counts under the submitter's name.
 * Tasks of all runs of the record are included, which matters after a second submission.
 */
const asked = () =>
  db
    .all<{ person: string }>(
      `select person from flow_tasks t join flow_runs r on r.id = t.run where record_key = ? and kind <> 'notice'
       order by grade, t.id`,
      key,
    )
    .map(({ person }) => person)

/**
 * One row of a guided condition, on the head of the record and joined by "and" unless `more` says
 * otherwise. The asterisk in `compare` marks where the value goes.
 */
const row = (field: string, compare: string, value: unknown, more: ConditionRow = {}): ConditionRow => ({
  and: 'and',
  field,
  compare,
  value,
  head: '1',
  ...more,
})
/**
 * Spread into a row or a right, this moves it from the head of the record to its lines.
 */
const line = { head: '0', table: 'request_lines' }
/**
 * An approver who is asked only if the condition holds. What follows the text is assigned last and
 * may name somebody else than lina.
 */
const under = (text: string, ...more: object[]): ApproverEntry =>
  Object.assign({ copercode: 'lina', cond: text }, ...more) as ApproverEntry

// The last entry tells who is asked, and an empty one that the step is passed over. With a total
// of 12000, `itotal > {itotal}` compares the number with itself and fails. In the brackets the row
// without a value drops out, 12000 is not above 99999 but is above 100, so the step is entered;
// the bracket that the dropped row opened must not get lost. Of the quantities 5 and 50 only the
// second exceeds 10: "and" over all lines fails, "or" holds.
it.each<[string, Node, people: string]>([
  ['a macro in an entry condition', { incond: "cperson = '@@maker'" }, 'huangbo'],
  ['a macro without quotes', { incond: 'cperson = @@depname' }, ''],
  ['a field in braces', { incond: 'itotal > {itotal}' }, ''],
  [
    'brackets of a line without a value',
    {
      incondguide: 'guide',
      arrincond: [
        row('itotal', ">'*'", '', { left: '(' }),
        row('itotal', ">'*'", 99999, { and: 'or' }),
        row('itotal', ">'*'", 100, { and: 'or', right: ')' }),
      ],
    },
    'huangbo',
  ],
  [
    'all lines of the record',
    { incondguide: 'guide', inguidetype: 'and', arrincond: [row('iquantity', ">'*'", 10, line)] },
    '',
  ],
  [
    'one line of the record',
    { incondguide: 'guide', inguidetype: 'or', arrincond: [row('iquantity', ">'*'", 10, line)] },
    'huangbo',
  ],
  [
    'a choice by the name that forms show',
    { incondguide: 'guide', arrincond: [row('ctypecode', "='*'", '补充库存')] },
    'huangbo',
  ],
  [
    'a part of its name',
    { incondguide: 'guide', arrincond: [row('ctypecode', "like '%*'", '库存')] },
    'huangbo',
  ],
  [
    'departments by the beginning of their codes',
    { incond: "cdept like '01%' and not cdept like '02%'" },
    'huangbo',
  ],
  ['such names in a text', { incond: "itotal > 5 and ctypecode in ('办公自用', '项目专用')" }, ''],
  ['a department by its name', { pertype: '6', cond: "cdepcode = '采购部'" }, 'hezuo,wufang,zhaolei'],
  [
    'codes between two that nobody has',
    { pertype: '6', cond: "copercode between 'hua' and 'hub'" },
    'huangbo',
  ],
  [
    'colleagues of the submitter, whom the record names',
    { pertype: '6', cond: 'cdepcode = {cdept} and copercode != {cperson}' },
    'huangbo',
  ],
  [
    'heads but for one whom the record may name',
    { pertype: '6', cond: "cposition = 'P02' and copercode != '{cmemo}' and cdepcode = {cdept}" },
    'huangbo',
  ],
  ['settings that are null', { incond: null, editinfo: null } as unknown as Node, 'huangbo'],
  [
    'people under a condition',
    { veryperson: [under('itotal > 20000'), under('itotal > 1', { copercode: 'xumei' })] },
    'xumei',
  ],
  ['a head above the top', { pertype: '4', depzg: 9 }, 'chenhai'],
  [
    'the head of a department that is described',
    { pertype: '4', depzg: '-1', depzgcond: "cdepcode = '@@depcode'" },
    'huangbo',
  ],
  [
    'heads up to a department that is described',
    { pertype: '5', depdeep: 9, depdeepcond: 'cdepcode = @@depcode' },
    'huangbo',
  ],
])('%s', async (_, node, people) => {
  // Publication and submission are checked before the people, because a refusal of either would
  // also leave nobody asked, and the rows that expect nobody would pass for the wrong reason.
  expect(await publish(flowOf(node))).toBe('')
  expect((await commit()).msg).toBe('')
  expect(asked().join()).toBe(people)
})

// A run stores the id of the flow that it began with and reads its graph by that id. A later
// publication adds a flow with the next version, so the open record still waits for its first
// approver although new submissions would go to another.
it('a publication is told which flow it replaces, and records on their way keep theirs', async () => {
  const inUse = async () => (await call('sheji', 'sysrun_getflowdata', { voucherno: 'request' })).inuse
  await publish(flowOf({}))
  await commit()
  const { version = 0, person, running = 0 } = (await inUse()) ?? {}
  expect(person).toBe('沈若溪')
  // Earlier tests leave records on their way, so the exact number is not known here; it is only
  // compared with itself after the second publication.
  expect(running).toBeGreaterThan(0)
  await publish(flowOf({ veryperson: [{ copercode: 'chenhai' }] }))
  expect(await inUse()).toMatchObject({ version: version + 1, running, latest: 1 })
  expect(asked()).toEqual(['huangbo'])
})

// The graph is altered in the database because publication would turn the name into its value or
// refuse it. The condition must then still find a record whose stored value is `stock`.
it('flows that were published with a name in place of a value ask for approval, too', async () => {
  await publish(flowOf({ incond: "ctypecode = 'stock'" }))
  db.run("update flows set graph = replace(graph, 'stock', '补充库存')")
  await commit()
  expect(asked()).toEqual(['huangbo'])
})

// Each row pairs a faulty setting with words from the refusal. The rows differ in what the check
// needs to know: some are wrong by themselves, such as a pass count of 0, others only against the
// people, the fields or the choices that exist, such as a count of 2 where one approver is named.
it.each<[string, Node]>([
  ['职位', { pertype: '3', veryrole: [{ cposcode: 'P99' }] }],
  ['角色', { pertype: '8', verygroup: [] }],
  ['人员', { veryperson: [{ copercode: 'nobody' }] }],
  ['部门条件', { pertype: '7', depfg: '-1' }],
  ['部门条件', { pertype: '5', depdeep: 2, depdeepcond: "nofield = '1'" }],
  ['人员条件', { pertype: '6', spcondguide: 'guide', arrpercond: [] }],
  ['人员条件', { pertype: '6', cond: "copername = '{nofield}'" }],
  ['入口条件', { incond: "itotal > 'many'" }],
  ['“申请类型”的值不会是“生产”，可以是：补充库存', { incond: "ctypecode = '生产'" }],
  [
    '“申请类型”的值都不含“生产”',
    { incondguide: 'guide', arrincond: [row('ctypecode', "like '%*%'", '生产')] },
  ],
  ['“申请人”的值都不含“deng”', { incond: "cperson like 'deng%'" }],
  ['“人员编号”的值都不含“黄”', { pertype: '6', cond: "copercode like '黄%'" }],
  ['转入条件', { prop: 'condition', ifcondguide: 'guide', arrifcond: [row('itotal', ">'*'", '')] }],
  ['表决', { prop: 'work', checkjoin: '1' }],
  ['通过人数', { ipasscount: 0 }],
  ['审批人却只有 1 人', { ipasscount: 2 }],
  ['没有填写“预计金额”的值', { incondguide: 'guide', arrincond: [row('itotal', ">'*'", '')] }],
  [
    '却不能填写',
    { editinfo: [{ ...line, FieldName: 'cspec', ViewName: 'request_lines', Editable: 1, Notnull: 1 }] },
  ],
  ['通过比例', { checkjoin: '1', passtype: 'rate', ipassrate: 0 }],
  ['修改设定', { editinfo: [{ FieldName: 'nofield', IsHead: '是' }] }],
  ['不能修改', { editinfo: [{ FieldName: 'cmemo', FieldTitle: '备注', IsHead: '是', Notnull: '1' }] }],
  [
    '看不到',
    { editinfo: [{ FieldName: 'cmemo', IsHead: '是', Editable: true, Notnull: true, Hidden: true }] },
  ],
  ['WebAPI地址', { prop: 'auto', eventtype: 'callapi', weburl: 'javascript:1' }],
  ['构件', { prop: 'auto', eventtype: 'calldll', assmname: 'a', classname: 'b' }],
  ['自动处理方式', { prop: 'auto', eventtype: 'outflow', weburl: neighbourAt }],
])('a flow is not published over its %s: %j', async (reason, node) => {
  // The name of the step is set after the row's settings are spread, so that each message can be
  // checked for naming the step as well as the reason.
  const message = await publish(flowOf({ ...node, desc: '复核' }))
  expect(message).toContain('复核')
  expect(message).toContain(reason)
})

// These remarks come from sending existing records along the new flow in thought; they do not stop
// the publication. The thresholds are set around the total of 12000: above 1000000 never lets the
// new record through, above -1 always does, and above 11999 just does.
it.each<[string | RegExp, Node]>([
  [/这样的单据不能提交：流程在“.*”之后没有符合条件的分支/, { prop: 'condition', ifcond: 'itotal > 1000000' }],
  ['流程中没有审批节点，单据提交后直接通过', { prop: 'condition', ifcond: 'itotal > -1' }],
  // Each record is that of its writer, and not of whoever publishes.
  ['流程中没有审批节点，单据提交后直接通过', { prop: 'condition', ifcond: "cperson = '@@maker'" }],
  [/这样的单据不能提交：流程节点“复核”没有审批人/, { veryperson: [under('itotal > 1000000')] }],
  ['最近的 20 张单据都不会经过节点“复核”，请核对条件', { incond: 'itotal > 1000000' }],
  ['', { incond: 'itotal > 11999' }],
])('whoever publishes a flow reads "%s" of the records that there are: %j', async (expected, node) => {
  // A plain flow goes first, since remarks are made only on what the flow in use did not already
  // have. Without it, the outcome would depend on what the row before has left published.
  await published(flowOf({}))
  const flow = flowOf({ desc: '复核', ...node })
  // Every text matches an empty string, so an empty expectation is replaced by a pattern that only
  // an empty message meets.
  expect((await published(flow)).msg).toMatch(expected || /^$/)
  // What was so before is no news.
  if (typeof expected === 'string') expect((await published(flow)).msg).toBe('')
})

// With a total of 12000 the branch after the approval is closed. An approver who may write only
// the memo cannot open it, and the publisher is warned. One who may write the total can, and so
// can one who may write the amount of a line, because the form adds the amounts up to the total.
it.each([
  ['cmemo', false],
  ['itotal', true],
  // The form adds it up.
  ['iamount', true],
])(
  'whoever publishes a flow reads that approvers who may write %s can lead it nowhere',
  async (field, may) => {
    // The amount is a field of the lines and needs the name of their table; the other two stand in
    // the head and go without one.
    const [FieldName, IsHead, ViewName] =
      field === 'iamount' ? [field, '否', 'request_lines'] : [field, '是', '']
    const editinfo = [{ FieldName, ViewName, IsHead, Editable: true }]
    const { msg } = await published(flowOf({ editinfo }, { prop: 'condition', ifcond: 'itotal > 1000000' }))
    if (may) expect(msg).not.toContain('不能审批完')
    else expect(msg).toMatch(/这样的单据不能审批完：流程在“审批”之后没有符合条件的分支/)
  },
)

// An unknown value in a condition is only doubted: the count of 1 in the result shows that the
// flow is published all the same. The same word raises no doubt when it is compared with the memo,
// while the department is spelt as it is known.
it('whoever publishes a flow reads which values none of those is that a field offers', async () => {
  const saying = async (incond: string) => {
    const { msg, result } = await published(flowOf({ desc: '复核', incond }), 'order')
    return [msg, result]
  }
  const doubt = expect.stringContaining('节点“复核”的入口条件中，“销售”不是已知的值，请核对') as string
  expect(await saying("cdept = '销售'")).toEqual([doubt, { icount: 1 }])
  expect(await saying("cdept = '销售中心' and cmemo = '销售'")).toEqual(['', { icount: 1 }])
})

it('a flow has a largest size, and so has a step', async () => {
  // The start and the end count, too: 299 steps make 301 nodes, one more than allowed.
  expect(await publish(flowOf(...Array.from({ length: 299 }, () => ({}))))).toContain('最多 300 个节点')
  db.run(
    `insert into people (code, name, department, position, password)
     select 'crowd' || value, '', (select department from people limit 1), 'crowd', ''
     from json_each(?)`,
    JSON.stringify(Array.from({ length: 501 }, (_, index) => index)),
  )
  // People are shared by all tests, and a crowd left behind would change whom later conditions
  // find.
  onTestFinished(() => void db.run("delete from people where position = 'crowd'"))
  const crowd = { pertype: '3', veryrole: [{ cposcode: 'crowd' }] }
  // Whom a position names is known at publication, so 501 people are refused there. The same
  // people as recipients of copies are accepted, and those found by a condition are counted only
  // when a record is submitted.
  expect(await publish(flowOf(crowd))).toContain('有 501 人，最多 500 人')
  expect(await publish(flowOf({ ...crowd, prop: 'cc' }))).toBe('')
  // Only a record tells whom a condition finds.
  expect(await publish(flowOf({ pertype: '6', cond: "cposition = 'crowd'" }))).toBe('')
  expect((await commit()).msg).toContain('有 501 人，最多 500 人')
})

// A timer that is due every millisecond measures the longest time in which nothing else got a
// turn. If the publication ran in one piece, that gap would be nearly as long as the whole; it has
// to stay below half of it. Comparing the two keeps the result independent of how fast the machine
// is.
it('a publication that has much to look up lets others work meanwhile', async () => {
  db.run(
    `insert into people (code, name, department, position, password)
     select 'crowd' || value, 'Person ' || value, (select department from people limit 1), 'crowd', ''
     from json_each(?)`,
    JSON.stringify(Array.from({ length: 10_000 }, (_, index) => index)),
  )
  onTestFinished(() => void db.run("delete from people where position = 'crowd'"))
  const begun = performance.now()
  let [longest, last] = [0, begun]
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 1)
  // With the start and the end these are 300 nodes, the most that a flow may have, and each looks
  // for another name, so that no search can serve two of them.
  const nodes = Array.from({ length: 298 }, (_, index) => ({
    pertype: '6' as const,
    cond: `copername = 'Person ${index}'`,
  }))
  expect(await publish(flowOf(...nodes))).toBe('')
  const whole = performance.now() - begun
  // The timer gets one more turn before it is cleared; otherwise a gap at the very end of the
  // publication would go unmeasured.
  await new Promise((goOn) => setTimeout(goOn, 5))
  clearInterval(timer)
  expect(longest).toBeLessThan(whole / 2)
})

// The copy at n1 looks for lina in a department that is not hers, finds nobody and must not stop
// the record. The two approvals are huangbo's, and the second demands a memo: having agreed at n2
// does not carry him past n3, where he is refused until the memo is filled.
it('a copy finds nobody and is passed over, reminders go out, and required fields are asked for', async () => {
  const rights = [{ FieldName: 'cmemo', IsHead: '是', Editable: true, Notnull: true }]
  const copies = { prop: 'cc', pertype: '6', cond: "copercode = 'lina' and cdepcode = '采购部'" } as const
  expect(await publish(flowOf(copies, {}, { bwx: true, bmobile: true, editinfo: rights }))).toBe('')
  await commit()
  // Who agreed before is asked again where a field must be filled.
  expect((await agree('huangbo', 'n2')).msg).toBe('')
  expect(readFileSync(outboxFile({ dataFolder: server.folder }, 'app'), 'utf8')).toContain('"to":"huangbo"')
  expect((await agree('huangbo', 'n3')).msg).toContain('[备注]没有填写，请打开单据审批')
  db.run("update vo_request set cmemo = '好' where keyid = ?", key)
  expect((await agree('huangbo', 'n3')).msg).toBe('')
})

// The notice belongs to the moment of suspension. It counts the open records that were submitted
// in the form and names a list that still opens it.
it('whoever suspends a form reads who waits for it, and what still leads there', async () => {
  expect(await publish(flowOf({}))).toBe('')
  await commit()
  const formid = 'request'
  const { design = '' } = db.one<{ design: string }>('select design from forms where id = ?', formid) ?? {}
  const save = async (stopuse: number) => {
    const { form, list } = JSON.parse(design) as { form: object; list: unknown }
    const formctl = JSON.stringify({ form: { ...form, stopuse }, list })
    const reply = await call('sheji', 'vue_savedesignmodel', { formid, formctl, btnstatus: [] })
    return (reply as { notice?: string }).notice
  }
  // Saving with 0 puts the form back in use even if an expectation fails on the way; the other
  // tests submit in this very form.
  onTestFinished(() => void save(0))
  const told = await save(1)
  expect(told).toMatch(/^审批中的\d+张单据是在这张表单中提交的/)
  expect(told).toMatch(/；窗体“采购申请列表”仍会打开这张表单/)
  // The entries are evaluated from left to right: suspending a form that is already suspended says
  // nothing, nor does taking it into use again.
  expect([await save(1), await save(0)]).toEqual(['', ''])
})

// A required field that the form does not let the approver fill would hold the record for good.
// Saving such a form warns the designer, and the approver is first refused with the reason; naming
// the field in `unasked` then lets the decision pass without it.
it('a step goes on where its form does not show what it requires, and whoever takes that off the form is told', async () => {
  const memo = { FieldName: 'cmemo', FieldTitle: '备注', IsHead: '是', Editable: true, Notnull: true }
  const formid = 'request'
  const { design = '' } = db.one<{ design: string }>('select design from forms where id = ?', formid) ?? {}
  const save = async (content: string) => {
    const sent = { formid, formctl: content, btnstatus: [] }
    return ((await call('sheji', 'vue_savedesignmodel', sent)) as { notice?: string }).notice
  }
  onTestFinished(async () => void (await save(design)))

  /** The form with other settings for the field; without them, it has no such field. */
  const withMemo = (options?: object, more = {}) =>
    JSON.stringify(JSON.parse(design), (_, value: unknown) => {
      // Only arrays are looked at, because a control can be removed only from the list that holds
      // it. `flatMap` replaces it or, without options, drops it. Entries that name the field but
      // have no type are no controls and stay as they are.
      if (!Array.isArray(value)) return value
      return value.flatMap((one: ControlDescriptor | null) =>
        one?.type && one.field === 'cmemo' ? (options ? { ...one, options, ...more } : []) : one,
      ) as unknown
    })
  // Nobody but the approver writes there.
  expect(await save(withMemo({ breadonly: true }))).toBe('')
  // Both steps demand the memo, so that one task is left for the second half after the first has
  // been decided.
  const step = { desc: '复核', editinfo: [memo] }
  expect(await publish(flowOf(step, step))).toBe('')
  await commit()

  const stop = (reason: string) =>
    `审批流程“采购申请”：节点“复核”的修改设定中，字段[备注]是必填项，窗体上却${reason}`
  expect(await save(withMemo({ disabled: true }))).toBe(stop('不能填写'))
  expect((await agree('huangbo', 'n1')).msg).toContain('窗体上不能填写，请联系设计人员')
  expect(await save(withMemo())).toBe(stop('没有该字段'))
  // Saving the same design again gives no notice, as the field was already missing before.
  expect(await save(withMemo())).toBe('')
  expect((await agree('huangbo', 'n1')).msg).toContain('窗体上没有该字段，请联系设计人员')
  expect((await decide('huangbo', 'n1', { ispass: '1', unasked: 'cmemo' })).msg).toBe('')

  // A script may show what the design hides.
  await save(withMemo({}, { visible: 0, clickevent: 'this.form.headitems.cmemo.visible = 1' }))
  // The field is hidden in both designs. As long as a click script mentions its visibility, the
  // approver might still get to see it and has to fill it; without the script the step asks for it
  // no more.
  expect((await agree('huangbo', 'n2')).msg).toContain('没有填写，请打开单据审批')
  await save(withMemo({}, { visible: 0 }))
  expect((await agree('huangbo', 'n2')).msg).toBe('')
})

// The same requirement is checked against each form of the model, and the original form, which
// shows the memo, is not mentioned. One copy lacks the field and the other hides it, and each gets
// its own wording.
it('whoever publishes a flow reads which forms lack, or hide, what its steps require', async () => {
  const { design = '' } = db.one<{ design: string }>("select design from forms where id = 'request'") ?? {}
  const copy = (id: string, change: (memo: ControlDescriptor) => ControlDescriptor[]) => {
    const changed = JSON.parse(design, (_, value: unknown) =>
      Array.isArray(value)
        ? value.flatMap((one: ControlDescriptor | null) => (one?.field === 'cmemo' ? change(one) : one))
        : value,
    ) as FormFile['design']
    const datasets = [{ kind: 'datamodel', code: 'request', model: 'request' } as const]
    storeFormFile(db, id, { title: id, datasets, design: changed })
    // The copies are detached from the model and read again, so that they are no longer among its
    // forms when later tests publish or save.
    onTestFinished(() => {
      db.run('delete from form_data_sets where form = ?', id)
      rereadForm(db, id)
    })
  }
  copy('短表', () => [])
  copy('外部', (memo) => [{ ...memo, visible: false }])
  const memo = { FieldName: 'cmemo', FieldTitle: '备注', IsHead: '是', Editable: true, Notnull: true }
  const { msg } = await published(flowOf({ desc: '复核', editinfo: [memo] }))
  const field = '节点“复核”的修改设定中，字段[备注]是必填项'
  expect(msg).toBe(`窗体“短表”：${field}，窗体上却没有该字段；窗体“外部”：${field}，审批人却看不到`)
})

// The condition is written with the label, but the published flow holds the value behind it, here
// 1. When the form then gives the same label the value 2, the flow still compares with 1, which no
// record from that form will have any more.
it('whoever gives a choice another value reads that the approval goes on asking for the former one', async () => {
  const formid = 'request'
  const { design = '' } = db.one<{ design: string }>('select design from forms where id = ?', formid) ?? {}
  const save = async (offered?: string) => {
    // With a value, the memo becomes a list with this one choice; without one, the design passes
    // through unchanged, which is how it is restored at the end.
    const formctl = JSON.stringify(JSON.parse(design), (_, value: ControlDescriptor | null) =>
      offered && value?.type && value.field === 'cmemo'
        ? { ...value, type: 'select', options: { options: [{ value: offered, label: '加急' }] } }
        : value,
    )
    const reply = await call('sheji', 'vue_savedesignmodel', { formid, formctl, btnstatus: [] })
    return (reply as { notice?: string }).notice
  }
  onTestFinished(async () => void (await save()))
  await save('1')
  expect(await publish(flowOf({ desc: '复核', incond: "cmemo = '加急'" }))).toBe('')
  const told = '节点“复核”的入口条件无效：“备注”的值不会是“1”，可以是：加急'
  expect(await save('2')).toContain(told)
  const opened = (person: string) =>
    call(person, 'sysrun_getflowdata', { voucherno: 'request', flowview: '0' })
  // The notice is repeated when a designer opens the flow, and kept from people who could not do
  // anything about it.
  expect(await opened('sheji')).toMatchObject({ notice: expect.stringContaining(told) as string })
  expect(await opened('sunyue')).not.toHaveProperty('notice', expect.stringContaining(told))
})

/** From now on the form of requests has other choices for their kind. */
function changeKinds(change: (choices: readonly FieldChoice[]) => FieldChoice[]): void {
  // The change is made in the map of forms that the server reads, not in the database. The form
  // and its inputs are copied, and the former object stays untouched, because it is put back when
  // the test ends.
  const forms = formsOf(db)
  const form = forms.get('request')
  if (!form) throw new Error('The form is missing')
  onTestFinished(() => void forms.set(form.id, form))
  const inputs = form.uses.inputs.map((input) =>
    input.field === 'ctypecode' ? { ...input, choices: change(input.choices ?? []) } : input,
  )
  forms.set(form.id, { ...form, uses: { ...form.uses, inputs } })
}

it('a condition may name a choice that a form has added to those of the model', async () => {
  changeKinds((choices) => [...choices, { code: 'lease', name: '租赁' }])
  // The flow may use the name 租赁 though only the form offers it. The refusal of a misspelt one
  // lists the model's choices first and the added one last.
  expect(await publish(flowOf({ incond: "ctypecode = '租赁'" }))).toBe('')
  expect(await publish(flowOf({ incond: "ctypecode = '租借'" }))).toMatch(
    /可以是：补充库存、办公自用、项目专用、租赁$/,
  )
})

// Names are for reading and values for comparing. After the choice is renamed, the opened flow
// shows the new name and a draft with the old one is refused, but the flow published before goes
// on, as its condition compares with the unchanged value.
it('a condition calls a choice as forms do, and a flow in use goes on after another name', async () => {
  const rows = [row('ctypecode', "='*'", '补充库存'), row('ctypecode', "like '%*%'", '补充')]
  const named = flowOf({ incondguide: 'guide', arrincond: rows })
  expect(await publish(named)).toBe('')
  changeKinds((choices) => choices.map((one) => (one.code === 'stock' ? { ...one, name: '进货' } : one)))
  const { result } = await call('sheji', 'sysrun_getflowdata', { voucherno: 'request', flowview: '0' })
  expect(JSON.stringify(result)).toContain('进货')
  expect(await publish(named)).toContain('“申请类型”的“补充库存”在表单中叫“进货”')
  await commit()
  expect(asked()).toEqual(['huangbo'])
})

/**
 * An automatic step that calls the neighbour and waits for the answer. Tests of calls that nobody
 * waits for spread this and switch `webapiwait` off.
 */
const api = (path: string): Node => ({
  prop: 'auto',
  eventtype: 'callapi',
  weburl: neighbourAt + path,
  webapiwait: true,
})

/** "/slow" answers when the returned function is called. */
function holdAnswer(): () => void {
  // A promise runs its function at once, so `release` is already the real one when this returns;
  // the first value only satisfies the type checker. After the release the promise stays
  // fulfilled, and later requests to "/slow" in the same test are answered without delay.
  let release: (value?: unknown) => void = () => undefined
  held = new Promise((goOn) => (release = goOn))
  return () => release()
}

// Two servers stand behind the approval. The second decision arrives while the answer of "/slow"
// is pending; it has to wait for the first one and then read that the task is done. Two calls in
// all show that neither server was asked twice.
it('who decides again while the second of two servers is asked does not ask the first one again', async () => {
  await publish(flowOf({}, api('/yes'), api('/slow')))
  await commit()
  const release = holdAnswer()
  const first = agree('huangbo', 'n1')
  await expect.poll(() => calls.length).toBe(2)
  const second = agree('huangbo', 'n1')
  // There is nothing to poll for, as the second decision leaves no trace while it waits. The pause
  // gives it time to arrive before the answer is let go.
  await new Promise((goOn) => setTimeout(goOn, 100))
  release()
  expect([(await first).msg, (await second).msg]).toEqual(['', expect.stringContaining('已由黄柏处理')])
  expect(calls).toHaveLength(2)
})

const lina: Node = { veryperson: [{ copercode: 'lina' }] }
/**
 * `ispass` 3 sends the record back to the step named by `backnodeid`, after which the first
 * approver is asked again.
 */
const returnToFirst = (node: string) => decide('lina', node, { ispass: '3', backnodeid: 'n1' })
/**
 * `splice` empties the list as it reads it, so each look shows only the calls made since the last
 * one.
 */
const calledNodes = () => calls.splice(0).map((body) => new URLSearchParams(body).get('nodeid'))

// The steps are n1 approval, n2 component, n3 awaited call, n4 unawaited call, n5 component, n6
// refusing call and n7 lina. The components write a random memo each time they run, which changes
// the content. What counts as already told depends on the submission and on the content that the
// server was told of.
it('tells other servers once of each submission and content, whatever is undone or returned', async () => {
  const component: Node = { prop: 'auto', eventtype: 'calldll', assmname: 'Test', classname: 'Number' }
  const unawaited = { ...api('/yes'), webapiwait: false }
  expect(await publish(flowOf({}, component, api('/yes'), unawaited, component, api('/no'), lina))).toBe('')
  await commit()
  expect((await agree('huangbo', 'n1')).msg).toContain('库存不足')
  // n4 is missing although it comes before n6: a call that nobody waits for is sent only when the
  // decision stands, and this one was undone by the refusal of n6.
  expect(calledNodes()).toEqual(['n3', 'n6'])
  db.run("update flows set graph = replace(graph, '/no', '/yes')")
  const goOn = async () => {
    expect((await agree('huangbo', 'n1')).msg).toBe('')
    // What nobody waits for may still be on its way.
    await new Promise((ready) => setTimeout(ready, 100))
    return calledNodes()
  }
  // n3 has agreed to this content before the decision was undone and is not asked again. n6, which
  // refused, is, and n4 is now told for the first time.
  expect(await goOn()).toEqual(['n6', 'n4'])
  await returnToFirst('n7')
  // Who was waited for has not seen yet what the components wrote.
  expect(await goOn()).toEqual(['n3', 'n6'])
  await returnToFirst('n7')
  db.run("update vo_request set creason = '别的' where keyid = ?", key)
  // A change of the record from outside the flow makes it new content for all three servers. The
  // return before it, where only the components had written, left n4 alone.
  expect(await goOn()).toEqual(['n3', 'n6', 'n4'])
  await decide('lina', 'n7', { ispass: '2' })
  await commit()
  // The record was sent back and submitted anew. That is another submission, so every server is
  // told again though nobody has edited the reason in between.
  expect(await goOn()).toEqual(['n3', 'n6', 'n4'])
})

// The first submission is refused by n2 and undone, but n1 has already heard of it under a number.
// When the record is submitted again it must get that same number, or n1 would know two
// submissions where there is one; and as n1 has agreed, only n2 is asked.
it('a submission that is undone keeps the number by which another server knows it', async () => {
  await publish(flowOf(api('/yes'), api('/no'), {}))
  expect((await commit()).msg).toContain('库存不足')
  const version = new URLSearchParams(calls[0]).get('version')
  db.run("update flows set graph = replace(graph, '/no', '/yes')")
  // Another record is submitted in between, to show that it does not take the number that the
  // undone submission seems to have left free. Both servers are asked about it, which makes the
  // second pair of calls.
  const other = db.one("select keyid from vo_request where cstate = '' and keyid <> ?", key)
  expect((await commit(String(other?.keyid))).msg).toBe('')
  expect(calledNodes()).toEqual(['n1', 'n2', 'n1', 'n2'])
  expect((await commit()).msg).toBe('')
  expect(calledNodes()).toEqual(['n2'])
  // The number is read as a text, since the neighbour got it as a parameter of a form body.
  expect(db.one("select id || '' as id from flow_runs where record_key = ?", key)).toEqual({ id: version })
})

// All three submissions are under way before any is answered, so none can see the stored run of
// another. Their numbers must differ nevertheless, and the waiting must not lead to a repeated
// call.
it('records that are submitted at once are each told once, by numbers of their own', async () => {
  await publish(flowOf(api('/slow'), {}))
  const others = db.all<{ keyid: string }>(
    "select keyid from vo_request where cstate = '' and keyid <> ? limit 2",
    key,
  )
  const release = holdAnswer()
  const submissions = [key, ...others.map(({ keyid }) => keyid)].map((record) => commit(record))
  await expect.poll(() => calls.length).toBe(3)
  release()
  expect((await Promise.all(submissions)).map(({ msg }) => msg)).toEqual(['', '', ''])
  expect(new Set(calls.map((body) => new URLSearchParams(body).get('version'))).size).toBe(3)
  expect(calls).toHaveLength(3)
})

// A batch is checked here in full before any server is asked. After one of the two tasks has been
// refused on its own, the whole batch fails on it, and the neighbour must not have heard of the
// other record either.
it("of a batch that is refused here nobody else is told, and another server's refusal names its record", async () => {
  await publish(flowOf({}, api('/no'), lina))
  const infoOf = (record: string) => {
    const run = db.one<{ id: number }>('select max(id) as id from flow_runs where record_key = ?', record)
    return `request^${record}^n1^${run?.id}^sp^`
  }
  const other = String(db.one("select keyid from vo_request where cstate = '' and keyid <> ?", key)?.keyid)
  for (const record of [key, other]) await commit(record)
  const decideBoth = () =>
    call('huangbo', 'sysrun_flowvery', { info: [key, other].map(infoOf).join(), ispass: '1' })
  const title = db.one('select title from flow_runs where record_key = ?', other)?.title
  expect((await decideBoth()).msg).toContain(`${String(title)}的节点`)
  calls.length = 0
  await call('huangbo', 'sysrun_flowvery', { info: infoOf(key), ispass: '0' })
  expect((await decideBoth()).msg).toContain('已由黄柏处理')
  expect(calls).toEqual([])
})

// The approver's own task waits behind that of the signer and is not ready meanwhile. It must
// still open the record, both while the signer is asked and after they have refused.
it('whoever puts a signer in front can still open the record', async () => {
  await publish(flowOf({}))
  await commit()
  const version = String(db.one('select max(id) as id from flow_runs')?.id)
  const signer = { percode: 'lina', memo: '', cktype: 'pre', verytype: 'all' }
  expect((await call('huangbo', 'sysrun_saveflowcheck', { version, nodeid: 'n1', ...signer })).msg).toBe('')
  const huangbo = { code: 'huangbo', rights: [] }
  expect(hasTask(db, huangbo, { model: 'request', key })).toBe(true)
  await decide('lina', 'n1', { ispass: '0' })
  expect(hasTask(db, huangbo, { model: 'request', key })).toBe(true)
})

// A signer asked with `pre` comes before the approver, whose agreement is then turned down; with
// `cur` and `next` it goes through. In each case the signer's refusal ends the run.
it.each(['pre', 'cur', 'next'])('whoever asks a signer (%s) hears that they have refused', async (cktype) => {
  await publish(flowOf({ veryperson: [{ copercode: 'huangbo' }, { copercode: 'lina' }], ipasscount: 2 }))
  await commit()
  await agree('lina', 'n1')
  const version = String(db.one('select max(id) as id from flow_runs')?.id)
  const signer = { percode: 'xumei', memo: '', cktype, verytype: 'all' }
  await call('huangbo', 'sysrun_saveflowcheck', { version, nodeid: 'n1', ...signer })
  const { msg } = await agree('huangbo', 'n1')
  expect(msg.includes('现在由许梅审批，还没有轮到你')).toBe(cktype === 'pre')
  await decide('xumei', 'n1', { ispass: '0', memo: '还有三袋' })
  const results = db.all(
    "select person from web_messages where address like ? and body like '%被驳回。许梅：还有三袋'",
    `%${key}%`,
  )
  // The submitter and the one who asked the signer are told. Lina has agreed and asked nobody, so
  // she hears nothing: the askers are found by following the signer's task back to whoever added
  // it.
  expect(results.map(({ person }) => person).sort()).toEqual(['dengtao', 'huangbo'])
})

// Each run has its own entry in the list of decisions, the later one first. The state of the
// record is that of its latest run, so an earlier entry shows that it was submitted again and not
// the result of a run that it does not belong to.
it('what somebody has decided on is told apart from what was submitted later', async () => {
  await publish(flowOf({}))
  await commit()
  await decide('huangbo', 'n1', { ispass: '0' })
  const states = async () => {
    const { result } = await call<Record<string, string>[]>('huangbo', 'sysrun_jwspdata', {})
    return result.filter(({ keyid }) => keyid === key).map(({ cstate }) => cstate)
  }
  expect(await states()).toEqual(['驳回'])
  await commit()
  expect(await states()).toEqual(['已重新提交'])
  await agree('huangbo', 'n1')
  expect(await states()).toEqual(['通过', '已重新提交'])
})

// Lina's agreement comes last and completes the vote, but the vote is lost through the earlier
// refusal. The message therefore has to quote the last task that was refused, not the one just
// decided.
it("the submitter reads why a vote was lost, and a colleague's decision settles no other message", async () => {
  await publish(
    flowOf({
      veryperson: [{ copercode: 'huangbo' }, { copercode: 'lina' }],
      checkjoin: '1',
      passtype: 'all',
    }),
  )
  await commit()
  // This message concerns the same record but no task. Settling the reminders of the vote must
  // leave it unread.
  sendMessage(db, new Date(), {
    person: 'lina',
    title: '转发',
    body: '',
    address: `#/show?formid=request&key=${key}`,
  })
  await decide('huangbo', 'n1', { ispass: '0', memo: '太贵' })
  await decide('lina', 'n1', { ispass: '1', memo: '可以' })
  const messages = db.all('select title, body, read from web_messages where address like ?', `%${key}%`)
  expect(messages.find(({ title }) => title === '审批结果')?.body).toContain('被驳回。黄柏：太贵')
  expect(messages.filter(({ read }) => !read).map(({ title }) => title)).toEqual(['转发', '审批结果'])
})

// The return opens a new task at n1 for the same person and run. Only the id of the task tells the
// old page from the new one, so a decision that carries the old id is refused, while one without
// an id goes to the task that waits now.
it('a page that shows an earlier task decides on no later one', async () => {
  await publish(flowOf({}, lina))
  await commit()
  const task = String(db.one('select id from flow_tasks where ready = 1 order by id desc')?.id)
  await agree('huangbo', 'n1')
  await decide('lina', 'n2', { ispass: '3', backnodeid: 'n1', memo: '再核对' })
  const told = db.one("select body from web_messages where person = 'huangbo' order by id desc")
  expect(told?.body).toMatch(/等待你审批。.*退回：再核对$/)
  expect((await decide('huangbo', 'n1', { ispass: '1', task })).msg).toContain('已经回到你这里')
  expect((await agree('huangbo', 'n1')).msg).toBe('')
})

// The content of a record is reduced to one value that is compared to see whether it has changed.
// If the order of the fields or an empty new one counted, a change of the model would make every
// record on its way look edited.
it('a field that a model has just got, or has elsewhere, changes no record', () => {
  const { fields } = findModel(db, 'request')
  const run = { model: 'request', record_key: key, submitter: 'dengtao' } as Run
  const content = () => worldOf(db, run, { now: new Date() }).content()
  const before = content()
  // Undoes both steps on the shared array: reversed again, the new field is back at the end, where
  // `pop` removes it and no other.
  onTestFinished(() => void fields.reverse().pop())
  fields.push({ name: 'new', title: '', type: 'text' })
  fields.reverse()
  expect(content()).toBe(before)
})

// The second step takes its approver from the memo, which is empty at first. As the first approver
// may write there, trial and submission let the record go; his agreement is refused until the memo
// names somebody.
it('a record can set out though an approver has yet to write who comes next', async () => {
  const editinfo = [{ FieldName: 'cmemo', IsHead: '是', Editable: true }]
  const byMemo: Node = { pertype: '6', cond: "copercode = '{cmemo}'" }
  await publish(flowOf({ editinfo }, byMemo))
  const trial = { vo: 'request', key, comtype: '1', formid: 'request', flowtest: '1', userid: 'dengtao' }
  expect((await call('sheji', 'sysrun_flowcommit', trial)).msg).toBe('')
  expect((await commit()).msg).toBe('')
  expect((await agree('huangbo', 'n1')).msg).toContain('没有审批人')
  db.run("update vo_request set cmemo = 'lina' where keyid = ?", key)
  expect((await agree('huangbo', 'n1')).msg).toBe('')
  expect(asked()).toEqual(['huangbo', 'lina'])
  // Now the first step may not write the memo. The record can set out only because the memo still
  // names lina, and once it is emptied the agreement has to fail again.
  await publish(flowOf({}, byMemo))
  await decide('lina', 'n2', { ispass: '2' })
  expect((await commit()).msg).toBe('')
  db.run("update vo_request set cmemo = '' where keyid = ?", key)
  expect((await agree('huangbo', 'n1')).msg).toContain('没有审批人')
})

// The total starts at 12000, so lina is expected. At 4800 her condition, above 5000, no longer
// holds and her coming task goes away; at 6200 it is back. Both happen when the change is saved,
// before anybody decides.
it('what an approver writes shows at once who comes next', async () => {
  const editinfo = [{ FieldName: 'itotal', IsHead: '是', Editable: true }]
  await publish(flowOf({ editinfo }, { ...lina, incond: 'itotal > 5000' }))
  await commit()
  for (const [itotal, people] of [
    [4800, ['huangbo']],
    [6200, ['huangbo', 'lina']],
  ] as const) {
    await call('huangbo', 'sysrun_savevodata', { vo: 'request', head: { keyid: key, itotal } })
    expect(asked()).toEqual(people)
  }
})

// While the answer is pending, the neighbour may already have acted on the agreement. A withdrawal
// or a refusal in this time would contradict it, so both are turned down, and the agreement then
// goes through.
it('nobody withdraws or refuses what another server is being asked about', async () => {
  await publish(flowOf({}, api('/slow'), lina))
  await commit()
  const release = holdAnswer()
  const agreement = agree('huangbo', 'n1')
  await expect.poll(() => calls.length).toBe(1)
  const withdrawal = await call('dengtao', 'sysrun_flowcommit', {
    vo: 'request',
    key,
    comtype: '0',
    formid: 'request',
  })
  const refusal = await decide('huangbo', 'n1', { ispass: '0' })
  for (const { msg } of [withdrawal, refusal]) expect(msg).toContain('正在等待外部服务的答复')
  release()
  expect((await agreement).msg).toBe('')
})

// The answer was given for content that is out of date when it arrives, so it does not count. The
// second request finds the promise already fulfilled and is answered at once; two calls are
// expected.
it('another server is asked again when the record has changed before it answered', async () => {
  await publish(flowOf({}, api('/slow'), lina))
  await commit()
  const release = holdAnswer()
  const decision = agree('huangbo', 'n1')
  await expect.poll(() => calls.length).toBe(1)
  db.run("update vo_request set creason = '别的' where keyid = ?", key)
  release()
  expect((await decision).msg).toBe('')
  expect(calls).toHaveLength(2)
})

// The refusal of an unawaited call does not hold up the approval; it is only written into the log,
// some time later, hence the polling. As the call did not succeed, the next pass through n2
// repeats it: one entry after the first round, two after the second.
it('a call that nobody waited for is made again after a failure, when the record comes by', async () => {
  await publish(flowOf({}, { ...api('/no'), webapiwait: false }, lina))
  await commit()
  for (const count of [1, 2]) {
    expect((await agree('huangbo', 'n1')).msg).toBe('')
    await expect
      .poll(() =>
        db.all(
          "select 1 from flow_log where text like '%库存不足' and run = (select max(id) from flow_runs)",
        ),
      )
      .toHaveLength(count)
    await returnToFirst('n3')
  }
})

// The answer arrives while the database is locked and cannot be noted at once. It must be stored
// when the lock is gone, and lina's step must still be open to a decision.
it('a call that nobody waited for may be answered while another program holds the database', async () => {
  await publish(flowOf({}, { ...api('/slow'), webapiwait: false }, lina))
  await commit()
  const answer = holdAnswer()
  expect((await agree('huangbo', 'n1')).msg).toBe('')
  const release = server.holdDatabase()
  answer()
  await new Promise((goOn) => setTimeout(goOn, 100))
  release()
  await expect.poll(() => told('n2')).toHaveLength(1)
  expect((await decide('lina', 'n3', { ispass: '2' })).msg).toBe('')
})

// Here the approver waits for the answer. An agreement once received has to survive the lock: the
// decision succeeds afterwards, and the single call shows that the neighbour was not asked a
// second time.
it('another server may agree while another program holds the database, and is not asked again', async () => {
  await publish(flowOf({}, api('/slow'), lina))
  await commit()
  const answer = holdAnswer()
  const decision = agree('huangbo', 'n1')
  await expect.poll(() => calls.length).toBe(1)
  const release = server.holdDatabase()
  answer()
  await new Promise((goOn) => setTimeout(goOn, 100))
  release()
  expect((await decision).msg).toBe('')
  expect(calls).toHaveLength(1)
})

// The refusal undoes the whole decision, so the state is again that of a record on which nobody
// has decided. Of the two agreements sent at once when the server is willing, one succeeds and the
// other reads that the task is done; with the refused attempt that makes two calls.
it('an automatic node asks another server, whose refusal undoes the decision', async () => {
  await publish(flowOf({}, api('/no'), { veryperson: [{ copercode: 'lina' }] }))
  await commit()
  expect((await agree('huangbo', 'n1')).msg).toContain('库存不足')
  expect(calls[0]).toContain(`keyid=${key}`)
  const state = () => db.one('select cstate from vo_request where keyid = ?', key)
  expect(state()).toEqual({ cstate: '提交' })
  db.run("update flows set graph = replace(graph, '/no', '/yes')")
  const twice = await Promise.all([agree('huangbo', 'n1'), agree('huangbo', 'n1')])
  expect(twice.map(({ msg }) => msg)).toEqual(['', expect.stringContaining('已由黄柏处理')])
  expect(calls).toHaveLength(2)
  const waiting = 'select person from flow_tasks where ready = 1 and run = (select max(id) from flow_runs)'
  expect(db.one(waiting)).toEqual({ person: 'lina' })
  // What the server did stands under the submitter's name, and is no task that would open the record to them.
  expect(asked()).toEqual(['huangbo', 'dengtao', 'lina'])
  expect(hasTask(db, { code: 'dengtao', rights: [] }, { model: 'request', key })).toBe(false)
})

// The trial reports the step at n2 as well but does not call its server, and the numbers of runs,
// flows and messages stay as they were, like the state of the record.
it('a trial tells the way of a record and leaves nothing behind', async () => {
  const counts = () =>
    db.one(`select (select count(*) from flow_runs) as runs, (select count(*) from flows) as flows,
      (select count(*) from web_messages) as messages, (select cstate from vo_request where keyid = '${key}') as state`)
  const flow = flowOf(
    { bwx: true },
    { prop: 'auto', eventtype: 'callapi', weburl: neighbourAt, webapiwait: true },
  )
  await call('sheji', 'sysrun_saveflowdata', { voucherno: 'request', data: flow })
  const before = counts()
  const trial = { vo: 'request', key, comtype: '1', flowtest: '1', userid: 'dengtao' }
  const { result } = await call<string>('sheji', 'sysrun_flowcommit', trial)
  expect(JSON.parse(result)).toMatchObject({
    passed: true,
    flowdetail: [{ cnodeid: 'n1', copername: '黄柏', igrade: 0, bready: '1' }, { cnodeid: 'n2' }],
  })
  expect([counts(), calls]).toEqual([before, []])
  const { ccode } = db.one<{ ccode: string }>('select ccode from vo_request where keyid = ?', key) ?? {}
  // A trial may also name the record by the number that people see. The times in the two reports
  // differ by the moment of asking and are cut out before comparing.
  const byNumber = await call<string>('sheji', 'sysrun_flowcommit', { ...trial, key: ccode })
  const withoutTime = (way: string) => way.replace(/"ddate":"[^"]*"/g, '')
  expect(withoutTime(byNumber.result)).toBe(withoutTime(result))
  expect((await call('dengtao', 'sysrun_flowcommit', trial)).msg).toContain('应用设计人员')
})

// Only the person who decided can take the decision back, and only while the next step is
// undecided. The record then moves from the second inbox to the first, and the second approver is
// told who is asked now. Once the run is over, nothing can be taken back.
it('the inbox shows what waits, and what was agreed can be taken back until somebody goes on', async () => {
  await publish(flowOf({}, { veryperson: [{ copercode: 'lina' }] }))
  await commit()
  const inbox = async (person: string) => {
    type Work = { main: object[]; children: Record<string, string>[] }
    const { result } = await call<Work>(person, 'sysrun_getmywork', { verytype: 'sp', all: '0' })
    return result.children.filter(({ keyid }) => keyid === key)
  }
  expect(await inbox('huangbo')).toMatchObject([
    { cvoucherno: 'request', cnodeid: 'n1', cdescription: '预计金额：12,000.00', bsign: '0' },
  ])
  await agree('huangbo', 'n1')
  const done = await call<Record<string, string>[]>('huangbo', 'sysrun_jwspdata', {
    page: '1',
    pagesize: '50',
  })
  const { version = '', ...told } = done.result.find(({ keyid }) => keyid === key) ?? {}
  expect(told).toMatchObject({ decided: '通过', cstate: '审批中' })
  expect((await call('lina', 'sysrun_flowgetback', { ver: version })).bsuc).toBe(false)
  expect((await call('huangbo', 'sysrun_flowgetback', { ver: version })).msg).toBe('')
  expect([(await inbox('lina')).length, (await inbox('huangbo')).length]).toEqual([0, 1])
  expect((await agree('lina', 'n2')).msg).toContain('现在由黄柏审批，还没有轮到你')
  await agree('huangbo', 'n1')
  await agree('lina', 'n2')
  expect((await call('huangbo', 'sysrun_flowgetback', { ver: version })).msg).toContain('已经结束')
})

// The former owner keeps an entry in the list of tasks, followed by the new owner within the same
// step. The reminder setting belongs to the step, so it applies to the new owner, too. The person
// of the second step has a task already, but it is not ready and must not show even when
// everything is asked for.
it('a task that is handed over reminds its new owner, and one to come shows in no inbox', async () => {
  await publish(flowOf({ bwx: true }, { veryperson: [{ copercode: 'wufang' }] }))
  await commit()
  const { id } = db.one<{ id: number }>('select id from flow_runs where record_key = ?', key) ?? {}
  await call('huangbo', 'sysrun_saveflowredirect', { version: String(id), nodeid: 'n1', percode: 'liuyang' })
  expect(asked()).toEqual(['huangbo', 'liuyang', 'wufang'])
  expect(readFileSync(outboxFile({ dataFolder: server.folder }, 'app'), 'utf8')).toContain('"to":"liuyang"')
  const { result } = await call<object>('wufang', 'sysrun_getmywork', { verytype: 'sp', all: '1' })
  expect(JSON.stringify(result)).not.toContain(key)
})

// Malformed requests have to end in a readable message, not in an internal error. `constructor` is
// a name that plain objects inherit, so looking the kind up without checking for own keys would
// find something.
it.each([
  ['sysrun_getmywork', { verytype: 'constructor' }, 'verytype 无效'],
  ['sysrun_jwspdata', { bdate: '2026-13-40' }, 'bdate 不是有效的日期'],
  ['sysrun_flowvery', { info: ',', ispass: '1' }, '审批信息不完整'],
  ['sysrun_flowcommit', { vo: 'request', key: '1', comtype: 'x', formid: 'request' }, 'comtype 无效'],
  ['sysrun_saveflowdata', { voucherno: 'request', data: '{"nodeList":[{}],"linkList":[]}' }, '流程格式无效'],
])('%s refuses %j in words', async (name, values, reason) => {
  expect(await call('sheji', name, values)).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining(reason) as string,
  })
})

// The step opens only the quantity. The amount of the line and the total may change with it
// because the form computes them; any other difference refuses the whole save, and the message
// lists what was changed without permission.
it('stores what an approver may change with what the form makes of it, and nothing beside other changes', async () => {
  const quantity = { FieldName: 'iquantity', IsHead: '否', ViewName: 'request_lines', Editable: true }
  expect(await publish(flowOf({ editinfo: [quantity] }))).toBe('')
  await commit()
  type Data = Record<'head' | 'request_lines', [Record<string, unknown>]>
  const loaded = await call<{ data: Data }>('huangbo', 'sysrun_voucherdata', { formid: 'request', key })
  const { head, request_lines: lines } = loaded.result.data
  // As pages send it: numbers may be texts, and what is empty null.
  const changed = { ...lines[0], iquantity: '50', iamount: 500, cmemo: null }
  // `more` is merged into the head and `line` into the row, while anything else replaces top-level
  // values such as the form. Without arguments it sends the permitted change: quantity 50, amount
  // 500 and total 500.
  const save = async ({ more = {}, line = {}, ...rest }: Record<string, object | string>) => {
    const values = { head: { ...head[0], itotal: 500, ...Object(more) }, formid: 'request', bodydel: {} }
    const body = { request_lines: [{ ...changed, ...Object(line) }] }
    return (await call('huangbo', 'sysrun_savevodata', { vo: 'request', ...values, body, ...rest })).msg
  }
  const stored = () =>
    db.one(
      `select itotal, iquantity, iamount, (select count(*) from vb_request_lines where headid = keyid) as lines
       from vo_request join vb_request_lines on headid = keyid where keyid = ? order by linekey`,
      key,
    )
  // Its scripts may write anything.
  const forms = formsOf(db)
  const links = fieldLinks([], { headChange: 'for (const name in this.rates) this.data[name] = 1' })
  const form = forms.get('request')
  if (form) forms.set('quick', { ...form, id: 'quick', uses: { ...form.uses, links } })
  onTestFinished(() => void forms.delete('quick'))
  // In the last row the form of customers is named, which computes nothing for a request, so that
  // the total and the amount count as the approver's own changes.
  const refused: [Parameters<typeof save>[0], string][] = [
    [{ formid: 'quick', more: { creason: '别的' } }, '修改“申请原因”'],
    [{ more: { creason: '别的' }, line: { iprice: 1 } }, '修改“申请原因”、申请明细的“预计单价”'],
    [{ formid: 'customer' }, '修改“预计金额”、申请明细的“预计金额”'],
  ]
  for (const [request, text] of refused) expect(await save(request)).toBe(`没有保存：这一步审批不能${text}`)
  expect(await save({ more: { creason: '别的', zolva_timstamp: '0' } })).toContain('不能覆盖')
  // None of the refused attempts may have stored a part: the total is still 12000, the quantity 5
  // and the amount empty.
  expect(stored()).toEqual({ itotal: 12000, iquantity: 5, iamount: null, lines: 2 })
  expect(await save({})).toBe('')
  expect(stored()).toEqual({ itotal: 500, iquantity: 50, iamount: 500, lines: 2 })

  // It was submitted on a phone, where the form computes nothing, and is changed at the desk.
  if (form)
    forms.set('request', { ...form, uses: { ...form.uses, links: [] } }).set('desk', { ...form, id: 'desk' })
  onTestFinished(() => void (forms.delete('desk') && form && forms.set('request', form)))
  // The save before has given the record a new stamp. With the one that was loaded at first, the
  // next attempts would be refused as overwriting and not for the reason under test.
  const stamp = db.one('select zolva_timstamp from vo_request where keyid = ?', key)
  const more = { ...stamp, itotal: 600 }
  const line = { iquantity: 60, iamount: 600 }
  expect(await save({ more, line })).toContain('预计金额')
  // The same change that was refused in the form without computed fields is accepted in the one
  // that computes them: what counts is the form in which the approver works, not the one used for
  // submitting.
  expect(await save({ formid: 'desk', more, line })).toBe('')
  expect(stored()).toEqual({ itotal: 600, iquantity: 60, iamount: 600, lines: 2 })
})

// The script of the form writes under names that are not known beforehand, so a total of 7 is
// accepted beside the memo. The hidden reason and the number of the record keep their values, and
// the save succeeds without a complaint about them.
it('what a script may write under any name is stored with an approver’s change, hidden fields apart', async () => {
  const forms = formsOf(db)
  const form = forms.get('request')
  if (!form) throw new Error('The form is missing')
  const links = fieldLinks([], { headChange: 'for (const name in this.rates) this.data[name] = 1' })
  forms.set(form.id, { ...form, uses: { ...form.uses, links } })
  onTestFinished(() => void forms.set(form.id, form))
  const editinfo = [
    { FieldName: 'cmemo', IsHead: '是', Editable: true },
    { FieldName: 'creason', IsHead: '是', Hidden: true },
  ]
  await publish(flowOf({ editinfo }))
  await commit()
  const stored = () => db.one('select cmemo, itotal, creason, ccode from vo_request where keyid = ?', key)
  const { creason, ccode } = stored() ?? {}
  const head = { keyid: key, cmemo: '改', itotal: 7, creason: '别的', ccode: 'X' }
  const answer = await call('huangbo', 'sysrun_savevodata', { vo: 'request', formid: 'request', head })
  expect(answer.msg).toBe('')
  expect(stored()).toEqual({ cmemo: '改', itotal: 7, creason, ccode })
})

// An open field in the lines allows rows to be added and removed; an open field in the head alone
// does not. In the refused case the removal must not be carried out either.
it.each([
  ['a body', { IsHead: '否', ViewName: 'request_lines', FieldName: 'iquantity' }, ''],
  ['the head', { IsHead: '是', FieldName: 'itotal' }, '增加申请明细的行，也不能删除申请明细的行'],
])('a step with open fields in %s: rows come and go whole, or not at all', async (_, field, refused) => {
  expect(await publish(flowOf({ editinfo: [{ ...field, Editable: true }] }))).toBe('')
  await commit()
  const rows = () =>
    db.all('select cproduct, iprice from vb_request_lines where headid = ? order by linekey', key)
  const before = rows()
  const { linekey } = db.one('select linekey from vb_request_lines where headid = ?', key) ?? {}
  const added = { cproduct: 'P0104', iprice: 100 }
  const answer = await call('huangbo', 'sysrun_savevodata', {
    vo: 'request',
    formid: 'request',
    head: { keyid: key, itotal: 300 },
    body: { request_lines: [added] },
    bodydel: { request_lines: [{ linekey }] },
  })
  expect(answer.msg).toBe(refused && `没有保存：这一步审批不能${refused}`)
  // The first row is removed and the new one comes last, so what remains is the former second row
  // and the added one.
  expect(rows()).toEqual(refused ? before : [before[1], added])
})

it('a step neither opens nor demands what the model has lost, and goes on hiding it', async () => {
  // The column exists only in the table and not in the model, as with a field that the model once
  // had.
  db.script("alter table vo_request add column cformer text not null default ''")
  onTestFinished(() => db.script('alter table vo_request drop column cformer'))
  const right = { FieldName: 'cformer', IsHead: '是', Editable: true, Notnull: true, Hidden: true }
  await publish(flowOf({ editinfo: [{ FieldName: 'cmemo', IsHead: '是', Editable: true }] }))
  await commit()
  const graph = String(db.one("select graph from flows where model = 'request' order by rowid desc")?.graph)
  // Publication would refuse a right on an unknown field, so it is put into the stored graph. `$&`
  // stands for the text that was found, and the new right follows it as the first of the list.
  db.run(
    'update flows set graph = ? where graph = ?',
    graph.replace('"editinfo":[', `$&${JSON.stringify(right)},`),
    graph,
  )
  type Loaded = { fieldinfo: { head: object[] } }
  const { result } = await call<Loaded>('huangbo', 'sysrun_voucherdata', { formid: 'request', key })
  // The lost field is neither required nor editable though the right says both, for nobody could
  // fill it. It stays among the hidden ones, because its column may still hold what the approver
  // was not to see.
  expect(result.fieldinfo.head).toEqual([{ require: [], hiddenfield: ['cformer'], editable: ['cmemo'] }])
})

// The hidden reason and unit price are missing from the approver's print, while somebody without
// this step gets all three titles. Searching must respect the same limit: a hit for the word in
// the hidden reason would give it away, so the approver finds nothing and the submitter finds the
// record.
it('paper and summaries have nothing that a step hides from its approver', async () => {
  const price = { FieldName: 'iprice', IsHead: '否', ViewName: 'request_lines', Hidden: true }
  const reason = { FieldName: 'creason', IsHead: '是', Hidden: true }
  expect(await publish(flowOf({ editinfo: [reason, price] }))).toBe('')
  await commit()
  const titlesFor = async (person: string) => {
    await call(person, 'sysrun_saveprintvoucherkey', { listkey: 'paper', printkey: key })
    const url = '/plat/doprint?type=voprint&vo=request&cellid=portrait&listkey=paper'
    const { payload } = await server.app.inject({ url, headers: server.signIn(person) })
    return ['预计金额', '申请原因', '预计单价'].filter((title) => payload.includes(`data-text>${title}<`))
  }
  expect(await titlesFor('huangbo')).toEqual(['预计金额'])
  expect(await titlesFor('chenhai')).toHaveLength(3)

  db.run("update vo_request set creason = '并购' where keyid = ?", key)
  const found = async (person: string, list: string) => {
    const { result } = await call<object[]>(person, list, { pagenum: '1', filter: { des: '并购' } })
    return result.length
  }
  expect(await found('huangbo', 'sysrun_mywork')).toBe(0)
  expect(await found('dengtao', 'sysrun_myapply')).toBe(1)
})

it.each([
  // The contract names the total, and no reason.
  ['creason', '', true, true],
  ['itotal', '', false, false],
  ['iprice', 'request_lines', true, false],
])('no approver makes a document that shows what their step hides: %s', async (field, body, head, lines) => {
  // The templates are those of the running company, so the two added here are taken out again at
  // the end. They share one file; the second also fills a column with the unit price.
  const templates = companyOf(db).documentTemplates as Map<string, DocumentTemplate>
  const template = { model: 'request', file: 'doc/samples/contract.txt', tables: [] }
  const column = { itable: 1, cbodytitle: 'request_lines', cfield: 'iprice', icol: 1 }
  templates.set('head', template).set('lines', { ...template, tables: [column] })
  onTestFinished(() => void (templates.delete('head') && templates.delete('lines')))
  const right = { FieldName: field, ViewName: body, IsHead: body ? '否' : '是', Hidden: true }
  expect(await publish(flowOf({ editinfo: [right] }))).toBe('')
  await commit()
  const build = async (person: string, tempid: string) =>
    (await call(person, 'sysrun_builddoc', { keyid: key, tempid, path: '' })).bsuc
  // A document is withheld only if it would show the hidden field. Hiding the reason stops
  // neither, hiding the total stops both, as the shared file names it, and hiding the unit price
  // stops only the one with the column.
  expect([await build('huangbo', 'head'), await build('huangbo', 'lines')]).toEqual([head, lines])
  expect(await build('dengtao', 'lines')).toBe(true)
})

// The stamp is read before lina saves, as if both had the page open by then. It is outdated for
// both of them afterwards, and her own change is no exception.
it('nobody decides on content that has changed since it was shown', async () => {
  const editinfo = [{ FieldName: 'itotal', IsHead: '是', Editable: true }]
  const veryperson = [{ copercode: 'huangbo' }, { copercode: 'lina' }]
  await publish(flowOf({ editinfo, veryperson, checkjoin: '1', passtype: 'all' }))
  await commit()
  const shown = String(db.one('select zolva_timstamp from vo_request where keyid = ?', key)?.zolva_timstamp)
  const save = { vo: 'request', head: { keyid: key, itotal: 1 } }
  expect((await call('lina', 'sysrun_savevodata', save)).msg).toBe('')
  expect((await agree('huangbo', 'n1', shown)).msg).toMatch(/^数据已由李娜娜于 .* 修改，操作没有进行/)
  // A decision that was held up comes after a change of the same person.
  expect((await agree('lina', 'n1', shown)).msg).toContain('操作没有进行')
  // Lists show no content.
  expect((await agree('lina', 'n1')).msg).toBe('')
  expect((await agree('huangbo', 'n1')).msg).toBe('')

  // The same comparison guards the audit of records that have no run, here a customer whose stamp
  // is set directly in the table.
  const audit = { vo: 'customer', key: 'customer-1', vtype: '1', zolva_timstamp: '0' }
  db.run(
    "update vo_customer set zolva_timstamp = '1 2026-03-02T00:00:00.000Z lina' where keyid = 'customer-1'",
  )
  expect((await call('zhangwei', 'sysrun_vouchervery', audit)).msg).toContain('数据已由李娜娜')
})

// The change after his agreement makes huangbo vote again. The reason must be stored as a piece of
// its own within the message and not only inside a finished sentence, so that it can be shown in
// the reader's language.
it('voters who are asked again read why in their language', async () => {
  const editinfo = [{ FieldName: 'itotal', IsHead: '是', Editable: true }]
  const veryperson = [{ copercode: 'huangbo' }, { copercode: 'lina' }]
  await publish(flowOf({ editinfo, veryperson, checkjoin: '1', passtype: 'all' }))
  await commit()
  await agree('huangbo', 'n1')
  await call('lina', 'sysrun_savevodata', { vo: 'request', head: { keyid: key, itotal: 1 } })
  await agree('lina', 'n1')
  const told = db.one("select said from web_messages where person = 'huangbo' order by id desc")
  expect(JSON.parse(String(told?.said))).toContainEqual(
    expect.objectContaining({ parts: [expect.anything(), '单据已修改，请重新审批'] }),
  )
})

// A designer who opens the quantity has to know that the amount of the line and the total change
// with it, while the memo and the drawing lead to no other field.
it('designers read what forms may change with a field, and which fields none shows', async () => {
  type Field = Record<'FieldName' | 'ViewName', string> & { Following: string[]; Absent: boolean }
  const answer = await server.ask('sysrun_getvofields', { voucherno: 'order' }, server.signIn('sheji'))
  const fields = answer.json<Field[]>()
  // Names may occur in the head as well as in the lines; asking for a `ViewName` picks the one in
  // the lines.
  const of = (name: string) => fields.find(({ FieldName, ViewName }) => ViewName && FieldName === name)
  expect(of('iquantity')?.Following).toEqual(expect.arrayContaining(['order_lines.iamount', 'itotal']))
  expect([of('cmemo'), of('cdrawing')]).toMatchObject([{ Following: [] }, { Following: [] }])
  expect(fields.filter(({ Absent }) => Absent).map(({ FieldName }) => FieldName)).toEqual([
    'ireceived',
    'csales',
  ])
})

// Each choice pairs the stored value with what people read. They may be equal, as for a department
// kept by its name, or differ, as for a yes-or-no field that holds 0. People who do not design are
// refused the list.
it.each([
  ['request', 'ctypecode', { code: 'stock', name: '补充库存' }],
  ['customer', 'bactive', { code: '0', name: '否' }],
  ['request', 'cdept', { code: '采购部', name: '采购部' }],
  ['order', 'ccustomer', expect.objectContaining({ code: 'C0003' })],
])('conditions on %s.%s offer what records hold', async (vo, field, choice) => {
  const ask = (person: string) =>
    server.ask('sysrun_getvofieldenum', { vo, field, held: '1' }, server.signIn(person))
  expect((await ask('sheji')).json()).toContainEqual(choice)
  expect((await ask('sunyue')).json()).toMatchObject({ bsuc: false })
})
