/*
 * Drives the approval of records through the server's named actions, from submission over
 * decisions to withdrawal or deletion, and checks both the replies and the rows in the database.
 * One server with one database serves all tests, so what one test stores is still there for the
 * next. Before each test a new purchase request is saved, and `key` leads the helpers to it. Tests
 * that alter forms or the request model put them back when they finish. Audits, superiors and the
 * people search follow, then flows built by hand, whose publishing changes the steps that a later
 * submission meets.
 */
import { afterAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { withdrawnState } from '../../common/flow/way'
import { findModel } from '../company/company'
import type { ServerAction } from '../company/company'
import { departmentOf } from '../company/colleagues'
import { countWritten, megabyte, writtenDaily } from '../core/quota'
import { demoCompany } from '../demo'
import { shownLog } from '../records/log'
import { readLimit } from '../rights/limits'
import { formsOf, type Form } from '../rights/stored-forms'
import { startTestServer } from '../testing'
import { superiorsOf } from './approvers'
import { knownPeople } from './decisions'
import { checkFlow } from './check'
import type { Flow, FlowNode } from './flow'
import { mostWrittenMegabytes, publishFlow } from './runs'

const server = startTestServer()
/**
 * The tests count on this being the same Map that the server reads while it answers: an entry set
 * here governs the next request. Whoever changes it must therefore restore its content and not
 * replace the Map.
 */
const forms = formsOf(server.db)
const { db, cipher, ask } = server
afterAll(server.stop)

/**
 * One shape for the replies of many actions, so `result` is typed as a list and as an object at
 * once. This is a claim to the type checker alone: `json()` checks nothing, and a field that an
 * action doesn't send is undefined at run time.
 */
interface Answer {
  bsuc: boolean
  success?: boolean
  msg: string
  result: Record<string, string>[] & {
    KeyID: string
    data: { head: Record<string, string>[] }
    count: number
    approveset: object
    fieldinfo: object
    ended?: string
  }
  result1: Record<string, string>[] & Record<string, string>
}

const sessions = new Map<string, { token: string }>()

/**
 * Signs a person in at the first call and keeps the session for later ones. Nothing is awaited
 * between looking the session up and storing it, so calls that `Promise.all` starts together for
 * one person share one session.
 */
async function call(person: string, name: string, values: Record<string, unknown>): Promise<Answer> {
  const session = sessions.get(person) ?? server.signIn(person)
  sessions.set(person, session)
  return (await ask(name, values, session)).json()
}

/**
 * Opening a record is more than reading it. When an approver loads it, the message that led there
 * turns from unread to read, so a test that checks for unread messages must do so before this
 * call.
 */
const load = (person: string) => call(person, 'sysrun_voucherdata', { formid: 'request', key })
const state = () => db.one('select cstate, cmemo from vo_request where keyid = ?', key)
/**
 * The address of a message contains the key of its record. Filtering by it keeps out what the same
 * people received for the records of other tests.
 */
const messages = (person: string) =>
  db
    .all<{ title: string }>(
      'select title from web_messages where person = ? and address like ?',
      person,
      `%${key}%`,
    )
    .map(({ title }) => title)

/**
 * `comtype` chooses the direction: '1' submits the record, '0' takes the submission back. The rest
 * is the same for both.
 */
const commit = (person: string, comtype: string) =>
  call(person, 'sysrun_flowcommit', {
    vo: 'request',
    key,
    comtype,
    formid: 'request',
    flowtest: '0',
    urgent: '0',
  })

const signature = 'data:image/png;base64,AA=='

/**
 * Decides in the newest run of the record, so after a new submission it can't be used to answer
 * the former one. The action takes its target as one string with six parts: for the step `head` of
 * run 7 that is `request^<key>^head^7^sp^`, with nothing after the last sign because only the step
 * `director` gets a signature here. An `ispass` of '2' goes to an action of its own. `more` is
 * spread last and can so replace the memo.
 */
async function decide(person: string, node: string, ispass: string, more: Record<string, string> = {}) {
  const [run] = db.all<{ id: number }>('select id from flow_runs where record_key = ? order by id desc', key)
  const signed = node === 'director' ? cipher.encode(signature) : ''
  const info = `request^${key}^${node}^${run?.id}^sp^${signed}`
  return call(person, ispass === '2' ? 'sysrun_backveryvoucher' : 'sysrun_flowvery', {
    info,
    ispass,
    memo: '好',
    ...more,
  })
}

/** What a list of a person's own things says about the record, whoever else the caller names. */
async function ownList(person: string, typeid: string) {
  // The call names somebody else in `sys_person`, and the tests still expect the things of the
  // person who is signed in. Tasks carry the key in `cvoucherid`, messages within their address,
  // hence the two ways to match a row.
  const answer = await call(person, 'sysrun_getvolistdata', { typeid, limit: '500', sys_person: 'chenhai' })
  const { data } = answer as unknown as { data: Record<string, string>[] }
  return data.filter((row) => row.cvoucherid === key || row.address?.includes(key))
}

let key = ''
// An empty `keyid` asks for a new record, and the server answers with the key that it has given.
// The body needs a line, because a request without details is refused. The total of 12000 matters
// further down, where conditions compare it with 5000 and 20000.
beforeEach(async () => {
  const head = { keyid: '', ddate: '2026/03/02', cperson: '邓涛', itotal: 12000 }
  const body = { request_lines: [{ cproduct: 'P0102' }] }
  const saved = await call('dengtao', 'sysrun_savevodata', { vo: 'request', head, body, bodydel: {} })
  key = saved.result.KeyID
})

it('goes from its submitter over two approvers to its end', async () => {
  expect(await commit('dengtao', '1')).toMatchObject({ bsuc: true })
  expect((await commit('dengtao', '1')).msg).toContain('不能再提交')
  expect(state()).toMatchObject({ cstate: '提交' })
  expect(messages('huangbo')).toEqual(['待办审批'])

  // Somebody for whom no task is waiting gets null in the place of the task, even the submitter.
  expect((await load('dengtao')).result1).toBeNull()
  expect(await ownList('huangbo', 'my_message_list')).toMatchObject([{ title: '待办审批', cread: '未读' }])
  expect(await ownList('huangbo', 'my_task_list')).toMatchObject([{ cvoucherid: key, cnodeid: 'head' }])
  const { result, result1: task } = await load('huangbo')
  expect(task).toMatchObject({ verytype: '1', node: 'head', spkeyid: key, bcheckjoin: '0' })
  expect(await ownList('huangbo', 'my_message_list')).toMatchObject([{ cread: '已读' }])
  expect(result.fieldinfo).toEqual({
    head: [{ require: [], hiddenfield: [], editable: ['cmemo'] }],
    body: [],
  })

  // Every plain object inherits a property called `constructor`. A lookup of the decision by its
  // bare name would find that and take it for a known value, so this word has to be refused like
  // any other unknown one.
  expect((await decide('huangbo', 'head', 'constructor')).msg).toBe('参数 ispass 无效')
  expect(await decide('huangbo', 'head', '1', { notify: 'songyu' })).toMatchObject({ success: true })
  expect(state()).toMatchObject({ cstate: '审批中' })
  // The step was decided a moment ago by the same person. The second attempt must fail and say who
  // dealt with it, or a double click would count as two decisions.
  expect(await decide('huangbo', 'head', '1')).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining('已由黄柏处理') as string,
  })
  expect((await decide('zhaolei', 'director', '1')).msg).toContain('没有等待你处理的任务')
  expect(await decide('chenhai', 'director', '1')).toMatchObject({ success: true })
  expect(state()).toMatchObject({ cstate: '通过' })
  // The two notices have different sources: one person was named in `notify` with the first
  // decision, while the other is named nowhere in this test and is reached by the flow itself.
  expect([messages('dengtao'), messages('songyu'), messages('wufang')]).toEqual([
    ['审批结果'],
    ['知会事项'],
    ['知会事项'],
  ])

  // This load does two things. It yields the version under which the progress is asked for, and it
  // marks the notice of this reader as read. That is why the list below has one notice as '已读' and
  // the other, whose receiver opened nothing, as '未读'.
  const { cversion = '' } = (await load('wufang')).result.data.head[0] ?? {}
  const { result: records, result1: log } = await call('dengtao', 'sysrun_getapprove', {
    vo: 'request',
    version: cversion,
  })
  expect(records.map((row) => [row.copername, row.cstate, row.bpass, row.cverytype, row.csign])).toEqual([
    ['黄柏', '通过', '1', 'sp', ''],
    ['宋雨', '未读', '', 'notice', ''],
    ['陈海宁', '通过', '1', 'sp', signature],
    ['吴芳菲', '已读', '', 'notice', ''],
  ])
  expect(log.at(-1)?.cmemo).toBe('审批通过')
})

