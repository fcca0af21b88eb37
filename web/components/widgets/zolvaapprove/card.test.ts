// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { appCalls } from '@common/bridge'
import type { TaskSettings } from '@common/wire/approval'
import { bridge } from '@/lib/bridge'
import { decode } from '@/lib/encoding'
import * as environment from '@/lib/environment'
import * as messages from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { toasts } from '@/lib/testing'
import { keepTable } from '@/lib/translation'
import { standInside } from '@/lib/unsaved'
import type { FormHost, OpeningParameters } from '@/components/host'
import { approval, type ApprovalRecord } from '@/components/host/approval'
import { fakeHost, hide } from '@/components/host/testing'
import { createApprovalCard } from './card'
import { offeredDecisions, returnNodes, type Decision } from './decisions'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
vi.mock('@/lib/environment', { spy: true })

const { alertBox, confirm, toast } = vi.mocked(messages)
const call = vi.mocked(callOperation)
const memos = { passmemo: 'P', rejectmemo: 'R', backmemo: 'B' }
const li = { copercode: 'li', copername: '李' }

// Clearing the mocks forgets their calls but not the answers set by `mockReturnValue`, so the
// desktop and the usual success are set anew each time. The storage is emptied lest a card find
// what another test left there.
beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  vi.mocked(environment.bMobile).mockReturnValue(false)
  call.mockResolvedValue({ success: true, bsuc: true, msg: '' })
})

/**
 * Opens the card of one task on a new host. Each call names the same record, so a second call
 * within a test stands for opening the task again and shows what was kept. `members` come last and
 * replace the defaults. `host.close` and `onClose` are separate spies, because the tests tell the
 * two ends apart.
 */
function cardOf(
  approveset: TaskSettings = memos,
  { formpara = {}, ...members }: Partial<FormHost> & { formpara?: OpeningParameters } = {},
) {
  const host = fakeHost([approval], {
    voucherinfo: { voucherno: 'request', bodys: [], autocode: false },
    nodeid: 'n',
    approvetype: '1',
    close: vi.fn(),
    getApproveData: vi.fn(() => Promise.resolve()),
    readAgain: vi.fn(() => Promise.resolve()),
    formpara,
    ...members,
  })
  // These values come back in the requests: voucher number, key, node and version make up
  // `request^7^n^v1`.
  Object.assign(host.data, { keyid: '7', cversion: 'v1', zolva_timstamp: '3' })
  const onClose = vi.fn()
  return { host, onClose, card: createApprovalCard(host, { approveset }, onClose) }
}

// The digits stand in the order of the offer: without settings a task of kind 1 offers 1, 0, 3 and
// 2. `brefuse: '0'` takes away 0 and 3, `bback: '0'` takes away 2, and `bcheckjoin: '1'` leaves
// just 1 and 0 even beside `brefuse: '1'`.
test.each<[TaskSettings, string, string]>([
  [{}, '1', '1032'],
  [{}, '2', '1'],
  [{ bcheckjoin: '1', brefuse: '1' }, '1', '10'],
  [{ brefuse: '0' }, '1', '12'],
  [{ bback: '0' }, '1', '103'],
])('%j offers, for a task of the kind %s, %s', (settings, kind, offered) => {
  expect(offeredDecisions(settings, kind).join('')).toBe(offered)
})

test('one returns to steps that somebody has passed', () => {
  // Step a comes first by its grade though c's record is listed before it. A has passed it, so B
  // is named too, while the forwarded E is not, and the older entry of A adds no second name.
  // Nobody has passed d, so it is missing.
  const records = [
    { cgrade: 2, cnodeid: 'c', copername: 'C', bpass: '1' },
    { cgrade: 1, cnodeid: 'a', copername: 'A', bpass: '1' },
    { cgrade: 1, cnodeid: 'a', copername: 'B', bpass: '' },
    { cgrade: 3, cnodeid: 'd', copername: 'D', bpass: '' },
    { cgrade: 1, cnodeid: 'a', copername: 'E', bpass: '', cstate: '转发' },
    // Before the record was changed.
    { cgrade: 1, cnodeid: 'a', copername: 'A', bpass: '-1', cstate: '通过' },
  ] as ApprovalRecord[]
  expect(returnNodes(records)).toEqual([
    { cgrade: '1', nodeid: 'a', opername: 'A,B', isOpen: true },
    { cgrade: '2', nodeid: 'c', opername: 'C', isOpen: true },
  ])
  // Only C's record carries '1' now, so only step c is open. The same records without the field
  // left both steps open.
  const told = records.map((record) => ({ ...record, breturn: record.copername === 'C' ? '1' : '' }))
  expect(returnNodes(told).map(({ isOpen }) => isOpen)).toEqual([false, true])
})

