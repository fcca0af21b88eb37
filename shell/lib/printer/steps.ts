import { device, type Characteristic } from '@shell/device'

export const noBluetooth = '此浏览器不能连接蓝牙打印机'

/** What can go wrong on the way to a printed label, and what the user reads of it. */
const failures = {
  connect: '连接失败',
  services: '搜索设备服务失败',
  noService: '没有找到主服务',
  characteristics: '获取特征值失败',
  write: '传输失败',
} as const

export class PrinterError extends Error {
  constructor(readonly step: keyof typeof failures) {
    super(failures[step])
  }
}

/** How a printer is written to. */
export interface PrinterIds {
  deviceId: string
  serviceId: string
  wirteId: string
}

export const printerServices = [
  '0000EEE0-0000-1000-8000-00805F9B34FB',
  '0000FF00-0000-1000-8000-00805F9B34FB',
  '49535343-FE7D-4AE5-8FA9-9FAFD205E455',
]

const filterService = (services: string[]): string =>
  services.find((uuid) => printerServices.some((known) => uuid.toUpperCase().includes(known))) ?? ''

const filterCharacter = (characteristics: Characteristic[]): string =>
  characteristics.find(({ properties }) => properties.write)?.uuid ?? ''

/** Fresh connections answer questions only after a while. */
const settling = 1000
const patience = 15_000

const settle = () => new Promise<void>((done) => device.clock.after(settling, done))

/**
 * One thing that the phone's Bluetooth is to do. It ends in time, unless it waits for the user, and at once when
 * `signal` calls it off.
 */
export function step<Result>(
  name: keyof typeof failures,
  signal: AbortSignal,
  work: () => Promise<Result>,
  isUserAsked = false,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new PrinterError(name))
    if (signal.aborted) return fail()
    const stopWaiting = isUserAsked ? undefined : device.clock.after(patience, fail)
    signal.addEventListener('abort', fail, { once: true })
    work()
      .then(resolve, fail)
      .finally(() => {
        stopWaiting?.()
        signal.removeEventListener('abort', fail)
      })
  })
}

let closing = Promise.resolve()

/** The phone has one adapter. It may be open already, so callers may go on after a failure. */
export async function openAdapter(signal: AbortSignal): Promise<void> {
  await closing
  await step('connect', signal, () => device.bluetooth.open())
}

/** Ends all connections and whatever is under way. */
export function closeAdapter(): Promise<void> {
  closing = step('connect', new AbortController().signal, () => device.bluetooth.close()).catch(
    () => undefined,
  )
  return closing
}

/** Connects to a device and finds out how it prints. `progress` hears of the service before the rest is known. */
export async function connectDevice(
  deviceId: string,
  signal: AbortSignal,
  progress?: (ids: PrinterIds) => void,
): Promise<PrinterIds> {
  const { bluetooth } = device
  if (!deviceId) throw new PrinterError('connect')
  await step('connect', signal, () => bluetooth.connect(deviceId))
  await settle()
  const serviceId = filterService(await step('services', signal, () => bluetooth.services(deviceId)))
  if (!serviceId) throw new PrinterError('noService')
  progress?.({ deviceId, serviceId, wirteId: '' })
  await settle()
  const wirteId = filterCharacter(
    await step('characteristics', signal, () => bluetooth.characteristics(deviceId, serviceId)),
  )
  if (!wirteId) throw new PrinterError('characteristics')
  return { deviceId, serviceId, wirteId }
}
