/*
 * Checks which rows the lists' filters and searches find. First come hand-picked questions with
 * known answers, then random ones: rows are made up from the fields of each list, the test works
 * out for itself what their cells show, and the server must find just the rows whose texts hold a
 * piece of it. Both parts run on one database, so rows from earlier tests are still there and
 * count in later ones.
 */
import { afterAll, expect, it } from 'vitest'
import { codesIn, knownCodes } from '../../common/values-in'
import { companyOf } from '../company/company'
import { flagChoices, type ModelField } from '../company/model'
import type { SqlValue } from '../core/database'
import { withEntries } from '../form-words/field-inputs'
import { startOddServer } from '../testing'

const server = startOddServer()
const { db, cipher } = server
const reader = server.signIn('ada')
afterAll(server.stop)

interface Answer {
  bsuc: boolean
  msg: string
  data: { keyid: string }[]
}

/**
 * Keys come back sorted, so the tests compare which rows are found and not their order. The limit
 * lies well above the number of rows that the tests write, as a second page would go unseen.
 */
async function found(typeid: string, asked: Record<string, string>): Promise<string[]> {
  const answer = await server.ask('sysrun_getvolistdata', { typeid, limit: '1000', ...asked }, reader)
  const { bsuc, msg, data } = answer.json<Answer>()
  expect(bsuc, msg).toBe(true)
  return data.map(({ keyid }) => keyid).sort()
}

/** What a filter input sends. */
const typed = (name: string, value: string) => ({
  filtervalues: JSON.stringify({ [name]: { value, meaning: { kind: 'text' } } }),
})
const chosen = (name: string, value: string) => ({
  filtervalues: JSON.stringify({ [name]: { value, meaning: { kind: 'any', values: [value] } } }),
})
const where = (condition: string) => ({ lockwhere: cipher.encode(condition) })

it('takes typed texts for what people read', async () => {
  // One letter for each key lets answers read as "ab". 37.9 * 3 comes out a hair below 113.7, and
  // a choice of 113.7 must find it all the same; 1137.3 and 11371.3 begin with the same digits.
  db.script(`
    delete from vo_trip; delete from vo_guide;
    insert into vo_trip (keyid, cno, name, ctypecode, "limit", "left", paid) values
      ('a', 'a', 'Ärger', '1', 1137.3, '2026-01-10 08:05:00', 1), ('b', 'b', 'ТЕСТ *', '11', 11371.3, '', 0),
      ('c', 'c', 'Тест', '2', 37.9 * 3, '', 0);
    insert into vo_guide (keyid, cno, langs, name) values
      ('d', 'd', '10,1', 'red,blue'), ('e', 'e', '10,11', '[["c"],["a","b"]]'),
      ('f', 'f', '', 'sky,sand,sea')`)
  // Where a name covers a code, people see the name alone: "trouble" finds the row and "ärger"
  // does not.
  const own = { name: { choices: [{ code: 'Ärger', name: 'Trouble' }] } }
  const colours = { name: { choices: [{ code: 'red', name: 'Rouge' }] } }
  const firms = Object.fromEntries(Array.from({ length: 99 }, (_, at) => [`Firm,${at}`, 'Firm']))
  // One code holds a comma and another is its beginning. "sky,sand,sea" must be taken for "sky"
  // and "sand,sea", so a choice of "sand" finds nothing.
  const names = { 'sand,sea': 'Beach', sand: 'Desert', sky: 'Air', ...firms }
  const places = { name: { choices: Object.entries(names).map(([code, name]) => ({ code, name })) } }
  const levels = { limit: { choices: [{ code: '113.7', name: 'Level 2' }] } }
  // Each entry gives the list, what is asked, and the keys that must come. 11371.3 reads
  // 11,371.30, so "1,137" finds a alone, while "1137" finds a and b.
  for (const [list, asked, rows] of [
    ['trip', where("limit like '%1,137.30%' and limit = '1,137.30'"), 'a'],
    ['trip', where("limit like '%137.30%' or limit like '%1,137%'"), 'a'],
    ['trip', where("limit like '%1137%'"), 'ab'],
    ['trip', where("name like 'тест%' or name like '%ärg%'"), 'abc'],
    ['trip', where("name like 'тест *'"), 'b'],
    // Designers write codes.
    ['trip', where("ctypecode like '1%'"), 'ab'],
    ['guide', where("langs like '%1%'"), 'd'],
    ['trip', typed('left', '2026/01/10 00:00:00'), 'a'],
    ['trip', typed('limit', ' 1,137.30 '), 'a'],
    ['trip', chosen('limit', '113.7'), 'c'],
    ['guide', { ...chosen('name', 'red'), columnwords: JSON.stringify(colours) }, 'd'],
    ['guide', chosen('name', 'red'), ''],
    ['guide', { ...chosen('name', 'sand,sea'), columnwords: JSON.stringify(places) }, 'f'],
    ['guide', { ...chosen('name', 'sand'), columnwords: JSON.stringify(places) }, ''],
    ['guide', { filterval: 'air、beach', columnwords: JSON.stringify(places) }, 'f'],
    ['guide', { filterval: 'desert', columnwords: JSON.stringify(places) }, ''],
    ['guide', chosen('name', '["a","b"]'), 'e'],
    ['trip', typed('ctypecode', 'überl'), 'b'],
    ['trip', typed('ctypecode', '1'), 'a'],
    ['guide', typed('langs', '1'), 'd'],
    ['trip', typed('paid', '是'), 'a'],
    ['trip', typed('paid', '0'), 'bc'],
    ['trip', { ...typed('limit', 'level'), columnwords: JSON.stringify(levels) }, 'c'],
    ['trip', { filterval: '2026/1/10 8' }, 'a'],
    ['trip', { filterval: '2026-1' }, 'a'],
    ['guide', { filterval: 'Français、Deutsch, Pl' }, 'd'],
    ['guide', { filterval: 'français, “ça' }, 'e'],
    ['trip', { filterval: 'trouble', columnwords: JSON.stringify(own) }, 'a'],
    ['trip', { filterval: 'ärger', columnwords: JSON.stringify(own) }, ''],
  ] as const)
    expect((await found(`${list}_list`, asked)).join(''), JSON.stringify(asked)).toBe(rows)
})

