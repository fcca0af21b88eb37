// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { holdKeyboard } from '@/kit/keyboard-hold'
import * as messages from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { tracked } from '@/lib/request/tracking'
import { decided } from '@/lib/request/transport-error'
import { compileScript } from '@/lib/scripts/compile'
import { commands } from './commands'
import { edits } from './edits'
import type { FormHost, Row } from './host'
import { guardNote } from './notes'
import { record } from './record'
import { rows } from './rows'
import { fakeHost } from './testing'

// Spreads the real module first, so helpers such as accepted keep working and callOperation alone
// is replaced. A test decides what the server answers, reply by reply.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
// Automocked, so confirm would return undefined, which the commands take for a no. That is why
// beforeEach gives it a yes.
vi.mock('@/lib/messages')

const head = (field: string, value: unknown = '', more: object = {}) => ({
  field,
  title: field,
  type: 'string',
  value,
  ...more,
})

/**
 * Builds a form that shows the stored record 7 with one row. The members are spread last into the
 * host, so a test can replace any default above them, while the record data is assigned afterwards
 * and stays the same for all.
 */
function formOf(members: Partial<FormHost> = {}): FormHost {
  const inputControls: ControlDescriptor[] = [
    { type: 'text', field: 'ccode' },
    { type: 'date', field: 'day', options: { defaultValue: '@@curdate' } },
    { type: 'text', field: 'name' },
  ]
  const host = fakeHost([edits, record, rows, commands], {
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: true },
    headitems: {
      ccode: head('ccode'),
      ctypecode: head('ctypecode', 'A'),
      name: head('name'),
      qty: head('qty', '', { dbtype: 'number' }),
      tags: head('tags', '', { type: 'check' }),
    },
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: { id: { field: 'id', iskey: 1 } } } },
    gridControls: [{ name: 'grid', datasource: 'lines', cols: [] }],
    inputControls: reactive(inputControls),
    buttonControls: [{ name: 'button_add', btnfun: 'add', newrowcount: 3 }],
    ismobile: false,
    isapproving: false,
    mytmpkeyid: 'draft',
    // Translates the one placeholder used here. The dashes matter: the first test expects the day
    // as 2024/05/01, so the date has been reformatted on its way into the record.
    transLateValue: (value) => (value === '@@curdate' ? '2024-05-01' : value),
    setReferFieldValues: vi.fn(() => Promise.resolve()),
    ...Object.fromEntries(
      [
        'setRules',
        'clearValidate',
        'setButtonName',
        'setButtonStatus',
        'setButtonDisabled',
        'setApproveInfo',
      ].map((name) => [name, vi.fn()]),
    ),
    ...members,
  })
  // Written after the host exists, because the features have set up their own data by then. The
  // stamp t is what later tests compare with the one the server sends.
  Object.assign(host.data, {
    keyid: '7',
    vofileid: '7',
    name: '甲',
    zolva_timstamp: 't',
    lines: [{ id: '1' }],
  })
  return host
}

const linesOf = (host: FormHost) => host.data.lines as Row[]
/**
 * Queues one reply. Replies are used up in the order they were queued, so a command that calls the
 * server twice needs two, in the order of its calls.
 */
const answer = (result: unknown) => vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result })
const refuse = (msg: string) => vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg })
/**
 * A record as the server sends it: the head is a list with one row, and the row id 5 differs from
 * the page's id 1, so a test can tell which rows it sees.
 */
const stored = (name: string) => ({ data: { head: [{ name }], lines: [{ id: '5' }] } })

// Clearing forgets the recorded calls but keeps implementations. The extra reset drops replies
// that a test queued and did not use, which would otherwise answer the first call of the next
// test.
beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(callOperation).mockReset()
  vi.mocked(messages.confirm).mockResolvedValue(true)
})

