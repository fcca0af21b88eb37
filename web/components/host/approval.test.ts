// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { Params } from '@common/operations'
import { createRequestNames } from '@common/request-names'
import type { ApprovalTaskInfo } from '@common/wire/approval'
import { decode } from '@/lib/encoding'
import * as messages from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { approval, type ApprovalRecord } from './approval'
import { commands } from './commands'
import { drafts } from './drafts'
import { edits } from './edits'
import type { FormHost, HostState } from './host'
import { rules } from './rules'
import { fakeHost, showNext } from './testing'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

const { alertBox, confirm } = vi.mocked(messages)
/**
 * Gives just the fields that a test needs; the cast hides that the others are undefined.
 */
const step = (cgrade: number, more: Partial<ApprovalRecord> = {}) => ({ cgrade, ...more }) as ApprovalRecord

/** What the server says to each operation; a function sees the request. */
let answers: Record<string, unknown>
/**
 * The parameters of each call to one operation, in the order of the calls; other operations are
 * left out.
 */
const sent = (name: string) =>
  vi.mocked(callOperation).mock.calls.flatMap(([called, params]) => (called === name ? [params] : []))

beforeEach(() => {
  vi.clearAllMocks()
  answers = {}
  confirm.mockResolvedValue(true)
  // An operation without an entry in answers succeeds with a bare bsuc, so a test names only the
  // answers it depends on. They are looked up at each call and can be changed halfway.
  vi.mocked(callOperation).mockImplementation(async (name: string, params?: Params) => {
    const answer = answers[name]
    return (typeof answer === 'function' ? await answer(params) : (answer ?? { bsuc: true })) as never
  })
})

/**
 * Runs the real rules and approval features on a fake host. What lies outside them is a mock, and
 * members can replace any of it.
 */
function formOf(data: object = {}, members: Partial<FormHost> = {}): FormHost {
  const host = fakeHost([rules, approval], {
    formid: 'f',
    voucherinfo: { voucherno: 'request', bodys: ['lines'], autocode: false },
    approvehead: {},
    apporvebodys: [],
    setButtonStatus: vi.fn(),
    readAgain: vi.fn(() => Promise.resolve()),
    loadListData: vi.fn(),
    refreshList: vi.fn(),
    ...members,
  })
  // The data is filled in after the features have joined, as when a record arrives in an open
  // form.
  Object.assign(host.data, { keyid: '7', cversion: 'v1', cstate: '审批中', lines: [], ...data })
  return host
}

/**
 * Each name tells what should become of the step. The one with bready is where the flow stands
 * now.
 */
const way = [
  step(0, { bpass: '-1', copername: 'skipped before' }),
  step(1, { bpass: '-1', cstate: '驳回', copername: 'outdated' }),
  step(1, { bpass: '1', copername: 'passed' }),
  step(2, { bready: '1', copername: 'current' }),
  step(3, { bpass: '-1', copername: 'skipped later' }),
  step(1, { cverytype: 'notice', copername: 'told' }),
]

// Only in the state 审批中 is "skipped later" listed, as its grade 3 lies beyond the current 2.
// "skipped before" is missing in all four states, while "outdated" stays, although both have bpass
// -1.
test.each([
  ['审批中', ['outdated', 'passed', 'current', 'skipped later']],
  ['通过', ['outdated', 'passed', 'current']],
  ['退回', ['outdated', 'passed', 'current']],
  ['', ['outdated', 'passed', 'current']],
])('a record in the state %s shows the steps that still mean something', (cstate, names) => {
  const host = formOf({ cstate })
  host.approvedata = way
  expect(host.verydata.map(({ copername }) => copername)).toEqual(names)
  expect(host.noticedata.map(({ copername }) => copername)).toEqual(['told'])
})