test('the usual memo follows the decision, a written one stays and comes back', () => {
  const { card } = cardOf()
  const decide = (decision: Decision) => (card.statechange(decision), card.approvememo)
  // Decision 3 takes the refusal's memo too: 0, 2, 3, 1, 0 give R, B, R, P, R.
  expect((['0', '2', '3', '1', '0'] as const).map(decide).join('')).toBe('RBRPR')
  // Whoever merely looked at a refusal does not find its text beside an agreement.
  expect(cardOf().card.approvememo).toBe('P')
  card.approvememo = '请补充'
  expect(decide('2')).toBe('请补充')
  expect(cardOf().card).toMatchObject({ approvetype: '2', approvememo: '请补充' })
})

test('only what does not come back by itself is unsent, until the task has gone', async () => {
  const { card, host } = cardOf()
  card.approvememo = '请补充'
  card.statechange('2')
  // Decision and opinion are found again by the next card, so leaving loses nothing. A signature
  // is not, and counts as unsent.
  expect(card.isUnsent).toBe(false)
  host.signdata_approve = 'data:image/png;base64,AA=='
  expect(card.isUnsent).toBe(true)
  await card.spClick()
  expect(card.isUnsent).toBe(false)

  // One that was put off still waits.
  const other = cardOf().card
  await other.holdUp()
  other.statechange('0')
  expect(other.isUnsent).toBe(false)
  // Its approver finds the people again whom they had chosen to tell, until it has gone.
  Object.assign(other, { redirectmemo: '请知悉', personsel: [li] })
  await other.holdUp()
  const back = cardOf().card
  expect(back).toMatchObject({ personsel: [li], redirectmemo: '请知悉' })
  await back.spClick()
  expect(cardOf().card).toMatchObject({ personsel: [], redirectmemo: '' })
})

test('an opinion goes with the task that it was written for', async () => {
  const { card } = cardOf()
  card.approvememo = '请补充'
  // The failed request must keep the opinion; only the second click, which succeeds, lets the next
  // card start with the usual P.
  call.mockResolvedValueOnce({ success: false, msg: '忙' })
  await card.spClick()
  expect(cardOf().card.approvememo).toBe('请补充')
  await card.spClick()
  expect(cardOf().card.approvememo).toBe('P')

  card.approvememo = '请代办'
  card.subClick('redirect')
  card.personPicker.handleSelectionChange([li])
  await card.saveOpertion()
  expect(cardOf().card.approvememo).toBe('P')
})

test('a refusal that was begun stays one when its record is submitted again meanwhile, and reaches no other record', () => {
  // Starts a refusal, then changes the record beneath it and opens a second card on the same host.
  // A new version with key 7 still finds the refusal; key 8 is another record and starts with
  // decision 1 and its usual memo.
  const begunOn = (next: Record<string, string>) => {
    const { card, host } = cardOf()
    card.statechange('0')
    card.approvememo = '太贵'
    host.data = { ...host.data, ...next }
    return createApprovalCard(host, { approveset: memos }, vi.fn())
  }
  expect(begunOn({ cversion: 'v2' })).toMatchObject({ approvetype: '0', approvememo: '太贵' })
  expect(begunOn({ cversion: 'v3', keyid: '8' })).toMatchObject({ approvetype: '1', approvememo: 'P' })
})