it.each([
  ['0', '驳回'],
  ['2', '退回'],
])('after %s the record is its submitter’s again, who submits it anew', async (ispass, cstate) => {
  await commit('dengtao', '1')
  expect(await decide('huangbo', 'head', ispass)).toMatchObject({ success: true, bsuc: true })
  expect(state()).toMatchObject({ cstate })
  expect(await commit('dengtao', '1')).toMatchObject({ bsuc: true })
  // A new submission begins a second run and keeps the first, so the history has two entries.
  expect((await call('dengtao', 'sysrun_gethistoryflow', { vo: 'request', key })).result).toHaveLength(2)
})

it('is taken back by its submitter alone', async () => {
  await commit('dengtao', '1')
  // `bwithdraw` tells who can't withdraw: it is missing for the submitter and present for the
  // approver, whose attempt is refused in the next step. Code that reads it as a permission would
  // have it the wrong way round.
  const offered = await Promise.all(['dengtao', 'huangbo'].map(load))
  expect(offered.map(({ result }) => 'bwithdraw' in result.approveset)).toEqual([false, true])
  expect((await commit('huangbo', '0')).msg).toBe('只有提交人可以撤销')
  expect(await commit('dengtao', '0')).toMatchObject({ bsuc: true })
  expect(state()).toMatchObject({ cstate: '' })
  expect(await ownList('huangbo', 'my_message_list')).toMatchObject([{ cread: '已读' }])
  expect((await decide('huangbo', 'head', '1')).msg).toContain('已被撤销')

  // The id is taken before the second submission, since afterwards the newest run is another one.
  // The decision below is written out by hand for the same reason: `decide` would look up the new
  // run and the late answer would be accepted.
  const former = db.one<{ id: number }>('select max(id) as id from flow_runs')?.id
  await commit('dengtao', '1')
  const late = { info: `request^${key}^head^${former}^sp^`, ispass: '1', memo: '好' }
  expect((await call('huangbo', 'sysrun_flowvery', late)).msg).toContain('重新提交')
})

it('lets an approver change the fields of the step, and nobody else anything', async () => {
  await commit('dengtao', '1')
  const save = (person: string, more = {}) =>
    call(person, 'sysrun_savevodata', { vo: 'request', head: { keyid: key, cmemo: '改', ...more } })
  const stored = () => db.one('select itotal, cmemo from vo_request where keyid = ?', key)
  expect((await save('dengtao')).msg).toContain('不能修改')
  // One field that isn't open to the step is enough to refuse the whole save. The reply lists each
  // such field by its label, and the next check shows that even the memo, which the approver may
  // change, was not stored.
  expect((await save('huangbo', { itotal: 1, ccode: 'X' })).msg).toBe(
    '没有保存：这一步审批不能修改“申请单号”、“预计金额”',
  )
  expect(stored()).toEqual({ itotal: 12000, cmemo: '' })
  // The form's own scripts write the total, though not for this field.
  const head = { keyid: key, cmemo: '改', itotal: 1 }
  // With `formid` the save counts as coming from the form. The total that isn't open is then left
  // out without a complaint, and the memo is stored: 12000 stays although 1 was sent.
  const scripted = await call('huangbo', 'sysrun_savevodata', { vo: 'request', formid: 'request', head })
  expect(scripted).toMatchObject({ bsuc: true })
  expect(stored()).toEqual({ itotal: 12000, cmemo: '改' })
})

