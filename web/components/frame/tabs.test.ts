// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { menuLog } from '@/lib/actions/table'
import { alertBox, confirm } from '@/lib/messages'
import type { Frame } from './frame'
import { standardFrame } from './standard'
import { frameId, tabs } from './tabs'

vi.mock('@/lib/messages')
vi.mock('@/lib/actions/table')
vi.useFakeTimers()

let frame: Frame
const codes = () => frame.tabs.map(({ ccode }) => ccode).join('')

function open(...names: string[]): void {
  for (const code of names) {
    frame.openTab({ ccode: code, cname: code, cpage: 'page' })
    frame.tabs.forEach(frame.pageLoaded)
  }
}

/** What the page in a tab says of itself. */
function embed(code: string, page: object): void {
  document.body.append(Object.assign(document.createElement('i'), { id: frameId(code), contentWindow: page }))
}

beforeEach(() => {
  vi.clearAllMocks()
  document.body.replaceChildren()
  window.open = vi.fn()
  window.confirm = vi.fn(() => false)
  frame = reactive({ options: standardFrame() }) as Frame
  Object.assign(frame, tabs(frame))
})

test.each([
  ['me/profile.html', 'http://server/me/profile.html'],
  ['#/show?formid=1', '#/show?formid=1'],
  ['/pshow?formid=1', '#/pshow?formid=1'],
  ['HTTPS://other/a', 'HTTPS://other/a'],
  ['javascript:location="http://other"', undefined],
  ['  ', undefined],
])('%s opens as %s', (cpage, address) => {
  frame.openTab({ ccode: 'a', cname: 'a', cpage })
  expect(frame.tabs[0]?.cpage).toBe(address)
})

test('one tab loads at a time, and closing it frees the frame', async () => {
  const onLoaded = vi.fn()
  open('a')
  const click = () => frame.openTab({ ccode: 'b', cname: '', cpage: 'b' }, 0, onLoaded)
  click()
  click()
  expect(alertBox).not.toHaveBeenCalled()
  frame.openTab({ ccode: 'c', cname: '', cpage: 'c' })
  frame.openTab({ ccode: 'a', cname: '', cpage: 'a' })
  expect(alertBox).toHaveBeenCalledTimes(2)
  expect([codes(), frame.tabname]).toEqual(['ba', 'b'])

  frame.removeTab('a')
  expect(frame.isloading).toBe(true)
  await frame.closeTabs('all', 'b')
  expect([frame.isloading, frame.tabname]).toEqual([false, ''])
  expect(onLoaded).not.toHaveBeenCalled()

  frame.openTab({ ccode: 'e', cname: '', cpage: 'e' })
  vi.advanceTimersByTime(20_000)
  expect(frame.isloading).toBe(false)
})

test('a new window is no tab, and its use is recorded', async () => {
  frame.openTab({ ccode: 'a', cname: '', cpage: 'a', copentype: 'newwin' }, 'log')
  await nextTick()
  expect(window.open).toHaveBeenCalledWith('http://server/a')
  expect(menuLog).toHaveBeenCalledWith('a')
  expect([codes(), frame.isloading]).toEqual(['', false])
})

test('closing goes back to the tab shown last', () => {
  open('a', 'b', 'c', 'd', 'e', 'f')
  expect(frame.pagearray.join('')).toBe('bcdef')
  frame.removeTab('b')
  expect(frame.tabname).toBe('f')
  frame.activate('d')
  const shown = ['d', 'f', 'e', 'c'].map((code) => {
    frame.removeTab(code)
    return frame.tabname
  })
  expect(shown).toEqual(['f', 'e', 'c', 'a'])
  open('01')
  frame.removeTab('01')
  expect(codes()).toBe('a01')
})

test('a page names its own tab', () => {
  open('a', 'b')
  const page = {} as Window
  embed('b', page)
  frame.nameTab?.(page, 'B')
  frame.nameTab?.({} as Window, 'C')
  expect(frame.tabs.map(({ cname }) => cname)).toEqual(['a', 'B'])
})

/** Opens a record as scripts do that have one tab for all, and tells what the tab is called and how often it was built. */
async function show(record: string): Promise<unknown[]> {
  frame.openTab({ ccode: 'a', cname: record, cpage: `#/show?formid=order&key=${record}` })
  await vi.advanceTimersByTimeAsync(1)
  frame.tabs.forEach(frame.pageLoaded)
  return frame.tabs.map(({ cname, key }) => [cname, key])
}

