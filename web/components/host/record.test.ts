// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import * as messages from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { compileScript } from '@/lib/scripts/compile'
import { toasts } from '@/lib/testing'
import { createHost } from './create-host'
import { edits } from './edits'
import type { FormHost, Row } from './host'
import { record } from './record'
import { saveProblems } from './record/checks'
import { draftText } from './record/draft-text'
import { bodiesToSave, saveRequest, type SavedBody } from './record/request'
import { save } from './save'
import type { DocumentControl } from './registries'
import { fakeHost } from './testing'
import { walks } from './walks'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
let openMasks = 0
vi.mocked(messages.loading).mockImplementation(() => {
  openMasks++
  return { tell: vi.fn(), close: () => openMasks-- }
})

const grid: TableDescriptor = {
  name: 'grid',
  title: '明细',
  datasource: 'LINES',
  cols: [
    { field: 'goods', label: '商品', allownull: false, editable: true, edittype: 'text' },
    { field: 'goods$name', allownull: true },
    // It would have to be filled, were it not for the next one.
    { field: 'qty', label: '隐藏', visible: false },
    { field: 'qty', label: '数量', allownull: true },
  ],
}
const head = (field: string, type = 'string', dbtype = '') => ({ field, title: field, type, dbtype })

function formOf(members: Partial<FormHost> = {}): FormHost {
  const host = fakeHost([edits, record, save], {
    formid: 'order_form',
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    headitems: { name: head('name'), total: head('total', 'string', 'number'), tags: head('tags', 'check') },
    bodyitems: { lines: { type: 'datamodel', dscode: 'order', items: {}, bempty: '0', desc: '订单行' } },
    gridControls: [grid],
    ismobile: false,
    isapproving: false,
    mytmpkeyid: 'draft',
    formError: [],
    checkValidate: () => true,
    clearValidate: vi.fn(),
    setRules: vi.fn(),
    setApproveInfo: vi.fn(),
    setButtonStatus: vi.fn(),
    ...members,
  })
  host.data.lines = []
  return host
}

const replyWith = (row: Row, lines: Row[] = []) => ({ bsuc: true, result: { data: { head: [row], lines } } })
const order = (name: string) =>
  replyWith({ name, total: '', tags: 'a,b', zolva_timstamp: 't1' }, [{ id: name }])
const ready: Row = { sys_zolvaflag: '' }
const requests = () => vi.mocked(callOperation).mock.calls as [string, Record<string, string>][]
/** But for what went well. */
const shown = () => toasts().flatMap(([tone, text]) => (tone === 'done' ? [] : [text]))

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.mocked(callOperation).mockReset()
  return () => expect(openMasks).toBe(0)
})

test('a record is loaded, shown and emptied again', async () => {
  const host = formOf({
    afterVoucherLoad: vi.fn(),
    bodydeldata: { lines: [{}] },
    vostate: 'edit',
    isgivenup: true,
  })
  const onLoaded = vi.fn()
  vi.mocked(callOperation).mockResolvedValueOnce(order('甲'))
  await host.loadVoucherData('1', onLoaded)
  await nextTick()
  expect(JSON.parse(requests()[0]?.[1].bodyf ?? '')).toEqual({ lines: ['goods$name'] })
  const values = {
    name: '甲',
    total: undefined,
    tags: ['a', 'b'],
    lines: [{ id: '甲' }],
    zolva_timstamp: 't1',
  }
  expect(host.data).toMatchObject({ ...values, keyid: '1', vofileid: '1' })
  expect([host.vostate, host.mytmpkeyid, host.bodydeldata]).toEqual(['browse', '', {}])
  expect(onLoaded).toHaveBeenCalledWith('1')
  expect(host.afterVoucherLoad).toHaveBeenCalledWith('1')

  const config = { type: 'upload' }
  host.fileedits.sending = ['lost', ''].map((fault) => ({ id: fault, file: { name: 'a' }, fault, config }))
  await host.loadVoucherData('')
  // It may have arrived, and was told as failed.
  expect(requests().slice(1)).toEqual([['sysrun_calloffupload', { uploadid: 'lost' }]])
  const empty = {
    name: '',
    total: '',
    tags: [],
    lines: [],
    keyid: '',
    vofileid: '',
    zolva_timstamp: undefined,
  }
  expect(host.data).toMatchObject(empty)
})