it('nobody hears the name of a closed record by acting on its approval', async () => {
  await commit('dengtao', '1')
  const request = findModel(db, 'request')
  // The hook is registered before the model is changed, so the rights are lifted again even if a
  // later line of the test fails. The model object is shared with the server, and a leftover would
  // close requests for the tests that follow.
  onTestFinished(() => void Object.assign(request, { rights: undefined }))
  Object.assign(request, { rights: 'admin' })
  const run = db.one<{ id: number; said: string }>('select id from flow_runs where record_key = ?', key)
  // Submitting creates the tasks of later steps too, and `ready = 0` finds one whose turn hasn't
  // come. Saving under such a task is one more way in which a stranger could draw an error text
  // that names the record.
  const task = db.one<{ id: number }>('select id from flow_tasks where run = ? and ready = 0', run?.id ?? 0)
  const number = String(db.one('select ccode from vo_request where keyid = ?', key)?.ccode)
  // One set of values serves three actions, each of which takes from it what it needs. The run's
  // id does duty as the version.
  const named = { version: String(run?.id), nodeid: 'head', percode: 'lina', cktype: 'cur', verytype: 'all' }
  const answers = [
    await decide('lina', 'head', '1'),
    await decide('lina', 'head', '2'),
    await call('lina', 'sysrun_flowholdup', named),
    await call('lina', 'sysrun_saveflowcheck', named),
    await call('lina', 'sysrun_saveflowredirect', named),
    await call('lina', 'sysrun_savevodata', { vo: 'customer', head: {}, task: String(task?.id) }),
  ]
  for (const { bsuc, msg } of answers) {
    expect(bsuc).toBe(false)
    expect(msg).not.toContain(number)
  }
})

it('what an approver has changed for a step that is over is stored nowhere', async () => {
  await commit('dengtao', '1')
  // The id has to be noted while the task is ready. After the withdrawal it stands for a step that
  // is over, as with an approver who had the form open in the meantime.
  const task = db.one<{ id: number }>(
    'select id from flow_tasks where ready = 1 order by id desc limit 1',
  )?.id
  await commit('dengtao', '0')
  const save = { vo: 'request', head: { keyid: key, cmemo: '改' } }
  expect((await call('dengtao', 'sysrun_savevodata', { ...save, task })).msg).toContain('已被撤销')
  // The same change without the task is an ordinary edit by the submitter, and the record is a
  // draft again. The refusal before it was thus due to the task and not to the record.
  expect(await call('dengtao', 'sysrun_savevodata', save)).toMatchObject({ bsuc: true })
})

it('tells whoever opens a record for a task or a notice that it is over, unless they have ended it', async () => {
  const opened = (person: string, type: string, node = 'head') =>
    call(person, 'sysrun_voucherdata', { formid: 'request', key, node, approvetype: type })
  const ends = async (...person: string[]) => {
    // Each person opens the record with type '1' and then '0', so the answers come in pairs. For
    // two people that gives four values: in the check after the decision, the first two belong to
    // the approver who made it and hears nothing, and the third to somebody who comes with type
    // '1' and is told that it is over.
    const answers = await Promise.all(person.flatMap((one) => ['1', '0'].map((type) => opened(one, type))))
    return answers.map(({ result }) => result.ended)
  }
  await commit('dengtao', '1')
  expect(await ends('huangbo')).toEqual([undefined, undefined])
  await decide('huangbo', 'head', '1')
  expect(await ends('huangbo', 'admin')).toEqual([undefined, undefined, expect.any(String), undefined])
  await commit('dengtao', '0')
  const end = expect.stringMatching(/^邓涛提交的采购申请 \w+已被撤销$/) as string
  expect(await ends('huangbo')).toEqual([end, end])
  expect((await load('huangbo')).result).not.toHaveProperty('ended')
})

/** Changes forms for the length of a test. */
function withForms(changed: Record<string, Partial<Form>>): void {
  // A copy of the whole Map, because the change may add forms as well as alter them. Undoing
  // single entries would have to know which of the two it was.
  const before = new Map(forms)
  const form = before.get('request')
  if (!form) throw new Error('The form is missing')
  // Each entry starts from the stored request form, whatever its id. An unknown id such as
  // `strict` or `own` so becomes a second form over the same model, which differs from the first
  // by its id and the given change alone.
  for (const [id, change] of Object.entries(changed)) forms.set(id, { ...form, id, ...change })
  // Empties and refills the same Map, since the server goes on using it. A test may call this
  // function twice: vitest runs these hooks in reverse order, so the earliest copy, which has none
  // of the changes, is restored last.
  onTestFinished(() => {
    forms.clear()
    for (const [id, each] of before) forms.set(id, each)
  })
}

it('new records of one form are restricted by another one unless that has records of its own', async () => {
  const buttonRights = { button_add: 'designer' }
  const save = async (formid: string) =>
    (await call('dengtao', 'sysrun_savevodata', { vo: 'request', formid, head: { keyid: '' } })).msg
  withForms({ strict: { buttonRights } })
  expect(await save('request')).toBe('没有处理采购申请的权限')
  withForms({ strict: { buttonRights, limits: officeRecords } })
  // The complaint about missing details is the good case here. It shows that the save got past the
  // check of rights, since the form that restricts the button now has records of its own and no
  // longer speaks for the others. Neither call stores a record, as the head comes without a body.
  expect([await save('request'), await save('strict')]).toEqual([
    '“申请明细”不能为空',
    '没有处理采购申请的权限',
  ])
})

