import * as browser from '@common/browser-user'
import { store } from './store'

const ownerKey = 'zolva_keptfor'

/** From now on the browser keeps things for this user. What it kept for somebody else goes. */
export function keepFor(user: string): void {
  const owner = store.get(ownerKey)
  if (owner && owner !== user) forgetKept()
  store.set(ownerKey, user)
}

/** For a sign-out. */
export const forgetKept = (): void => browser.forgetKept(localStorage, sessionStorage)
