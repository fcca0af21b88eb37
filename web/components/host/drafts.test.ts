// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { isLine } from '@/lib/lines'
import * as messages from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { drafts } from './drafts'
import { edits, noteFailure } from './edits'
import type { FormHost, Row } from './host'
import type { DocumentControl } from './registries'
import { rows } from './rows'
import { fakeHost } from './testing'
import { noteLeft } from './unanswered'

// Only callOperation is replaced. Helpers of the same module, such as accepted and resultRows,
// stay real, so the replies that the tests make up go through the normal handling.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

window.clientType = 'core'

/**
 * The host starts on a new record that is open for entry. Whatever a test passes comes last and so
 * wins over these values.
 */
const formOf = (members: Partial<FormHost> = {}) =>
  fakeHost([edits, drafts], {
    vostate: 'add',
    formid: 'f',
    bodydeldata: {},
    isapproving: false,
    setRules: vi.fn(),
    ...members,
  })

/**
 * Has the shape in which the server hands out a draft: the record travels as JSON text in cdata,
 * not as an object.
 */
const draft = (id: string, record: object) => ({ id, cdata: JSON.stringify(record), ddate: '', cformid: 'f' })

// mockReset also drops the replies that an earlier test had set. clearAllMocks clears the recorded
// calls of the other mocks, which the expectations on toasts count.
beforeEach(() => {
  vi.mocked(callOperation).mockReset()
  vi.clearAllMocks()
})

test('a record and the rows deleted from it come back from a draft', async () => {
  const host = formOf({ bodydeldata: { lines: [{ id: '9' }] } })
  Object.assign(host.data, { name: '甲', lines: [{ id: '1' }] })
  // One reply serves both saves. The first has no key to send yet; the second must send the d1
  // that the first got back, or each save would leave another draft.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  await host.saveTempData()
  await host.saveTempData()
  const [first, second] = vi.mocked(callOperation).mock.calls.map(([, params]) => params)
  expect([first?.keyid, second?.keyid]).toEqual(['', 'd1'])

  // This page has a deletion of its own, row 5. Finding only row 9 afterwards proves that the
  // draft replaces the deletions and doesn't add to them.
  const other = formOf({ bodydeldata: { lines: [{ id: '5' }] } })
  const stored = { id: 'd1', cdata: String(first?.data), ddate: '', cformid: 'f' }
  // With a single draft in the reply loadTempData opens it at once, without showing a list.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [stored] })
  await other.loadTempData()
  expect(other.data).toEqual(host.data)
  expect([other.bodydeldata, other.mytmpkeyid]).toEqual([{ lines: [{ id: '9' }] }, 'd1'])

  // This draft tells of no deletions, so those of the draft before it must go too.
  await other.loadTempData1(draft('old', { name: '乙' }))
  expect([other.data.name, other.bodydeldata]).toEqual(['乙', {}])
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  // The text '{' can't be parsed, which fails before beginEdit is reached. The record and the key
  // of the draft opened last therefore stay.
  await other.loadTempData1({ ...draft('broken', {}), cdata: '{' })
  expect([other.data.name, other.mytmpkeyid]).toEqual(['乙', 'old'])
})

test('whoever stores a draft reads that its documents are not in it', async () => {
  const config = { savemode: 'blob', docfield: 'contract' }
  const host = formOf({ docrefs: { contract: { config } as Partial<DocumentControl> as DocumentControl } })
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  await host.saveTempData()
  // The list holds one entry, so the warning takes the place of the message of success. The draft
  // itself is stored.
  expect(toasts()).toEqual([['warning', expect.stringContaining('文档没有暂存')]])
})

test('a draft is not stored without a file that the page shows', async () => {
  const photo = { type: 'upload', field: 'photo' }
  const host = formOf({ controls: { form: {}, list: [photo] } })
  // The upload has failed and belongs to a control on the page. saveTempData finds its fault
  // before it sends anything, and the warning names the file.
  host.fileedits.sending.push({ id: '1', file: { name: 'a.jpg' }, fault: '上传失败', config: photo })
  await host.saveTempData()
  expect(callOperation).not.toHaveBeenCalled()
  expect(toasts()).toEqual([['warning', expect.stringContaining('a.jpg')]])
})

