import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'

type Person = Pick<User, 'code' | 'name'>

const longestAddress = 254

/** What stands between addresses and never in them. Invisible signs come along with copied texts. */
const separators = String.raw`\s\p{C},;:<>()[\]"\\`
const words = new RegExp(`[^${separators}]+`, 'gu')
const address = new RegExp(`^[^${separators}@]+@[^${separators}@]+$`, 'u')

/** Whether a text is one mail address and nothing else. */
export const isAddress = (text: string): boolean => text.length <= longestAddress && address.test(text)

/** The mail addresses of entries that are joined by ",". An entry with a wrong one gives none. */
export const addressesIn = (entries: string): string[] => entries.split(',').flatMap(addressesOf)

/** In "安 <an@firma.cn>" the name may look like an address, too. */
function addressesOf(entry: string): string[] {
  const [plain = '', ...bracketed] = entry.split('<')
  const addresses = bracketed.length
    ? bracketed.map((text) => text.replace(/>.*/s, '').trim())
    : (plain.match(words) ?? []).filter((word) => word.includes('@'))
  return addresses.every(isAddress) ? addresses : []
}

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
