/*
 * Plays a Bluetooth adapter with a single printer, so that printing can be tried without hardware.
 * The adapter has to be opened first, then the printer connected, before services can be read or
 * bytes written. `step` enforces this order, adds a short delay and throws the failure chosen in
 * the settings. What is written gathers in `printed`.
 */
import { ref } from 'vue'
import type { Bluetooth } from '../../types'
import { played, type Printer } from './settings'

const wait = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds))
const lost = new Set<(deviceId: string) => void>()
let isOpen = false
let connected = ''

/** All bytes that the printer got, as the text that it would print. */
export const printed = ref('')

async function step(name: Printer['failingStep'], deviceId = ''): Promise<void> {
  await wait(60)
  // Read after the wait, so a change in the panel during those 60 milliseconds already counts.
  const { failingStep, isOn } = played.printer
  if (failingStep === name) throw new Error(`Bluetooth: ${name} failed`)
  // Opening skips the checks below, since the adapter is still closed then.
  if (name === 'open') return
  if (!isOpen) throw new Error('Bluetooth: the adapter is closed')
  // A printer that is switched off looks the same as an unknown one. Discovery passes no device
  // and so isn't checked here.
  if (deviceId && (!isOn || deviceId !== played.printer.deviceId))
    throw new Error('Bluetooth: no such device')
  // Connecting is exempt, as it is the step that sets `connected`.
  if (deviceId && name !== 'connect' && connected !== deviceId) throw new Error('Bluetooth: not connected')
}

/** The test panel switches the printer off. */
export function loseConnection(): void {
  const deviceId = connected
  // Cleared before the handlers run, so they find the connection already gone.
  connected = ''
  if (deviceId) for (const handler of lost) handler(deviceId)
}

/** One printer, whose name, services and failures the test panel sets. */
export const playedPrinter: Bluetooth = {
  isAvailable: () => true,
  async open() {
    await step('open')
    isOpen = true
  },
  async close() {
    isOpen = false
    connected = ''
  },
  isOpen: async () => isOpen,
  async discover(found) {
    await step('discover')
    const { deviceId, name, isOn } = played.printer
    // Whether the printer is on is settled when the search starts; if it is off, nothing is found.
    // Stopping within 600 milliseconds keeps `found` from being called.
    const timer = setTimeout(() => isOn && found({ deviceId, name }), 600)
    return () => clearTimeout(timer)
  },
  async connect(deviceId) {
    await step('connect', deviceId)
    connected = deviceId
  },
  async disconnect(deviceId) {
    // Handlers for a lost connection aren't told of a disconnect that the app asked for itself.
    if (connected === deviceId) connected = ''
  },
  onLost(handler) {
    lost.add(handler)
    return () => lost.delete(handler)
  },
  async services(deviceId) {
    await step('services', deviceId)
    return played.printer.services.map(({ uuid }) => uuid)
  },
  async characteristics(deviceId, service) {
    await step('characteristics', deviceId)
    const found = played.printer.services.find(({ uuid }) => uuid === service)
    // An unknown service gives an empty list. The entries are copies, so adding to them or
    // replacing a field leaves the settings alone.
    return (found?.characteristics ?? []).map((each) => ({ ...each }))
  },
  async write(deviceId, _service, _characteristic, bytes) {
    await step('write', deviceId)
    printed.value += new TextDecoder('gbk').decode(bytes)
  },
}