test('a new record starts with its defaults, its rows, and the cursor in the first empty field', async () => {
  const afteraddrow1 = vi.fn()
  const host = formOf({
    tbrefs: { grid: { afteraddrow1, commitCell: vi.fn(), showAdded: vi.fn() } as never },
  })
  // Not awaited yet: the expectation that follows sees what addVoucher does before its first wait.
  // The key is empty and the lock is off already, while oldkeyid keeps 7 for giving up.
  const adding = host.addVoucher('button_add')
  // Whoever saves before the references have answered must not meet the old record.
  expect([host.data.keyid, host.oldkeyid, host.vostate, host.formlock]).toEqual(['', '7', 'add', false])
  await adding
  await nextTick()
  expect(host.data).toMatchObject({
    ccode: '自动编号',
    day: '2024/05/01',
    name: '',
    qty: undefined,
    tags: [],
  })
  // The old record's stamp and draft key must not carry over into the new one. The three rows come
  // from newrowcount of button_add, as no count was passed.
  expect([host.data.zolva_timstamp, host.mytmpkeyid, linesOf(host).length]).toEqual([undefined, '', 3])
  // Called once for the batch of three rows, not once per row.
  expect(afteraddrow1).toHaveBeenCalledOnce()
  // The first field is locked for the automatic number and the second holds its default date,
  // which leaves the third, name, as the first one to fill.
  expect(host.inputControls.map(({ iscurrent }) => iscurrent)).toEqual([undefined, undefined, true])
  expect(host.inputControls[0]?.options?.locked).toBe(true)

  // A count of 0 is a real answer: rowCount is joined with ??, so it wins over the 3 of the
  // button.
  await host.addVoucher('button_add', 0)
  expect(linesOf(host)).toEqual([])
  // Without a data model the command returns before beginEdit, so the state set on the next line
  // must survive.
  host.voucherinfo.voucherno = ''
  host.vostate = 'browse'
  await host.addVoucher()
  expect(messages.alertBox).toHaveBeenCalledWith('当前窗口不存在数据模型')
  expect(host.vostate).toBe('browse')
})

test('giving up shows the old record; when it cannot be loaded, editing goes on', async () => {
  const host = formOf()
  await host.addVoucher()
  host.data.name = '输入'
  // Giving up loads the record under oldkeyid. When that is refused, leaveFor reports failure and
  // the command stops, with the typed name still there and the form still open.
  refuse('服务器忙')
  await host.giveUp()
  expect([host.data.name, host.vostate, host.formlock]).toEqual(['输入', 'add', false])
  answer(stored('甲'))
  await host.giveUp()
  expect([host.data.keyid, host.data.name, host.vostate, host.formlock]).toEqual(['7', '甲', 'browse', true])
  // A no to the question ends giveUp before anything is loaded, so no reply is queued for it.
  vi.mocked(messages.confirm).mockResolvedValueOnce(false)
  await host.giveUp()
  expect(messages.toast.hint).toHaveBeenCalledWith('操作已取消')
})

test('whoever gives up an edit reads which of its files the record keeps', async () => {
  const host = formOf()
  // The key says what a file was attached to. Files under the record's own key 7 are the ones that
  // the warning can name.
  const attach = (name: string, key: string) => host.fileedits.added.push({ fileid: name, name, key })
  void host.editVoucher()
  attach('wrong.pdf', '7')
  attach('removed.pdf', '7')
  host.fileedits.removed.push('removed.pdf')
  attach('of a field.png', 'own key')
  answer(stored('甲'))
  await host.giveUp()
  // Of the three files, one was removed again and one belongs to a field with its own key, so the
  // warning names wrong.pdf alone.
  const told = vi.mocked(messages.toast.warning).mock.calls.map(([text]) => String(text))
  expect(told).toEqual([expect.stringContaining('仍在单据中：wrong.pdf。')])

  await host.addVoucher()
  attach('of a new record.pdf', 'made up')
  answer(stored('甲'))
  await host.giveUp()
  // Still the one warning from the edit above: a file added to a new record under a made-up key
  // stays in no record, so there is nothing to tell.
  expect(messages.toast.warning).toHaveBeenCalledOnce()
})

