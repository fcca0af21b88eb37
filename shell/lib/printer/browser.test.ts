// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { startSearch, useLabelPrinter } from '.'
import { stored } from '@shell/lib/storage'
import { toast } from '@shell/lib/toast'

const service = '0000ff00-0000-1000-8000-00805f9b34fb'
const told = vi.spyOn(toast, 'note').mockReturnValue()
const failed = vi.spyOn(toast, 'failure').mockReturnValue()

/** A printer as browsers show it: it can be reached once the user has chosen it, and while it is connected. */
function fakePrinter() {
  const printer = Object.assign(new EventTarget(), { id: 'p1', name: 'HM-A300', printed: '', gatt: {} })
  let isConnected = false
  // Stands for the radio link: whatever is asked of the printer while it is disconnected rejects,
  // as in a browser.
  const reached = async <Result>(result: Result) => {
    if (!isConnected) throw new DOMException('GATT Server is disconnected', 'NetworkError')
    return result
  }
  // Both characteristics allow writing without response, but only "b" has write set, so the search
  // has to tell them apart by that property.
  const characteristic = (uuid: string, write: boolean) => ({
    uuid,
    properties: { read: true, write, writeWithoutResponse: true, notify: false },
    writeValueWithResponse: async (bytes: Uint8Array) =>
      reached((printer.printed += new TextDecoder('gbk').decode(bytes))),
  })
  const services = [
    {
      uuid: service,
      getCharacteristics: () => reached([characteristic('a', false), characteristic('b', true)]),
    },
  ]
  printer.gatt = {
    connect: async () => void (isConnected = true),
    disconnect() {
      // The event comes only when a connection really ends, so a second disconnect is silent.
      if (isConnected) printer.dispatchEvent(new Event('gattserverdisconnected'))
      isConnected = false
    },
    getPrimaryServices: () => reached(services),
    getPrimaryService: (uuid: string) => reached(services.find((each) => each.uuid === uuid)),
  }
  return printer
}

/**
 * The async variant also lets promises settle between timers, which connecting and writing depend
 * on.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
const requestDevice = vi.fn()

function search() {
  const entries: string[] = []
  const { ended } = startSearch({ log: (entry) => entries.push(entry), found: () => undefined })
  return { entries, ended }
}

const scope = effectScope()
const choosePrinter = vi.fn()
const page = { isShown: ref(true), onHide: () => undefined }
/**
 * The composable runs inside a scope because there is no component here to own its effects. One
 * instance serves all tests of the file, so its state carries over from one to the next.
 */
const { doPrintData } = scope.run(() => useLabelPrinter(page, choosePrinter)) as ReturnType<
  typeof useLabelPrinter
>

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { bluetooth: { getAvailability: async () => true, requestDevice } })
})
afterEach(() => vi.clearAllMocks())

test('the search waits for the user, and labels reach the printer that they chose', async () => {
  const printer = fakePrinter()
  let choose: (device: unknown) => void = () => {}
  // The promise stays open like the browser's chooser, until the test picks the printer through
  // choose.
  requestDevice.mockReturnValue(new Promise((resolve) => (choose = resolve)))
  const { entries, ended } = search()
  // Two minutes without a choice must neither end the search nor add an entry.
  await seconds(120)
  expect(entries).toEqual(['打开适配器', '适配器打开成功'])
  // Web Bluetooth lets a page reach only services that it named when asking for the device.
  expect(requestDevice.mock.lastCall?.[0].optionalServices).toContain(service)
  choose(printer)
  await seconds(6)
  expect(await ended).toBe('found')
  expect(entries.slice(2)).toEqual([
    '发现设备p1',
    `发现服务${service}`,
    '搜索完成,成功添加打印机',
    '关闭适配器成功',
  ])
  expect([stored('deviceId'), stored('wirteId')]).toEqual(['p1', 'b'])

  // Not awaited: the printing needs the faked clock, which moves only in the next line.
  void doPrintData('T 文件柜 P0201\r\nPRINT\r\n')
  await seconds(10)
  // The printer is switched off and on again.
  printer.dispatchEvent(new Event('gattserverdisconnected'))
  void doPrintData('PRINT\r\n')
  await seconds(10)
  expect(printer.printed).toBe('T 文件柜 P0201\r\nPRINT\r\nPRINT\r\n')
  // Both labels announce a start, the second because the lost connection has to be made again.
  expect(told.mock.calls).toEqual([['开始打印'], ['开始打印']])
})

test('a user who chooses nothing ends the search', async () => {
  // Browsers reject with NotFoundError when the user closes the chooser, and the search has to
  // report that as a cancellation and not fail.
  requestDevice.mockRejectedValue(new DOMException('User cancelled', 'NotFoundError'))
  const { ended } = search()
  await seconds(0.1)
  expect(await ended).toBe('cancelled')
})

test('a browser without Bluetooth says so when a label is to be printed', async () => {
  vi.stubGlobal('navigator', {})
  // Can be awaited without moving the clock, since it gives up before any waiting. Choosing a
  // printer would not help here, so that page stays closed.
  await doPrintData('PRINT\r\n')
  expect(failed).toHaveBeenCalledWith('此浏览器不能连接蓝牙打印机')
  expect(choosePrinter).not.toHaveBeenCalled()
})