test('a failed load and a late answer leave the record alone', async () => {
  const host = formOf()
  vi.mocked(callOperation).mockResolvedValueOnce(order('甲'))
  await host.loadVoucherData('1')
  host.record.mytmpkeyid = 'draft'
  const before = JSON.stringify(host.data)
  const onLoaded = vi.fn()
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '无权限' })
  await host.loadVoucherData('2', onLoaded)
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await host.loadVoucherData('2', onLoaded)
  expect([JSON.stringify(host.data), host.mytmpkeyid]).toEqual([before, 'draft'])
  expect(messages.toast.warning).toHaveBeenCalledTimes(2)

  let answerLate: (reply: unknown) => void = () => undefined
  vi.mocked(callOperation).mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
  const late = host.loadVoucherData('3', onLoaded)
  vi.mocked(callOperation).mockResolvedValueOnce(order('丁'))
  await host.loadVoucherData('4')
  answerLate(order('丙'))
  await late
  expect([host.data.keyid, host.data.name]).toEqual(['4', '丁'])

  vi.mocked(callOperation).mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
  const overtaken = host.loadVoucherData('5', onLoaded)
  host.vostate = 'add'
  answerLate(order('戊'))
  await overtaken
  expect([host.data.name, host.vostate]).toEqual(['丁', 'add'])
  expect(onLoaded).not.toHaveBeenCalled()
})

test.each([
  ['that the phone app sends is asked about by the app', { isWithApp: true, fault: '' }, false],
  ['that it has given up is an entry like any other', { isWithApp: true, fault: '断开' }, true],
  ['that the page sends is one too', { fault: '' }, true],
])('a file %s', (_what, file, isEntry) => {
  const host = formOf({ inputControls: [] })
  host.beginEdit('edit')
  expect(host.hasEntries()).toBe(false)
  host.fileedits.sending.push({ id: '1', file: { name: 'photo.jpg' }, config: { type: 'upload' }, ...file })
  expect([host.hasEntries(), host.hasEntries('', true)]).toEqual([true, isEntry])
})

test('what the page reads again by itself gives way to what somebody has asked for or begun', async () => {
  const host = formOf()
  vi.mocked(callOperation).mockImplementation(async (_name, params) => order(String(params?.key)))
  await host.loadVoucherData('1')
  const { identity } = host.record
  await host.readAgain()
  expect(host.record.identity).toBe(identity)
  await Promise.all([host.loadVoucherData('2'), host.readAgain()])
  host.beginEdit('add')
  await host.readAgain()
  expect(requests().map(([, { key }]) => key)).toEqual(['1', '1', '2'])
  expect([host.vostate, host.record.identity === identity]).toEqual(['add', false])
})

const documentControl = (members: Partial<DocumentControl>): DocumentControl => ({
  config: { savemode: 'blob', docfield: 'contract' },
  dockeyid: '1',
  loadok: true,
  newDocument: vi.fn(),
  saveDocument: vi.fn(),
  loadDocument: vi.fn(),
  setEditable: vi.fn(),
  ...members,
})

test('documents that somebody has edited are read again, even for the same record; others stay open', async () => {
  const host = formOf({ inputControls: [] })
  const read = vi.fn()
  const control = documentControl({
    loadDocument: () => control.dockeyid === host.data.keyid || read(),
  })
  host.docrefs.contract = control
  vi.mocked(messages.confirm).mockResolvedValue(true)
  for (const [state, stamp, times, questions] of [
    ['browse', 't1', 0, 0],
    ['edit', 't1', 1, 1],
    ['browse', 't2', 2, 1],
  ] as const) {
    control.dockeyid = '1'
    if (state === 'edit') host.beginEdit('edit')
    vi.mocked(callOperation).mockResolvedValueOnce(replyWith({ zolva_timstamp: stamp }))
    await host.loadVoucherData('1')
    vi.advanceTimersByTime(500)
    expect(read).toHaveBeenCalledTimes(times)
    // Nobody else knows what was typed into it.
    expect(messages.confirm).toHaveBeenCalledTimes(questions)
  }
})

