import * as browser from '@common/browser-user'
import { store } from './store'

const ownerKey = 'zolva_keptfor'

/** From now on the browser keeps things for this user. What it kept for somebody else goes. */
export function keepFor(user: string): void {
  const owner = store.get(ownerKey)
  if (owner && owner !== user) forgetKept()
  browser.forgetOldFilters(localStorage)
  store.set(ownerKey, user)
}

const forgetKept = () => browser.forgetKept(localStorage, sessionStorage)

/** For a sign-out. */
export function forgetUser(): void {
  forgetKept()
  browser.forgetPhoneUser(localStorage)
}