test('a record is open for late answers until another one has come, and so is one that begins after a deletion', async () => {
  const host = formOf()
  void host.editVoucher()
  const locks: boolean[] = []
  // Reads the lock while the request is on its way, then fails. Both moments must show an open
  // form, since a lock set too early would keep out answers that still belong to the edit.
  vi.mocked(callOperation).mockImplementationOnce(async () => {
    locks.push(host.formlock)
    throw new TransportError('lost')
  })
  await host.giveUp()
  expect([...locks, host.formlock]).toEqual([false, false])

  answer(stored('甲'))
  await host.giveUp()
  answer(undefined)
  // The callback begins a new record before the deletion has reported that it is done. What the
  // deletion still does afterwards must not lock that new record again.
  await host.deleteVoucher('', () => void host.addVoucher('', 0))
  await vi.waitFor(() => expect(messages.toast.done).toHaveBeenCalledWith('删除完毕'))
  await nextTick()
  expect([host.vostate, host.formlock]).toEqual(['add', false])
})

test('an add that was given up while its references were asked for adds nothing', async () => {
  let answerReferences: () => void = () => undefined
  // Keeps the resolve function, so the test decides when the references answer: here, after the
  // user has already given up.
  const host = formOf({ setReferFieldValues: () => new Promise((resolve) => (answerReferences = resolve)) })
  const adding = host.addVoucher()
  answer(stored('甲'))
  await host.giveUp()
  // Now addVoucher goes on, finds that host.record is no longer the one it began with, and returns
  // before startBody. Otherwise empty rows would join row 5 of the old record.
  answerReferences()
  await adding
  expect([host.data.keyid, host.vostate, linesOf(host)]).toEqual(['7', 'browse', [{ id: '5' }]])
})

test('the cursor goes to the first field at once, past what a default fills, and not again when that has come', async () => {
  // The default A of ctypecode makes this reference fill ctypecode and name later, so name is
  // awaited although it is empty at first.
  const refer = { brefer: '1', reftype: 'r', referfield: 'a,b', retfield: 'ctypecode,name' }
  let answerReferences: () => void = () => undefined
  const host = formOf({ setReferFieldValues: () => new Promise((resolve) => (answerReferences = resolve)) })
  Object.assign(host.headitems.ctypecode ?? {}, refer)
  // A filter field at the very front is no place to type into a record, so the cursor has to pass
  // it as well.
  host.inputControls.unshift({ type: 'text', field: 'town', isfilter: 1 })
  host.inputControls.push({ type: 'text', field: 'note' })
  const cursor = () => host.inputControls.find(({ iscurrent }) => iscurrent)?.field
  const adding = host.addVoucher('', 0)
  await nextTick()
  // Passed on the way: town is a filter, ccode is locked, day has a default and name is awaited.
  // That leaves note, while the references are still unanswered.
  expect(cursor()).toBe('note')
  // Takes the cursor away by hand, so that a second call of moveCursor after the answer would show
  // up below.
  for (const control of host.inputControls) control.iscurrent = false
  answerReferences()
  await adding
  await nextTick()
  expect(cursor()).toBeUndefined()
})

test('the first rows wait for the reference defaults of their body', async () => {
  const host = formOf()
  // The price arrives a timer later than the call of addVoucher. A row made before that would lack
  // 260, so the command must wait for this promise before startBody.
  host.bodyDefaultsLoaded = new Promise((resolve) => setTimeout(resolve)).then(() => {
    Object.assign(host.bodyitems.lines?.items ?? {}, { price: { value: 260 } })
  })
  await host.addVoucher('', 1)
  Object.assign(linesOf(host)[0] ?? {}, { sys_zolvaflag: '1' })
  expect(linesOf(host)).toMatchObject([{ price: 260 }])
})

test('editing begins with the record as it is stored', async () => {
  // An outdated record sends editVoucher through loadVoucherData first. Its callback begins the
  // edit once the fresh record is there, hence the new name together with the old key.
  const host = formOf({ outdated: true })
  answer(stored('乙'))
  void host.editVoucher('button_edit')
  await vi.waitFor(() => expect(host.vostate).toBe('edit'))
  expect([host.data.name, host.oldkeyid, host.formlock]).toEqual(['乙', '7', false])

  const open = vi.fn()
  // In an approval the form stays locked as a whole, and the fields open to the approver are
  // released through setapproveHeadEditable instead.
  const approving = formOf({ isapproving: true, setapproveHeadEditable: open })
  void approving.editVoucher()
  expect([approving.formlock, approving.vostate, open.mock.calls]).toEqual([true, 'edit', [[true]]])
})