test('progress, log and history come with the record; broken attachments stop nothing', async () => {
  // The attachments come as text in a loose notation. The second text breaks off, which must cost
  // that step its files and nothing more.
  answers = {
    sysrun_getapprove: {
      result: [step(0, { burgent: '1', cfiles: "[{name:'a.png',fileid:'1'}]" }), step(1, { cfiles: '[{' })],
      result1: [{ ddate: 'd', cmemo: 'm' }],
    },
    sysrun_gethistoryflow: { result: [{ cversion: 'v0' }, { cversion: 'v1' }] },
    // Puts the version it was asked for into the state, so the test can see which flow was read.
    // The second step has no state and is left out of the history.
    sysrun_getflowlog: ({ version }: Params) => ({
      result: [step(0, { cstate: String(version) }), step(1, { cstate: '' })],
    }),
  }
  vi.spyOn(console, 'error').mockReturnValue()
  const host = formOf()
  await host.getApproveData()
  expect(host.approvedata.map(({ filelist }) => filelist)).toEqual([[{ name: 'a.png', fileid: '1' }], []])
  expect([host.data.zolva_approve_urgent, host.hisversion, host.flowlogdata.length]).toEqual(['1', 'v1', 1])
  expect(host.historyflowdata.map(({ cstate }) => cstate)).toEqual(['v1'])

  // Without a version there is no flow to ask for: what the last one left is cleared, and the
  // urgency goes back to "0".
  host.data.cversion = ''
  await host.getApproveData()
  expect([host.approvedata, host.historyflow, host.hisversion]).toEqual([[], [], ''])
  expect(host.data.zolva_approve_urgent).toBe('0')
})

test('an approval whose records did not come says so until they are there', async () => {
  const host = formOf()
  answers = {
    sysrun_getapprove: () => Promise.reject(new TransportError('lost')),
    sysrun_gethistoryflow: { result: [] },
  }
  // The call resolves although one of its requests was lost; the failure is found in
  // approvalFault, and the next successful read empties it.
  await host.getApproveData()
  expect(host.approvalFault).toContain('无法连接服务器')
  answers.sysrun_getapprove = { result: [step(0, {})] }
  await host.getApproveData()
  expect([host.approvalFault, host.approvedata.length]).toEqual(['', 1])
})

test('the urgency that somebody has chosen outlives late answers and saves, but neither another flow nor giving up', async () => {
  answers = {
    sysrun_getapprove: { result: [step(0, { burgent: '1' })] },
    sysrun_gethistoryflow: { result: [] },
  }
  const host = formOf({ cversion: 'v1' })
  // Makes the choices while the answer is still on its way, then gives the urgency that is left
  // when it has come.
  const urgency = async (...choices: ('0' | '1')[]) => {
    const asking = host.getApproveData()
    for (const choice of choices) host.data.zolva_approve_urgent = choice
    await asking
    return host.data.zolva_approve_urgent
  }
  // The entries run one after the other. The server says "1" each time: the first call takes it
  // over, the second keeps the "0" chosen meanwhile, and the third keeps it too.
  expect([await urgency(), await urgency('0'), await urgency()]).toEqual(['1', '0', '0'])
  // A choice belongs to one version of the flow, so with v2 the server's "1" counts again until
  // somebody chooses.
  host.data.cversion = 'v2'
  expect([await urgency(), await urgency('0')]).toEqual(['1', '0'])
  // Giving up drops the choice in the same way, though the version is still v2.
  Object.assign(host, { isgivenup: true })
  expect([await urgency(), await urgency('1', '0')]).toEqual(['1', '0'])
})

test('late answers about the record shown before are dropped', async () => {
  let answerOld: (reply: unknown) => void = () => undefined
  // The answer for v1 is held back until answerOld is called, which happens after v2 has been read
  // and shown.
  answers.sysrun_getapprove = ({ version }: Params) =>
    version === 'v1' ? new Promise((done) => (answerOld = done)) : { result: [step(0, { copername: 'new' })] }
  const host = formOf()
  const old = host.getApproveData()
  host.data.cversion = 'v2'
  await host.getApproveData()
  answerOld({ result: [step(0, { copername: 'old' })] })
  await old
  expect(host.approvedata.map(({ copername }) => copername)).toEqual(['new'])
})