const row = (values: Row) => ({ sys_zolvaflag: '1', goods: 'G', ...values })

function editing(members: Partial<FormHost> = {}, data: Row = {}): FormHost {
  const host = formOf({ vostate: 'edit', formlock: false, ...members })
  Object.assign(
    host.data,
    { name: '甲', tags: ['a', 'b'], keyid: '1', lines: [row({ qty: undefined })] },
    data,
  )
  return host
}

test.each([true, false])('a save ends with the documents of its record (stored: %s)', async (isStored) => {
  const host = editing()
  let answer: (isStored: boolean) => void = () => undefined
  const saveDocument = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)))
  host.docrefs.contract = documentControl({ saveDocument })
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: { KeyID: '1' } })
  vi.mocked(callOperation).mockResolvedValueOnce(order('甲'))
  const submit = vi.fn()
  const saved = host.saveVoucher(submit)
  await vi.waitFor(() => expect(saveDocument).toHaveBeenCalled())
  expect([toasts().length, submit.mock.calls.length, openMasks]).toEqual([0, 0, 1])
  answer(isStored)
  await saved
  expect([toasts().length, submit.mock.calls.length]).toEqual(isStored ? [1, 1] : [0, 0])
})

test('what was said of a save that failed goes with its record', async () => {
  const host = editing()
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await host.saveVoucher()
  const [[, failure] = []] = toasts()
  host.beginEdit('add')
  await nextTick()
  expect(messages.takeBack).toHaveBeenCalledExactlyOnceWith(failure)
})

test.each([
  ['goes on with the day while nobody has touched it', '', '2027/01/01'],
  ['keeps its date once it was begun', '甲', '2026/12/31'],
])('a new record %s', async (_what, name, date) => {
  const ofToday = { ...head('date'), value: '@@curdate' }
  const host: FormHost = formOf({
    headitems: { name: head('name'), date: ofToday, brought: head('brought') },
    transLateValue: (value) => (value === '@@curdate' ? host.loginInfo.curDate : value),
  })
  host.loginInfo.curDate = '2026/12/31'
  host.beginEdit('add')
  // As a data set fills a new record.
  host.data.brought = host.headbefore.brought = 'B'
  host.data.lines = [{ sys_zolvaflag: '' }]
  if (name) host.data.name = name
  host.loginInfo.curDate = '2027/01/01'
  await nextTick()
  expect(host.data).toMatchObject({ date, brought: 'B' })
  expect(host.hasEntries()).toBe(Boolean(name))
})

test('who moves while they enter a new record are named as they are now, but for what they have written', async () => {
  const host: FormHost = formOf({
    headitems: {
      name: head('name'),
      date: { ...head('date'), value: '@@curdate' },
      maker: { ...head('maker'), value: '@@maker' },
      seller: { ...head('seller'), value: '@@maker' },
    },
    transLateValue: (value) =>
      String(value)
        .replace('@@curdate', host.loginInfo.curDate)
        .replace('@@maker', host.loginInfo.loginName)
        .replace('@@corpcode', host.loginInfo.corpCode),
  })
  Object.assign(host.loginInfo, { curDate: '2026/12/31', loginName: '唐莉', corpCode: '01' })
  host.beginEdit('add')
  Object.assign(host.data, { name: '甲', seller: '何俊' })
  Object.assign(host.loginInfo, { curDate: '2027/01/01', loginName: '唐丽丽' })
  await nextTick()
  expect(host.data).toMatchObject({ date: '2026/12/31', maker: '唐丽丽', seller: '何俊' })
  expect(messages.alertBox).not.toHaveBeenCalled()
  host.loginInfo.corpCode = '02'
  await nextTick()
  expect(messages.alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('组织已变更'))
})

