// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppFileReceiver } from '@common/bridge'
import type { GridColumn, TableDescriptor } from '@common/design'
import { allowedTypes } from '@common/file-types'
import { bridge } from '@/lib/bridge'
import { uploadFile } from '@/lib/files'
import { confirm } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { Row } from '@/components/host/host'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'
import { askForPhoto, removeFile, takeFile, type EditedFile } from './editing'
import { openFile } from './open-file'

// removeFile goes on only after confirm has answered true, so each test that removes a file sets
// that answer first.
vi.mock('@/lib/messages')
// Only the sending is replaced. callOffUpload stays real, so that calling off an upload can be
// seen further down, as a call of callOperation.
vi.mock('@/lib/files', async (original) => ({ ...(await original<object>()), uploadFile: vi.fn() }))
// accepted stays real too: a reply with bsuc false still makes removeFile fail, as it would in the
// page.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

window.clientType = 'core'
Object.defineProperty(document.documentElement, 'clientWidth', { value: 1366 })

/**
 * Creating a grid sets up watchers, which need a scope to belong to outside a component. All tests
 * share this one.
 */
const scope = effectScope()
// Call counts start at zero in each test, which the checks for no call or exactly one rely on.
beforeEach(() => void vi.clearAllMocks())
afterEach(() => vi.restoreAllMocks())

/**
 * Builds a grid with one file column on a fake host. The grid watches the rows, so tests read
 * results from pageData, not from the objects they passed in. `heard` stands where tellChange
 * calls the scripts of the page. `edited` makes a new object on each call, as two openings of an
 * editor would: photos must be matched by row and field, not by this object.
 */
function edit(settings: object = {}, rows: Row[] = [{ sys_zolvaguid: 'a', pic: 'old.png' }]) {
  const host = fakeHost([], { formlock: false, storetype: 'local', showDialog: vi.fn() })
  const column: GridColumn = {
    field: 'pic',
    key: 'k',
    edittype: 'image',
    editable: true,
    options: { options: settings },
  }
  const config = { type: 'table', name: 'grid', datasource: 'lines', cols: [column] } as TableDescriptor
  const heard = vi.fn()
  const grid = scope.run(() =>
    createGrid({ config, pagetype: 'inner', innerdata: reactive(rows), cellvaluechanged1: heard }, host),
  )
  // A scope that was stopped runs nothing and gives undefined.
  if (!grid) throw new Error('The scope has ended')
  const edited = (row = grid.pageData[0] ?? {}): EditedFile => ({
    grid,
    column,
    row,
    key: 'up',
    inCell: false,
  })
  return { host, grid, heard, edited, row: grid.pageData[0] ?? {} }
}

const fileNamed = (name: string) => new File(['x'], name)
const photoReply = (filename: string) => JSON.stringify({ bsuc: true, result: [{ filename }] })

test('an uploaded file is in its row by its stored name, and scripts hear what was read in it', async () => {
  const { edited, heard, row } = edit()
  vi.mocked(uploadFile).mockResolvedValue({ bsuc: true, result: [{ filename: '7.jpg' }], result1: 'text' })
  await takeFile(edited(), fileNamed('a.jpg'))
  expect(row).toMatchObject({ pic: '7.jpg', sys_zolvaflag: '1' })
  // The cell and the scripts get different things: write stores the name '7.jpg', while
  // cellChanged prefers entry.heard, the stored file with result1 added as `ocr`.
  expect(heard).toHaveBeenCalledWith(row, 'pic', { filename: '7.jpg', ocr: 'text' })
})

// The order of the names counts as well. In a cell, atttype is undefined and drops out. Outside
// one it is an empty text, which is still named, whereas empty ocrtype and invoicetype are turned
// into undefined and drop out.
test.each([
  [{}, true, ['key', 'vo', 'field']],
  [
    { ocrtype: 'invoice', invoicetype: 'vat' },
    false,
    ['key', 'vo', 'field', 'ocrtype', 'invoicetype', 'atttype'],
  ],
])('the address of an upload names only what is set: %o', async (settings, inCell, names) => {
  await takeFile({ ...edit(settings).edited(), inCell }, fileNamed('a.jpg'))
  const [address = ''] = vi.mocked(uploadFile).mock.lastCall ?? []
  expect([...new URLSearchParams(address.split('?')[1]).keys()]).toEqual(names)
})

