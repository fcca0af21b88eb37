import { domainToASCII, domainToUnicode } from 'node:url'
import { say, typed } from '../../common/sentence'
import { codeOfTyped, colleagues } from '../company/colleagues'
import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'

type Person = Pick<User, 'code' | 'name'>

export const longestAddress = 254

/** What stands between addresses and never in them. Invisible signs come along with copied texts. */
const separators = String.raw`\s\p{C},;:<>()[\]"\\`
const words = new RegExp(`[^${separators}]+`, 'gu')
const address = new RegExp(`^[^${separators}@]+@[^${separators}@]+$`, 'u')

/** Whether a text is one mail address and nothing else. */
export const isAddress = (text: string): boolean => text.length <= longestAddress && address.test(text)

/**
 * An address in its one spelling. People also write it in letters as wide as Chinese ones, and domains with a dot at the
 * end.
 */
export function readAddress(text: string): string | undefined {
  const usual = text.normalize('NFKC')
  if (!isAddress(usual)) return undefined
  const [name = '', domain = ''] = usual.split('@')
  const plain = domainToUnicode(domainToASCII(domain.replace(/\.$/, '')))
  return plain && `${name}@${plain}`
}

export interface Recipient {
  name: string
  address: string
}

/** Whom entries mean that are joined by ",". An entry with a wrong address means nobody. */
export const recipientsIn = (entries: string): Recipient[] => entries.split(',').flatMap(recipientsOf)

export const addressesIn = (entries: string): string[] => recipientsIn(entries).map(({ address }) => address)

/** In "安 <an@firma.cn>" the name may look like an address, too. */
function recipientsOf(entry: string): Recipient[] {
  const [, name = '', inBrackets] = /^([^<>]*)<([^<>]*)>\s*$/.exec(entry) ?? []
  const texts =
    inBrackets === undefined
      ? (/[<>]/.test(entry) ? [] : (entry.match(words) ?? [])).filter((word) => /[@＠]/.test(word))
      : [inBrackets.trim()]
  const addresses = texts.map(readAddress)
  if (!addresses.every((each) => each !== undefined)) return []
  return addresses.map((each) => ({ name: name.replace(/["\s]+/g, ' ').trim(), address: each }))
}

/** The users that a text such as "[sunyue]孙悦,[lina]李娜娜" names. */
export function usersIn(db: Db, text: string): Person[] {
  return text
    .split(/,(?=\s*\[)/)
    .filter((entry) => entry.trim())
    .map((entry) => {
      const [, code = ''] = /^\s*\[([^\]]*)\]/.exec(entry) ?? []
      const person = db.one<Person>(
        `select code, name from ${colleagues} where code = ?`,
        codeOfTyped(db, code.trim()),
      )
      return person ?? refuse(say`找不到收件人 ${typed(entry.trim().slice(0, 100))}`)
    })
}
