import { store } from './store'

const ownerKey = 'zolva_keptfor'

/**
 * What the browser keeps for one user: filters with what was searched for, the function menu and the place in it, steps
 * of pages with what they were opened with, and opinions on approval tasks, whose keys have an "&".
 */
const ofUser = /^(my)?advfilter_|^(menuid|mobilemenu|sys_navmenucode)$|^innerPage_|&/

/** From now on the browser keeps things for this user. What it kept for somebody else goes. */
export function keepFor(user: string): void {
  const owner = store.get(ownerKey)
  if (owner && owner !== user) forgetKept()
  store.set(ownerKey, user)
}

/** For a sign-out. */
export function forgetKept(): void {
  for (const storage of [localStorage, sessionStorage]) {
    for (const key of Object.keys(storage)) if (ofUser.test(key)) storage.removeItem(key)
  }
}