/**
 * Its spkeyid is the keyid that formOf gives the record.
 */
const task: ApprovalTaskInfo = { verytype: '1', node: 'n', detailid: 'd', spkeyid: '7', bcheckjoin: '1' }

test('a task makes its user an approver while the record is on its way', () => {
  const host = formOf({}, { approvehead: { editable: ['memo'] } })
  host.setApproveInfo(task)
  expect([host.isapproving, host.approveedit, host.approveset.bcheckjoin]).toEqual([true, true, '1'])
  expect(host.formpara).toMatchObject({ type: '1', node: 'n', detailid: 'd' })
  // The task is unchanged; the state of the record alone ends the approving.
  host.data.cstate = '通过'
  expect(host.isapproving).toBe(false)
  host.data.cstate = '提交'
  // A signature belongs to one detailid. It outlives the same task coming again, even with another
  // verytype, and is emptied when "next" arrives.
  host.signdata_approve = 'signed'
  host.setApproveInfo({ ...task, verytype: '0' })
  expect([host.isapproving, host.signdata_approve]).toEqual([false, 'signed'])
  host.setApproveInfo({ ...task, detailid: 'next' })
  expect(host.signdata_approve).toBe('')
  host.setApproveInfo(null)
  expect([host.approvevoucherid, host.approveset.bcheckjoin, host.approveedit]).toEqual(['', '0', false])
})

/**
 * Has a version but no key: loading it starts a new record that still knows the flow of the
 * returned one.
 */
const draft = {
  id: 'd',
  cdata: '{"keyid":"","cversion":"v2","zolva_approve_urgent":"1"}',
  ddate: '',
  cformid: '',
}

// The last two values are the versions whose approval is asked for and the urgency afterwards. A
// copy asks for none and starts at "0"; the draft asks for v2 and keeps its own "1".
test.each<[string, (host: FormHost) => unknown, asked: string[], urgent: string]>([
  ['copies the record', (host) => host.copyVoucher('7'), [], '0'],
  ['takes a draft of a returned one', (host) => host.loadTempData1(draft), ['v2'], '1'],
])('whoever approves and %s goes on without what the step had said', async (_what, goOn, asked, urgent) => {
  // Required and left empty, so checkValidate must fail once the form holds a new record.
  const name = { type: 'text', field: 'name', title: '名称', options: { required: true } }
  const price = { type: 'text', field: 'price', options: { visible: true } }
  const host = fakeHost([approval, commands, edits, rules, drafts], {
    voucherinfo: { voucherno: 'request', bodys: [], autocode: true },
    approvehead: { hiddenfield: ['price'] },
    apporvebodys: [],
    inputControls: [name, price],
    ...Object.fromEntries(
      ['setButtonName', 'setButtonStatus', 'setReferFieldValues'].map((member) => [member, vi.fn()]),
    ),
  })
  Object.assign(host.data, { keyid: '7', cstate: '审批中' })
  host.setApproveInfo(task)
  // Shows that the step had hidden the price; without this the later true would prove nothing.
  expect([host.isapproving, price.options.visible]).toEqual([true, false])
  await goOn(host)
  expect([host.vostate, host.checkValidate(), price.options.visible]).toEqual(['add', false, true])
  expect(sent('sysrun_getapprove').map((params) => params?.version)).toEqual(asked)
  expect(host.data.zolva_approve_urgent).toBe(urgent)
})