test('changes and deletions are sent, then the stored record is shown', async () => {
  const host = editing({ bodydeldata: { lines: [{ id: '9' }] } }, { zolva_timstamp: 't1' })
  host.data.lines = [{ goods: '' }, row({ qty: undefined })]
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: { KeyID: '1' } })
  vi.mocked(callOperation).mockResolvedValueOnce(order('乙'))
  const onSaved = vi.fn()
  await host.saveVoucher1(onSaved)
  const [, sent = {}] = requests()[0] ?? []
  expect(sent).toMatchObject({ vo: 'order', formid: 'order_form', tempkeyid: 'draft' })
  expect(JSON.parse(sent.head ?? '')).toEqual({
    name: '甲',
    tags: 'a,b',
    keyid: '1',
    vofileid: '',
    zolva_timstamp: 't1',
  })
  expect(JSON.parse(sent.body ?? '')).toEqual({ lines: [row({ qty: null })] })
  expect(JSON.parse(sent.bodydel ?? '')).toEqual({ lines: [{ id: '9' }] })
  expect([host.vostate, host.formlock, host.saving, host.data.name]).toEqual(['browse', true, false, '乙'])
  expect(onSaved).toHaveBeenCalledWith('1')
  expect(messages.toast.done).not.toHaveBeenCalled()

  vi.advanceTimersByTime(500)
  host.vostate = 'edit'
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: { KeyID: '1' } })
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  host.data.lines = [row({})]
  vi.mocked(host.setButtonStatus).mockClear()
  Object.assign(host, { approveediting: true, setapproveHeadEditable: vi.fn() })
  await host.saveVoucher()
  expect(host.setapproveHeadEditable).toHaveBeenCalledExactlyOnceWith(false)
  expect(messages.toast.done).toHaveBeenCalledOnce()
  expect(host.setButtonStatus).toHaveBeenCalledOnce()
  expect([host.vostate, host.outdated]).toEqual(['browse', true])
})

test.each<[string, () => Promise<unknown>, string]>([
  ['refused', () => Promise.resolve({ bsuc: false, msg: '数据已被他人修改' }), '数据已被他人修改'],
  [
    'lost',
    () => Promise.reject(new TransportError('lost')),
    '无法连接服务器，请检查网络后重试<br/>数据可能已经保存，请核对后再操作',
  ],
])('a %s save stays in editing', async (_, answer, text) => {
  const host = editing({ bodydeldata: { lines: [{ id: '9' }] } })
  const before = JSON.stringify(host.data)
  vi.mocked(callOperation).mockImplementationOnce(answer as typeof callOperation)
  await host.saveVoucher()
  expect(shown()).toEqual([text])
  expect([host.vostate, host.formlock, host.saving, host.mytmpkeyid]).toEqual(['edit', false, false, 'draft'])
  expect([JSON.stringify(host.data), host.bodydeldata]).toEqual([before, { lines: [{ id: '9' }] }])
})

test.each([
  ['stores what a scanner has entered meanwhile', true, 1, [1, 2]],
  ['tells what it could not store of that', true, 9, [1, 2, 3]],
  ['tells it at once where servers know no save again', false, 1, [1]],
])('a save %s', async (_what, savesonce, scans, sent) => {
  const host = editing({ savesonce })
  let left = scans
  vi.mocked(callOperation).mockImplementation(async (name) => {
    if (name !== 'sysrun_savevodata') return order('甲')
    if (left-- > 0) (host.data.lines as Row[]).push(row({ goods: `S${left}` }))
    return { bsuc: true, result: { KeyID: '1' } }
  })
  await host.saveVoucher()
  const saves = requests().filter(([name]) => name === 'sysrun_savevodata')
  expect(saves.map(([, { body = '' }]) => (JSON.parse(body) as { lines: Row[] }).lines.length)).toEqual(sent)
  expect(new Set(saves.map(([, { editkey }]) => editkey)).size).toBe(1)
  expect([host.vostate, shown().length]).toEqual(['browse', scans === 1 && savesonce ? 0 : 1])
})