// Each case names the stamp that the server reports against the page's t, and what the user ends
// up with: the name, the state and the tones of the messages. A null stamp stands for a record
// that is gone.
test.each([
  { what: 'gets what others have changed', stamp: 'newer', shown: ['乙', 'browse', 'note'] },
  { what: 'sees that it was submitted', stamp: 't', cstate: '提交', shown: ['乙', 'browse', 'note'] },
  { what: 'sees that it was deleted', stamp: null, shown: ['', 'browse', 'note'] },
  { what: 'reads that in time', stamp: null, typed: '输入', shown: ['输入', 'edit', 'warning'] },
  {
    what: 'sees that the approval has ended',
    stamp: 't',
    members: { isapproving: true },
    shown: ['乙', 'browse', 'note'],
  },
  {
    what: 'goes on with a draft of it',
    stamp: 'newer',
    members: { mytmpkeyid: 'draft' },
    shown: ['甲', 'edit', 'warning'],
  },
  {
    what: 'keeps what was typed meanwhile',
    stamp: 'newer',
    typed: '输入',
    shown: ['输入', 'edit', 'warning'],
  },
  { what: 'goes on where nobody has changed it', stamp: 't', shown: ['甲', 'edit'] },
  {
    what: 'goes on when the server fails over the question',
    reply: { bsuc: false, undecided: true },
    shown: ['甲', 'edit'],
  },
  { what: 'may set its state', stamp: 't', typed: '输入', state: '变更中', shown: ['输入', 'edit'] },
  {
    what: 'is left alone by an answer that meets the save',
    stamp: 'newer',
    members: { saving: true },
    shown: ['甲', 'edit'],
  },
])(
  'whoever edits a record that was opened long ago $what',
  async ({ stamp, cstate = '', reply, typed, state, members, shown }) => {
    // The draft key is emptied here because formOf sets one, and a draft changes the outcome, as
    // its own case shows. The members come last, so that case can put it back.
    const host = formOf({ taskid: 'task', setapproveHeadEditable: vi.fn(), mytmpkeyid: '', ...members })
    Object.assign(host.data, { lines: [], cstate: '' })
    // A script may have written before the edit, too.
    const storedhead = { ...host.data }
    // An hour in milliseconds, old enough that beginning an edit asks the server whether the
    // record has changed.
    Object.assign(host, { storedsince: Date.now() - 3_600_000, storedhead })
    // Set after storedhead was copied, so the head differs from the stored one before the edit
    // even begins. This must not count as typing.
    if (state) host.data.cvery = state
    const head = stamp === null ? [] : [{ name: '乙', zolva_timstamp: stamp, cstate }]
    const answered = { bsuc: true, result: { data: { head, lines: [] } } }
    vi.mocked(callOperation).mockImplementation(async () => decided(reply ?? answered))
    // The edit begins at once and the question runs beside it, so the two lines below write before
    // the answer has come.
    void host.editVoucher()
    if (typed) host.data.name = typed
    if (state) host.data.cstate = state
    // A fixed wait, because in several cases nothing visible happens and there is no event to wait
    // for.
    await new Promise((later) => setTimeout(later, 20))
    const told = (['note', 'warning'] as const).filter(
      (tone) => vi.mocked(messages.toast[tone]).mock.calls.length,
    )
    // A case that lists two values also proves that neither message was shown, as any tone would
    // lengthen the array.
    expect([host.data.name, host.vostate, ...told]).toEqual(shown)
  },
)

test('whoever edits a record that is just being read again gets what comes', async () => {
  const host = formOf()
  const result = { data: { head: [{ name: '乙', zolva_timstamp: 'newer' }], lines: [] } }
  host.data.lines = []
  // The stored head equals the page's, so the newer answer meets no entries of the user and may
  // replace the record.
  Object.assign(host.record, { storedhead: { ...host.data }, mytmpkeyid: '' })
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result })
  void host.loadVoucherData('7')
  void host.editVoucher()
  // The record on its way has the same key and the page is not marked as outdated, so editVoucher
  // does not wait for it and begins at once.
  expect(host.vostate).toBe('edit')
  await vi.waitFor(() => expect([host.data.name, host.vostate]).toEqual(['乙', 'browse']))
})

