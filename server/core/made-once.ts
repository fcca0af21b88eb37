import { text, type CallContext, type ValuesOf } from './operation'
import { storeRow } from './rows'

/** For operations that make something: the page names it before it is there, and counts its tries. */
export const making = { newid: text, attempt: text }

const keptDays = 30

/**
 * Makes something once. A second try, also one with other content, gets the key of what the first has made and puts its
 * own in that place. Callers who name nothing get something new each time.
 */
export function madeOnce(
  { newid, attempt }: ValuesOf<typeof making>,
  { db, user, now }: Pick<CallContext, 'db' | 'user' | 'now'>,
  make: (made?: string) => string,
): string {
  if (!newid) return make()
  return db.transaction(() => {
    const earlier = db.one<{ attempt: number; key: string }>(
      'select attempt, key from made where person = ? and name = ?',
      user.code,
      newid,
    )
    // A try that was held up on its way must not undo a later one.
    if (earlier && earlier.attempt >= Number(attempt)) return earlier.key
    const key = make(earlier?.key)
    db.run('delete from made where made < ?', new Date(now.getTime() - keptDays * 86_400_000).toISOString())
    const entry = { attempt: Number(attempt) || 0, key, made: now.toISOString() }
    storeRow(db, 'made', { person: user.code, name: newid }, entry)
    return key
  })
}
