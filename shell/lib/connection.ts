import { ref, watch } from 'vue'
import { device, type Stop } from '@shell/device'
import { stored } from './storage'

/** Whether the server can be reached. Lists that failed load again when it turns true. */
export const isConnected = ref(device.net.isOnline())

/** Ends as soon as the server can be reached. */
export const whenConnected = (): Promise<void> =>
  new Promise((resolve) => {
    if (isConnected.value) resolve()
    else watch(isConnected, () => resolve(), { once: true })
  })

const pause = 3000
let isProbing = false
let stopWaiting: Stop = () => undefined

device.net.onChange((isOnline) => (isOnline ? void probe() : loseConnection()))

/** A request without an answer says so here. */
export function loseConnection(): void {
  isConnected.value = false
  if (!isProbing) wait()
}

function wait(): void {
  isProbing = true
  // The phone may come online while the next try waits, and then asks at once.
  stopWaiting()
  stopWaiting = device.clock.after(pause, () => void probe())
}

/** Any answer will do. */
async function probe(): Promise<void> {
  try {
    await device.net.request('GET', stored('hosturl') + 'zolva/settings.js')
    isConnected.value = true
    isProbing = false
  } catch {
    wait()
  }
}
