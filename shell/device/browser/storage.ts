import { forgetKept, userKeys } from '@common/browser-user'
import type { Device, Stop, Storage } from '../types'

const read = (key: string): string => localStorage.getItem(key) ?? ''

/** The web client may lie under the same origin and uses some of the same names. */
const under = (prefix: string): Storage => ({
  get: (key) => read(prefix + key),
  set: (key, value) => localStorage.setItem(prefix + key, value),
  remove: (key) => localStorage.removeItem(prefix + key),
})

/** A browser has no safer place for passwords. */
export const storage: Device['storage'] = {
  ...under('phone.'),
  secure: under('phone.secure.'),
  user: {
    // Some sign-outs leave the name for the next sign-in.
    get: () => (read(userKeys.session) && read(userKeys.user)) || '',
    set(code, session, date) {
      localStorage.setItem(userKeys.user, code)
      // A session that the main frame has, too, keeps the date that was chosen there.
      if (read(userKeys.session) !== session) localStorage.setItem(userKeys.date, date)
      // The web client's pages look at the others when this one changes.
      localStorage.setItem(userKeys.session, session)
    },
    forget() {
      forgetKept(localStorage, sessionStorage)
      for (const key of Object.values(userKeys)) localStorage.setItem(key, '')
    },
  },
  onChange(handler) {
    // The browser tells the other tabs alone.
    addEventListener('storage', handler)
    return () => removeEventListener('storage', handler)
  },
  claim: (work) =>
    new Promise((resolve) => {
      // Browsers have locks for safe addresses alone. Elsewhere only this page is heeded.
      if (!navigator.locks) return resolve(claimHere(work))
      void navigator.locks.request(`phone.${work}`, { ifAvailable: true }, (lock) =>
        lock ? new Promise<void>((end) => resolve(end)) : resolve(undefined),
      )
    }),
}

const claimed = new Set<string>()

function claimHere(work: string): Stop | undefined {
  if (claimed.has(work)) return undefined
  claimed.add(work)
  return () => void claimed.delete(work)
}
