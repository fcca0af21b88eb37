import type { Db } from './database'
import { networkOf } from './network'
import type { CallContext } from './operation'

/** The name of a browser in which somebody has signed in. */
export const browserCookie = 'zolva_browser'

/** An address never looks like one. */
export const isBrowserName = (name: string): boolean => /^[\da-f]{48}$/.test(name)

export type Visit = Pick<CallContext, 'ip' | 'cookie'>

/**
 * Whom a request counts for that has no session: the browser, if somebody has signed in there before, else the address. So
 * strangers in the same building neither lock its people out nor keep them waiting. With a person, only theirs count.
 */
export function placeOf(db: Db, { ip, cookie }: Visit, person?: string): string {
  const name = cookie(browserCookie)
  const sql = 'select 1 from sign_in_places where address = ? and person = coalesce(?, person)'
  return isBrowserName(name) && db.one(sql, name, person ?? null) ? name : networkOf(ip)
}