test('a tab that is opened for another record goes on to that, unless its user stays', async () => {
  await show('A')
  expect(await show('A')).toEqual([['A', 0]])
  expect(await show('B')).toEqual([['B', 1]])
  embed('a', { voucher: { vostate: 'edit' } })
  vi.mocked(confirm).mockResolvedValueOnce(false)
  expect(await show('C')).toEqual([['B', 1]])
})

test('a tab whose user has gone on to a record keeps that when it is asked for, and goes back for the first', async () => {
  await show('A')
  const formpara = { formid: 'order', key: 'A' }
  embed('a', { activehost: { data: { keyid: 'B' }, formpara, vostate: 'edit', isAsOpened: () => false } })
  expect(await show('B')).toEqual([['A', 0]])
  expect(confirm).not.toHaveBeenCalled()
  vi.mocked(confirm).mockResolvedValueOnce(true)
  expect(await show('A')).toEqual([['A', 1]])
})

test.each([
  [{ isEntry: false }, undefined, 0],
  [{ isEntry: true }, undefined, 1],
  [{ isEntry: false }, { isnew: '' }, 1],
])(
  'a function whose user has gone on is opened again, and had begun with %o',
  async (opened, formpara, key) => {
    const open = () => frame.openTab({ ccode: 'a', cname: 'a', cpage: '#/show?formid=order&isnew=1' })
    open()
    frame.tabs.forEach(frame.pageLoaded)
    embed('a', { activehost: { opened, formpara, isAsOpened: () => Boolean(formpara) } })
    open()
    await vi.advanceTimersByTimeAsync(1)
    expect(frame.tabs[0]?.key).toBe(key)
  },
)

test('a new record that was begun in a tab does not pass for the one that is asked for', async () => {
  await show('A')
  embed('a', { activehost: { data: { keyid: '' }, vostate: 'add', isAsOpened: () => false } })
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  expect(await show('A')).toEqual([['A', 0]])
  expect(await show('A')).toEqual([['A', 1]])
})

test('a tab that closes when its page has saved can be opened again at once', async () => {
  open('a')
  const page = { voucher: { vostate: 'edit' }, openMasks: [{}] }
  embed('a', page)
  frame.removeTab('a')
  frame.openTab({ ccode: 'a', cname: 'again', cpage: 'b' })
  expect(frame.tabs[0]?.cname).toBe('a')
  Object.assign(page, { voucher: undefined, openMasks: [] })
  await vi.advanceTimersByTimeAsync(200)
  expect([codes(), frame.tabs[0]?.cname, frame.tabname]).toEqual(['a', 'again', 'a'])
})

test('a tab whose user has submitted something closes when that is done, and stays for its failure', async () => {
  open('a', 'b')
  const begun = { underWay: 1, failedAt: 0 }
  embed('a', { begun })
  for (const [failedAt, left] of [
    [Date.now() + 1000, 'ab'],
    [0, 'b'],
  ] as const) {
    begun.underWay = 1
    frame.removeTab('a')
    await vi.advanceTimersByTimeAsync(1000)
    expect(codes()).toBe('ab')
    Object.assign(begun, { underWay: 0, failedAt })
    await vi.advanceTimersByTimeAsync(200)
    expect([codes(), frame.tabname]).toEqual([left, left === 'ab' ? 'a' : 'b'])
  }
  expect(window.confirm).not.toHaveBeenCalled()
})

test('unsaved data is asked about, once for several tabs', async () => {
  open('a', 'b', 'c')
  embed('a', { activehost: { parent: { vostate: 'edit' } } })
  embed('b', { voucher: { vostate: 'add' } })
  embed('c', { voucher: { vostate: 'add', saveWarning: false } })

  frame.removeTab('b')
  expect(window.confirm).toHaveBeenCalledWith('单据未保存，是否关闭?')
  vi.mocked(confirm).mockResolvedValue(false)
  await frame.closeTabs('left', 'c')
  expect(confirm).toHaveBeenCalledOnce()
  frame.removeTab('c')
  expect(codes()).toBe('ab')

  vi.mocked(confirm).mockResolvedValue(true)
  await frame.closeTabs('others', 'a')
  expect([codes(), frame.tabname]).toEqual(['a', 'a'])
})
