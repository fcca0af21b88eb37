// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { device } from '@shell/device'
import { loseConnection, printed } from '@shell/device/browser/played/printer'
import { played, playDefaults, type Printer } from '@shell/device/browser/played/settings'
import { forget, store, stored } from '@shell/lib/storage'
import * as toastModule from '@shell/lib/toast'
import { startSearch, useLabelPrinter } from '.'

// Runs before the imports, so the modules find the hash already set while they load.
vi.hoisted(() => (location.hash = '#test'))

/**
 * In GB2312 this is 65 bytes, 19 + 39 + 7 for its lines, so with at most 30 bytes a write it takes
 * at least three.
 */
const label = '! 0 200 200 550 1\r\nT 8 0 0 40 入库单一二三四五六七八九十\r\nPRINT\r\n'
const told = vi.spyOn(toastModule.toast, 'note').mockReturnValue()
// Failures go to the same spy as notes, so texts() lists both in the order in which the user sees
// them.
vi.spyOn(toastModule, 'tellFailure').mockImplementation((error) =>
  toastModule.toast.note((error as Error).message),
)
const write = vi.spyOn(device.bluetooth, 'write')
const connect = vi.spyOn(device.bluetooth, 'connect')
const choosePrinter = vi.fn()

const scope = effectScope()
const isShown = ref(true)
let hide = () => {}
/**
 * One page serves all tests. Its work for hiding is kept in hide, so that a test can leave the
 * page when it wants to.
 */
const { doPrintData } = scope.run(() =>
  useLabelPrinter({ isShown, onHide: (work) => (hide = () => void work()) }, choosePrinter),
) as ReturnType<typeof useLabelPrinter>

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
const texts = () => told.mock.calls.map(([text]) => text)

async function search(): Promise<string[]> {
  const entries: string[] = []
  const { ended } = startSearch({ log: (entry) => entries.push(entry), found: () => undefined })
  // A search whose adapter fails to open may reject; without a handler that would fail the run
  // instead of the test's own check.
  ended.catch(() => undefined)
  await seconds(7)
  return entries
}

// Order matters: the search needs the default printer and empty storage, and what it printed or
// called is wiped afterwards so that tests count only their own.
beforeEach(async () => {
  vi.useFakeTimers()
  playDefaults()
  forget('deviceId', 'serviceid', 'wirteId', 'ios')
  await search()
  printed.value = ''
  vi.clearAllMocks()
})

// Leaving the page and waiting a minute lets open connections and timers run out before the next
// test uses the same page.
afterEach(async () => {
  hide()
  await seconds(60)
})

test('a search stores the printer, and an open page prints on it', async () => {
  expect([stored('deviceId'), stored('serviceid').slice(0, 8), stored('wirteId').slice(0, 8)]).toEqual([
    '00:11:22:33:44:55',
    '0000FF00',
    '0000FF02',
  ])
  void doPrintData(label)
  await seconds(10)
  expect(printed.value).toBe(label)
  // The fourth argument of write is the piece of the label, which may hold 30 bytes at most.
  expect(Math.max(...write.mock.calls.map(([, , , bytes]) => bytes.length))).toBeLessThanOrEqual(30)
  expect(texts()).toEqual(['开始打印'])
})

// The entries show how far each search came. A name in small letters is passed over, so no device
// is reported at all.
test.each<[Partial<Printer>, string[]]>([
  [{ failingStep: 'open' }, ['打开适配器']],
  [{ name: 'hm-a300' }, ['打开适配器', '适配器打开成功', '关闭适配器成功']],
  [
    { services: [] },
    ['打开适配器', '适配器打开成功', '发现设备00:11:22:33:44:55', '未发现打印服务', '关闭适配器成功'],
  ],
])('a search that finds nothing: %j', async (printer, entries) => {
  // A search without result must not replace the printer that was stored before.
  store('deviceId', 'kept')
  Object.assign(played.printer, printer)
  expect(await search()).toEqual(entries)
  expect(stored('deviceId')).toBe('kept')
})

// The label uses the printer stored by the search in beforeEach; the one stopped after a second
// must not hold or close its connection.
test('a search that was called off leaves the next label its connection', async () => {
  const { stop } = startSearch({ log: () => undefined, found: () => undefined })
  await seconds(1)
  stop()
  void doPrintData(label)
  await seconds(10)
  expect(printed.value).toBe(label)
})

// The last number tells how often the page for choosing a printer opens: once when the printer or
// its service can't be reached, not at all when only the writing fails.
test.each<[Partial<Printer>, string[], number]>([
  [{ isOn: false }, ['开始打印', '连接失败'], 1],
  [{ failingStep: 'services' }, ['开始打印', '搜索设备服务失败'], 1],
  [{ failingStep: 'characteristics' }, ['开始打印', '获取特征值失败'], 1],
  [{ services: [] }, ['开始打印', '没有找到主服务'], 1],
  [{ failingStep: 'write' }, ['开始打印', '传输失败'], 0],
])('a label that fails: %j', async (printer, messages, opened) => {
  Object.assign(played.printer, printer)
  void doPrintData(label)
  await seconds(10)
  expect(texts()).toEqual(messages)
  expect(choosePrinter).toHaveBeenCalledTimes(opened)

  // The same page has to print once the printer works again, so a failure may leave neither a
  // stuck state nor remains of the old label.
  playDefaults()
  void doPrintData(label)
  await seconds(10)
  expect(printed.value).toBe(label)
})

test('labels wait for each other, but not for the connection', async () => {
  void doPrintData('one\r\n')
  // Comes while the first label is still connecting, so it is turned away with a message and never
  // printed. Once connected, labels queue instead: the third and fourth both arrive, in order,
  // over the one connection.
  void doPrintData('two\r\n')
  await seconds(10)
  expect(texts()).toEqual(['开始打印', '正在打印，请稍后'])
  void doPrintData(label)
  void doPrintData('three\r\n')
  await seconds(10)
  expect(printed.value).toBe(`one\r\n${label}three\r\n`)
  expect(connect).toHaveBeenCalledTimes(1)
})

test('a printer that is lost in the middle of a label is connected anew for the next', async () => {
  void doPrintData(label)
  // Chosen to fall between the first and the last write. The two length checks below prove that it
  // did, and fail when the pauses of the printing change.
  await seconds(2.4)
  loseConnection()
  await seconds(10)
  expect(printed.value.length).toBeGreaterThan(0)
  expect(printed.value.length).toBeLessThan(label.length)
  expect(texts()).toEqual(['开始打印', '传输失败'])
  printed.value = ''
  void doPrintData(label)
  await seconds(10)
  expect(printed.value).toBe(label)
})

test('a printer that never answers is given up, and nobody who has left is led to the printer page', async () => {
  // Neither resolves nor rejects, so only a time limit can end the attempt; 16 seconds lie beyond
  // it.
  connect.mockReturnValue(new Promise(() => {}))
  void doPrintData(label)
  await seconds(16)
  expect(choosePrinter).toHaveBeenCalledTimes(1)

  void doPrintData(label)
  await seconds(1)
  // Leaving ends the second attempt early, with a message but without opening the printer page, so
  // the count stays at 1.
  isShown.value = false
  hide()
  await seconds(1)
  expect(texts().at(-1)).toBe('连接失败')
  expect(choosePrinter).toHaveBeenCalledTimes(1)
  isShown.value = true
  connect.mockRestore()
})
