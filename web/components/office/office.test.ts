// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { OpReply } from '@common/reply'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { fakeHost, show } from '@/components/host/testing'
import { fileAddress } from './addresses'
import { createOfficeEditor } from './office-editor'
import OfficeEditor from './OfficeEditor.vue'
import { plainPlugIn } from './plain-plug-in'
import { plugInElement, type OfficePlugIn } from './plug-in'

// The whole module is replaced by spies, so the tests can read which toasts and boxes were asked
// for without showing one.
vi.mock('@/lib/messages')
// The real exports stay and callOperation alone becomes a bare spy, so each test decides what the
// server says and when it says it.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
// Clearing drops the recorded calls but keeps implementations. The fake clock must be in place
// before an editor is made, because its set-up and its wait for the plug-in run on timers that the
// tests move by hand.
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

function fakePlugIn() {
  // The check with satisfies keeps the spy types, so a test can still read SaveToURL.mock, which
  // an OfficePlugIn annotation would hide.
  return {
    ToolBars: true,
    Menubar: true,
    FileSave: true,
    IsNoCopy: false,
    activedocument: { Application: { UserName: '', UserInitials: '' } },
    OpenFromURL: vi.fn(),
    CreateNew: vi.fn(),
    SetReadOnly: vi.fn(),
    EnterRevisionMode: vi.fn(),
    SaveToURL: vi.fn(),
    close: vi.fn(),
  } satisfies OfficePlugIn
}

/**
 * The plug-in reports through functions on window named event_name. The tests play its part by
 * calling them, and the suffix doc must match the design name in make.
 */
const opened = () => Reflect.get(window, 'documentopened_doc')()
/**
 * The third argument carries the server's answer to a save as raw text; the two numbers before it
 * are filler here.
 */
const answered = (text: string) => Reflect.get(window, 'savetourl_doc')(0, 0, text)

/**
 * Builds an editor for a record of voucher order. The config goes over blob defaults, so a test
 * names just what differs, and null for plugIn stands for a plug-in that has not come yet.
 */
function make(config: ControlDescriptor = {}, plugIn: OfficePlugIn | null = fakePlugIn()) {
  const host = fakeHost([])
  host.voucherinfo.voucherno = 'order'
  const design = { name: 'doc', savemode: 'blob', docfield: 'bdoc', ...config }
  // The div receives the same spy functions, so calls made on the element show up on plugIn. Plain
  // fields such as ToolBars are copied, and a change to them on the element does not reach plugIn.
  let element = plugIn && Object.assign(document.createElement('div'), plugIn)
  const { editor, isUnstored, noteTyped, enter, leave } = createOfficeEditor({
    form: host,
    config: () => design,
    element: () => element,
  })
  enter()
  return {
    host,
    editor,
    isUnstored,
    noteTyped,
    leave,
    plugIn: plugIn as ReturnType<typeof fakePlugIn>,
    // The editor gets its element through a function that reads this variable anew, so assigning
    // it here is enough for a late plug-in to be found.
    install: (late: OfficePlugIn) => (element = Object.assign(document.createElement('div'), late)),
  }
}

test('a record brings its document; one without leaves nothing open that could be saved under it', async () => {
  const { host, editor, plugIn } = make()
  // Set-up runs out while the record has no key yet, so the load below is the one that asks for
  // the document.
  vi.advanceTimersByTime(300)
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: '1' })
  host.data.keyid = 'A'
  await editor.loadDocument()
  const stored =
    'http://server/sysplat/dataget/data.ashx?type=loadvodocument&typeid=&key=A&vo=order&f=bdoc&editor='
  expect(plugIn.OpenFromURL).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(stored))
  opened()
  expect(plugIn.SetReadOnly).toHaveBeenLastCalledWith(true)
  // The same record is loaded again while its document is open: no second question goes to the
  // server.
  await editor.loadDocument()
  expect(callOperation).toHaveBeenCalledOnce()

  for (const reply of [
    { bsuc: true, result: '0' },
    { bsuc: false, msg: '无权限' },
  ]) {
    // The key grows from A to AB to ABB, so each turn is a different record and can't be answered
    // from the one before.
    host.data.keyid += 'B'
    vi.mocked(callOperation).mockResolvedValueOnce(reply)
    // The load is left unawaited on purpose: the old document has to be closed before the answer
    // is in, and an opened signal arriving in between must not make the editor believe it holds
    // something to save.
    const loading = editor.loadDocument()
    expect(plugIn.close).toHaveBeenCalled()
    opened()
    await loading
    editor.saveDocument()
  }
  // Having no document, result 0, is an ordinary state and brings no message; the refusal is the
  // one that is told.
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('无权限')
  expect(editor.dockeyid).toBe('')
  expect(plugIn.SaveToURL).not.toHaveBeenCalled()

  // A save names its record to all documents: one that could not be read is still missing.
  editor.dockeyid = String(host.data.keyid)
  // With dockeyid already equal to the key, the load must still ask. The two openings are those of
  // A and ABB.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: '1' })
  await editor.loadDocument()
  expect(plugIn.OpenFromURL).toHaveBeenCalledTimes(2)
})