test('the flow node hides fields until the next record, and opens others', () => {
  const host = formOf(
    {},
    {
      approvehead: { hiddenfield: ['price'], editable: ['memo'] },
      apporvebodys: [{ bodyname: 'lines', hiddenfield: ['cost'], editable: ['qty'] }],
    },
  )
  host.controls.list = [
    { type: 'text', field: 'price' },
    { type: 'text', field: 'memo' },
    { type: 'table', name: 'g', datasource: 'lines', cols: [{ field: 'cost' }, { field: 'qty' }] },
    { type: 'table', name: 'h', datasource: 'other', cols: [], approveeditablecols: ['left over'] },
  ]
  host.setApproveInfo(task)
  host.setapproveHeadEditable(true)
  // These are the controls themselves, not copies, so they also show below what the change of
  // record has undone.
  const [price, memo, lines, other] = host.controls.list
  expect([price?.options?.visible, memo?.approveeditable]).toEqual([false, true])
  expect(lines).toMatchObject({ approveeditablecols: ['qty'], cols: [{ visible: false }, { field: 'qty' }] })
  expect(other?.approveeditablecols).toEqual([])

  // A copy of it, or a draft.
  showNext(host, { data: { ...host.data, keyid: '' } })
  // The new record has no key and belongs to no step: hidden fields show again, and neither the
  // head nor its controls stay open for the approver.
  expect([price?.options?.visible, lines?.cols?.[0]?.visible]).toEqual([true, true])
  expect([memo?.approveeditable, host.approveediting]).toEqual([false, false])
})

test('in a card of rows, the step says of an input what it says of the rows', () => {
  const host = formOf(
    {},
    {
      approvehead: { editable: ['memo'], hiddenfield: ['price'] },
      apporvebodys: [{ bodyname: 'lines', editable: ['qty'] }],
    },
  )
  const inputs = ['memo', 'price', 'qty'].map((field) => ({ type: 'text', field }))
  // The card is bound to the rows of "lines", and its name is matched whatever the case.
  const card = { type: 'card', databind: 1, datasource: 'LINES', cols: [{ type: 'row', cols: inputs }] }
  host.controls.list = [card]
  host.setApproveFieldVisible()
  host.setapproveHeadEditable(true)
  // Only qty changes, as the body "lines" names it. What the head says of memo and price does not
  // reach inputs that show rows, even with equal field names.
  expect(inputs).toEqual([
    { type: 'text', field: 'memo' },
    { type: 'text', field: 'price' },
    { type: 'text', field: 'qty', approveeditable: true },
  ])
})

test('a record is submitted once, after a question, and read again', async () => {
  const host = formOf({ zolva_timstamp: '3' })
  const onDone = vi.fn()
  // The second call starts while the first is under way and comes to nothing: one request, one
  // reading, one onDone.
  await Promise.all([host.commitVoucher(true, onDone), host.commitVoucher(true, onDone)])
  expect(sent('sysrun_flowcommit')).toEqual([
    { vo: 'request', key: '7', comtype: '1', formid: 'f', flowtest: '0', urgent: '0', zolva_timstamp: '3' },
  ])
  expect(host.readAgain).toHaveBeenCalledOnce()
  expect([toasts(), onDone.mock.calls.length]).toEqual([[['done', '提交成功']], 1])

  answers.sysrun_flowcommit = { bsuc: false, msg: '没有审批人' }
  await host.commitVoucher(false)
  // After a refusal, a lost request or a "no" to the question, commiting must be false again, or
  // the record could not be submitted any more.
  expect([alertBox.mock.lastCall, host.commiting]).toEqual([['没有审批人'], false])
  answers.sysrun_flowcommit = () => Promise.reject(new Error('lost'))
  await host.commitVoucher(false)
  expect([alertBox.mock.lastCall, host.commiting]).toEqual([['lost'], false])
  confirm.mockResolvedValue(false)
  await host.commitVoucher(false)
  expect([toasts().at(-1), host.commiting]).toEqual([['hint', '操作已取消'], false])
})