it('a suspended form opens no records, and what waits there is still decided in the inbox', async () => {
  await commit('dengtao', '1')
  // Suspends every form over the model, not just the one by name. If one stayed in use, it could
  // still open the records and hide what the test is about.
  const own = [...forms.values()].filter(({ models }) => models.includes('request'))
  withForms(Object.fromEntries(own.map((form) => [form.id, { ...form, isSuspended: true }])))
  // Looks for a record that was never submitted or is a draft again. The record of this test is
  // under approval and so can't be the one found, which matters because its task would open it.
  const other = String(db.one("select keyid from vo_request where cstate = ''")?.keyid)
  const answers = [
    await call('dengtao', 'sysrun_voucherdata', { formid: 'request', key: other }),
    await call('dengtao', 'sysrun_savevodata', { vo: 'request', head: { keyid: other, cmemo: '改' } }),
    await call('dengtao', 'sysrun_deletevo', { vo: 'request', key: other }),
    await call('dengtao', 'sysrun_tovouher', { formid: 'request', direction: 'first' }),
    await call('dengtao', 'sysrun_flowcommit', {
      vo: 'request',
      key: other,
      comtype: '1',
      formid: 'request',
    }),
  ]
  expect(answers.map(({ msg }) => msg)).toEqual(answers.map(() => '该功能暂停使用'))
  expect(await decide('huangbo', 'head', '1')).toMatchObject({ success: true })
})

it('what was submitted in a suspended form is decided and corrected there, and nothing new begins', async () => {
  await commit('dengtao', '1')
  const own = [...forms.values()].filter(({ models }) => models.includes('request'))
  withForms(Object.fromEntries(own.map((form) => [form.id, { ...form, isSuspended: true }])))
  // Returns three signs of access: whether the design says that work goes on, whether the form's
  // data arrives, and whether the record opens. All three have to agree, or a person would get a
  // form without its record.
  const opened = async (person: string) => {
    const design = (await call(person, 'vue_getdesignmodel', { formid: 'request' })) as { goeson?: boolean }
    const { bsuc } = await call(person, 'sysrun_formdata', { formid: 'request' })
    return [Boolean(design.goeson), bsuc, (await load(person)).bsuc]
  }
  expect(await opened('huangbo')).toEqual([true, true, true])
  expect((await load('lina')).msg).toBe('该功能暂停使用')
  await decide('huangbo', 'head', '2')
  expect(await opened('dengtao')).toEqual([true, true, true])
  const save = (keyid: string) =>
    call('dengtao', 'sysrun_savevodata', { vo: 'request', head: { keyid, cmemo: '改' } })
  // The same save is tried with the returned record and with an empty key. The first is a
  // correction and passes, the second would begin something new and is refused.
  expect([(await save(key)).bsuc, (await save('')).msg]).toEqual([true, '该功能暂停使用'])
  expect(await commit('dengtao', '1')).toMatchObject({ bsuc: true })
})

/**
 * The test further up reads this constant inside its callback, which runs after the whole module
 * has been evaluated. `ownRecords` has no such freedom: the table of cases below uses it while the
 * tests are being collected, so it must stay above that table.
 */
const officeRecords = {
  records: new Map([['request', { condition: readLimit("ctypecode = 'office'") }]]),
  lists: new Map(),
}
/**
 * The record under test was made by somebody other than the reader in the cases below. A form with
 * this limit therefore doesn't show it to that reader.
 */
const ownRecords = { records: new Map([['request', { makers: 'self' as const }]]), lists: new Map() }

// "Talk" is what people say under a name of the designer's own, kept by the record's number.
it.each<[what: string, changed: Record<string, Partial<Form>>, open: string]>([
  ['in use', {}, 'record log comments talk deletion'],
  ['suspended', { request: { isSuspended: true } }, 'log comments talk'],
  ['suspended, for own records', { request: { isSuspended: true, limits: ownRecords } }, 'talk'],
  [
    'suspended beside one for own records',
    { request: { isSuspended: true }, own: { limits: ownRecords } },
    'talk',
  ],
  [
    'in use beside a suspended one that restricts a button',
    { strict: { isSuspended: true, buttonRights: { button_del: 'designer' } } },
    'record log comments talk',
  ],
  [
    'in use beside one that restricts a button of its own records',
    { strict: { limits: officeRecords, buttonRights: { button_del: 'designer' } } },
    'record log comments talk deletion',
  ],
  [
    'in use beside one that restricts a button and shows everybody their own',
    { strict: { limits: ownRecords, buttonRights: { button_del: 'designer' } } },
    'record log comments talk',
  ],
  [
    'in use beside one that gives its readers the button, for their own records',
    { own: { limits: ownRecords, buttonRights: { button_del: 'user' } } },
    'record log comments talk deletion',
  ],
  [
    'in use for readers, beside one in which everybody deletes their own records',
    {
      request: { buttonRights: { button_del: 'designer' } },
      own: { limits: ownRecords, buttonRights: { button_del: 'user' } },
    },
    'record log comments talk',
  ],
  [
    'closed, and so is the list',
    { request: { rights: 'designer' }, request_list: { rights: 'designer' } },
    '',
  ],
])('a form that is %s', async (_, changed, open) => {
  const number = String(db.one('select ccode from vo_request where keyid = ?', key)?.ccode)
  withForms(changed)
  // The order counts. Deletion comes last because it removes the record when it succeeds, and the
  // names are joined in this order for the comparison with `open`.
  const asked: Record<string, [name: string, values: object]> = {
    record: ['sysrun_voucherdata', { formid: 'request', key }],
    log: ['sysrun_volog', { keyid: key }],
    comments: ['sysrun_getcomment', { target: 'request', sourceid: number }],
    talk: ['sysrun_getcomment', { target: 'talk', sourceid: number }],
    deletion: ['sysrun_deletevo', { vo: 'request', key }],
  }
  const allowed: string[] = []
  // The calls run one after another, not together, so that the deletion can't overtake the reads.
  // What is refused is left out, and a form that is closed altogether gives the empty text.
  for (const [what, [name, values]] of Object.entries(asked))
    if ((await call('lina', name, { ...values })).bsuc) allowed.push(what)
  expect(allowed.join(' ')).toBe(open)
})