test('a suggested opinion that was left as it was goes out untranslated', async () => {
  keepTable({ langinfo: [{ cdes: '驳回', clang1: 'Rejected' }] })
  store.set('zolva_lang', 'clang1')
  onTestFinished(() => store.set('zolva_lang', ''))
  const { card } = cardOf({ rejectmemo: '驳回' })
  card.statechange('0')
  // The card shows the translated text, but as nobody touched it the request below carries the
  // setting's own.
  expect(card.approvememo).toBe('Rejected')
  await card.spClick()
  expect(call.mock.lastCall?.[1]).toMatchObject({ ispass: '0', memo: '驳回' })
})

test('a decision travels with its signature and copies, runs the script and closes', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The script fails on purpose: the decision has been sent by then, so the card must close all
  // the same.
  const afterApproved = vi.fn(() => {
    throw new Error('typo')
  })
  const { card, host, onClose } = cardOf({ ...memos, sign: '1' }, { afterApproved })
  await card.spClick()
  expect(toast.hint).toHaveBeenCalledWith('请进行签名')
  host.signdata_approve = 'data:image/png;base64,AA=='
  card.personsel = [li]
  card.redirectmemo = '请知悉'
  await card.spClick()
  const [name, request] = call.mock.lastCall ?? []
  expect([name, request]).toEqual([
    'sysrun_flowvery',
    expect.objectContaining({ ispass: '1', memo: 'P', version: 'v1', notify: 'li', notifymemo: '请知悉' }),
  ])
  // `info` holds the task before `^sp^` and the encoded signature after it; without a signature
  // that second part is empty.
  const [task, signature = ''] = String(request?.info).split('^sp^')
  expect([task, decode(signature)]).toEqual(['request^7^n^v1', host.signdata_approve])
  expect(afterApproved).toHaveBeenCalledWith('request', '7', '1')
  expect(onClose).toHaveBeenCalledOnce()
})

test('what fails is told and leaves the card as it was', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The request must take its `task` from `taskid`; the `detailid` of the opening is there to show
  // that it isn't mistaken for it.
  const { card, host, onClose } = cardOf(memos, { taskid: '5', formpara: { detailid: 'of the files' } })
  card.statechange('2')
  card.personsel = [li]
  card.redirectmemo = '请知悉'
  // Three ways to fail: `success` with a `bsuc` of 0, a plain refusal, and an answer without
  // `success`, which also lacks a message and so gets the usual one, 操作失败.
  for (const answer of [
    { success: true, bsuc: 0, msg: '已审批' },
    { success: false, msg: '没有权限' },
    { bsuc: true },
  ]) {
    call.mockResolvedValueOnce(answer)
    await card.spClick()
  }
  expect(call.mock.lastCall).toEqual([
    'sysrun_backveryvoucher',
    {
      ...{ info: 'request^7^n^v1^sp^', ispass: '2', memo: 'B', version: 'v1^sp', zolva_timstamp: '3' },
      ...{ task: '5', notify: 'li', notifymemo: '请知悉' },
    },
  ])
  expect(alertBox.mock.calls).toEqual([['已审批'], ['没有权限'], ['操作失败']])
  expect(onClose).not.toHaveBeenCalled()
  // The record may be further than it is shown.
  expect(host.readAgain).toHaveBeenCalledTimes(3)

  call.mockClear()
  card.approvememo = ''
  await card.spClick()
  expect(toasts().at(-1)).toEqual(['hint', '请输入审批意见'])
  expect(call).not.toHaveBeenCalled()
})

test('nothing happens to the task while its approver edits the record, or a file of theirs has failed', async () => {
  const { card, host } = cardOf()
  card.subClick('redirect')
  card.personPicker.handleSelectionChange([li])
  host.vostate = 'edit'
  await card.saveOpertion()
  card.personVisible = false
  card.subClick('add')
  await card.holdUp()
  await card.spClick()
  card.statechange('3')
  await card.spClick()
  // One warning for each of the five attempts made during the edit: handing over, opening the
  // dialog to add people, holding up, and clicking with decision 1 and with 3.
  expect(toasts()).toEqual(Array.from({ length: 5 }, () => ['warning', '请先保存数据']))
  expect([card.personVisible, card.flowvisible, call.mock.calls]).toEqual([false, false, []])

  host.vostate = 'browse'
  // An upload with a `fault` has failed. It stops the decision though the record is no longer
  // being edited, and the warning names the file.
  const sending = [{ id: '', file: { name: '合同.pdf' }, fault: '断开', config: { type: 'upload' } }]
  host.attachment.upload_zolva_approve_upload = { sending, loadImageList() {} } as never
  await card.spClick()
  expect([toasts().at(-1), call.mock.calls]).toEqual([['warning', expect.stringContaining('合同.pdf')], []])
})