// Each case breaks one precondition. Object.assign replaces data as a whole in the last one, so
// nothing of the usual record is left.
test.each<[string, Partial<HostState>, string]>([
  ['being edited', { formlock: false }, '编辑状态,不能提交'],
  ['being edited by its approver', { vostate: 'edit' }, '编辑状态,不能提交'],
  ['not there', { data: { keyid: '', vofileid: '', zolva_approve_urgent: '0' } }, '单据数据不存在'],
])('a record that is %s is not submitted', async (_case, state, text) => {
  await Object.assign(formOf(), state).commitVoucher(true)
  expect(messages.toast.warning).toHaveBeenCalledWith(text)
  expect(callOperation).not.toHaveBeenCalled()
})

test('a record that lacks what its form has come to demand is submitted once it is there, and taken back at any time', async () => {
  const memo = { field: 'memo', title: '备注', type: 'text', options: { required: true } }
  const host = formOf({}, { inputControls: [memo] })
  await host.commitVoucher(true)
  expect(messages.toast.warning).toHaveBeenCalledWith('[备注] 不能为空')
  expect(callOperation).not.toHaveBeenCalled()
  // Taking back skips the check of required fields, so an empty memo does not matter here.
  await host.commitVoucher(false)
  host.data.memo = '急用'
  await host.commitVoucher(true)
  // The first attempt is missing because it stopped at the warning: "0" is the taking back, "1"
  // the submission with the memo filled in.
  expect(sent('sysrun_flowcommit').map((asked) => asked?.comtype)).toEqual(['0', '1'])

  // A script of the form has the last word, as at the save.
  host.data.memo = ''
  // With no rules left the empty memo passes, although the control still says required.
  host.changeRule([])
  await host.commitVoucher(true)
  expect(sent('sysrun_flowcommit')).toHaveLength(3)
})

test('urging sends a readable note and shows at once; a failure keeps the dialog', async () => {
  const host = formOf()
  host.approvedata = [step(0, { copercode: 'li', cversion: 'v1', cnodeid: 'n', cvoucherno: 'request' })]
  // Taken from the host and not from the literal, as the dialog changes this object and the end of
  // the test reads it.
  const [record] = host.approvedata
  if (!record) throw new Error()
  host.sendUrging(record)
  await host.saveUrging()
  expect(messages.toast.warning).toHaveBeenCalledWith('请输入催办说明')

  host.urginfo.memo = '急用'
  answers.saveflowmsg = { bsuc: false, msg: '不行' }
  await host.saveUrging()
  expect(host.urgingshow).toBe(true)
  // The refusal has made it read the progress again, while the dialog keeps its step and its memo
  // for another try.
  expect(sent('sysrun_getapprove')).toHaveLength(1)
  delete answers.saveflowmsg
  await host.saveUrging()
  const [request] = sent('saveflowmsg').slice(-1)
  expect(request).toMatchObject({ veryoper: 'li', key: '7', nodeid: 'n', level: 'm' })
  // The note travels encoded, so it has to be decoded before it can be compared.
  expect(decode(String(request?.msg))).toBe('急用')
  // Written straight into the step, without another reading: level "m" shows as 紧急.
  expect([record.curgtype, record.curgmemo, host.urgingshow]).toEqual(['紧急', '急用', false])
})

test('what waits for somebody who has left is handed to others, unless the record is being edited', async () => {
  const host = formOf({}, { vostate: 'edit' })
  const record = step(0, { copercode: 'li', cversion: 'v1', cnodeid: 'n' })
  host.sendHandOver(record)
  expect([toasts().at(-1), host.handovershow]).toEqual([['warning', '请先保存数据'], false])
  host.vostate = 'browse'
  host.sendHandOver(record)
  // A new object for the same step, as after a reading. It is still ready, so the dialog stays
  // open.
  host.approvedata = [{ ...record, bready: '1' }]
  await nextTick()
  expect(host.handovershow).toBe(true)
  // In another window.
  host.approvedata = [record]
  // The watcher runs after the change, so the test has to wait before it looks. The step is no
  // longer ready, and the dialog closes by itself.
  await nextTick()
  expect(host.handovershow).toBe(false)
  // Opens the dialog again for the saving. An empty choice is refused and leaves it open, so the
  // next call can go on with two people.
  host.sendHandOver(record)
  await host.saveHandOver([])
  expect(toasts().at(-1)).toEqual(['failure', '请选择人员'])
  await host.saveHandOver([
    { copercode: 'wu', copername: 'Wu' },
    { copercode: 'ma', copername: 'Ma' },
  ])
  // One request for both people, their codes joined by a comma; the refused attempt sent nothing.
  expect(sent('sysrun_saveflowredirect')).toEqual([
    { version: 'v1', nodeid: 'n', veryoper: 'li', percode: 'wu,ma', memo: '' },
  ])
  expect(host.handovershow).toBe(false)
  expect(host.readAgain).toHaveBeenCalledOnce()
})

