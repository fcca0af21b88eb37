import { randomInt } from 'node:crypto'
import { hashPassword } from '../accounts/password-check'
import { newPasswordFault } from '../accounts/password-rule'
import type { Db } from '../core/database'
import { seedDemoCompany, seedMenu, seedTranslations } from './seed'
import { fillStockMoves } from './stock'
import { takeFiles } from './take-files'

/**
 * Fills a new database with the demo company, whose people share one password: the given one, or one made now and
 * returned. Later a given password replaces it for those who have not chosen their own.
 */
export async function prepareCompany(db: Db, givenPassword: string, now: Date): Promise<string | undefined> {
  const isNew = !db.one('select 1 from people limit 1')
  if (!isNew) {
    takeFiles(db)
    seedMenu(db)
    seedTranslations(db)
  }
  const madePassword = isNew && !givenPassword ? makePassword() : undefined
  const password = givenPassword || madePassword
  if (!password) return undefined
  const passwordHash = await hashPassword(password)
  if (isNew) {
    db.transaction(() => {
      seedDemoCompany(db, { passwordHash, now })
      fillStockMoves(db, now)
    })
  } else db.run('update people set password = ? where demo_password = 1', passwordHash)
  return madePassword
}

/** Without letters and digits that look alike, and good enough for nobody to be asked for a better one. */
function makePassword(): string {
  const characters = 'abcdefghijkmnpqrstuvwxyz23456789'
  const password = Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')
  return newPasswordFault(password) ? makePassword() : password
}