test('a save that comes again names the same edit, and the next edit another', async () => {
  const host = editing()
  vi.mocked(callOperation)
    .mockRejectedValueOnce(new TransportError('lost'))
    .mockResolvedValueOnce({ bsuc: true, result: { KeyID: '1' } })
    .mockResolvedValueOnce(order('甲'))
    .mockResolvedValueOnce({ bsuc: false })
  for (let saves = 0; saves < 3; saves++) {
    host.vostate = 'edit'
    await host.saveVoucher()
    vi.advanceTimersByTime(500)
  }
  const names = requests().flatMap(([name, { editkey }]) => (name === 'sysrun_savevodata' ? [editkey] : []))
  expect(names.map((name) => name && names.indexOf(name))).toEqual([0, 0, 2])
})

test('one save at a time', async () => {
  const host = editing()
  let answer: (reply: unknown) => void = () => undefined
  vi.mocked(callOperation).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const saved = host.saveVoucher()
  await host.saveVoucher()
  vi.advanceTimersByTime(500)
  await host.saveVoucher()
  expect(shown()).toEqual(['数据保存中，请勿重复保存', '数据保存中，请勿重复保存'])
  await vi.waitFor(() => expect(callOperation).toHaveBeenCalledOnce())
  answer({ bsuc: false, msg: '' })
  await saved
})

test.each<[string, boolean, closes: boolean]>([
  ['await this.saveVoucher(); this.close()', false, false],
  ['await this.saveVoucher(); this.close()', true, true],
  ['this.saveVoucher(); this.close()', false, false],
  ['this.saveVoucher(); this.close()', true, true],
  ['if (!(await this.saveVoucher())) this.close()', true, false],
  ['this.close()', false, true],
])(
  'what was entered stays in sight when its save is refused: %s (stored: %s)',
  async (body, isStored, closes) => {
    const around = { isOpen: () => true, close: vi.fn() }
    const host = editing({ options: { around } as never })
    host.data.name = '乙'
    vi.mocked(callOperation).mockImplementation(async (name) => {
      if (name !== 'sysrun_savevodata') return order('甲')
      return isStored ? { bsuc: true, result: { KeyID: '1' } } : { bsuc: false, msg: '[客户编码] 不能为空' }
    })
    const script = compileScript({ owner: 'form', name: 'click', body, async: true, host })
    void host.pending.during(() => script?.())
    await vi.advanceTimersByTimeAsync(1000)
    expect(around.close).toHaveBeenCalledTimes(closes ? 1 : 0)
  },
)

const entering = 'this.beginEdit("add"); this.data.lines = this.userdata.lines'
test.each<[string, string, presses: number, saves: number]>([
  [
    'saves records one after the other',
    `for (let n = 0; n < 3; n++) { ${entering}; await this.saveVoucher() }`,
    1,
    3,
  ],
  ['goes on when a record is saved', `this.saveVoucher(() => { ${entering}; this.saveVoucher() })`, 1, 2],
  ['begins the next record, pressed twice,', `await this.saveVoucher(); ${entering}`, 2, 1],
])('a script that %s has each record saved once', async (_what, body, presses, saves) => {
  const host = editing({ userdata: { lines: [row({})] } })
  vi.mocked(callOperation).mockImplementation(async (name) =>
    name === 'sysrun_savevodata' ? { bsuc: true, result: { KeyID: '1' } } : order('甲'),
  )
  for (let press = 0; press < presses; press++) {
    const script = compileScript({ owner: 'form', name: 'click', body, async: true, host })
    void host.pending.during(() => script?.())
    await vi.advanceTimersByTimeAsync(350)
  }
  expect(requests().filter(([name]) => name === 'sysrun_savevodata')).toHaveLength(saves)
  expect(shown()).toEqual(presses > 1 ? ['数据保存中，请勿重复保存'] : [])
})

test('a record that is not there says so, and a form that is emptied does not', async () => {
  const host = formOf()
  const states: string[] = []
  for (const [key, reading] of [['gone'], [''], ['gone', 'changed']] as const) {
    vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: { data: { head: [], lines: [] } } })
    await host.loadVoucherData(key, undefined, reading)
    states.push(host.missingnote)
  }
  expect(states).toEqual([expect.stringContaining('找不到'), '', ''])
})

