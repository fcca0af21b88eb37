import { device } from '@shell/device'

/** Everything that the app keeps between its pages and starts. All values are text; an unwritten one is empty. */
export type StorageKey =
  | 'hosturl'
  | 'environment'
  | 'horiziontal'
  | 'scanaction'
  | 'scanlabel'
  | 'devtype'
  | 'opentype'
  | 'zolva_lang'
  | 'zolva_langver'
  | 'zolva_langdata'
  | 'remember'
  | 'usercode'
  | 'password'
  | 'dentity'
  | 'session'
  /** Who has signed out, encoded, until the server has heard of it. */
  | 'signedout'
  | 'clockahead'
  | 'islogin'
  | 'logininfo'
  | 'ios'
  | 'zolva_forms'
  | 'zolvarefresh'
  | 'zolvarefresh2'
  | 'zolvarefresh3'
  | 'clickcount'
  | 'submenudata'
  | 'submenutitle'
  | 'deviceId'
  | 'wirteId'
  | 'serviceid'

const secret: StorageKey[] = ['usercode', 'password', 'dentity']
const place = (key: StorageKey) => (secret.includes(key) ? device.storage.secure : device.storage)
/** What ends with this page of the app. */
const passing = new Map<StorageKey, string>()

export const stored = (key: StorageKey): string => passing.get(key) ?? place(key).get(key)

/** A value that is kept as JSON. One that is missing or can't be read is empty. */
export function storedJson<Value extends object>(key: StorageKey, empty: Value): Value {
  try {
    return (JSON.parse(stored(key) || 'null') as Value | null) ?? empty
  } catch {
    return empty
  }
}

export function store(key: StorageKey, value: string | number): void {
  try {
    place(key).set(key, String(value))
    passing.delete(key)
  } catch {
    // Nothing more has room there.
    storeForNow(key, String(value))
  }
}

/** Nothing of the value stays on the phone when the app ends. */
export function storeForNow(key: StorageKey, value: string): void {
  forget(key)
  passing.set(key, value)
}

export function forget(...keys: StorageKey[]): void {
  for (const key of keys) {
    passing.delete(key)
    place(key).remove(key)
  }
}

export const forgetPassing = (): void => passing.clear()