test('a script that has begun an edit of an old record keeps that, and its user reads why it can not be saved', async () => {
  const host = formOf({ mytmpkeyid: '' })
  Object.assign(host, { storedsince: 0, storedhead: { zolva_timstamp: 't' } })
  const result = { data: { head: [{ name: '乙', zolva_timstamp: 'newer' }], lines: [] } }
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result })
  // The script writes 50 ms after it began the edit, so the newer stamp is known before the name
  // changes. The page must not swap the record under a running script.
  const body = 'this.editVoucher(); await new Promise((go) => setTimeout(go, 50)); this.data.name = "登记"'
  await host.pending.during(() =>
    compileScript({ owner: 'form', name: 'click', body, async: true, host })?.(),
  )
  await vi.waitFor(() => expect(messages.toast.warning).toHaveBeenCalledOnce())
  expect([host.data.name, host.vostate]).toEqual(['登记', 'edit'])
})

test('a save of an edit does not wait until the server has said whether the record is still the latest', async () => {
  const host = formOf()
  Object.assign(host, { storedsince: Date.now() - 3_600_000 })
  // A tracked request that is never answered. If the edit's question counted as pending work,
  // settled would hang and the timer below would win the race.
  vi.mocked(callOperation).mockImplementation(() => tracked(new Promise(() => undefined)))
  await host.pending.during(() => host.editVoucher())
  const soon = new Promise((resolve) => setTimeout(() => resolve('waiting'), 300))
  expect(await Promise.race([host.pending.settled(), soon])).toBe('whole')
  // Makes sure that the question was really asked, since without it the race would prove nothing.
  expect(callOperation).toHaveBeenCalledOnce()
})

test('a record is deleted after a question, and stays when the server refuses', async () => {
  const host = formOf()
  // The refusal answers the deletion, and the stored record queued after it serves the call that
  // follows, leaving the queue empty for the second try.
  refuse('已被引用')
  answer(stored('甲'))
  await host.deleteVoucher()
  expect([host.data.keyid, vi.mocked(messages.alertBox).mock.calls]).toEqual(['7', [['已被引用']]])
  answer(undefined)
  await host.deleteVoucher()
  await vi.waitFor(() => expect(messages.toast.done).toHaveBeenCalledWith('删除完毕'))
  expect([host.data.keyid, host.data.name, linesOf(host)]).toEqual(['', '', []])
  await host.deleteVoucher()
  // The key is still empty here, yet the message is about editing, because deleteVoucher checks
  // for an open edit before it looks at the key.
  host.formlock = false
  await host.deleteVoucher()
  expect(vi.mocked(messages.toast.warning).mock.calls).toEqual([
    ['空白单据,不支持删除'],
    ['编辑状态,不能删除'],
  ])
})

test('a copy is a new record whose rows are all shown and sent', async () => {
  const cols = [{ field: 'goods$name' }]
  // The list offers a alone, while the copied record carries another value. Such a value is
  // blanked rather than kept, as nobody could choose it now.
  const kind = { type: 'select', field: 'ctypecode', options: { options: [{ value: 'a' }] } }
  const host = formOf({
    gridControls: [{ name: 'grid', datasource: 'lines', cols }],
    headInputs: [kind],
  })
  const { data } = stored('甲')
  const result = { data: { ...data, head: [{ ...data.head[0], ctypecode: 'taken away' }] } }
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result, notice: '附件没有复制' })
  await host.copyVoucher('7')
  expect(messages.toast.note).toHaveBeenCalledWith('附件没有复制', expect.any(Number))
  expect(host.data.ctypecode).not.toBe('taken away')
  // The second argument is the request. It asks for the display column of the grid, so that the
  // copied rows arrive with what they show.
  const [, asked] = vi.mocked(callOperation).mock.lastCall ?? []
  expect(asked).toMatchObject({ bodyf: '{"lines":["goods$name"]}' })
  expect([host.data.keyid, host.vostate, host.data.name]).toEqual(['', 'add', '甲'])
  // Row 5 is flagged as changed though nobody touched it. Without the flag the next save would
  // leave it out and the copy would lose its rows.
  expect(linesOf(host)).toEqual([{ id: '5', sys_zolvaflag: '1' }])
})

