import { reactive, watch } from 'vue'
import type { Characteristic, Position } from '../../types'
import { phone } from '../phone'

/** What the test panel sets. It outlives a reload, and has no effect outside the test mode. */
export interface Played {
  /** Milliseconds that the app's clock is ahead. */
  clockOffset: number
  isOffline: boolean
  brand: string
  model: string
  system: string
  /** Without it the browser is asked where it is. */
  position: Position | undefined
  /** The camera and the album give drawn pictures instead of asking for files. */
  hasTestPictures: boolean
  printer: Printer
}

export interface Printer {
  isOn: boolean
  deviceId: string
  name: string
  services: { uuid: string; characteristics: Characteristic[] }[]
  failingStep: '' | 'open' | 'discover' | 'connect' | 'services' | 'characteristics' | 'write'
}

const writable = { read: false, write: true, writeNoResponse: true, notify: false }

const defaults = (): Played => ({
  clockOffset: 0,
  isOffline: false,
  brand: phone.brand,
  model: phone.model,
  system: phone.system,
  position: undefined,
  hasTestPictures: false,
  printer: {
    isOn: true,
    deviceId: '00:11:22:33:44:55',
    name: 'HM-A300',
    services: [
      { uuid: '0000180A-0000-1000-8000-00805F9B34FB', characteristics: [] },
      {
        uuid: '0000FF00-0000-1000-8000-00805F9B34FB',
        characteristics: [{ uuid: '0000FF02-0000-1000-8000-00805F9B34FB', properties: writable }],
      },
    ],
    failingStep: '',
  },
})

const key = 'phone.test'

export const played: Played = reactive({ ...defaults(), ...stored() })
watch(played, () => localStorage.setItem(key, JSON.stringify(played)))

function stored(): Partial<Played> {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '{}') as Partial<Played>
  } catch {
    return {}
  }
}

export function playDefaults(): void {
  Object.assign(played, defaults())
}
