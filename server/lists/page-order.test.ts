/*
 * Fills two servers with the same 3000 made-up trips, reads them back page by page and compares
 * their order with that of a Chinese collator. The second server runs on a copy of the company in
 * which two sources open sorted by name and by size. The trips come from a seeded row of numbers,
 * so a failure can be repeated.
 */
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, it } from 'vitest'
import { companyOf } from '../company/company'
import { companyIn } from '../setup/company-in'
import { fillTable } from '../setup/fill-table'
import { startOddServer, startTestServer } from '../testing'

/** The same company with lists that open by two texts, which records keep in order. */
const folder = mkdtempSync(join(tmpdir(), 'opening-'))
cpSync(fileURLToPath(new URL('../odd-company', import.meta.url)), folder, { recursive: true })
for (const [file, property] of Object.entries({ 'lists/trip_list': 'name', 'refers/trip': 'size' })) {
  const source = { title: 'Trips', model: 'trip', sort: [{ property, direction: 'asc' }] }
  writeFileSync(join(folder, `${file}.json`), JSON.stringify(source))
}

const server = startOddServer()
const opening = startTestServer({}, {}, companyIn(folder))
afterAll(async () => {
  await Promise.all([server.stop(), opening.stop()])
  rmSync(folder, { recursive: true })
})

/** The same numbers in each run. */
let seed = 20_270_131
/**
 * The product stays near 10^14 at most, well below 2^53, so the remainder is exact. upTo(5) gives
 * 0 to 4.
 */
const upTo = (most: number) => (seed = (seed * 48_271) % 2_147_483_647) % most
const oneOf = (letters: string) => [...letters][upTo([...letters].length)] ?? ''

const plain = 'abcxyzABCXYZ0159 -'
const alphabets = [plain, 'äÄéñöüßčžŁ', 'жяЖбЁ', '王李张陈安重上海北京曾', '_.#(', 'あア한ΩΔ']
/**
 * Up to eight letters, perhaps none. The alphabet is asked for anew at each letter, so one word
 * can mix scripts.
 */
const word = (letters: () => string) => Array.from({ length: upTo(9) }, () => oneOf(letters())).join('')
/**
 * About one text in five begins with the same eight letters, so its order is decided behind them.
 * With eight more at most it has 16, which is as far as the page order compares letter by letter.
 */
const anyWord = () =>
  (upTo(5) ? '' : '中国建设银行股份') + word(() => alphabets[upTo(3) && upTo(alphabets.length)] ?? '')

const trips = Array.from({ length: 3000 }, () => ({
  name: anyWord(),
  size: word(() => plain),
  ctypecode: oneOf('19') + oneOf('01'),
  steps: [{ what: anyWord() }],
}))
for (const { db } of [server, opening]) {
  const model = companyOf(db).models.get('trip')
  db.script('delete from vo_trip')
  if (model) fillTable(db, model, trips)
}

type Rows = Record<string, string>[]

async function sortedRows(
  typeid: string,
  property: string,
  direction: string,
  more = {},
  { ask, signIn }: Pick<typeof server, 'ask' | 'signIn'> = server,
): Promise<Rows> {
  const ada = signIn('ada')
  const rows: Rows = []
  // The first pages are those of a reader, the others are longer.
  for (const limit of [70, 180, 1000, 1000, 1000]) {
    // The pages start at 0, 70, 250, 1250 and 2250 and reach to 3250, past the 3000 trips. The
    // first two end within the 500 rows up to which the page order may leave out rows by their
    // letters; the later ones don't.
    const asked = { typeid, start: String(rows.length), limit: String(limit), ...more }
    const sort = JSON.stringify([{ property, direction }])
    const reply = await ask('sysrun_getvolistdata', { ...asked, sort }, ada)
    rows.push(...reply.json<{ data: Rows }>().data)
  }
  return rows
}

const { compare } = new Intl.Collator('zh-CN', { sensitivity: 'base' })
/** Shorter numbers stand in front, as far as they are no codes. */
const withLengths = (text: string) => text.replace(/\d+/g, (digits) => Math.min(digits.length, 4) + digits)

it.each([
  ['trip_list', 'name', 'keyid', server],
  ['trip_list', 'size', 'keyid', server],
  ['step_list', 'what', 'linekey', server],
  ['trip_list', 'name', 'keyid', opening],
  ['trip_list', 'size', 'keyid', opening],
])('sorts %s by %s as people read it, each row on one page', async (list, field, key, { db, ...asked }) => {
  // A text may change after it was first stored.
  db.script("update vo_trip set name = size, size = name where cno like '%7'")
  const rising = await sortedRows(list, field, 'asc', {}, asked)
  // A row that came twice or not at all would make the set smaller. Each trip has one step, so the
  // count holds for the step list too.
  expect(new Set(rising.map((row) => row[key])).size).toBe(trips.length)
  // 9 becomes 19 and 10 becomes 210, so the collator puts 9 before 10.
  const texts = rising.map(({ [field]: text = '' }) => withLengths(text))
  // Neighbours that differ only in case or accents compare as equal and pass.
  const strays = texts.filter((text, at) => at && compare(texts[at - 1] ?? '', text) > 0)
  expect(strays).toEqual([])
  // The exact reverse is possible because rows with equal texts are told apart by a last column,
  // which follows the same direction.
  expect(await sortedRows(list, field, 'desc', {}, asked)).toEqual(rising.reverse())
})

it('sorts choices by the names that the list shows', async () => {
  const codes = async (more?: object) => [
    ...new Set((await sortedRows('trip_list', 'ctypecode', 'asc', more)).map((row) => row.ctypecode)),
  ]
  // "90" and "91" have no name.
  expect(await codes()).toEqual(['90', '91', '11', '10'])
  // By these names 9月 stands before 10月, so code 11 comes before 10. No trip has the quote as its
  // code; it is there because a quote could end a text inside a query.
  const choices = Object.entries({ 10: '10月', 11: '9月', 90: '安', "'": 'b', 91: 'a' })
  const columnwords = { ctypecode: { choices: choices.map(([code, name]) => ({ code, name })) } }
  expect(await codes({ columnwords: JSON.stringify(columnwords) })).toEqual(['11', '10', '90', '91'])
})