test('a new document goes to the saved record, and the answer is told', async () => {
  const { host, editor, plugIn, isUnstored } = make({ defmode: 'ppt' })
  editor.newDocument()
  expect(plugIn.CreateNew).not.toHaveBeenCalled()
  vi.advanceTimersByTime(500)
  expect(plugIn.CreateNew).toHaveBeenCalledExactlyOnceWith('PowerPoint.Show')
  // The ampersand would end the key parameter early, so the address has to carry it as 7%268.
  host.data.keyid = '7&8'
  // The promise settles when the plug-in reports back, so it is kept here and awaited after
  // answered; awaiting it at once would hang the test.
  const first = editor.saveDocument()
  expect(plugIn.SaveToURL.mock.lastCall?.[0]).toContain(
    'http://server/sysplat/dataget/data.ashx?type=savevodocument&typeid=&key=7%268&vo=order&f=bdoc&mode=blob&folder=&fname=&editor=',
  )
  // This answer is not strict JSON, with its bare names and single quotes, and must still count as
  // success.
  answered("{bsuc:1,msg:''}")
  expect(editor).toMatchObject({ saved: true, saveok: true })
  expect([await first, isUnstored()]).toEqual([true, false])
  // While a save is under way the document counts as unstored again. The unreadable answer then
  // gives saved true, as an answer has come, but saveok false, and the document stays unstored.
  const second = editor.saveDocument()
  expect(isUnstored()).toBe(true)
  answered('<html>')
  expect(editor).toMatchObject({ saved: true, saveok: false })
  expect(toast.warning).toHaveBeenCalledWith('文档保存失败')
  expect([await second, isUnstored()]).toEqual([false, true])
  // The record is loaded after its save: what was refused stays on show.
  editor.loadDocument()
  expect(plugIn.close).not.toHaveBeenCalled()
})

test('a record that has just come in place of another does not get its document', async () => {
  const { host, editor, plugIn } = make()
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: '1' })
  host.data.keyid = 'A'
  // The async form also lets promises settle between timers, which the awaited server answer needs
  // before the document is opened.
  await vi.advanceTimersByTimeAsync(300)
  opened()
  // Its own is read a moment later.
  host.data.keyid = editor.dockeyid = 'B'
  // Key and dockeyid both say B, but the open document is still that of A. Sending it now would
  // store A's text under B, so the save must do nothing.
  editor.saveDocument()
  expect(plugIn.SaveToURL).not.toHaveBeenCalled()
  await editor.loadDocument()
  expect(plugIn.OpenFromURL.mock.lastCall?.[0]).toContain('key=B')
})

test('nobody begins a new document while that of the record may still come', async () => {
  const host = fakeHost([])
  host.data.keyid = 'A'
  const page = show(host, OfficeEditor, { config: { name: 'slow', savemode: 'blob', docfield: 'bdoc' } })
  // Gives the page a second to settle and then looks for the button that begins a new document.
  const mayBegin = async () => {
    await vi.advanceTimersByTimeAsync(1000)
    return page.querySelector('button') !== null
  }
  let tell: (reply: OpReply) => void = () => undefined
  // Each request hands its resolve function to tell, so tell answers the latest request and
  // earlier ones stay open.
  vi.mocked(callOperation).mockImplementation(() => new Promise((resolve) => (tell = resolve)))
  // The document is found but its download never ends, which holds the page between a known
  // document and a shown one.
  vi.spyOn(window, 'fetch').mockReturnValueOnce(new Promise(() => undefined))
  expect(await mayBegin()).toBe(false)
  tell({ bsuc: true, result: '1' })
  expect(await mayBegin()).toBe(false)
  host.data.keyid = 'B'
  host.docrefs.slow?.loadDocument()
  // A refusal does not say whether B has a document, so the button stays away. Just the plain
  // answer 0 below brings it.
  tell({ bsuc: false, msg: '' })
  expect(await mayBegin()).toBe(false)
  host.docrefs.slow?.loadDocument()
  tell({ bsuc: true, result: '0' })
  expect(await mayBegin()).toBe(true)
})