test('a page that begins with a new record leaves the cursor where somebody has put it, also behind a mask', async () => {
  document.body.innerHTML = '<div id="div_page"><textarea></textarea></div><div id="mask"></div>'
  document.querySelector('textarea')?.focus()
  // The mask takes the focus away, so document.activeElement no longer tells where the user was.
  // The command must still know that the cursor is in the page.
  holdKeyboard(document.getElementById('mask') ?? undefined)
  expect(document.activeElement).toBe(document.body)
  const host = formOf({ mainid: 'page' })
  // An empty key in browse state is what addVoucher takes for the first record of a page, the one
  // case in which it respects an existing cursor.
  host.data.keyid = ''
  await host.addVoucher()
  await nextTick()
  expect(host.headInputs.filter(({ iscurrent }) => iscurrent)).toEqual([])
  // Lets go of the keyboard again, as the hold would outlast this test.
  holdKeyboard(undefined)
})

test('a copy is of its own day and user, with what goes with them, but for what the customer brings', async () => {
  // All three fields default to the current user, but ccarer is also brought by the customer
  // reference, and there the copied value must win.
  const maker = (field: string) => [field, head(field, '@@maker')] as const
  const host = formOf({
    headitems: {
      ...Object.fromEntries(['cperson', 'csalesname', 'ccarer'].map(maker)),
      ...Object.fromEntries(['csales', 'ccustomer', 'ddue'].map((field) => [field, head(field)])),
      ddate: head('ddate', '@@date'),
      ckind: head('ckind', 'plain'),
    },
    headInputs: [
      { type: 'text', field: 'cperson' },
      { type: 'select', field: 'ckind', options: { options: [{ value: 'plain', label: '普通' }] } },
      { type: 'refer', field: 'csalesname', options: { retfield: 'csales,csalesname' } },
      { type: 'refer', field: 'ccustomer', options: { retfield: 'ccustomer,ccarer' } },
    ],
    transLateValue: (value) => (value === '@@maker' ? '吴芳菲' : value === '@@date' ? '2027/01/02' : value),
    // As the reference brings it to the default.
    setReferFieldValues: async () => void (host.data.csales = 'wufangfei'),
  })
  // The customer, what comes with it, and a date without a default: these are taken over from the
  // copied record unchanged.
  const kept = { ccustomer: 'C1', ccarer: '李娜', ddue: '2026/12/17' }
  answer({
    data: {
      head: [
        {
          ...kept,
          cperson: '李娜',
          csalesname: '李娜',
          csales: 'lina',
          ddate: '2026/12/10',
          ckind: 'project',
        },
      ],
    },
  })
  await host.copyVoucher('7')
  // csales has no default of its own. It goes with csalesname through their reference, so the
  // copied lina must give way, or the name and the code would be of two people.
  const own = { cperson: '吴芳菲', csalesname: '吴芳菲', csales: 'wufangfei', ddate: '2027/01/02' }
  // Nobody can choose a project any more, and the default is another kind.
  expect(host.data).toMatchObject({ ...kept, ...own, ckind: '' })
})

test('paging asks before it leaves unsaved data, and keeps it when there is no next record', async () => {
  const host = formOf()
  // Paging makes two calls: the first reply is the key of the next record, the second that record
  // itself.
  answer('8')
  answer(stored('丙'))
  await host.toVoucher('next')
  expect([host.data.keyid, vi.mocked(messages.confirm).mock.calls]).toEqual(['8', []])
  void host.editVoucher()
  host.data.name = '输入'
  refuse('已经是最后一条')
  await host.toVoucher('next')
  expect(messages.confirm).toHaveBeenCalledWith('当前数据未保存,确认要离开吗', '离开')
  expect(messages.alertBox).toHaveBeenCalledWith('已经是最后一条')
  // The neighbour is asked for before the page is left, so a refusal costs nothing: the entry, the
  // state and the open lock are as before.
  expect([host.data.name, host.vostate, host.formlock]).toEqual(['输入', 'edit', false])
})

