import { decode, encode } from '@/lib/encoding'
import { store } from '@/lib/store'

/** Failed sign-ins of this browser; they are counted across page loads until one succeeds. */
const key = 'syslogin_countflag'
const limit = 2

function count(): number {
  return Number(decode(store.get(key))) || 0
}

export function hasManyFailures(): boolean {
  return count() > limit
}

export function countFailure(): void {
  store.set(key, encode(count() + 1))
}

export function forgetFailures(): void {
  store.set(key, encode(0))
}