test('a decision waits for its attachments, and is sent once', async () => {
  const { card, host } = cardOf()
  let arrive = () => {}
  void host.pending.uploading('photo.jpg', () => new Promise<void>((done) => (arrive = done)))
  // Both clicks come while the photo is on its way. The pause below gives a request that didn't
  // wait the time to show itself.
  const pressed = [card.spClick(), card.spClick()]
  await new Promise((later) => setTimeout(later, 10))
  expect(call).not.toHaveBeenCalled()
  arrive()
  await Promise.all(pressed)
  expect(call.mock.calls.map(([name]) => name)).toEqual(['sysrun_flowvery'])
})

test('who agrees is led to what their step requires, ready to fill it', async () => {
  // The same rule serves the head and the lines: `memo` is required and may be edited. The head is
  // asked first, so the lines come up only once its `memo` is filled.
  const rule = { require: ['memo'], editable: ['memo'] }
  const leadTo = vi.fn()
  const { card, host } = cardOf(memos, {
    approvehead: rule,
    apporvebodys: [{ bodyname: 'lines', ...rule }],
    inputControls: [{ type: 'text', field: 'memo', title: '备注' }],
    gridControls: [{ name: 'grid', datasource: 'lines', cols: [{ field: 'memo', label: '用途' }] }],
    tbrefs: { grid: { leadTo, commitCell() {}, showAgain() {}, isColumnShown: () => true } as never },
    editVoucher: vi.fn(),
    validateField: vi.fn(),
  })
  const lines = [{ memo: 'x' }, { memo: '' }]
  Object.assign(host.data, { memo: '', lines })
  await card.spClick()
  expect([host.inputControls[0]?.iscurrent, vi.mocked(host.editVoucher).mock.calls.length]).toEqual([true, 1])
  host.data.memo = 'x'
  await card.spClick()
  // The second line is the empty one: the grid is led to the row object itself, while the message
  // counts from one.
  expect(leadTo).toHaveBeenCalledExactlyOnceWith(lines[1], 'memo')
  expect(toasts().map(([, text]) => text)).toEqual([
    '备注不能为空，请填写并保存后再提交',
    '第2行用途不能为空，请填写并保存后再提交',
  ])
  expect(call).not.toHaveBeenCalled()
  // Now both `memo` fields are filled, but `stamp` has no control on the form. That stops the
  // agreement too, and for want of a title the message gives the bare field name.
  lines[1] = { memo: 'x' }
  host.approvehead = { require: ['stamp'], editable: ['stamp'] }
  await card.spClick()
  expect(toasts().at(-1)?.[1]).toBe('stamp不能为空，但窗体上没有该字段，请联系设计人员')
  expect(call).not.toHaveBeenCalled()
  card.statechange('0')
  await card.spClick()
  expect(call).toHaveBeenCalledOnce()
})

test('nobody is asked for what the form does not show in this record', async () => {
  const approvehead = { require: ['memo'], editable: ['memo'] }
  const { card, host } = cardOf(memos, { approvehead, inputControls: [{ type: 'text', field: 'memo' }] })
  // Unlike `stamp` above, this field has a control, which is merely hidden. Its lack of a value
  // then doesn't stop the agreement, and the request names it in `unasked`.
  hide(host, host.inputControls)
  await card.spClick()
  expect(call.mock.lastCall).toMatchObject(['sysrun_flowvery', { ispass: '1', unasked: 'memo' }])
})

test('a return to a step begins with the step', async () => {
  const { card } = cardOf()
  card.statechange('3')
  // With decision 3 the click only opens the choice of steps; the request leaves from `doSelNode`.
  await card.spClick()
  expect([card.flowvisible, call.mock.calls]).toEqual([true, []])
  await card.doSelNode({ cgrade: '0', nodeid: 'first' })
  expect(call.mock.lastCall?.[1]).toMatchObject({ ispass: '3', backnodeid: 'first', backgrade: '0' })
})