test('a draft holds the record, not the lists around it; an older one brings none back', async () => {
  const host = formOf()
  // A body of type datalist is a list beside the record. Its rows and its order_list_summary must
  // both stay out of the draft.
  host.bodyitems.order_list = { type: 'datalist', dscode: 'order_list', items: {} }
  const lists = (name: string) => ({ order_list: [{ name }], order_list_summary: { name } })
  Object.assign(host.data, { name: '甲', ...lists('old') })
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  await host.saveTempData()
  // The name in the record is 甲, so the word old could get into the text only by way of the lists.
  expect(vi.mocked(callOperation).mock.calls[0]?.[1]?.data).not.toContain('old')

  Object.assign(host.data, lists('new'))
  // This draft still contains lists. Its name is taken over, while the page keeps the lists that
  // it has now.
  await host.loadTempData1(draft('d', { name: '乙', ...lists('old') }))
  expect(host.data).toMatchObject({ name: '乙', ...lists('new') })
})

// Each case starts in the state opposite to the expected one. The key in the draft decides: an
// empty one gives add with an open key field, 7 gives edit with a locked one.
test.each([
  ['a new record is one wherever it is opened', 'edit', '', ['add', false]],
  ['a stored record keeps its key', 'add', '7', ['edit', true]],
] as const)('the draft of %s', async (_, vostate, keyid, expected) => {
  const code = { type: 'text', field: 'code', options: { locked: vostate === 'edit' } }
  const host = formOf({ vostate, controls: { form: {}, list: [code] } })
  host.voucherinfo.keyfield = 'code'
  // The page shows record 9 beforehand, so the key that is found at the end can only have come
  // from the draft.
  host.data.keyid = '9'
  await host.loadTempData1(draft('d', { keyid, code: 'P1' }))
  expect([host.vostate, host.headInputs[0]?.options?.locked]).toEqual(expected)
  expect([host.data.keyid, host.formlock]).toEqual([keyid, false])
})

test('a draft brings its own lines alone, and those that nobody had entered are none', async () => {
  const host = formOf()
  host.voucherinfo.bodys = ['lines']
  host.bodyitems.lines = { type: 'datamodel', dscode: 'f', items: { qty: { field: 'qty' } } }
  // An empty sys_zolvaflag marks a row that stands ready and that nobody has entered; '1' marks a
  // real line. isLine must still tell them apart after loading.
  const lines = [
    { qty: 1, sys_zolvaflag: '' },
    { qty: 1, sys_zolvaflag: '1' },
  ]
  // The model has got these since; they belong to the record that goes.
  host.voucherinfo.bodys.push('costs')
  // The draft knows nothing of costs. takeDraft starts each body as an empty list, otherwise this
  // row would pass into the other record.
  host.data.costs = [{ qty: 2, sys_zolvaflag: '1' }]
  vi.mocked(messages.confirm).mockResolvedValue(true)
  await host.loadTempData1(draft('d', { keyid: '', lines }))
  expect((host.data.lines as object[]).map(isLine)).toEqual([false, true])
  expect(host.data.costs).toEqual([])
  // Whoever has only looked at it loses nothing.
  expect(host.hasEntries()).toBe(false)
  // Changing the quantity of the real line from 1 to 5 is an entry, which shows that the false
  // before it wasn't merely a check that never reports.
  Object.assign((host.data.lines as Row[])[1] ?? {}, { qty: 5 })
  expect(host.hasEntries()).toBe(true)
})

test('the draft of a new record names its user as they are now, in the fields that nobody fills in', async () => {
  const maker = (field: string) => [field, { field, title: field, type: 'string', value: '@@maker' }] as const
  // Both fields have the user as their default, but only cseller has a control. Nobody could
  // correct cperson by hand, so it alone is renewed.
  const host = formOf({
    headitems: Object.fromEntries(['cperson', 'cseller'].map(maker)),
    controls: { form: {}, list: [{ type: 'text', field: 'cseller' }] },
    transLateValue: (value) => (value === '@@maker' ? '唐丽丽' : value),
  })
  const stored = { cperson: '唐莉', cseller: '唐莉' }
  await host.loadTempData1(draft('d', { keyid: '', ...stored }))
  expect(host.data).toMatchObject({ cperson: '唐丽丽', cseller: '唐莉' })
  // The renewed name is part of the starting point, so it doesn't count as something entered.
  expect(host.hasEntries()).toBe(false)
  // With a key the draft belongs to a stored record, and both names stay as they were written.
  await host.loadTempData1(draft('d', { keyid: '7', ...stored }))
  expect(host.data).toMatchObject(stored)
})

