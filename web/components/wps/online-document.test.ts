// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { fakeHost } from '@/components/host/testing'
import { addHooks, createOnlineDocument, type TableField } from './online-document'
import { plainService } from './plain-service'
import type { DocumentEditor } from './service'

// Vitest hoists both mocks above the imports, so the control already works with the mocked
// functions.
vi.mock('@/lib/messages')
// Everything but callOperation stays real, so accepted still judges the replies that the tests
// hand in.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * Its first table has a title row and three rows to overwrite, its second only one row; the lines
 * with + and - become an insertion and a deletion to settle.
 */
const file = `# 合同
甲方：[cname]，日期：[ddate]
| 商品 | 数量 |
| 旧 | 1 |
| 旧 | 2 |
| 旧 | 3 |
+ 新条款
- 旧条款
| 人员 |`
let asked: string[] = []

beforeEach(() => {
  vi.clearAllMocks()
  asked = []
  vi.spyOn(console, 'warn').mockReturnValue()
  // Any address gets the same text, so only the list of addresses tells which file was wanted. A
  // Response is made per call because its body can be read only once.
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    asked.push(String(address))
    return new Response(file)
  })
})

/**
 * Builds a control with its scripts attached, plus readers that look at the drawn page instead of
 * the control's state. The same design object is returned each time, so what the control writes
 * into its config can be checked.
 */
function make(config: ControlDescriptor = {}) {
  const form = fakeHost([], { formid: 'contracts' })
  form.loginInfo.loginCode = 'chenhai'
  const area = document.createElement('div')
  const design = { docpath: 'doc/', filename: 'a.txt', read: 1, ...config }
  const control = createOnlineDocument({
    form,
    config: () => design,
    given: () => ({}),
    mount: () => area,
    addressedUser: undefined,
  })
  addHooks(control)
  const paragraphs = () =>
    [...area.querySelectorAll('article > :is(p, ins, del)')].map((one) => one.textContent)
  const tables = () =>
    [...area.querySelectorAll('table')].map((table) =>
      [...table.rows].map((row) => [...row.cells].map((cell) => cell.textContent?.trim()).join()),
    )
  return { control, design, form, paragraphs, tables }
}

const known = { appid: 'demo', docid: 'D', basepath: 'doc/', doctype: '' }
/**
 * Table 1 is listed under two bodies: the rows come from lines, its first entry, and count is read
 * from those same rows. Table 3 exceeds the two tables of the file.
 */
const mapping: TableField[] = [
  { itable: 1, cbodytitle: 'lines', cfield: 'name', icol: 1 },
  { itable: 1, cbodytitle: 'other', cfield: 'count', icol: 2 },
  { itable: 3, cbodytitle: 'lines', cfield: 'name', icol: 1 },
]

test('a document made from a template holds the record: controls by tag, as many table rows as the body has', async () => {
  const { control, paragraphs, tables } = make()
  const record = { cname: '海棠商贸', lines: [{ name: '桌', count: 2 }, { name: '椅' }] }
  vi.mocked(callOperation).mockResolvedValueOnce({
    result: { ...known, filename: 'built.txt', doctype: 'Writer' },
    result1: record,
    result2: mapping,
  })
  await control.createDocByTemplate('contract', '7')
  expect(callOperation).toHaveBeenCalledWith('sysrun_builddoc', {
    keyid: '7',
    tempid: 'contract',
    path: 'doc/',
    formid: 'contracts',
  })
  expect(asked).toEqual(['http://server/doc/built.txt'])
  // The tables are filled after buildDoc has resolved, hence the waiting. Two records need three
  // rows with the titles, so one of the four goes, and the missing count of the second record
  // empties its cell.
  await vi.waitFor(() => expect(tables()).toEqual([['商品,数量', '桌,2', '椅,'], ['人员']]))
  expect(paragraphs()).toEqual(['合同', '甲方：海棠商贸，日期：', '新条款', '旧条款'])
  expect(console.warn).toHaveBeenCalledExactlyOnceWith('文档表格个数:2小于当前序号3')

  // Growing and emptying start from what the former fill left: three rows become five, then only
  // the titles remain.
  await control.buildDoc({ lines: [1, 2, 3, 4].map((name) => ({ name })) }, mapping)
  await vi.waitFor(() => expect(tables()[0]).toEqual(['商品,数量', '1,', '2,', '3,', '4,']))
  await control.buildDoc({ lines: [] }, mapping)
  await vi.waitFor(() => expect(tables()[0]).toEqual(['商品,数量']))
})

test('what is left to fill in goes into no other document', async () => {
  const { control } = make()
  const fillTable = vi.spyOn(control, 'fillTable')
  vi.mocked(callOperation).mockResolvedValueOnce({ result: known }).mockResolvedValueOnce({ result: known })
  // Holds back the content controls of the first document, so that buildDoc is still waiting when
  // the second one opens.
  let answer: (controls: { Count: number }) => void = () => undefined
  const ContentControls = new Promise((resolve) => (answer = resolve))
  const slow = { ready: async () => undefined, Application: { ActiveDocument: { ContentControls } } }
  vi.spyOn(plainService, 'init').mockReturnValueOnce(slow as unknown as DocumentEditor)
  await control.initDocument()
  const filling = control.buildDoc({ lines: [{ name: '桌' }] }, mapping)
  await control.initDocument()
  answer({ Count: 0 })
  await filling
  expect(fillTable).not.toHaveBeenCalled()
})

// The name set after the script's await comes too late for the request, which therefore asks for
// b.txt.
test('opening asks for the file that the hook names, and settles revisions afterwards', async () => {
  const { control, design, form, paragraphs } = make({
    onbeforeloadevent: "docinfo.zolva_filename = 'b.txt'; await 0; docinfo.zolva_filename = 'c.txt'",
    onloadevent: 'this.form.data.ready = this.isready',
    revision: true,
  })
  await control.AcceptAll()
  expect(console.warn).toHaveBeenCalledWith('请等待加载完成')
  vi.mocked(callOperation).mockResolvedValueOnce({ result: { ...known, doctype: 'Spreadsheet' } })
  await control.initDocument()
  expect(callOperation).toHaveBeenCalledWith('sysrun_getdocid', { path: 'doc/', filename: 'b.txt' })
  // The script saw isready as true, so it ran after the document was released for use, and the
  // type found by the server was written to the design.
  expect([form.data.ready, design]).toEqual([true, expect.objectContaining({ doctype: 'Spreadsheet' })])
  expect((await control.docinstance?.Application.ActiveDocument)?.TrackRevisions).toBe(true)
  await control.RejectAll()
  await nextTick()
  // Rejecting takes the insertion away and keeps the text that was marked as deleted.
  expect(paragraphs().slice(2)).toEqual(['旧条款'])
})

// A script that cannot be parsed is told when the hooks are attached, before anything is opened.
// The two failed openings end before an editor is made, so docinstance stays unset.
test('what prevents a document is told', async () => {
  const { control } = make({ onloadevent: 'if (' })
  expect(alertBox).toHaveBeenCalledWith(expect.stringMatching(/^文档加载完事件代码错误:/))
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: 0, msg: '文件不存在' })
  await control.initDocument()
  vi.mocked(callOperation).mockResolvedValueOnce({ result: { ...known, appid: '' } })
  await control.initDocument()
  expect(toasts()).toEqual([
    ['warning', '文件不存在'],
    ['warning', '请先配置文档应用ID'],
  ])
  expect(control.docinstance).toBeUndefined()
})