test('a saved record that the form may not show any more leaves the page, which says so', async () => {
  const host = editing()
  vi.mocked(callOperation)
    .mockResolvedValueOnce({ bsuc: true, result: { KeyID: '1' }, notice: 'X1 不在此窗体的范围内' })
    .mockResolvedValueOnce({ bsuc: false, msg: '没有处理这张订单的权限' })
  const onSaved = vi.fn()
  await host.saveVoucher(onSaved)
  expect(messages.toast.done).toHaveBeenCalledOnce()
  expect(shown()).toEqual([])
  expect(host.data).toMatchObject({ keyid: '', name: '', lines: [] })
  expect([host.vostate, host.outdated]).toEqual(['browse', false])
  expect(host.missingnote).toBe('X1 不在此窗体的范围内')
  expect(onSaved).toHaveBeenCalledExactlyOnceWith('1')
})

const approver: Partial<FormHost> = {
  isapproving: true,
  approvehead: { require: ['name'], editable: ['name'] },
  inputControls: [{ type: 'text', field: 'name' }],
  apporvebodys: [{ bodyname: 'LINES', require: ['qty'], editable: ['qty'] }],
}
/** A unit that nobody can type in. */
const unitBeside = (column: GridColumn): Partial<FormHost> => ({
  gridControls: [
    {
      ...grid,
      cols: [
        { field: 'unit', label: '单位' },
        { ...column, allownull: true },
      ],
    },
  ],
  bodyitems: {
    lines: { type: 'datamodel', dscode: 'order', items: { goods: { field: 'goods', value: '' } } },
  },
})
const unitMissing = '表体明细第1行[单位]不能为空<br/>'
const goods: GridColumn = { field: 'goods', label: '商品', editable: true }
const refer = { refertype: 'goods', referfield: 'code,unit', retfield: 'goods,unit' }
const fromGoods = '该列由[商品]自动得出，请检查[商品]'
const upload = (files: Row[]) => ({ config: {}, fileList: files, allowreload: false, loadImageList: vi.fn() })

test.each<[string, Partial<FormHost>, Row, string]>([
  ['browsing', { vostate: 'browse' }, {}, '浏览状态,不能保存'],
  ['a rule', { checkValidate: () => false, formError: [] }, {}, ''],
  ['a required cell', {}, { lines: [{}, {}, row({ goods: '' })] }, '表体明细第3行[商品]不能为空'],
  [
    'a cell that a reference fills',
    unitBeside({ ...goods, edittype: 'refer', options: { options: refer } }),
    {},
    unitMissing + fromGoods,
  ],
  [
    'a cell that a formula fills',
    unitBeside({ ...goods, formula: '{goods}*2', targetfield: 'unit' }),
    {},
    unitMissing + fromGoods,
  ],
  [
    'a cell that nothing fills',
    unitBeside(goods),
    {},
    unitMissing + '该列不能直接填写，应由程序填入，请联系设计人员',
  ],
  ['an empty body', {}, { lines: [] }, '表体订单行不能为空'],
  ['a body in which nobody has entered a line', {}, { lines: [ready] }, '表体订单行不能为空'],
  ['a missing body', {}, { lines: 'x' }, '表体lines类型不正确，应为数组'],
  ['the approver: head', approver, { name: '' }, '表头字段name不能为空'],
  ['the approver: line', approver, { lines: [{}, row({ qty: '' })] }, '表体明细第2行[数量]不能为空'],
  [
    'a head attachment',
    { headattachment: { scan: { notempty: true, title: '扫描件' } } },
    {},
    '附件扫描件未上传',
  ],
  [
    'an attachment class',
    { attachment: { att_a: { notempty: true, title: '合同' }, upload_a: upload([]) } },
    {},
    '附件合同未上传',
  ],
])('refused before it is sent: %s', async (_, members, data, text) => {
  const host = editing(members, data)
  await host.saveVoucher()
  expect(shown()).toEqual([text])
  expect([requests(), host.saving]).toEqual([[], false])
})