it('takes no more from a caller than the names of columns and choices', async () => {
  // The words try to rename the field to `zolva_maker`, which must not turn up in the reply.
  const asked = { typeid: 'trip_list', columnwords: JSON.stringify({ name: { name: 'zolva_maker' } }) }
  const answer = await server.ask('sysrun_getvolistdata', asked, reader)
  expect(answer.json<Answer>().data[0]).not.toHaveProperty('zolva_maker')
})

/** The same numbers in each run. */
let seed = 7
/**
 * Gives 0 to `most`, both included. The products stay below 2 ** 53 and so are exact. Every call
 * moves the shared seed: one call more changes what follows, and the guides' rows depend on the
 * trips' run before them.
 */
const upTo = (most: number): number => {
  seed = (seed * 48271) % 2147483647
  return seed % (most + 1)
}
const oneOf = <One>(some: readonly One[]): One => some[upTo(some.length - 1)] as One

/**
 * Letters whose large and small forms are tricky, wildcards of `like` and `glob`, both kinds of
 * apostrophe, commas, a backslash and bare digits.
 */
const words = [
  'Ärger',
  'ТЕСТ',
  'тесто',
  'ΟΔΟΣ',
  'οδος',
  'Straße',
  'Łódź',
  '50%_[a]*?',
  "O'Neil, Bo",
  'O’Neil',
  '上海',
  'a\\b',
  '11',
  'X-1,1',
]

/**
 * What the test holds for equal: "ΟΔΟΣ" and "οδος" both become "οδοσ", and a curly apostrophe
 * becomes the straight one.
 */
const fold = (text: string) => text.toLowerCase().replaceAll('ς', 'σ').replaceAll('’', "'")

