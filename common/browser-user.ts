/**
 * Where a browser keeps who is signed in. The web client and the phone app's browser build go by the same keys: one
 * browser has one user.
 */
export const userKeys = { user: 'username', date: 'date', session: 'info' } as const

/**
 * What is kept for one user: filters with what was searched for, the function menu and the place in it, steps of pages
 * with what they were opened with, and opinions on approval tasks, whose keys have an "&".
 */
const ofUser = /^(my)?advfilter_|^(menuid|mobilemenu|sys_navmenucode)$|^innerPage_|&/

interface KeyValues {
  removeItem(key: string): void
}

/** The phone app remembers its user too, beside what waits to be sent. */
const ofPhone = ['usercode', 'password', 'dentity'].map((key) => `phone.secure.${key}`)

/** For a sign-out: nobody gets in again without a password. */
export function forgetPhoneUser(store: KeyValues): void {
  for (const key of ofPhone) store.removeItem(key)
}

export function forgetKept(...stores: KeyValues[]): void {
  for (const store of stores)
    for (const key of Object.keys(store)) if (ofUser.test(key)) store.removeItem(key)
}