it('submitters withdraw from the list while the form is suspended', async () => {
  await commit('dengtao', '1')
  withForms({ request: { isSuspended: true } })
  expect(await commit('dengtao', '0')).toMatchObject({ bsuc: true })
})

it('a forwarded record opens in a form in which its reader sees it', async () => {
  withForms({ own: { title: '个人申请', limits: ownRecords } })
  await call('dengtao', 'sysrun_savecirculate', { formid: 'own', keyid: key, memo: '看', to: 'lina,dengtao' })
  // The query takes forwarded messages of all records, not of this one alone. A test placed before
  // this one that forwards something successfully would add rows and break the exact list below.
  const sent = db.all<{ address: string; body: string }>(
    "select address, body from web_messages where title = '转发' order by person",
  )
  // Sorted by receiver, the maker of the record comes first and gets the form for own records. The
  // other reader wouldn't see the record there, so the address leads to the general form.
  expect(sent.map(({ address }) => address)).toEqual([
    `#/show?formid=own&key=${key}`,
    `#/show?formid=request&key=${key}`,
  ])
  expect(sent[0]?.body).toContain('转发了个人申请 ')
})

it('a form that only a task has opened shows no other records, though another form opens some', async () => {
  await commit('dengtao', '1')
  withForms({
    request: { rights: 'designer' },
    own: { limits: ownRecords },
  })
  const other = String(db.one("select keyid from vo_request where keyid <> ? and cstate = ''", key)?.keyid)
  const read = async (record: string) =>
    (await call('huangbo', 'sysrun_voucherdata', { formid: 'request', key: record })).bsuc
  // The task opens one record and not the form as a whole: the second record stays closed,
  // although the person could have seen nothing wrong with its key. Paging to the first record is
  // refused for the same reason.
  expect([await read(key), await read(other)]).toEqual([true, false])
  const first = { formid: 'request', direction: 'first' }
  expect((await call('huangbo', 'sysrun_tovouher', first)).msg).toContain('权限')
})

it('a task opens its record and form to somebody without the right, and nothing beside them', async () => {
  await commit('dengtao', '1')
  const closed = [...forms.values()].filter(({ id }) =>
    ['request', 'request_list', 'stock_list'].includes(id),
  )
  const lists = ['request_list', 'stock_list']
  // `lists` makes the closed form refer to the two lists, of which `stock_list` is later read
  // through the task while `request_list` stays shut.
  for (const form of closed) forms.set(form.id, { ...form, rights: 'designer', lists })
  onTestFinished(() => closed.forEach((form) => forms.set(form.id, form)))
  const actions = demoCompany.actions as Map<string, ServerAction>
  // The two actions demand the same form and differ in `forTasks`. The first is expected to run
  // for somebody who has merely a task, the second is not.
  actions.set('price', { rights: { form: 'request' }, forTasks: true, run: () => 1 })
  actions.set('all_requests', { rights: { form: 'request' }, run: () => 1 })
  const other = String(db.one('select keyid from vo_request where keyid <> ?', key)?.keyid)
  const readsOf = (keyid: string): [string, Record<string, unknown>][] => [
    ['sysrun_voucherdata', { formid: 'request', key: keyid }],
    ['sysrun_getfiles', { vo: 'request', key: keyid }],
    ['sysrun_getcomment', { target: 'request', sourceid: keyid }],
    ['sysrun_getcomment', { target: 'a name of the designer', sourceid: keyid }],
    ['sysrun_getdatatag', { target: 'request', keyid }],
    ['sysrun_gethistoryflow', { vo: 'request', key: keyid }],
  ]
  const ofTask: [string, Record<string, unknown>][] = [
    ...readsOf(key),
    ['sysrun_formdata', { formid: 'request' }],
    ['execrespone', { rescode: 'price' }],
    ['sysrun_savecirculate', { formid: 'request', keyid: key, to: 'sheji', memo: '看' }],
    ['sysrun_getvolistdata', { typeid: 'stock_list', limit: '1' }],
  ]
  // Sends all calls at once and returns the names of those that succeeded, in the order of the
  // input. A name may occur twice, because several calls use one action with other values.
  const accepted = async (calls: typeof ofTask) => {
    const answers = await Promise.all(calls.map(([name, values]) => call('hezuo', name, values)))
    return calls.filter((_, index) => answers[index]?.bsuc).map(([name]) => name)
  }
  // The baseline: before the task is handed over, the person gets nothing. Without it the
  // successes below could come from a right that the person had anyway.
  expect(await accepted(ofTask)).toEqual([])

  const version = String(db.one('select cversion from vo_request where keyid = ?', key)?.cversion)
  await call('huangbo', 'sysrun_saveflowredirect', { version, nodeid: 'head', percode: 'hezuo' })
  const save = (keyid: string) => ({ vo: 'request', head: { keyid, cmemo: '改过' } })
  // One more than the list of reads, for the save of the record itself, which the waiting task
  // permits.
  expect(await accepted([...ofTask, ['sysrun_savevodata', save(key)]])).toHaveLength(ofTask.length + 1)
  expect(
    await accepted([
      ...readsOf(other),
      ['sysrun_savevodata', save(other)],
      ['sysrun_savevodata', save('')],
      ['sysrun_tovouher', { formid: 'request', direction: 'first' }],
      ['sysrun_copyvouher', { vo: 'request', key }],
      ['sysrun_getvolistdata', { typeid: 'request_list' }],
      ['execrespone', { rescode: 'all_requests' }],
      ['sysrun_savecirculate', { formid: 'request', keyid: key, to: 'sheji,sunyue', memo: '看' }],
    ]),
  ).toEqual([])

  expect(await decide('hezuo', 'head', '1')).toMatchObject({ success: true })
  // Once the task is decided, the person can still read all that it opened, but the save is gone
  // from the list.
  expect(await accepted([...ofTask, ['sysrun_savevodata', save(key)]])).toEqual(ofTask.map(([name]) => name))
})