test('a copied line keeps its place in a draft', async () => {
  const items = { code: { field: 'code' }, l_sortno: { field: 'l_sortno' } }
  const host = fakeHost([edits, drafts, rows], {
    vostate: 'add',
    formlock: false,
    gridControls: [{ name: 'grid', datasource: 'lines', cols: [] }],
    bodyitems: { lines: { type: 'datamodel', dscode: 'f', items } },
  })
  host.voucherinfo.bodys = ['lines']
  // The gap between 5 and 10 leaves room for the copy, which gets 6. The draft must list the lines
  // as 5, 6, 10, with the copy right after its origin.
  host.data.lines = [5, 10].map((l_sortno) => ({ code: `P${l_sortno}`, l_sortno, sys_zolvaflag: '1' }))
  await host.copyRow('grid', (host.data.lines as Row[]).slice(0, 1))
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  await host.saveTempData()
  const { data } = vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
  const { lines } = JSON.parse(String(data)) as { lines: Row[] }
  expect(lines.map(({ code, l_sortno }) => [code, l_sortno])).toEqual([
    ['P5', 5],
    ['P5', 6],
    ['P10', 10],
  ])
})

test('only the page that has sent a save tells that nobody has answered it', async () => {
  // The storage is emptied after each reading, so a note of the first host can't be taken for one
  // of the second.
  const noteOf = (host: FormHost) => {
    noteLeft(host)
    const note = sessionStorage.getItem('unanswered_f')
    sessionStorage.clear()
    return note
  }
  const host = formOf()
  // A TransportError means that no answer came, so noteFailure remembers attempt 1 of this save on
  // the record.
  noteFailure(host, host.record, { attempt: 1, head: '{}', bodies: [] }, new TransportError('lost'))
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  await host.saveTempData()
  const { data } = vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
  const other = formOf()
  await other.loadTempData1(draft('d1', JSON.parse(String(data)) as object))
  // The unanswered save travels with the draft under the edit key of the page that sent it. The
  // other page knows of it, yet leaves no note of its own.
  expect(other.unanswered.edits).toEqual({ [host.editkey]: 1 })
  expect([noteOf(host), noteOf(other)]).toEqual(['1', null])
})

test('several drafts are listed; a deleted one is not stored again', async () => {
  const host = formOf({ mytmpkeyid: 'a' })
  const [one, two] = [draft('a', {}), draft('b', {})]
  // Two drafts are too many to choose for the user: the list is shown and neither is opened.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: [one, two] })
  await host.loadTempData()
  expect([host.mytmpdatavisible, host.mytmpdata]).toEqual([true, [one, two]])
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: [two] })
  await host.deleteTempData1(one)
  // The deleted draft was the one that the record had come from. Its key is cleared, so the next
  // save sends an empty key instead of that of a missing draft.
  expect([host.mytmpdata, host.mytmpkeyid]).toEqual([[two], ''])
})

test('nothing is sent while browsing', async () => {
  // Both commands stop before any request, and each tells the reason itself.
  const host = formOf({ vostate: 'browse' })
  await host.saveTempData()
  await host.loadTempData()
  expect(callOperation).not.toHaveBeenCalled()
  expect(toasts()).toEqual([
    ['failure', '浏览状态,不能操作'],
    ['failure', '浏览状态,不能操作'],
  ])
})

test('attachments by class', () => {
  const control = {
    config: { key: 'k' },
    fileList: [{ name: 'a' }],
    allowreload: false,
    loadImageList: vi.fn(),
  }
  const rule = { notempty: false, title: '' }
  // Classes are found by their att_ entries. The upload named photo1 has none, so it isn't listed
  // although it has a file.
  const host = formOf({ attachment: { upload_file: control, att_file: rule, upload_photo1: control } })
  expect(host.getVoucherAttachment()).toEqual([{ attclass: 'file', filelist: [{ name: 'a' }] }])
  // The first call gives the control a new key and loads once. The second names a class without an
  // upload, so it only warns and the count stays at 1.
  host.reloadAttachment('file')
  host.reloadAttachment('合同')
  expect([control.config.key === 'k', control.loadImageList.mock.calls.length]).toEqual([false, 1])
  expect(messages.toast.warning).toHaveBeenCalledExactlyOnceWith('附件上传组件合同不存在')

  window.open = vi.fn()
  // The & in the id must be encoded, or it would end the key parameter early.
  host.download({ name: 'a', fileid: 'x&y' })
  expect(window.open).toHaveBeenCalledWith(expect.stringMatching(/\/file\/attachmentdownload\?key=x%26y$/))
})

test('what a draft holds is nothing unsaved until somebody enters more', async () => {
  const host = formOf({ headitems: { name: { field: 'name', title: '', type: 'string' } as never } })
  host.data.name = '甲'
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'd1' })
  // Collects the answers in turn: true while the name is only on the page, false once the draft
  // holds it, true again when the name differs from the draft.
  const entries = [host.hasEntries()]
  await host.saveTempData()
  entries.push(host.hasEntries())
  host.data.name = '乙'
  expect([...entries, host.hasEntries()]).toEqual([true, false, true])
})
