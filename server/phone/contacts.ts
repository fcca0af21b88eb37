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

/** The first character of each initial, in the order of their sounds. No sound begins with I, U or V. */
const firstOf = Object.entries({
  ...{
    A: '吖',
    B: '八',
    C: '嚓',
    D: '咑',
    E: '妸',
    F: '发',
    G: '旮',
    H: '哈',
    J: '丌',
    K: '咔',
    L: '垃',
    M: '妈',
  },
  ...{ N: '拏', O: '噢', P: '妑', Q: '七', R: '呥', S: '仨', T: '他', W: '穵', X: '夕', Y: '丫', Z: '帀' },
})

/** As surnames these sound unlike the word. */
const surnames: Record<string, string> = {
  曾: 'Z',
  查: 'Z',
  翟: 'Z',
  单: 'S',
  仇: 'Q',
  覃: 'Q',
  解: 'X',
  区: 'O',
}

/** The letter under which a phone book has a name. */
export function initialOf(name: string): string {
  const first = name.trim().charAt(0)
  if (/[a-z]/i.test(first)) return first.toUpperCase()
  if (!/\p{Script=Han}/u.test(first)) return others
  if (Object.hasOwn(surnames, first)) return surnames[first] ?? others
  return firstOf.filter(([, character]) => inOrder.compare(character, first) <= 0).at(-1)?.[0] ?? others
}
