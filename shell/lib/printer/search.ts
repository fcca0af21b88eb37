import { device, type BluetoothDevice } from '@shell/device'
import { events } from '@shell/lib/events'
import { store } from '@shell/lib/storage'
import {
  closeAdapter,
  connectDevice,
  openAdapter,
  PrinterError,
  printerServices,
  step,
  type PrinterIds,
} from './steps'

const searchTime = 5000

export interface SearchReport {
  log(entry: string): void
  /** What is known of a device so far; ids that aren't known yet are empty. */
  found(ids: PrinterIds): void
}

export interface Search {
  /** Rejects when Bluetooth is off. */
  ended: Promise<'found' | 'nothing' | 'cancelled'>
  stop(): void
}

/** Looks around for five seconds, once the user has chosen a device where they are asked to, and stores the printer that answered last for all pages. */
export function startSearch({ log, found }: SearchReport): Search {
  const { bluetooth } = device
  const control = new AbortController()
  const { signal } = control
  const tried = new Set<string>()
  let isFound = false
  let closed: Promise<void> | undefined

  /** Calls off whatever a device hasn't answered yet. */
  function stop(): void {
    if (signal.aborted) return
    control.abort()
    closed = closeAdapter()
  }

  async function search(): Search['ended'] {
    log('打开适配器')
    await openAdapter(signal)
    log('适配器打开成功')
    if (!(await step('connect', signal, () => bluetooth.isOpen()))) throw new PrinterError('connect')
    const discovery = bluetooth.discover((each) => void tryDevice(each), printerServices)
    const isCancelled = await step('connect', signal, () => discovery, true).then(
      (stopDiscovery) => !stopDiscovery,
      () => false,
    )
    const stopWaiting = device.clock.after(isCancelled ? 0 : searchTime, stop)
    if (!signal.aborted) await new Promise((done) => signal.addEventListener('abort', done))
    stopWaiting()
    discovery.then(
      (stopDiscovery) => stopDiscovery?.(),
      () => undefined,
    )
    await closed
    log('关闭适配器成功')
    return isFound ? 'found' : isCancelled ? 'cancelled' : 'nothing'
  }

  async function tryDevice({ deviceId, name }: BluetoothDevice): Promise<void> {
    // Devices report themselves again and again.
    if (signal.aborted || !name?.includes('HM') || tried.has(deviceId)) return
    tried.add(deviceId)
    log(`发现设备${deviceId}`)
    found({ deviceId, serviceId: '', wirteId: '' })
    try {
      const ids = await connectDevice(deviceId, signal, (known) => {
        log(`发现服务${known.serviceId}`)
        found(known)
      })
      isFound = true
      found(ids)
      log('搜索完成,成功添加打印机')
      keep(ids)
    } catch (error) {
      const failed = error instanceof PrinterError ? error.step : ''
      if (!signal.aborted && (failed === 'services' || failed === 'noService')) log('未发现打印服务')
    }
    // The adapter stays open for the other devices. A search that was called off has closed it, and whoever printed
    // since then keeps the connection.
    if (!signal.aborted) bluetooth.disconnect(deviceId).catch(() => undefined)
  }

  return { ended: search(), stop }
}

function keep({ deviceId, serviceId, wirteId }: PrinterIds): void {
  store('deviceId', deviceId)
  store('serviceid', serviceId)
  store('wirteId', wirteId)
  events.emit('printinfoset', '1')
}
