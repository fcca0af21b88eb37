/**
 * Where a browser keeps who is signed in. The web client and the phone app's browser build go by the same keys: one
 * browser has one user.
 */
export const userKeys = { user: 'username', date: 'date', session: 'info' } as const

/**
 * What is kept for one user: filters with what was searched for, the function menu and the place in it, steps of pages
 * with what they were opened with, forms that were left before a save was answered, and opinions on approval tasks, whose
 * keys have an "&".
 */
const ofUser = /^(my)?advfilter_|^(menuid|mobilemenu|sys_navmenucode)$|^innerPage_|^unanswered_|&/

/** Under which a filter is kept. The names may hold any sign. */
export const keptFilterKey = (...names: string[]): string => `advfilter_${JSON.stringify(names)}`

/** Filters that earlier versions kept for the name of a list, whatever form it stood in. */
const ofNoForm = /^(my)?advfilter_(?!\[")/

interface KeyValues {
  removeItem(key: string): void
}

/** The phone app remembers its user too, beside what waits to be sent. */
const ofPhone = ['usercode', 'password', 'dentity'].map((key) => `phone.secure.${key}`)

/** For a sign-out: nobody gets in again without a password. */
export function forgetPhoneUser(store: KeyValues): void {
  for (const key of ofPhone) store.removeItem(key)
}

export const forgetKept = (...stores: KeyValues[]): void => forget(ofUser, stores)
export const forgetOldFilters = (...stores: KeyValues[]): void => forget(ofNoForm, stores)

function forget(keys: RegExp, stores: readonly KeyValues[]): void {
  for (const store of stores) for (const key of Object.keys(store)) if (keys.test(key)) store.removeItem(key)
}
