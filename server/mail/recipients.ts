import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'

type Person = Pick<User, 'code' | 'name'>

/** Every mail address that stands in a text. */
export function addressesIn(text: string): string[] {
  return text.match(/[^\s@,;:<>()[\]"\\]+@[^\s@,;:<>()[\]"\\]+/g) ?? []
}

export const isAddress = (text: string) => /^[^\s@,;:<>()[\]"\\]+@[^\s@,;:<>()[\]"\\]+$/.test(text)

/** The users that a text such as "[sunyue]孙悦,[lina]李娜娜" names. */
export function usersIn(db: Db, text: string): Person[] {
  return text
    .split(/,(?=\s*\[)/)
    .filter((entry) => entry.trim())
    .map((entry) => {
      const [, code = ''] = /^\s*\[([^\]]*)\]/.exec(entry) ?? []
      const person = db.one<Person>('select code, name from people where code = ?', code.trim())
      return person ?? refuse(`找不到收件人 ${entry.trim().slice(0, 100)}`)
    })
}