/** As records may hold it. */
function randomValue({ type, choices, precision = 0 }: ModelField): SqlValue {
  // Months run from 01 to 09 and days from 10 to 19, so each date exists.
  const day = `202${upTo(9)}-0${upTo(8) + 1}-1${upTo(9)}`
  if (choices) {
    const codes = [...choices.map(({ code }) => code), 'gone', '']
    // About one time in four, two codes are drawn and joined; doubles and blanks drop out, so one
    // or none may be left.
    return upTo(3) ? oneOf(codes) : [...new Set([oneOf(codes), oneOf(codes)])].filter(Boolean).join()
  }
  switch (type) {
    case 'flag':
      return upTo(1)
    case 'integer':
    case 'number':
      // Has no more decimals than the field's precision, so that showing it rounds nothing away.
      return upTo(5) ? (upTo(4_000_000) - 1_000_000) / 10 ** upTo(precision) : null
    case 'date':
      return oneOf(['', day])
    case 'datetime':
      return oneOf(['', `${day} 0${upTo(9)}:1${upTo(9)}:00`])
    default:
      return `${oneOf(words)} ${oneOf(words)}`
  }
}

/** What a cell shows, and the other ways in which people write that. */
function shownTexts(
  { type, precision = 0, isSeveral, choices = type === 'flag' ? flagChoices : [] }: ModelField,
  value: SqlValue,
): string[] {
  if (value === null) return []
  const nameOf = (code: string) => choices.find((choice) => choice.code === code)?.name
  if (choices.length) {
    const codes = codesIn(String(value), knownCodes(choices.map(({ code }) => code)), isSeveral)
    return [codes.map((code) => nameOf(code) ?? code).join()]
  }
  if (typeof value === 'number') {
    const digits = { minimumFractionDigits: precision, maximumFractionDigits: precision }
    return [true, false].map((useGrouping) => value.toLocaleString('en-US', { ...digits, useGrouping }))
  }
  return type === 'date' || type === 'datetime' ? [value, value.replaceAll('-', '/')] : [value]
}

it.each(['trip', 'guide'])(
  'finds what the cells of a %s show or other texts of it would, and nothing else',
  async (code) => {
    const list = companyOf(db).lists.get(`${code}_list`)
    const source = list && withEntries(db, list)
    const fields = [...(source?.fields.values() ?? [])].filter(({ name }) => name !== 'keyid')
    for (let row = 0; row < 60; row++) {
      const values = fields.map((field) => (field.name === source?.key ? `N-${row}` : randomValue(field)))
      const names = fields.map(({ name }) => `"${name}"`).join()
      db.run(
        `insert into vo_${code} (keyid, ${names}) values (${'?, '.repeat(fields.length)} ?)`,
        `row-${row}`,
        ...values,
      )
    }
    const rows = db.all(`select * from vo_${code}`)

    for (let search = 0; search < 150; search++) {
      const shown = fields.filter(() => upTo(2))
      // Texts and lists are looked through even when no column shows them; numbers, dates and
      // flags count where they are shown.
      const seen = fields.filter((field) => shown.includes(field) || /^(text|list)$/.test(field.type))
      const textsOf = (row: (typeof rows)[number]) =>
        seen.flatMap((field) => shownTexts(field, row[field.name] ?? null))
      const whole = oneOf(textsOf(oneOf(rows)))
      // An empty text makes this NaN; the slice is then empty too, and the search is passed over
      // below.
      const start = upTo(whole.length - 1)
      const part = whole.slice(start, start + 1 + upTo(8)).trim()
      if (!part) continue
      // Forms that change the length are left out: "ß" becomes "SS" in large letters, which `fold`
      // would not match.
      const filterval = oneOf(
        [part, part.toUpperCase(), part.toLowerCase()].filter((one) => one.length === part.length),
      )
      const wanted = rows.filter((row) => textsOf(row).some((text) => fold(text).includes(fold(part))))
      expect(
        await found(`${code}_list`, {
          filterval,
          selfields: shown.map(({ name }) => name).join() || source?.key || '',
        }),
        `“${filterval}” in ${seen.map(({ name }) => name).join()}`,
      ).toEqual(wanted.map(({ keyid }) => String(keyid)).sort())
    }
  },
)