it('is handed over, held up, and urged', async () => {
  await commit('dengtao', '1')
  const { cversion: version = '' } = (await load('dengtao')).result.data.head[0] ?? {}
  const task = { vo: 'request', version, nodeid: 'head' }
  expect((await call('zhaolei', 'sysrun_flowholdup', task)).bsuc).toBe(false)
  expect((await call('huangbo', 'sysrun_saveflowredirect', { ...task, percode: 'nobody' })).msg).toBe(
    '请选择人员',
  )
  expect(
    await call('huangbo', 'sysrun_saveflowredirect', { ...task, percode: 'liuyang', memo: '出差' }),
  ).toMatchObject({ bsuc: true })
  expect(await call('liuyang', 'sysrun_flowholdup', task)).toMatchObject({ bsuc: true })
  const urging = { voucherno: 'request', key, version, nodeid: 'head', veryoper: 'liuyang', level: 'h' }
  expect(await call('dengtao', 'saveflowmsg', { ...urging, msg: cipher.encode('客户在等') })).toMatchObject({
    bsuc: true,
  })
  // Handing over leaves the row of the former approver and adds one for the new person. The note
  // given with it and the urging stand in separate fields of that new row, so neither overwrites
  // the other.
  const { result } = await call('dengtao', 'sysrun_getflowlog', { vo: 'request', version })
  expect(result).toMatchObject([
    { copercode: 'huangbo', cstate: '转发' },
    {
      copercode: 'liuyang',
      cstate: '挂起',
      bready: '1',
      curgtype: '特急',
      curgmemo: '邓涛：客户在等',
      ccheckmemo: '黄柏：出差',
    },
    { copercode: 'chenhai', cstate: '' },
    { copercode: 'wufang', cstate: '' },
  ])
  expect(messages('liuyang')).toEqual(['待办审批', '催办'])

  // The urgency must travel with the work: it was set for one person, who hands the task on, and
  // the next one asks a further signer. Both are expected to get the urgent title and the same
  // urging words, though nobody urged them directly.
  const signers = { ...task, percode: 'lina', cktype: 'pre', verytype: 'all' }
  await call('liuyang', 'sysrun_saveflowredirect', { ...task, percode: 'zhaolei' })
  await call('zhaolei', 'sysrun_saveflowcheck', signers)
  for (const person of ['zhaolei', 'lina']) {
    expect(messages(person)).toEqual(['加急审批'])
    expect(
      db.one('select urged, urge_memo from flow_tasks where person = ? order by id desc', person),
    ).toEqual({
      urged: 'h',
      urge_memo: '邓涛：客户在等',
    })
  }
  // The answer of the added signer goes to the person who asked for it. The approver who handed
  // the task over at the start hears no more of it.
  await decide('lina', 'head', '0')
  expect(messages('zhaolei')).toEqual(['加急审批', '审批结果'])
  expect(messages('huangbo')).toEqual(['待办审批'])
})

it('tells nobody but those who took part of the approval of a deleted record', async () => {
  await commit('dengtao', '1')
  const { cversion: version = '' } = (await load('dengtao')).result.data.head[0] ?? {}
  await call('huangbo', 'sysrun_flowholdup', { vo: 'request', version, nodeid: 'head' })
  const read = async (person: string) =>
    (await call(person, 'sysrun_getflowlog', { vo: 'request', version })).bsuc
  const readers = () => Promise.all(['dengtao', 'huangbo', 'lina'].map(read))
  expect(await readers()).toEqual([true, true, true])
  // Deletes the row directly and not through the action, so that the run and its tasks stay
  // behind. With the record gone, being able to read it no longer helps, and having taken part is
  // what remains as a reason to see the log.
  db.run('delete from vo_request where keyid = ?', key)
  expect(await readers()).toEqual([true, true, false])
})