test('a document that is not in its folder yet is begun there, but by nobody who may only read', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('文件不存在', { status: 404 }))
  const file = { name: 'plan', savemode: 'file', docpath: 'doc', filename: 'plan.txt' }
  // The two editors need different names, since their callbacks on window are told apart by name.
  const reader = show(fakeHost([]), OfficeEditor, { config: { ...file, name: 'read', readonly: 1 } })
  const page = show(fakeHost([]), OfficeEditor, { config: file })
  await vi.advanceTimersByTimeAsync(1000)
  expect(reader.querySelector('button')).toBeNull()
  page.querySelector('button')?.click()
  await vi.advanceTimersByTimeAsync(0)
  expect(page.querySelector('textarea')?.readOnly).toBe(false)
})

test('a control that comes after its record brings the document too', async () => {
  const { host, plugIn } = make()
  // The key is set before the set-up time has passed, so the set-up itself loads the document and
  // no call to loadDocument is needed.
  host.data.keyid = 'A'
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: '1' })
  await vi.advanceTimersByTimeAsync(300)
  expect(plugIn.OpenFromURL).toHaveBeenCalledOnce()
})

test('a late plug-in is waited for, and does only what was wanted last', async () => {
  const { host, editor, install } = make({}, null)
  editor.newDocument()
  // The wish for a new document is still waiting for a plug-in at this point. The load below
  // replaces it, and the five seconds after that would reveal a leftover timer.
  vi.advanceTimersByTime(400)
  const plugIn = fakePlugIn()
  install(plugIn)
  host.data.keyid = 'A'
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: '1' })
  await editor.loadDocument()
  vi.advanceTimersByTime(5000)
  expect(plugIn.CreateNew).not.toHaveBeenCalled()
  expect(plugIn.OpenFromURL).toHaveBeenCalledOnce()
})

test('a file is opened from its folder when the plug-in is set up', () => {
  const { editor, plugIn, host } = make({
    savemode: 'file',
    docpath: '/doc/files',
    filename: 'a.docx',
    readonly: 1,
    revisionpwd: 'p',
    onloadevent: 'this.form.data.loaded = name',
  })
  vi.advanceTimersByTime(300)
  const [address = ''] = plugIn.OpenFromURL.mock.lastCall ?? []
  expect(address).toMatch(/^http:\/\/server\/doc\/files\/a\.docx\?editor=[\w-]+$/)
  // The onloadevent script has run before opened is called, with the form as this.form and the
  // control's name in reach.
  expect(host.data.loaded).toBe('doc')
  opened()
  expect(plugIn.SetReadOnly).toHaveBeenLastCalledWith(true, 'p')
  editor.loadDocument('x')
  expect(toast.warning).toHaveBeenCalledWith('文件名称不能为空')
  editor.saveDocument()
  // The server knows by it which version the editor holds.
  expect(plugIn.SaveToURL.mock.lastCall?.[0]).toContain(address.slice(address.indexOf('editor=')))
  answered('{"bsuc":true}')
  expect(toast.done).toHaveBeenCalledWith('保存成功')
  expect(alertBox).not.toHaveBeenCalled()
})

test('what was typed into a file is unstored until a save has taken it, or another one is opened', () => {
  const { editor, isUnstored, noteTyped } = make({ savemode: 'file', docpath: 'doc', filename: 'a.txt' })
  // Typing between the save and its answer is not in the copy that was sent, so an accepted save
  // must not clear it.
  const afterSave = (isTypedMeanwhile: boolean, answer: string) => {
    editor.saveDocument()
    if (isTypedMeanwhile) noteTyped()
    answered(answer)
    return isUnstored()
  }
  noteTyped()
  expect(isUnstored()).toBe(true)
  expect(afterSave(true, '{bsuc:1}')).toBe(true)
  expect(afterSave(false, '{bsuc:1}')).toBe(false)
  // Nothing was typed since the last accepted save, yet a refused one marks the document as
  // unstored.
  expect(afterSave(false, '{bsuc:0}')).toBe(true)
  editor.openDocument('b')
  expect(isUnstored()).toBe(false)
})

