import type { LetterGroup, Person } from '../../common/wire/contact'
import { operation, reply } from '../core/operation'

export const contactOperations = [
  operation('GetContactList', { right: 'user', plain: true, userinfo: true }, (_, { db }) => {
    const people = db
      .all<Person>(
        `select p.code as ccode, p.name as cname, p.mobile as cmobile, p.email as cemail, c.name as ccorpname,
           d.name as cdepname
         from people p join departments d on d.code = p.department join companies c on c.code = d.company
         where p.kind = 'inner'`,
      )
      .sort((one, other) => inOrder.compare(one.cname, other.cname))
    const letters = [...initials, others].map((letter): LetterGroup => ({ letter, data: [] }))
    for (const { cname: name, ccode: code } of people) {
      const initial = initialOf(name)
      letters.find(({ letter }) => letter === initial)?.data.push({ name, code })
    }
    return reply({ result: people, result1: letters.filter(({ data }) => data.length) })
  }),
]

const inOrder = new Intl.Collator('zh-CN-u-co-pinyin')
const initials = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'
const others = '#'

/** Each initial with its first character, in the order of their sounds. No sound begins with I, U or V. */
const firsts = 'A吖B八C嚓D咑E妸F发G旮H哈J丌K咔L垃M妈N拏O噢P妑Q七R呥S仨T他W穵X夕Y丫Z帀'.match(/../g) ?? []

/** As surnames these sound unlike the word. */
const surnames = Object.entries({ Z: '曾查翟', S: '单', Q: '仇覃', X: '解', O: '区' })

/** The letter under which a phone book has a name. */
export function initialOf(name: string): string {
  const first = name.trim().charAt(0)
  if (/[a-z]/i.test(first)) return first.toUpperCase()
  if (!/\p{Script=Han}/u.test(first)) return others
  const [initial] =
    surnames.find(([, characters]) => characters.includes(first)) ??
    firsts.filter(([, character = '']) => inOrder.compare(character, first) <= 0).at(-1) ??
    others
  return initial ?? others
}
