// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { alertBox, confirm, toast } from '@/lib/messages'
import { provideStatusControl } from '@/lib/status-control'
import type { RecordHost } from '@/lib/unsaved'
import { createDialogs, type DialogOptions, type DialogRules, type Dialogs } from './dialogs'

vi.mock('@/lib/messages')

/** What the phone's Back button would run. */
let onBack: () => void
const control = {
  setMobile: vi.fn(),
  addListenerAppBack: vi.fn((_id: string, handler: () => void) => void (onBack = handler)),
  changeHistoryState: vi.fn(async () => {}),
  popStack: vi.fn(() => void dispatchEvent(new Event('popstate'))),
  appBack: vi.fn(),
  emptyBackListener: vi.fn(),
}

const home: DialogRules = { asksAlways: true, wholeMeansFull: true }
const frame: DialogRules = {
  keepsReload: true,
  asksAlways: false,
  wholeMeansFull: false,
}

function hostWith(rules: DialogRules): Dialogs {
  const host = reactive({}) as Dialogs
  return Object.assign(host, createDialogs(host, rules))
}

const screen = { width: 1366 }
beforeEach(async () => {
  // Dialogs of the test before may still be taking their history entries.
  await new Promise((done) => setTimeout(done))
  vi.clearAllMocks()
  provideStatusControl(control)
  screen.width = 1366
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockImplementation(() => screen.width)
})

test.each<[asked: Partial<DialogOptions>, height: string, fullscreen: boolean, screenWidth?: number]>([
  [{}, '500px', false],
  [{ height: 600 }, '600px', false],
  [{ height: '80%' }, '80%', false],
  [{ height: '100%', width: '100%' }, '100%', true],
  [{ height: '300px' }, '300px', true, 390],
])('%o is %s high', (asked, height, fullscreen, screenWidth = 1366) => {
  screen.width = screenWidth
  const host = hostWith(home)
  host.showDialog({ id: 'a', name: 'order', ...asked })
  expect(host.currentDialog).toMatchObject({ height, fullscreen, title: '新建窗口', visible: true })
})

/** As trees hand over the one that was clicked: with whole levels below it, which know what is above them. */
function node(code: string, levels = 3): object {
  const children = levels ? [node(code + '1', levels - 1), node(code + '2', levels - 1)] : []
  const above = { code: code.length, children }
  for (const child of children) Object.assign(child, { above })
  return { ...above, code }
}

test.each<[first: Partial<DialogOptions>, second: Partial<DialogOptions>, inFrame: number, atHome: number]>([
  [{}, {}, 1, 1],
  [{ formpara: { bhead: true } }, { formpara: { bhead: false } }, 2, 2],
  [{}, { name: 'customer' }, 2, 2],
  [{ reload: true }, {}, 2, 1],
  [{}, { reload: true }, 1, 2],
  [{ formpara: { filter: { a: { lock: '1' } } } }, { formpara: { filter: { a: { lock: '2' } } } }, 2, 2],
  [{ formpara: { filter: { a: {} } } }, {}, 2, 2],
  [{ formpara: { filter: { a: { city: '1' } } } }, { formpara: { filter: { a: { city: '2' } } } }, 2, 2],
  [{}, { formpara: { filter: { a: { lock: '1' } } } }, 2, 2],
  [{ formpara: { key: 'A' } }, { formpara: { key: 'B' } }, 2, 2],
  [{ formpara: { key: 'A', row: {} } }, { formpara: { key: 'A', row: {} } }, 1, 1],
  [{ formpara: { bhead: true, rowid: '1' } }, { formpara: { bhead: true, rowid: '2' } }, 1, 1],
  [{ formpara: { rows: [{ id: 1 }] } }, { formpara: { rows: [{ id: 2 }] } }, 2, 2],
  [{ formpara: { day: new Date(1) } }, { formpara: { day: new Date(2) } }, 2, 2],
  [{ formpara: { by: { at: 1, run() {} } } }, { formpara: { by: { at: 2, run() {} } } }, 1, 1],
  [{ formpara: { node: node('A') } }, { formpara: { node: node('A') } }, 1, 1],
  [{ formpara: { node: node('A') } }, { formpara: { node: node('B') } }, 2, 2],
])('%o, then %o: the content is number %i in a frame, %i at home', (first, second, inFrame, atHome) => {
  const keys = [frame, home].map((rules) => {
    const host = hostWith(rules)
    for (const options of [first, second]) host.showDialog({ id: 'a', name: 'order', ...options })
    expect(host.dialogitems).toHaveLength(1)
    return host.currentDialog?.key
  })
  expect(keys).toEqual([inFrame, atHome])
})

