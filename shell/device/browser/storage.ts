import type { Device, Storage } from '../types'

/** The web client may lie under the same origin and uses some of the same names. */
const under = (prefix: string): Storage => ({
  get: (key) => localStorage.getItem(prefix + key) ?? '',
  set: (key, value) => localStorage.setItem(prefix + key, value),
  remove: (key) => localStorage.removeItem(prefix + key),
})

/** A browser has no safer place for passwords. */
export const storage: Device['storage'] = {
  ...under('phone.'),
  secure: under('phone.secure.'),
  onChange(handler) {
    // The browser tells the other tabs alone.
    addEventListener('storage', handler)
    return () => removeEventListener('storage', handler)
  },
}