test('people are added or take over; the copy list forgets whoever is removed', async () => {
  const afterApprovAdd = vi.fn()
  const { card, host, onClose } = cardOf(memos, { afterApprovAdd })
  card.subClick('add')
  await card.saveOpertion()
  expect(toast.failure).toHaveBeenCalledWith('请选择人员')
  card.personPicker.handleSelectionChange([li])
  await card.saveOpertion()
  expect(call.mock.lastCall).toEqual([
    'sysrun_saveflowcheck',
    { version: 'v1', nodeid: 'n', vo: 'request', percode: 'li', memo: '', cktype: 'next', verytype: 'all' },
  ])
  expect([card.personVisible, afterApprovAdd.mock.lastCall]).toEqual([false, ['request', '7', 'next']])
  expect(host.getApproveData).toHaveBeenCalledOnce()
  expect(onClose).not.toHaveBeenCalled()
  // Adding people before this step closes the card, unlike `next` above; it and the takeover make
  // up the two closes counted below.
  card.op_cktype = 'pre'
  await card.saveOpertion()
  // Whoever was to sign as well was not chosen to take over.
  card.subClick('redirect')
  await card.saveOpertion()
  expect(call.mock.lastCall?.[0]).toBe('sysrun_saveflowcheck')
  card.personPicker.handleSelectionChange([li])
  await card.saveOpertion()
  expect([call.mock.lastCall?.[0], onClose.mock.calls.length]).toEqual(['sysrun_saveflowredirect', 2])

  card.copyPicker.handleSelectionChange([li])
  card.redirectmemo = '请知悉'
  card.saveRedirect()
  expect(card.personsel).toEqual([li])
  confirm.mockResolvedValueOnce(true)
  // The person must leave the picker too, not just the list, or the next `saveRedirect` would
  // bring them back.
  await card.removePer(li)
  expect([card.personsel, card.copyPicker.getSelPerson()]).toEqual([[], []])
})

test('the end suits what is around the form', async () => {
  const loadListData = vi.fn()
  const opener = fakeHost([], { loadListData })
  // Opened from a list, the form is closed as a whole and the list loaded again, so the card's own
  // `onClose` isn't called.
  const fromList = cardOf(memos, { parent: opener, formpara: { formkey: 'k' } })
  await fromList.card.holdUp()
  expect(loadListData).toHaveBeenCalledWith('grid_vi_bs_dsdj', { start: 1, bsearch: 1, where: '' })
  expect([fromList.host.close, fromList.onClose].map((end) => vi.mocked(end).mock.calls.length)).toEqual([
    1, 0,
  ])

  const post = vi.spyOn(bridge, 'post').mockReturnValue()
  // With a note still being written inside the form, neither the form is closed nor the app told:
  // only the card goes, in both surroundings.
  const commented = [{ parent: opener, formpara: { formkey: 'k' } }, { formpara: { urlquery: { app: '1' } } }]
  for (const around of commented) {
    const { host, card, onClose } = cardOf(memos, around)
    const sendComment = standInside(() => ({ vostate: 'edit', isNote: true, parent: host }))
    await card.closeWindow()
    sendComment()
    expect([onClose, host.close, post].map((end) => vi.mocked(end).mock.calls.length)).toEqual([1, 0, 0])
  }

  const inApp = cardOf(memos, { formpara: { urlquery: { app: '1' } } })
  const told = { type: 'very', call: appCalls.approved }
  await inApp.card.closeWindow()
  expect(JSON.parse(String(post.mock.lastCall?.[0]))).toEqual(told)
  await inApp.card.holdUp()
  expect(JSON.parse(String(post.mock.lastCall?.[0]))).toEqual({ ...told, data: '挂起成功' })

  // On a phone, outside the app, the end leads to another page instead of posting a message.
  vi.mocked(environment.bMobile).mockReturnValue(true)
  const phone = cardOf()
  const go = vi.fn()
  phone.host.options.go = go
  await phone.card.closeWindow()
  expect([go.mock.lastCall, toasts().at(-1)]).toEqual([['/mywork'], ['done', '审批完毕']])
})
