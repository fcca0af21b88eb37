/*
 * Runs flows against a demo company whose people can disappear between publishing, submitting and
 * deciding, and checks who is then asked, told, refused or allowed to open a record. A test
 * usually publishes a chain of nodes, submits one request, changes the staff and looks at the
 * server's answers, at stored tasks, messages or slips. The moment of leaving matters: before the
 * submission it shapes the steps, afterwards it strands a task that already has a name on it. One
 * server and one database serve the whole run, so queries are narrowed by run or record key.
 */
import { afterAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { findModel } from '../company/company'
import { demoCompany } from '../demo'
import { formsOf } from '../rights/stored-forms'
import { renewStaff } from '../setup/renew'
import { slipsIn } from '../setup/slips'
import { startTestServer } from '../testing'
import type { Flow } from './flow'
import { publishFlow } from './runs'

/** People leave the company while flows name them and records wait for them. */

const staff = structuredClone(demoCompany.staff)
/**
 * The server gets this very object, and leave() puts new lists into it. The clone keeps
 * demoCompany whole, from which those lists are taken again.
 */
const server = startTestServer({}, {}, { ...demoCompany, staff })
const { db, cipher } = server
afterAll(server.stop)

/**
 * The calls answer in different shapes: a save is read for its KeyID, the steps of a run are read
 * as rows. An empty msg means that the call went through.
 */
interface Answer {
  msg: string
  result: Record<string, string>[] & { KeyID: string }
}

async function call(person: string, name: string, values: Record<string, string>): Promise<Answer> {
  return (await server.ask(name, values, server.signIn(person))).json()
}

/** A start with files that have these people, and the departments that are still needed, no more. */
function leave(...codes: string[]): void {
  // Filters the full demo list and not the present one, so leavers don't add up: leave('a') and
  // then leave('b') brings a back. Without codes everybody returns, with the posts they had at
  // first.
  staff.people = demoCompany.staff.people.filter(({ code }) => !codes.includes(code))
  staff.departments = demoCompany.staff.departments.filter(
    ({ code }) => code !== '0202' || !codes.includes('luobin'),
  )
  renewStaff(db)
}
beforeEach(() => {
  // Staff changes outlast a test, so the next one has to begin with everybody back.
  leave()
})

/** Each node asks or tells the people of its data. */
function publish(...nodes: { prop?: 'approval' | 'cc'; [setting: string]: unknown }[]): void {
  // What a caller gives besides prop becomes the node's data. Start and end are put around the
  // nodes, so the first one given is always n1: two nodes make n0 to n3, with the links n0-n1,
  // n1-n2 and n2-n3.
  const metas = [{ prop: 'start' }, ...nodes, { prop: 'end' }].map(({ prop = 'approval', ...data }) => ({
    prop,
    desc: '审批',
    data,
  }))
  const flow = {
    nodeList: metas.map((meta, place) => ({ id: `n${place}`, meta })),
    linkList: metas.slice(1).map((_, place) => ({ startId: `n${place}`, endId: `n${place + 1}` })),
  } as unknown as Flow
  publishFlow(db, findModel(db, 'request'), flow, new Date())
}

/** A record that somebody has submitted, with the number of its flow. */
async function submit(): Promise<{ key: string; version: string; msg: string }> {
  // The total is above the 5000 that a condition below compares with, so a step for smaller
  // amounts is left out at first.
  const head = { keyid: '', ddate: '2026/03/02', cperson: '邓涛', itotal: 12000 }
  const body = { request_lines: [{ cproduct: 'P0102' }] }
  const [sentHead, sentBody] = [head, body].map((part) => JSON.stringify(part)) as [string, string]
  const saved = await call('dengtao', 'sysrun_savevodata', { vo: 'request', head: sentHead, body: sentBody })
  const key = saved.result.KeyID
  const { msg } = await call('dengtao', 'sysrun_flowcommit', {
    ...{ vo: 'request', key, comtype: '1', formid: 'request' },
  })
  // The highest number belongs to the run just made. Where a commit made none, this is an earlier
  // run or nothing, so a test of a refusal should read msg alone.
  return { key, version: String(db.one('select max(id) as id from flow_runs')?.id), msg }
}

/**
 * Takes in steps that are still ahead, too. Within a step people come by code, so expected lists
 * have to be in that order.
 */
const peopleOf = (version: string) =>
  db
    .all<{ person: string }>('select person from flow_tasks where run = ? order by grade, person', version)
    .map(({ person }) => person)

const buyers = { pertype: '6', cond: "cdepcode = '采购部'" }

// A row holds the node's data, who leaves, and who should remain. In the rows about heads somebody
// else is expected in the leaver's place, not an empty step.
it.each<[string, Record<string, unknown>, leaver: string, others: string[]]>([
  ['a condition on people', buyers, 'wufang', ['hezuo', 'zhaolei']],
  ['copies', { prop: 'cc', ...buyers }, 'wufang', ['hezuo', 'zhaolei']],
  ['names', { pertype: '2', veryperson: [{ copercode: 'lina' }, { copercode: 'hejun' }] }, 'lina', ['hejun']],
  ['the head', { pertype: '4', depzg: 1 }, 'huangbo', ['chenhai']],
  ['all heads', { pertype: '5', depdeep: 3 }, 'huangbo', ['chenhai']],
])('a step by %s asks those who are still there', async (_, data, leaver, others) => {
  // The flow is published while the leaver is still there, and the record is submitted only
  // afterwards: the steps must be worked out from the staff as it is then.
  publish(data)
  leave(leaver)
  const { version, msg } = await submit()
  expect([msg, peopleOf(version)]).toEqual(['', others])
})

it('a submission that only somebody who has left could decide on is refused', async () => {
  // Whatever somebody on the way may write.
  const editinfo = [{ FieldName: 'cmemo', IsHead: '是', Editable: true }]
  // The first approver may change cmemo, so the way ahead is not settled yet. The second node has
  // no condition on the record, though, so no change could avoid it, and the submission is refused
  // at once.
  publish({ pertype: '1', editinfo }, { pertype: '6', cond: "copercode = 'wufang'" })
  leave('wufang')
  expect((await submit()).msg).toContain('没有审批人')
})

it('an approver whose change leads to nobody reads so beside the steps', async () => {
  const editinfo = [{ FieldName: 'itotal', IsHead: '是', Editable: true }]
  // With 12000 the step is passed over and the submission succeeds. The approver's 4800 meets the
  // condition, and the step then finds nobody.
  const vacant = { pertype: '6', cond: "copercode = 'wufang'", incond: 'itotal < 5000' }
  publish({ pertype: '2', veryperson: [{ copercode: 'lina' }], editinfo }, vacant)
  leave('wufang')
  const { key, version } = await submit()
  const head = JSON.stringify({ keyid: key, itotal: 4800 })
  // The change itself is accepted; the missing approver shows only in the steps asked for next.
  expect((await call('lina', 'sysrun_savevodata', { vo: 'request', head })).msg).toBe('')
  const steps = await call('lina', 'sysrun_getapprove', { vo: 'request', version })
  expect(JSON.stringify(steps)).toContain('没有审批人')
})

it('what waits for somebody who has left is named by the start, and handed over by others', async () => {
  publish(
    { pertype: '2', veryperson: [{ copercode: 'hejun' }] },
    { pertype: '2', veryperson: [{ copercode: 'huangbo' }, { copercode: 'zhaolei' }], checkjoin: '1' },
  )
  const { key, version } = await submit()
  // Model, key, node and run, joined by "^". The node must be the one where the person's task
  // waits.
  const info = `request^${key}^n1^${version}^sp^`
  await call('hejun', 'sysrun_flowvery', { info, ispass: '1', memo: '' })
  // percode is who takes over, veryoper whose task is given away.
  const handOver = async (person: string, percode: string, veryoper = 'huangbo') =>
    (await call(person, 'sysrun_saveflowredirect', { version, nodeid: 'n2', percode, veryoper })).msg
  // Even an administrator can't take a task from somebody who is still there.
  expect(await handOver('admin', 'lina')).toContain('没有离职')
  expect(slipsIn(db).join()).not.toContain('huangbo')

  // The second one has no task here, but is gone as well so that handing over to them can be
  // refused below.
  leave('huangbo', 'lina')
  const title = String(db.one('select title from flow_runs where id = ?', version)?.title)
  expect(slipsIn(db)).toContainEqual(expect.stringMatching(`黄柏 \\(huangbo\\).*${title}`))
  const urging = { veryoper: 'huangbo', key, version, nodeid: 'n2', voucherno: 'request', level: 'm' }
  expect((await call('dengtao', 'saveflowmsg', { ...urging, msg: cipher.encode('急') })).msg).toContain(
    '黄柏已离职',
  )
  // Whose tasks a person may hand over, by the rows marked for it. It has to agree with what the
  // calls below allow: nothing for the submitter, the leaver's task for the approver of the step
  // before.
  const offered = async (person: string) => {
    const { result } = await call(person, 'sysrun_getapprove', { vo: 'request', version })
    return result.filter(({ bredirect }) => bredirect === '1').map(({ copercode }) => copercode)
  }
  expect([await offered('dengtao'), await offered('hejun')]).toEqual([[], ['huangbo']])
  expect(await handOver('dengtao', 'wufang')).toContain('只有管理员')
  expect(await handOver('hejun', 'lina')).toBe('李娜娜已离职，请从所选人员中去掉')
  expect(await handOver('hejun', 'wufang')).toBe('')
  // Once somebody present holds the task, the start has nothing left to say about this run.
  expect(slipsIn(db).join()).not.toContain(title)
  expect(
    db.all('select person from flow_tasks where run = ? and ready = 1 order by person', version),
  ).toEqual([{ person: 'wufang' }, { person: 'zhaolei' }])
})

it('a decision goes on naming the post in which it was made', async () => {
  const [first, second] = ['hejun', 'zhaolei']
  publish(...[first, second].map((copercode) => ({ pertype: '2', veryperson: [{ copercode }] })))
  const { key, version } = await submit()
  await call(first, 'sysrun_flowvery', { info: `request^${key}^n1^${version}^sp^`, ispass: '1', memo: '' })
  // Everybody gets the same new post after the first decision and before the second. So the first
  // row must show the old post and the second the new one.
  staff.people = staff.people.map((person) => ({ ...person, position: 'P09' }))
  renewStaff(db)
  const { result } = await call('dengtao', 'sysrun_getapprove', { vo: 'request', version })
  expect(result.map(({ cposname }) => cposname)).toEqual(['销售主管', '人事专员'])
})

it('whoever takes over from a signer who has left reads their question, and the post that they had', async () => {
  publish({ pertype: '2', veryperson: [{ copercode: 'hejun' }] })
  const { key, version } = await submit()
  const task = { version, nodeid: 'n1' }
  const asked = { ...task, percode: 'huangbo', memo: '价格合适吗', cktype: 'cur', verytype: 'all' }
  expect((await call('hejun', 'sysrun_saveflowcheck', asked)).msg).toBe('')
  leave('huangbo')
  const given = { ...task, veryoper: 'huangbo', percode: 'wufang' }
  expect((await call('hejun', 'sysrun_saveflowredirect', given)).msg).toBe('')
  // The new signer has to learn the question from this message, so its end is compared: first the
  // question, then who passed it on.
  const told = db.one(
    'select body from web_messages where person = ? and address like ?',
    'wufang',
    `%${key}%`,
  )
  expect(told?.body).toMatch(/：价格合适吗；何俊转审$/)

  // The signer comes back and gets another post. Looking them up in the staff would now give the
  // new one, so the old post can only come from what was stored with the task.
  leave()
  staff.people = staff.people.map((person) => ({ ...person, position: 'P09' }))
  renewStaff(db)
  const { result } = await call('dengtao', 'sysrun_getapprove', { vo: 'request', version })
  const posts = result.map(({ copercode, cposname }) => [copercode, cposname])
  expect(posts).toContainEqual(['huangbo', '部门经理'])
})

/** The form shows people their own records alone. */
function showOwnRecords(): void {
  const form = formsOf(db).get('request') ?? { limits: undefined }
  const { limits } = form
  // Changes the form in place and keeps its other limits. Later tests would meet the same form, so
  // the old limits are put back even when a test fails.
  Object.assign(form, { limits: { ...limits, records: new Map([['request', { makers: 'self' }]]) } })
  onTestFinished(() => void Object.assign(form, { limits }))
}

it('administrators open what waits for somebody who has left, also where a form shows people their own records', async () => {
  publish({ pertype: '2', veryperson: [{ copercode: 'huangbo' }] })
  const { key, version } = await submit()
  showOwnRecords()
  // Tells separately whether the record and its steps open, since both have to follow the same
  // rule.
  const mayOpen = async (person: string) => {
    const record = await call(person, 'sysrun_voucherdata', { formid: 'request', key })
    const course = await call(person, 'sysrun_getapprove', { vo: 'request', version })
    return [record, course].map(({ msg }) => msg === '')
  }
  expect(await mayOpen('admin')).toEqual([false, false])
  leave('huangbo')
  expect([await mayOpen('admin'), await mayOpen('hejun')]).toEqual([
    [true, true],
    [false, false],
  ])
  const handOver = { version, nodeid: 'n1', percode: 'wufang', veryoper: 'huangbo' }
  expect((await call('admin', 'sysrun_saveflowredirect', handOver)).msg).toBe('')
  // The page shows then who has it.
  expect(await mayOpen('admin')).toEqual([true, true])
})

it('administrators see to records that only somebody saw who has left', async () => {
  publish({ pertype: '2', veryperson: [{ copercode: 'huangbo' }] })
  const { key } = await submit()
  showOwnRecords()
  const opens = async (person: string) =>
    (await call(person, 'sysrun_voucherdata', { formid: 'request', key })).msg === ''
  expect([await opens('dengtao'), await opens('admin'), await opens('hejun')]).toEqual([true, false, false])
  leave('dengtao')
  expect([await opens('admin'), await opens('hejun')]).toEqual([true, false])
  leave()
  // The maker is back, so the administrator's access ends: it hangs on the staff as it is now.
  expect(await opens('admin')).toBe(false)
  // As in records that the company began with.
  db.run("update vo_request set zolva_maker = '' where keyid = ?", key)
  expect([await opens('admin'), await opens('hejun')]).toEqual([true, false])
})

it('a record goes on to whom its flow named when it set out, though it names nobody any more', async () => {
  publish(
    { pertype: '2', veryperson: [{ copercode: 'hejun' }] },
    { pertype: '6', cond: "copercode = 'wufang'" },
  )
  const { key, version } = await submit()
  // Here the leaver goes after the submission. The condition would find nobody now, so their task
  // must come from the steps planned when the record set out.
  leave('wufang')
  const info = `request^${key}^n1^${version}^sp^`
  expect((await call('hejun', 'sysrun_flowvery', { info, ispass: '1', memo: '' })).msg).toBe('')
  expect(peopleOf(version)).toEqual(['hejun', 'wufang'])
})

it('whoever brings a record before somebody who has left reads that it has to be handed over', async () => {
  // The second node falls to the submitter, who is gone by the time the first approval brings the
  // record there.
  publish({ pertype: '2', veryperson: [{ copercode: 'hejun' }] }, { pertype: '1' })
  const { key, version } = await submit()
  leave('dengtao')
  const info = `request^${key}^n1^${version}^sp^`
  expect((await call('hejun', 'sysrun_flowvery', { info, ispass: '1', memo: '' })).msg).toBe('')
  const told = db.one("select body from web_messages where person = 'hejun' order by id desc")
  expect(told?.body).toContain('等待邓涛审批，但此人已离职')
})

// Only a refusal leaves something for the submitter to do, so only then does the approver get a
// message and the start a slip. The list of told parts serves for both checks.
it.each<[ispass: string, told: string[]]>([
  ['1', []],
  ['0', ['被驳回，但提交人邓涛已离职']],
])(
  'nobody writes to a submitter who has left, and who refuses the record reads it (%s)',
  async (ispass, told) => {
    publish({ pertype: '2', veryperson: [{ copercode: 'hejun' }] })
    const { key, version } = await submit()
    leave('dengtao')
    const info = `request^${key}^n1^${version}^sp^`
    expect((await call('hejun', 'sysrun_flowvery', { info, ispass, memo: '' })).msg).toBe('')
    const about =
      "select body from web_messages where person = ? and instr(address, ?) and title = '审批结果'"
    expect(db.all(about, 'dengtao', key)).toEqual([])
    expect(db.all(about, 'hejun', key)).toEqual(
      told.map((part) => ({ body: expect.stringContaining(part) as string })),
    )
    const { title } = db.one('select title from flow_runs where id = ?', version) ?? {}
    expect(slipsIn(db).some((line) => line.includes(`${title} (邓涛)`))).toBe(told.length > 0)
  },
)

it('somebody who has left holds no form, gets no message, and leaves no empty department to choose', async () => {
  const departments = async () =>
    JSON.stringify((await call('dengtao', 'sysrun_getdeptreejson', {})).result).includes('南岭仓储部')
  await call('linfan', 'sysrun_editform', { formid: 'request' })
  expect([(await call('sheji', 'sysrun_editform', { formid: 'request' })).msg, await departments()]).toEqual([
    '林帆正在编辑这张表单',
    true,
  ])
  // One of them holds the form, the other's leaving takes the department out of the staff files,
  // as leave() does it.
  leave('linfan', 'luobin')
  expect([(await call('sheji', 'sysrun_editform', { formid: 'request' })).msg, await departments()]).toEqual([
    '',
    false,
  ])
  const message = { usercode: 'linfan', msg: '你好' }
  expect((await call('sheji', 'SendWxMessage', message)).msg).toContain('不存在')
})