test.each<[command: string, run: (host: FormHost) => Promise<unknown>, questions: string[]]>([
  ['the next one', (host) => host.toVoucher('next'), ['当前数据未保存,确认要离开吗']],
  ['a deletion', (host) => host.deleteVoucher(), ['确定要删除当前单据吗']],
])('what a scanner begins while %s is on its way stays', async (_what, run, questions) => {
  const host = formOf({ formlock: true })
  // Agrees to the deletion but not to leaving, so a command that asks about the scanned record
  // cannot replace it.
  vi.mocked(messages.confirm).mockImplementation(async (text) => text === '确定要删除当前单据吗')
  // Begins a new record from inside the server call, which is the moment when the command has sent
  // its request and not yet had its answer.
  vi.mocked(callOperation).mockImplementationOnce(async () => {
    await host.addVoucher()
    host.data.name = '扫码'
    return { bsuc: true, result: '8' }
  })
  await run(host)
  expect([host.vostate, host.data.name]).toEqual(['add', '扫码'])
  expect(vi.mocked(messages.confirm).mock.calls.map(([text]) => text)).toEqual(questions)
})

test('what is written beside a record is asked about before another one comes, also while nobody edits', async () => {
  const host = formOf()
  let written = '备注'
  // The callback is read anew at each question, so changing written later switches the guard on
  // and off.
  host.scope.run(() => guardNote(host, () => Boolean(written)))
  vi.mocked(messages.confirm).mockResolvedValue(false)
  // Three ways to another record, run one after the other and each declined, so each has to ask
  // for itself.
  const ways = [() => host.toVoucher('next'), () => host.addVoucher(), () => host.loadVoucherData('8')]
  for (const way of ways) await way()
  expect(vi.mocked(messages.confirm).mock.calls).toEqual(
    ways.map(() => ['当前数据未保存,确认要离开吗', '离开']),
  )
  expect([host.data.keyid, host.vostate]).toEqual(['7', 'browse'])

  // It stays where its record does.
  answer(stored('乙'))
  // Reading the same key again asks nothing although the note is still written. Key 8 asks nothing
  // either once the note is empty, so the count stays at three.
  await host.loadVoucherData('7')
  written = ''
  answer(stored('丙'))
  await host.loadVoucherData('8')
  expect([host.data.name, vi.mocked(messages.confirm).mock.calls.length]).toEqual(['丙', ways.length])
})

test('of two forms that are left at once, each is asked about', async () => {
  const forms = [formOf(), formOf()]
  for (const [at, form] of forms.entries()) {
    await form.addVoucher()
    form.data.name = String(at)
  }
  // The first form is allowed to go and the second is not. One shared question would give both the
  // same answer.
  vi.mocked(messages.confirm).mockResolvedValueOnce(true).mockResolvedValueOnce(false)
  await Promise.all(forms.map((form) => form.addVoucher()))
  expect(forms.map(({ data }) => data.name === '1')).toEqual([false, true])
})

test.each<[command: string, run: (host: FormHost) => unknown]>([
  ['new', (host) => host.addVoucher()],
  ['copy', (host) => host.copyVoucher('7')],
  ['next', (host) => host.toVoucher('next')],
  ['another or the same record', (host) => host.loadVoucherData('7')],
  ['two at once', (host) => Promise.all([host.addVoucher(), host.loadVoucherData('8')])],
])('what was entered is only given up after one question: %s', async (_command, run) => {
  const host = formOf()
  await host.addVoucher()
  host.data.name = '0'
  // It begins nothing anew for somebody who is entering already.
  void host.editVoucher()
  // Just the first question gets a no. A second one would fall back to the yes of beforeEach and
  // lose the entry, so asking twice fails here in two ways.
  vi.mocked(messages.confirm).mockResolvedValueOnce(false)
  await run(host)
  expect(vi.mocked(messages.confirm).mock.calls).toEqual([['当前数据未保存,确认要离开吗', '离开']])
  // oldkeyid is still 7, so the editVoucher call above has not taken the new record for the one to
  // return to.
  expect([host.data.name, host.oldkeyid]).toEqual(['0', '7'])

  vi.mocked(messages.confirm).mockClear()
  // Answers by operation name instead of by order, because the five commands make different calls,
  // and two of them run at once in the last case.
  vi.mocked(callOperation).mockImplementation(async (name) => ({
    bsuc: true,
    result: name === 'sysrun_tovouher' ? '8' : stored('丙'),
  }))
  await run(host)
  expect(messages.confirm).toHaveBeenCalledOnce()
  expect(host.data.name).not.toBe('0')
})
