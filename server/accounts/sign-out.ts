import type { Db } from '../core/database'
import { endOtherSessions } from '../core/sessions'
import { endOtherPending } from './pending-sign-ins'

interface Kept {
  session?: string | undefined
  pending?: string | undefined
  /** The browser's WeChat user. */
  visitor?: string | undefined
}

/**
 * Nobody is signed in as this person any more, nor can be without the password: for whoever gets a new one, however that
 * comes. The browser in which they have chosen it may go on.
 */
export function signOutEverywhere(
  db: Db,
  person: string,
  { session, pending, visitor = '' }: Kept = {},
): void {
  endOtherSessions(db, person, session)
  endOtherPending(db, person, pending)
  db.run('delete from wechat_users where person = ? and identity <> ?', person, visitor)
}