test.each<[what: string, leftWith: RecordHost, key: number]>([
  ['is as it was opened', { isAsOpened: () => true, vostate: 'browse' }, 1],
  ['has gone on to another record', { isAsOpened: () => false, vostate: 'browse' }, 2],
  ['holds what its user gave up', { isAsOpened: () => true, vostate: 'edit' }, 2],
])('a dialog is asked for the same again, and its form %s', async (_what, view, key) => {
  const host = hostWith(home)
  const open = () => host.showDialog({ id: 'a', name: 'order', formpara: { key: 'A' } })
  open()
  host.dialogViews.set('a', view)
  vi.mocked(confirm).mockResolvedValue(true)
  if (host.currentDialog) await host.leaveDialog(host.currentDialog)
  open()
  expect(host.currentDialog).toMatchObject({ key, visible: true })
})

test('a script that has one object for all openings gets what that says now', () => {
  const host = hostWith(home)
  const formpara = { key: 'A', filter: { lines: { lock: '1' } } }
  const keyAfter = (change: () => void) => {
    change()
    host.showDialog({ id: 'a', name: 'order', formpara })
    return host.currentDialog?.key
  }
  const changes = [() => {}, () => {}, () => (formpara.key = 'B'), () => (formpara.filter.lines.lock = '2')]
  expect(changes.map(keyAfter)).toEqual([1, 1, 2, 3])
})

test('a dialog whose user stays at its record is the active one again', async () => {
  const host = hostWith(home)
  const open = (key: string) => host.showDialog({ id: 'a', name: 'order', formpara: { key } })
  open('A')
  const view = { data: { keyid: 'A' }, vostate: 'edit' }
  host.dialogViews.set('a', view)
  window.activehost = host
  vi.mocked(confirm).mockResolvedValue(false)
  open('B')
  await vi.waitFor(() => expect(window.activehost).toEqual(view))
  expect(host.currentDialog).toMatchObject({ key: 1, formpara: { key: 'A' } })
})

test('hooks and question belong to the dialog that closes', async () => {
  const host = hostWith(frame)
  const closed = vi.fn()
  const beforeClose = vi.fn<() => unknown>().mockReturnValueOnce(false).mockReturnValueOnce(0)
  host.showDialog({ id: 'a', name: 'order', beforeClose, closed })
  host.showDialog({ id: 'b', name: 'other', closed: () => closed('wrong') })
  const [first] = host.dialogitems
  if (!first) throw new Error('no dialog')

  host.dialogViews.set('a', { vostate: 'edit' })
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValue(true)
  await host.leaveDialog(first)
  expect(beforeClose).not.toHaveBeenCalled()
  await host.leaveDialog(first)
  await host.leaveDialog(first)
  expect(first.visible).toBe(true)
  await host.leaveDialog(first)
  await nextTick()
  expect(first.visible).toBe(false)
  expect(closed.mock.calls).toEqual([['order']])
  expect(window.activehost).toBe(host)
})