it('keeps an approval readable, whatever people write on it', async () => {
  await commit('dengtao', '1')
  const { cversion: version = '' } = (await load('dengtao')).result.data.head[0] ?? {}
  const urging = { voucherno: 'request', key, version, nodeid: 'head', veryoper: 'huangbo', level: 'h' }
  const urge = (memo: string) => call('dengtao', 'saveflowmsg', { ...urging, msg: cipher.encode(memo) })

  const [now, tomorrow] = [new Date(), new Date(Date.now() + 86_400_000)]
  // Counting for another day makes the sum start anew. This first clears what earlier tests have
  // written for the person, then the day is filled to its limit, and a further count for tomorrow
  // lets the same urging pass.
  countWritten('dengtao', tomorrow, 0)
  countWritten('dengtao', now, 0, writtenDaily.most)
  expect((await urge('急')).msg).toContain('请明天再继续')
  countWritten('dengtao', tomorrow, 0)
  expect(await urge('急')).toMatchObject({ bsuc: true })

  // Writes 500 entries more than a log shows. With the 1500 that the check expects as the last
  // text, 1000 are shown: those from 501 to 1500, after one line saying that older ones are left
  // out, which makes 1001. The entries that the approval itself wrote before are among those
  // dropped.
  const many = `select value from generate_series(1, ${shownLog.most + 500})`
  db.run(`insert into flow_log (run, time, text) select ?, '', value from (${many})`, version)
  db.run(
    `insert into record_log (model, record_key, time, kind, text, person)
     select 'request', ?, '', 'flow', value, 'dengtao' from (${many})`,
    key,
  )
  const flowLog = (await call('dengtao', 'sysrun_getapprove', { vo: 'request', version })).result1
  const recordLog = (await call('dengtao', 'sysrun_volog', { keyid: key })).result
  // The record's log arrives with the newest entry first, the flow's log with the oldest. Turning
  // one round lets both meet the same expectations.
  for (const log of [flowLog, recordLog.reverse()]) {
    expect(log).toHaveLength(shownLog.most + 1)
    expect([log[0]?.cmemo, log[1]?.cmemo, log.at(-1)?.cmemo]).toEqual([
      '部分较早的日志没有显示',
      '501',
      '1500',
    ])
  }
  // Now size is the limit and not the number of entries. Four texts of a quarter megabyte make one
  // megabyte, and with the line about older entries the reply has five rows.
  db.run('update flow_log set text = ? where run = ?', 'x'.repeat(megabyte / 4), version)
  expect((await call('dengtao', 'sysrun_getapprove', { vo: 'request', version })).result1).toHaveLength(5)

  const full = 'x'.repeat(mostWrittenMegabytes * megabyte)
  db.run("update flow_tasks set note = ? where run = ? and node = 'head'", full, version)
  expect((await urge('再催')).msg).toContain('合计不能超过')
  expect((await decide('huangbo', 'head', '1')).msg).toContain('合计不能超过')
  // With the notes of the run full, a decision without words still passes. Otherwise long notes
  // could keep an approval from ever being finished.
  expect(await decide('huangbo', 'head', '1', { memo: '' })).toMatchObject({ success: true })
})

it('says whose word a note is, and who has changed a record, taken it back or submitted it again', async () => {
  await commit('dengtao', '1')
  const told = (person: string) =>
    db.one<{ body: string }>('select body from web_messages where person = ? order by id desc', person)?.body
  // Two changes in the same step, but one message: the count below makes sure that an approver who
  // saves often doesn't flood the submitter.
  for (const cmemo of ['改', '再改'])
    await call('huangbo', 'sysrun_savevodata', { vo: 'request', head: { keyid: key, cmemo } })
  expect(told('dengtao')).toMatch(/^黄柏在审批中修改了采购申请/)
  expect(messages('dengtao')).toHaveLength(1)
  const version = String(db.one('select id from flow_runs where record_key = ?', key)?.id)
  const signer = { percode: 'liuyang', memo: '', cktype: 'cur', verytype: 'one' }
  await call('huangbo', 'sysrun_saveflowcheck', { version, nodeid: 'head', ...signer })
  expect(told('liuyang')).toMatch(/。由黄柏指定$/)
  // This signer is put before the approver, the former one beside them. The answer of the earlier
  // signer therefore reaches the approver as a message with the signer's name in front of the
  // words.
  const first = { ...signer, percode: 'wufang', cktype: 'pre' }
  await call('huangbo', 'sysrun_saveflowcheck', { version, nodeid: 'head', ...first })
  await decide('wufang', 'head', '1')
  expect(told('huangbo')).toMatch(/。吴芳菲：好$/)
  await decide('huangbo', 'head', '1', { notify: 'majie', notifymemo: '价格虚高' })
  expect(told('majie')).toMatch(/。黄柏：价格虚高$/)
  const { cversion = '' } = (await load('dengtao')).result.data.head[0] ?? {}
  const progress = async () =>
    (await call('dengtao', 'sysrun_getapprove', { vo: 'request', version: cversion })).result
  expect(await progress()).toContainEqual(
    expect.objectContaining({ copercode: 'majie', cmemo: '黄柏：价格虚高' }),
  )
  // An administrator may take back what somebody else submitted, unlike an approver. The submitter
  // didn't do it and so has to be told by whom it was done.
  await commit('admin', '0')
  expect(told('dengtao')).toContain('的提交已由周明远撤销')
  // Who was asked then has decided nothing.
  const asked = (await progress()).find(({ cstate }) => cstate === withdrawnState)
  expect(asked).toMatchObject({ dcompdate: '' })
  // From here on the approver is the submitter of the record that another person made. That is why
  // both are told of the deletion at the end.
  await commit('huangbo', '1')
  expect(told('dengtao')).toMatch(/已由黄柏重新提交$/)
  await commit('huangbo', '0')
  await call('admin', 'sysrun_deletevo', { vo: 'request', key })
  for (const person of ['dengtao', 'huangbo']) expect(told(person)).toMatch(/已由周明远删除$/)
})

it('decides on several records together or on none', async () => {
  await commit('dengtao', '1')
  const first = (await load('huangbo')).result1
  const { cversion = '' } = (await load('huangbo')).result.data.head[0] ?? {}
  const info = `request^${key}^${first.node}^${cversion}^sp^`
  // The same task is named twice in one request. The first decision alone would be valid, the
  // second finds the task already decided, and the state afterwards shows that the first was
  // undone with it.
  const both = await call('huangbo', 'sysrun_flowvery', { info: `${info},${info}`, ispass: '1', memo: '' })
  expect(both.bsuc).toBe(false)
  expect(state()).toMatchObject({ cstate: '提交' })
})