test('an approver is asked for nothing that they can not fill', async () => {
  const items = { id: { field: 'id', iskey: 1 } }
  const host = editing(
    {
      bodyitems: { lines: { type: 'datamodel', dscode: 'order', items, bempty: '0' } },
      isapproving: true,
      approvehead: { require: ['name'] },
      apporvebodys: [{ bodyname: 'lines', require: ['memo'], editable: ['qty'] }],
      headattachment: { scan: { notempty: true, title: '扫描件' } },
    },
    { name: '', lines: [row({ id: '7', goods: '', memo: '' })] },
  )
  await host.saveVoucher()
  host.apporvebodys = []
  host.data.lines = []
  vi.advanceTimersByTime(500)
  await host.saveVoucher()
  expect(requests().map(([name]) => name)).toEqual(['sysrun_savevodata', 'sysrun_savevodata'])
})

test('a refused save leads to the first field that stops it', async () => {
  const shown = [{ field: 'zip', isfilter: 1 }, { field: 'zip', type: 'label' }, { field: 'name' }]
  const inputControls = [...shown, { field: 'zip' }, { field: 'phone' }].map((control) => ({
    ...{ type: 'text', iscurrent: false },
    ...control,
  }))
  const fieldErrors = { phone: '格式不正确', zip: '不能为空' }
  await editing({ checkValidate: () => false, inputControls, fieldErrors }).saveVoucher()
  expect(inputControls.map(({ iscurrent }) => iscurrent)).toEqual([false, false, false, true, false])
})

test('a column that its user has hidden comes back where it has to be filled', async () => {
  const column: GridColumn = { ...grid.cols[0], visible: false }
  const handle = {
    showAgain: () => (column.visible = true),
    isInRowForm: ({ visible }: GridColumn) => visible,
    leadTo: vi.fn(),
    commitCell: vi.fn(),
  }
  const line = row({ goods: '' })
  const members = { gridControls: [{ ...grid, cols: [column] }], tbrefs: { grid: handle as never } }
  await editing(members, { lines: [line] }).saveVoucher()
  expect(shown()).toEqual(['表体明细第1行[商品]不能为空'])
  expect(handle.leadTo).toHaveBeenCalledWith(line, 'goods')
})

test('a column that a condition hides is demanded where it is shown', async () => {
  let isInRowForm = false
  const cols = [{ ...grid.cols[0], visibleformula: 'return this.form.data.kind' }]
  const handle = { isInRowForm: () => isInRowForm, commitCell: vi.fn(), showAgain: vi.fn(), leadTo: vi.fn() }
  const items = { id: { field: 'id', iskey: 1 }, goods: { field: 'goods' } }
  const members = {
    gridControls: [{ ...grid, cols }],
    tbrefs: { grid: handle as never },
    bodyitems: { lines: { type: 'datamodel' as const, dscode: 'order', items } },
  }
  const host = editing(members, { lines: [row({ goods: '' })] })
  expect([...saveProblems(host, bodiesToSave(host))]).toEqual([])
  isInRowForm = true
  const problem = '表体明细第1行[商品]不能为空'
  expect([...saveProblems(host, bodiesToSave(host))]).toEqual([problem])
  // A line that stands as it was stored is asked once the condition may have another answer.
  const stored = [{ ...bodiesToSave(host)[0], all: [{ id: '7', goods: '' }], rows: [] }] as SavedBody[]
  expect([...saveProblems(host, stored)]).toEqual([])
  host.headitems.kind = head('kind')
  host.data.kind = '1'
  expect([...saveProblems(host, stored)]).toEqual([problem])
})

test('what stands in an open cell is saved, and what its script makes of it', async () => {
  const line: Row = row({ qty: '1' })
  async function commitCell() {
    line.qty = '2'
    await nextTick()
    line.amount = '20'
  }
  const host = editing({ tbrefs: { grid: { commitCell } as never } }, { lines: [line] })
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false })
  await host.saveVoucher()
  expect(JSON.parse(requests()[0]?.[1].body ?? '')).toMatchObject({ lines: [{ qty: '2', amount: '20' }] })
})