test('what is refused or lost on its way leaves the cell alone', async () => {
  const { edited, row } = edit({ fileextend: ' PDF,.Doc' })
  // The setting is written loosely: ' PDF,.Doc' has a blank, capitals and only one dot. That is
  // why 'a.DOC' gets past the check below, and 'a.jpg' ends before anything is sent.
  expect(allowedTypes(edited().column)).toEqual(['.pdf', '.doc'])
  await takeFile(edited(), fileNamed('a.jpg'))
  expect(uploadFile).not.toHaveBeenCalled()
  vi.mocked(uploadFile).mockRejectedValue(new Error('断开'))
  await takeFile(edited(), fileNamed('a.DOC'))
  expect(uploadFile).toHaveBeenCalledOnce()
  // takeFile makes the id before it sends, so it can name the upload even when no reply has come.
  const { uploadid } = vi.mocked(uploadFile).mock.lastCall?.[2] ?? {}
  expect(callOperation).toHaveBeenCalledExactlyOnceWith('sysrun_calloffupload', { uploadid })

  vi.mocked(confirm).mockResolvedValue(true)
  vi.mocked(callOperation).mockResolvedValue({ bsuc: false, msg: '不允许' })
  await removeFile(edited())
  // The refused deletion returns before write, so the row has not even got its sys_zolvaflag.
  expect(row).toEqual({ sys_zolvaguid: 'a', pic: 'old.png' })
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
  await removeFile(edited())
  expect(callOperation).toHaveBeenCalledWith('sysrun_deletefile', { fileid: 'old.png', withsave: '1' })
  expect(row.pic).toBe('')
})

test('a row that is given up gets its file back, also one that was removed', async () => {
  vi.mocked(confirm).mockResolvedValue(true)
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
  vi.mocked(uploadFile).mockResolvedValue({ bsuc: true, result: [{ filename: 'new.png' }] })
  const { edited, grid, row } = edit()
  grid.showRowDetail(row)
  await takeFile(edited(), fileNamed('a.png'))
  await grid.giveUpRow()
  expect(row.pic).toBe('old.png')
  // Two writes in a row, first '' and then 'new.png'. Giving up must lead back to the value before
  // both, not to the empty one between them.
  await removeFile(edited())
  await takeFile(edited(), fileNamed('a.png'))
  await grid.giveUpRow()
  expect(row.pic).toBe('old.png')
})

test('a file that another row shows too stays on the server', async () => {
  const { edited, grid } = edit({}, [{ pic: '1.png' }, { pic: '1.png' }])
  vi.mocked(confirm).mockResolvedValue(true)
  await removeFile(edited())
  expect(callOperation).not.toHaveBeenCalled()
  // Only the row that was asked for is emptied. The other one still names '1.png', which is why no
  // deletion was sent.
  expect(grid.pageData.map(({ pic }) => pic)).toEqual(['', '1.png'])
})

test('a field that holds the picture itself takes small pictures only, and sends nothing', async () => {
  const { edited, row } = edit({ base64: 1, imgsize: 1 })
  await takeFile(edited(), new File(['x'.repeat(2000)], 'a.txt', { type: 'text/plain' }))
  expect(toasts()).toHaveLength(2)
  await takeFile(edited(), new File(['x'], 'a.png', { type: 'image/png' }))
  // The cell holds the content itself: the single byte 'x' is 'eA==' in base64.
  expect(row.pic).toBe('data:image/png;base64,eA==')
  vi.mocked(confirm).mockResolvedValue(true)
  await removeFile(edited())
  expect(row.pic).toBe('')
  // Nothing is stored under a name here, so removing the picture has nothing to delete on the
  // server either.
  expect([uploadFile, callOperation].map((sent) => vi.mocked(sent).mock.calls.length)).toEqual([0, 0])
})

test('photos of the phone app land in the row that asked for them, and a save waits for them', async () => {
  const sent: { data: { keyobj: string } }[] = []
  vi.spyOn(bridge, 'post').mockImplementation((data) => void sent.push(JSON.parse(String(data))))
  const { edited, host, grid } = edit({}, [{ sys_zolvaguid: 'a' }, { sys_zolvaguid: 'b' }])
  const [first = {}, second = {}] = grid.pageData
  askForPhoto(edited(first), 'photo')
  askForPhoto(edited(second), 'canmera')
  const appOf = (name: string) => Reflect.get(window, name) as AppFileReceiver
  const arrive = (name: string, file: string, id?: string) => appOf(name).getAppFiles(photoReply(file), id)
  // Each request carries the name under which its receiver hangs on the window. Through these
  // names the two rows are told apart, though their column is the same.
  const [one = '', other = ''] = sent.map(({ data }) => data.keyobj)
  arrive(other, '2.jpg')
  appOf(one).takeChosen([{ id: 'id', name: 'photo.jpg' }])
  // The values are read at the moment the wait ends. If it ended before '1.jpg' came, the first
  // entry would be undefined.
  const saved = host.pending.settled().then(() => [first.pic, second.pic, first.sys_zolvaflag])
  await new Promise((later) => setTimeout(later))
  arrive(one, '1.jpg', 'id')
  expect(await saved).toEqual(['1.jpg', '2.jpg', '1'])
  // Both requests set upload_k, from the column's key 'k'. The second one came last, so this photo
  // belongs to the second row.
  arrive('upload_k', '3.jpg')
  await vi.waitFor(() => expect(second.pic).toBe('3.jpg'))
  // Receivers live as long as the host's scope, and leave the window with it.
  host.scope.stop()
  expect(one in window).toBe(false)
})