it('audits a customer once, keeps it from change, and takes that back', async () => {
  const customer = { vo: 'customer', key: 'customer-1' }
  const audit = (vtype: string) => call('zhangwei', 'sysrun_vouchervery', { ...customer, vtype })
  // The entries of the list are awaited from left to right, so this is a sequence: audit, audit
  // again, try to delete, take back, take back again. It ends with the customer unaudited, as it
  // was found.
  expect([
    (await audit('1')).msg,
    (await audit('1')).msg,
    (await call('admin', 'sysrun_deletevo', customer)).msg,
    (await audit('0')).msg,
    (await audit('0')).msg,
  ]).toEqual(['', '这张客户已由张唯一审核', '这张客户已审核，不能修改或删除', '', '这张客户还没有审核'])
})

it.each([
  ['dengtao', ['huangbo', 'chenhai']],
  ['wangqiang', ['lina', 'zhangwei', 'chenhai']],
  ['zhangwei', ['chenhai']],
  ['chenhai', []],
])('%s answers to %j', (person, heads) => {
  expect(
    superiorsOf(db, { person, department: departmentOf(db, person) }, 'head').map((head) => head.person),
  ).toEqual(heads)
})

it('finds people by department, name and page', async () => {
  const find = async (values: Record<string, string>) =>
    (await call('dengtao', 'sysrun_getpersonjson', { page: '1', psize: '10', ...values })).result
  expect(await find({ dep: '0102' })).toMatchObject({ count: 6 })
  expect(await find({ dep: 'company:02', cond: 'OU' })).toMatchObject({
    data: [{ copercode: 'ouyang', copername: '欧阳清和' }],
    count: 1,
  })
  // With 21 people and ten to a page, the third page holds one. The list with a single empty
  // object asks for exactly one row, since `toMatchObject` compares the length of arrays.
  expect(await find({ page: '3' })).toMatchObject({ data: [{}], count: 21 })
  expect((await call('dengtao', 'sysrun_getdeptreejson', {})).result[0]).toMatchObject({
    label: '禾屿川贸易有限公司',
    items: expect.arrayContaining([{ value: '0103', label: '采购部', items: [] }]) as unknown,
  })
})

it('asks chosen people in the order in which they were chosen', () => {
  // Unknown codes fall out, and a person chosen twice keeps the first place: four entries become
  // two.
  expect(knownPeople(db, ['zhangwei', 'nobody', 'chenhai', 'zhangwei'])).toEqual(['zhangwei', 'chenhai'])
})

it('does nothing without those among the chosen who have left since', async () => {
  db.run("update people set kind = 'gone' where code = 'songyu'")
  const forwarded = { formid: 'request', keyid: 'request-1', memo: '看', to: 'chenhai,songyu' }
  const reply = await call('admin', 'sysrun_savecirculate', forwarded)
  // Set back before the reply is checked. If the check came first and failed, the person would
  // stay marked as gone for the tests after this one.
  db.run("update people set kind = 'inner' where code = 'songyu'")
  expect(reply).toMatchObject({ bsuc: false, msg: '宋雨已离职，请从所选人员中去掉' })
})

const model = findModel(db, 'request')
const flowOf = (
  data: object,
  links = [
    ['a', 'b'],
    ['b', 'c'],
  ],
): Flow => ({
  nodeList: (['start', 'approval', 'end'] as const).map((prop, index): FlowNode => ({
    id: 'abc'[index] ?? '',
    meta: { prop, ...(prop === 'approval' ? { desc: '审批', data } : {}) },
  })),
  linkList: links.map(([startId = '', endId = '']) => ({ startId, endId })),
})

it.each([
  [flowOf({}), '没有选择审批人'],
  [flowOf({ pertype: '4' }), '级别'],
  [flowOf({ pertype: '1', incond: "cnone = '1'" }), 'cnone'],
  [
    flowOf({ pertype: '1' }, [
      ['a', 'b'],
      ['b', 'b'],
    ]),
    '循环',
  ],
  [flowOf({ pertype: '1' }, [['a', 'b']]), '下一个节点'],
])('does not publish a flow that would get stuck', (flow, reason) => {
  // The check throws, so it is wrapped in a function for `expect` to call. `toThrow` with a text
  // looks for a part of the message, which is why the table needs just the telling word of each
  // reason.
  expect(() => checkFlow(db, flow, model)).toThrow(reason)
})

it.each<[string, object, string[]]>([
  ['the submitter', { pertype: '1' }, ['dengtao']],
  [
    'people under a condition',
    {
      pertype: '2',
      veryperson: [
        { copercode: 'xumei', cond: 'itotal > 20000' },
        { copercode: 'lina', cond: 'itotal > 5000' },
      ],
    },
    ['lina'],
  ],
  ['a right', { pertype: '8', verygroup: [{ cgroupcode: 'admin' }] }, ['admin']],
  ['heads, one by one', { pertype: '5', depdeep: '3' }, ['huangbo', 'chenhai']],
  ['a leader in charge', { pertype: '7', depfg: 1 }, ['xumei']],
  [
    'a description',
    {
      pertype: '6',
      spcondguide: 'guide',
      arrpercond: [
        { and: 'and', field: 'cdepcode', compare: "='*'", value: '@@depcode' },
        { and: 'and', field: 'copername', compare: "!='*'", value: '{cperson}' },
      ],
    },
    ['huangbo'],
  ],
])('asks %s', async (_, data, people) => {
  // The submission that follows goes through the flow published here. Nothing removes it
  // afterwards, so tests that need the steps `head` and `director` have to run before these cases.
  publishFlow(db, model, flowOf(data), new Date())
  expect(await commit('dengtao', '1')).toMatchObject({ msg: '' })
  const found = db.all<{ person: string }>(
    'select person from flow_tasks join flow_runs r on r.id = run where record_key = ? order by grade',
    key,
  )
  // The order by `grade` makes this a check of sequence too. In the case with conditions, 12000 is
  // not above 20000 but is above 5000, so the second person alone is asked. In the case of heads,
  // three levels are wanted and two superiors exist, so two tasks arise and no error.
  expect(found.map(({ person }) => person)).toEqual(people)
})