test('tasks picked in a list are decided together', async () => {
  const host = formOf()
  await host.doSp1()
  expect(messages.toast.hint).toHaveBeenCalledWith('无选择项')

  // The key is a number here and must arrive as text within the info sent.
  host.userdata.verysel = [{ cvoucherno: 'request', cvoucherid: 7, cnodeid: 'n', cversion: 'v1' }]
  Object.assign(host, { spvisible: true, batchapprovetype: '0' })
  // The window began with the offered 同意, so changing to "0" replaces it by 驳回; an opinion of the
  // user's own would have stayed.
  host.statechange()
  // Some servers answer with text that is not strict JSON. It must be parsed before success is
  // judged, or any text would count as a yes.
  answers.sysrun_flowvery = "{success:false,msg:'已审批'}"
  await host.doSp1()
  expect([toasts().at(-1), host.spvisible]).toEqual([['warning', '已审批'], true])
  // A refusal refreshes the list, as somebody else may have decided, but leaves the window open
  // and the tasks picked.
  expect(host.refreshList).toHaveBeenCalledExactlyOnceWith('grid_vi_bs_dsdj')

  answers.sysrun_flowvery = '{success:true}'
  // Has to listen before the decision is sent, since a channel does not repeat earlier messages.
  // Lists in other windows hear of it in this way.
  const records = new BroadcastChannel('records')
  const told = new Promise((hear) => (records.onmessage = ({ data }) => hear(data)))
  await host.doSp1()
  expect(await told).toBe('request')
  records.close()
  // The task is written as its model, key, node and version joined by "^", and ispass "0" goes out
  // with the opinion that statechange had set.
  expect(sent('sysrun_flowvery').at(-1)).toMatchObject({
    info: 'request^7^n^v1^sp^',
    ispass: '0',
    memo: '驳回',
  })
  expect(host.loadListData).toHaveBeenCalledWith('grid_vi_bs_dsdj', {})
  expect([host.spvisible, host.userdata.verysel]).toEqual([false, []])
  // The window is closed at once, but its choice is reset by a watcher that runs later. The next
  // tasks begin with "1" again, not with the last rejection.
  await nextTick()
  expect([host.batchapprovetype, host.batchapprovememo]).toEqual(['1', '同意'])
})

test('what became of a lost submission is asked also when the record was read again', async () => {
  const request = createRequestNames()('submission')
  request.lose()
  // The request goes with the error, so the host keeps a doubt about the submission that can be
  // asked about later.
  answers.sysrun_flowcommit = () => Promise.reject(Object.assign(new TransportError('late'), { request }))
  const host = formOf()
  await host.commitVoucher(true)
  // Reading the record again must not drop the doubt, which is kept by page and record and not in
  // the data.
  showNext(host)
  answers = { sysrun_earlieranswer: { result: { answer: null } } }
  await host.commitVoucher(false)
  // Asked once, before the taking back. The answer null says that the submission was not done, so
  // the second request may go out.
  expect(sent('sysrun_earlieranswer')).toHaveLength(1)
  expect(sent('sysrun_flowcommit')).toHaveLength(2)
})