test('a dialog that is closed twice closes once, and not what has opened in it meanwhile', async () => {
  const host = hostWith(frame)
  const beforeClose = vi.fn(() => new Promise((answer) => setTimeout(answer)))
  const open = (name: string) => host.showDialog({ id: 'a', name, beforeClose })
  open('order')
  const [entry] = host.dialogitems
  if (!entry) throw new Error('no dialog')
  await Promise.all([host.leaveDialog(entry), host.leaveDialog(entry)])
  expect([entry.visible, beforeClose.mock.calls.length]).toEqual([false, 1])

  open('order')
  const left = host.leaveDialog(entry)
  host.closeDialog('a')
  open('customer')
  await left
  expect(entry).toMatchObject({ visible: true, name: 'customer' })
})

test('scripts ask the guard of the newest dialog themselves', async () => {
  const host = hostWith(frame)
  const done = vi.fn()
  host.showDialog({ id: 'a', name: 'order', beforeClose: vi.fn().mockReturnValueOnce(false) })
  await host.beforeClose(done)
  expect(done).not.toHaveBeenCalled()
  await host.beforeClose(done)
  expect(done).toHaveBeenCalledOnce()
})

test('what is being filled in there only gives way to another form when the user agrees', async () => {
  const host = hostWith(home)
  const show = (name: string) => host.showDialog({ id: 'a', name })
  show('order')
  host.dialogViews.set('a', { vostate: 'add' })
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  show('customer')
  await nextTick()
  expect(host.currentDialog).toMatchObject({ name: 'order', key: 1 })
  show('customer')
  await vi.waitFor(() => expect(host.currentDialog).toMatchObject({ name: 'customer', key: 2 }))
  expect(confirm).toHaveBeenCalledTimes(2)
})

test('the Back button closes a dialog, and stays ready while its user keeps unsaved data', async () => {
  const host = hostWith(home)
  host.showDialog({ id: 'a', name: 'order' })
  host.dialogViews.set('a', { vostate: 'add', saveWarning: false })
  await vi.waitFor(() => expect(control.addListenerAppBack).toHaveBeenCalledTimes(1))

  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  onBack()
  await vi.waitFor(() => expect(control.addListenerAppBack).toHaveBeenCalledTimes(2))
  expect(host.currentDialog?.visible).toBe(true)
  onBack()
  await vi.waitFor(() => expect(host.currentDialog?.visible).toBe(false))
  expect(control.popStack).not.toHaveBeenCalled()

  host.showDialog({ id: 'a', name: 'order' })
  host.closeDialog()
  await vi.waitFor(() => expect(control.popStack).toHaveBeenCalledWith(false))
})

test('the Back button closes the newest dialog after one below it has closed', async () => {
  const host = hostWith(home)
  host.showDialog({ id: 'a', name: 'order' })
  await vi.waitFor(() => expect(control.addListenerAppBack).toHaveBeenCalledTimes(1))
  const onBackFromFirst = onBack
  host.showDialog({ id: 'b', name: 'other' })
  host.closeDialog('a')
  onBackFromFirst()
  await vi.waitFor(() => expect(host.dialogitems.map(({ visible }) => visible)).toEqual([false, false]))
})

test('a form that is shown again is the active one; one that never came to stand is built afresh', async () => {
  const host = hostWith(home)
  const view = { vostate: 'add', visible: true }
  const open = () => host.showDialog({ id: 'a', name: 'order' })
  open()
  host.dialogViews.set('a', view)
  host.closeDialog()
  open()
  expect(window.activehost).toBe(view)
  // Also when one over it has closed.
  host.showDialog({ id: 'b', name: 'product' })
  host.closeDialog()
  await nextTick()
  expect(window.activehost).toBe(view)
  view.visible = false
  host.closeDialog('a')
  expect(host.dialogViews.has('a')).toBe(false)
})

test('nothing opens without an id or a name', () => {
  const host = hostWith(home)
  host.showDialog({ name: 'order' } as DialogOptions)
  host.showDialog({ id: 'a', name: '' })
  host.showDialog({ id: '', name: 'order' })
  expect(vi.mocked(alertBox).mock.calls).toEqual([['弹窗id未赋值'], ['弹窗form名称未赋值']])
  expect(toast.warning).toHaveBeenCalledWith('弹出窗口id不允许为空')
  expect(host.dialogitems).toEqual([])
})
