import { device } from '@shell/device'
import { gb2312Bytes } from '@shell/lib/gb2312'
import { isIOS } from '@shell/lib/page-helpers'
import { closeAdapter, connectDevice, openAdapter, step, type PrinterIds } from './steps'

/** A page's own connection to a printer. It stays open from one label to the next. */
export interface Printer {
  /** Writes a label after those that wait already, and connects first when there is no connection. */
  print(deviceId: string, label: string): Promise<void>
  /** Nothing can be printed until it has ended. */
  isConnecting(): boolean
  /** Labels that are not written yet fail. */
  close(): void
}

interface Connection {
  deviceId: string
  /** Calls off what is under way. */
  control: AbortController
  stopListening: () => void
  ids: Promise<PrinterIds>
  isReady: boolean
  /** Ends with the last label. */
  turn: Promise<void>
}

const ignore = () => undefined

export function createPrinter(): Printer {
  let connection: Connection | undefined

  function connect(deviceId: string): Connection {
    const control = new AbortController()
    const own: Connection = {
      deviceId,
      control,
      stopListening: device.bluetooth.onLost((lost) => lost === deviceId && end(own)),
      ids: openAdapter(control.signal)
        .catch(ignore)
        .then(() => connectDevice(deviceId, control.signal)),
      isReady: false,
      turn: Promise.resolve(),
    }
    own.ids.then(
      () => (own.isReady = true),
      () => end(own),
    )
    return own
  }

  function end(ended: Connection): void {
    if (ended !== connection) return
    connection = undefined
    ended.control.abort()
    ended.stopListening()
    if (ended.deviceId) device.bluetooth.disconnect(ended.deviceId).catch(ignore)
    void closeAdapter()
  }

  return {
    print(deviceId, label) {
      const own = (connection ??= connect(deviceId))
      own.turn = own.turn.catch(ignore).then(() => write(own, label))
      return own.turn
    },
    isConnecting: () => Boolean(connection && !connection.isReady),
    close: () => connection && end(connection),
  }
}

/** Printers take little at a time, and the next piece only after the one before. */
async function write({ ids, control }: Connection, label: string): Promise<void> {
  const { deviceId, serviceId, wirteId } = await ids
  for (const piece of cutCommand(label))
    await step('write', control.signal, () => device.bluetooth.write(deviceId, serviceId, wirteId, piece))
}

function cutCommand(label: string): Uint8Array[] {
  const size = isIOS() ? 40 : 15
  return Array.from({ length: Math.ceil(label.length / size) }, (_, index) =>
    gb2312Bytes(label.slice(index * size, (index + 1) * size)),
  )
}