test('a script empties a field of the head by undefined, and none that never held anything', () => {
  const headSent = (headbefore: Row, fields: string[] = []) => {
    const host = formOf({ headbefore, unanswered: { edits: { e: 1 }, fields, lines: {} } })
    host.data.name = undefined
    return [saveRequest(host, []).head, draftText(host, [])].map((text) => JSON.parse(text) as Row)
  }
  for (const sent of headSent({ name: '旧' })) expect(sent).toHaveProperty('name', null)
  // Nobody knows whether that is stored.
  for (const sent of headSent({}, ['name'])) expect(sent).toHaveProperty('name', null)
  for (const sent of headSent({})) expect(sent).not.toHaveProperty('name')
})

test('dates and sums that scripts write are sent as the page shows them', () => {
  const [day, moment, sum] = [new Date(2027, 0, 5), new Date(2027, 0, 5, 8, 30), 2140.5099999999998]
  const items = { day: { field: 'day' }, total: { field: 'total', dbtype: '数字', precision: 1 } }
  const lines = { type: 'datamodel', dscode: 'order', items } as const
  const host = formOf({ bodyitems: { lines } })
  Object.assign(host.data, { name: moment, total: sum, lines: [{ day, total: sum }] })
  const bodies = bodiesToSave(host)
  const request = saveRequest(host, bodies)
  const draft = JSON.parse(draftText(host, bodies)) as Row
  for (const sent of [JSON.parse(request.head) as Row, draft])
    expect(sent).toMatchObject({ name: '2027/01/05 08:30:00', total: 2140.51 })
  for (const sent of [JSON.parse(request.body) as Row, draft])
    expect(sent.lines).toMatchObject([{ day: '2027/01/05', total: 2140.5 }])
})

test('a pivoted grid gives its rows itself, what cards, repeats and parts edit is sent, and nothing else', async () => {
  const col2row = () => [{ goods: 'F' }, { goods: 'G', sys_zolvaflag: '1' }]
  const host = editing(
    {
      gridControls: [{ ...grid, bpivot: 1 }],
      controls: {
        form: {},
        list: [
          { type: 'card', databind: 1, datasource: 'Cards' },
          { type: 'repeat', datasource: 'repeated' },
        ],
      },
      tbrefs: { grid: { col2row, linesNow: col2row, commitCell: vi.fn() } as never },
    },
    {
      other: [row({})],
      read: [row({})],
      cards: [{ a: 1, sys_zolvaflag: '1' }, { a: 2 }],
      repeated: [row({})],
      inpart: [row({})],
    },
  )
  const part = createHost({ form: host, features: [], common: { walks: walks(['tableview']) } })
  const tableOf = (datasource: string, editable: number) => ({
    type: 'tableview',
    name: datasource,
    datasource,
    cols: [{ field: 'goods', editable }],
  })
  // Called like the form's own.
  part.controls.list = [{ ...tableOf('inpart', 1), name: 'grid', bpivot: 1 }, tableOf('read', 0)]
  const linesNow = () => [row({ goods: 'P' })]
  part.tbrefs.grid = { col2row: linesNow, linesNow, commitCell: vi.fn() } as never
  host.voucherinfo.bodys = ['lines', 'other', 'read', 'cards', 'repeated', 'inpart']
  expect(host.hasEntries()).toBe(true)
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false })
  await host.saveVoucher()
  expect(JSON.parse(requests()[0]?.[1].body ?? '')).toEqual({
    lines: [{ goods: 'G', sys_zolvaflag: '1' }],
    cards: [{ a: 1, sys_zolvaflag: '1' }],
    repeated: [row({})],
    inpart: [row({ goods: 'P' })],
  })

  // The lines of a copy stand nowhere else.
  host.data.keyid = ''
  expect(bodiesToSave(host).every(({ isSent }) => isSent)).toBe(true)
})
