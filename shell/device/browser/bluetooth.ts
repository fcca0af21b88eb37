/*
 * Offers the browser's Bluetooth through ids, so that callers never hold its objects. A device
 * enters `devices` when the user chooses it or the browser remembers it, and the other methods
 * find it there. `characteristics` has to run before `write`, which uses what it stored.
 */
import type { Bluetooth } from '../types'

const devices = new Map<string, BluetoothDevice>()
/**
 * Holds only what `connect` connected. The early attempt in `discover` doesn't count, so its loss
 * is not reported.
 */
const connected = new Set<string>()
const characteristics = new Map<string, BluetoothRemoteGATTCharacteristic>()
const lost = new Set<(deviceId: string) => void>()
/**
 * Grows with each `close`, so that a `discover` still waiting for the user can tell it was closed
 * meanwhile.
 */
let closings = 0

function remember(device: BluetoothDevice): void {
  // One listener for each id is enough.
  if (devices.has(device.id)) return
  devices.set(device.id, device)
  device.addEventListener('gattserverdisconnected', () => {
    if (connected.delete(device.id)) for (const handler of lost) handler(device.id)
  })
}

async function serverOf(deviceId: string): Promise<BluetoothRemoteGATTServer> {
  // Some browsers remember what was chosen on earlier visits.
  if (!devices.has(deviceId)) (await navigator.bluetooth.getDevices?.())?.forEach(remember)
  const server = devices.get(deviceId)?.gatt
  if (!server) throw new Error('Bluetooth: no such device')
  return server
}

function disconnect(deviceId: string): void {
  // Comes before the disconnecting, so the event finds nothing to delete and `lost` hears only of
  // losses nobody asked for.
  connected.delete(deviceId)
  devices.get(deviceId)?.gatt?.disconnect()
}

/** The browser's own Bluetooth. Only pages with https have it, and not in every browser. */
export const bluetooth: Bluetooth = {
  isAvailable: () => Boolean(navigator.bluetooth),
  async open() {
    if (!(await bluetooth.isOpen())) throw new Error('Bluetooth is off')
  },
  async close() {
    closings++
    for (const deviceId of devices.keys()) disconnect(deviceId)
  },
  isOpen: () => navigator.bluetooth.getAvailability(),
  /** The user chooses one device in a window of the browser. */
  async discover(found, services) {
    const before = closings
    // The browser accepts UUIDs only in lower case, and later gives access only to services named
    // here.
    const optionalServices = services.map((uuid) => uuid.toLowerCase())
    const device = await navigator.bluetooth
      .requestDevice({ acceptAllDevices: true, optionalServices })
      .catch((error: DOMException) => {
        // The user closed the window without choosing, which is no failure.
        if (error.name !== 'NotFoundError') throw error
      })
    if (!device || closings !== before) return undefined
    remember(device)
    // Browsers take seconds to connect, and whoever looks for devices has only a few. `connect` tells of failures.
    await device.gatt?.connect().catch(() => undefined)
    found({ deviceId: device.id, name: device.name ?? '' })
    // The search ended with the choice, so there is nothing to stop.
    return () => undefined
  },
  async connect(deviceId) {
    await (await serverOf(deviceId)).connect()
    connected.add(deviceId)
  },
  async disconnect(deviceId) {
    disconnect(deviceId)
  },
  onLost(handler) {
    lost.add(handler)
    return () => lost.delete(handler)
  },
  async services(deviceId) {
    const services = await (await serverOf(deviceId)).getPrimaryServices().catch((error: DOMException) => {
      // The browser reports a device without permitted services as an error.
      if (error.name === 'NotFoundError') return []
      throw error
    })
    return services.map(({ uuid }) => uuid)
  },
  async characteristics(deviceId, service) {
    const found = await (await (await serverOf(deviceId)).getPrimaryService(service)).getCharacteristics()
    return found.map((each) => {
      // `write` must spell all three parts as they were here.
      characteristics.set([deviceId, service, each.uuid].join(), each)
      const { read, write, writeWithoutResponse, notify } = each.properties
      return { uuid: each.uuid, properties: { read, write, writeNoResponse: writeWithoutResponse, notify } }
    })
  },
  async write(deviceId, service, characteristic, bytes) {
    const known = characteristics.get([deviceId, service, characteristic].join())
    if (!known) throw new Error('Bluetooth: no such characteristic')
    await known.writeValueWithResponse(bytes as Uint8Array<ArrayBuffer>)
  },
}