// A full web address in docpath wins over filename and keeps its query. Otherwise folder and name
// are joined and the name is encoded, so # becomes %23. A docpath of another scheme counts as no
// folder, and without a name there is no address.
test.each([
  [{ docpath: 'https://files.example/a.docx?x=1', filename: 'b' }, 'https://files.example/a.docx?x=1'],
  [{ docpath: '/doc/files', filename: 'a#1.docx' }, 'http://server/doc/files/a%231.docx'],
  [{ docpath: 'javascript:http', filename: 'a.docx' }, 'http://server/a.docx'],
  [{ docpath: '', filename: 'a.docx' }, 'http://server/a.docx'],
  [{ docpath: 'doc/', filename: '' }, ''],
])('the address of %j', (config, address) => {
  expect(fileAddress(config)).toBe(address)
})

test('only Chrome and Firefox get the plug-in', () => {
  // An empty agent is not undefined, so the last case really tests an empty text and not the
  // navigator's own.
  const height = (agent: string) => plugInElement('d', agent)?.attributes.height
  const chrome = 'Mozilla/5.0 AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0 Safari/537.36'
  expect(
    [chrome, 'Gecko/2010 Firefox/115.0', 'Version/17.0 Safari/605', 'Trident/7.0; rv:11.0', ''].map(height),
  ).toEqual(['100%', '800px', undefined, undefined, undefined])
})

test('the plain editor opens texts alone, and sends what it shows', async () => {
  const { document, members } = plainPlugIn('plain')
  // Handed out in order: a readable text, bytes that are not plain text, and the answer to the
  // save.
  const answers = [
    new Response('合同'),
    new Response(new Uint8Array([80, 75, 3, 4, 0, 255])),
    new Response('{"bsuc":1}'),
  ]
  const fetched = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async () => answers.shift() ?? Response.error())
  members.OpenFromURL('http://server/a')
  await vi.waitFor(() => expect(document).toMatchObject({ isOpen: true, text: '合同' }))
  const told = vi.fn()
  Reflect.set(window, 'savetourl_plain', told)
  members.OpenFromURL('http://server/b.docx')
  await vi.waitFor(() => expect(document.fault).toBe('没有安装文档插件，只能打开文本文件'))
  // The failed opening left nothing open, so this save sends nothing and the count stays at the
  // two downloads.
  members.SaveToURL('http://server/save', 'docfile', '', 'bdoc', '', true)
  expect(fetched).toHaveBeenCalledTimes(2)

  members.CreateNew('Word.Document')
  document.text = '新合同'
  members.SaveToURL('http://server/save', 'docfile', '', 'bdoc', '', true)
  await vi.waitFor(() => expect(told).toHaveBeenCalledExactlyOnceWith(0, 200, '{"bsuc":1}'))
  const sent = (fetched.mock.lastCall?.[1]?.body as FormData).get('docfile') as File
  expect([sent.name, await sent.text()]).toEqual(['bdoc.txt', '新合同'])
})

test('a copy that is still on its way never arrives after the next one', async () => {
  const { members } = plainPlugIn('twice')
  // This fetch can end in one way, by being aborted, so all three copies stay on their way.
  const fetched = vi
    .spyOn(window, 'fetch')
    .mockImplementation(
      (_address, { signal } = {}) =>
        new Promise((_resolve, reject) =>
          signal?.addEventListener('abort', () => reject(new Error('aborted'))),
        ),
    )
  fetched.mockClear()
  const told = vi.fn()
  Reflect.set(window, 'savetourl_twice', told)
  // Without an open document SaveToURL would send nothing.
  members.CreateNew('Word.Document')
  for (const key of ['A', 'B', 'A']) members.SaveToURL(`http://server/save?key=${key}`, '', '', '', '', true)
  await vi.advanceTimersByTimeAsync(0)
  // The second copy for A aborts the first, while B has another address and is left alone. The
  // aborted one reports nothing to the listener.
  expect(fetched.mock.calls.map(([, request]) => request?.signal?.aborted)).toEqual([true, false, false])
  expect(told).not.toHaveBeenCalled()
})