test.each<
  [string, string, (from: { edited: EditedFile; choose: (name: string) => AppFileReceiver }) => unknown]
>([
  ['chosen after it', '2.jpg', ({ choose }) => choose('2').getAppFiles(photoReply('2.jpg'), '2')],
  ['picked in the browser', '3.png', ({ edited }) => takeFile(edited, fileNamed('a.png'))],
  ['removed', '', ({ edited }) => removeFile(edited)],
])('a photo on its way gives way to what is %s, and holds up no save', async (_, value, act) => {
  const post = vi.spyOn(bridge, 'post').mockReturnValue()
  vi.mocked(confirm).mockResolvedValue(true)
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
  vi.mocked(uploadFile).mockResolvedValue({ bsuc: true, result: [{ filename: '3.png' }] })
  const { edited, host, row } = edit()
  const choose = (id: string) => {
    askForPhoto(edited(), 'photo')
    const { data } = JSON.parse(String(post.mock.lastCall?.[0])) as { data: { keyobj: string } }
    const app = Reflect.get(window, data.keyobj) as AppFileReceiver
    app.takeChosen([{ id, name: 'photo.jpg' }])
    return app
  }
  const slow = choose('1')
  // A newer choice that fails must not push out the older one: dropComing runs only once a file is
  // there. So nothing has been called off yet.
  choose('refused').getAppFiles('{"bsuc":false}', 'refused')
  await new Promise((later) => setTimeout(later))
  expect(callOperation).not.toHaveBeenCalled()
  await act({ edited: edited(), choose })
  // The first photo has still not arrived, and the wait ends all the same, because dropping it
  // released the save. With '2' chosen later, dropComing meets '1' first, drops it, and stops at
  // '2' itself.
  expect([await host.pending.settled(), row.pic]).toEqual(['whole', value])
  // The app may deliver what was called off. It comes too late to change the cell.
  slow.getAppFiles(photoReply('1.jpg'), '1')
  await new Promise((later) => setTimeout(later))
  expect(row.pic).toBe(value)
  expect(callOperation).toHaveBeenCalledWith('sysrun_calloffupload', { uploadid: '1' })
})

test('a photo that is chosen while the former file is being deleted stays', async () => {
  const post = vi.spyOn(bridge, 'post').mockReturnValue()
  vi.mocked(confirm).mockResolvedValue(true)
  const { edited, row } = edit()
  let app: AppFileReceiver | undefined
  // The choice falls into the middle of removeFile, after dropComing has run. If that ran after
  // the deletion, it would drop this new photo as well.
  vi.mocked(callOperation).mockImplementationOnce(async () => {
    askForPhoto(edited(), 'photo')
    const { data } = JSON.parse(String(post.mock.lastCall?.[0])) as { data: { keyobj: string } }
    app = Reflect.get(window, data.keyobj) as AppFileReceiver
    app.takeChosen([{ id: '1', name: 'photo.jpg' }])
    return { bsuc: true }
  })
  // The cell still names 'old.png' when the deletion is done, so it is emptied first, and the
  // photo then fills it.
  await removeFile(edited())
  app?.getAppFiles(photoReply('1.jpg'), '1')
  await vi.waitFor(() => expect(row.pic).toBe('1.jpg'))
})

test.each([
  ['7.PDF', 'file/GetAttFile?fileid=7'],
  ['7.docx', 'file/showoffice?path=&name=7.docx&atttype='],
  ['7.txt', 'file/GetAttFile?fileid=7'],
])('%s opens in a dialog', (filename, address) => {
  const { host } = edit()
  // The ids have one character, so slice(2) leaves the extension, in small letters as fileOf gives
  // it: '7.PDF' becomes 'pdf'. The dialog's id keeps the name as it was.
  const file = { filename, fileid: '7', extension: filename.slice(2).toLowerCase(), picture: '' }
  openFile(host, file, { onFileServer: false, atttype: '', route: '' })
  expect(host.showDialog).toHaveBeenCalledWith(
    expect.objectContaining({ id: filename, src: expect.stringContaining(address) }),
  )
})

test('videos go to the player, files of other kinds to the downloads', () => {
  const { host } = edit()
  const windows = vi.spyOn(window, 'open').mockReturnValue(null)
  const open = (extension: string) =>
    openFile(
      host,
      { filename: `7.${extension}`, fileid: '7', extension, picture: '' },
      { onFileServer: true, atttype: '', route: '' },
    )
  // For videos the answer is the address to play. A zip file gives none, since it has gone to a
  // window of its own.
  expect(open('mp4')).toContain('file/getfile?path=&name=7.mp4')
  expect(open('mov')).toContain('file/GetPDF?path=&name=7.mov')
  expect(open('zip')).toBeUndefined()
  expect(windows).toHaveBeenCalledWith(expect.stringContaining('file/attachmentdownload?key=7'))
  expect(host.showDialog).not.toHaveBeenCalled()
})
