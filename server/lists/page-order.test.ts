import { afterAll, expect, it } from 'vitest'
import { companyOf } from '../company/company'
import { fillTable } from '../setup/fill-table'
import { startOddServer } from '../testing'

const server = startOddServer()
const ada = server.signIn('ada')
afterAll(server.stop)

/** The same numbers in each run. */
let seed = 20_270_131
const upTo = (most: number) => (seed = (seed * 48_271) % 2_147_483_647) % most
const oneOf = (letters: string) => [...letters][upTo([...letters].length)] ?? ''

const plain = 'abcxyzABCXYZ0159 -'
const alphabets = [plain, 'äÄéñöüßčžŁ', 'жяЖбЁ', '王李张陈安重庆上海北京曾', '_.#(', 'あア한ΩΔ']
const word = (letters: () => string) => Array.from({ length: upTo(9) }, () => oneOf(letters())).join('')
const anyWord = () => word(() => alphabets[upTo(3) && upTo(alphabets.length)] ?? '')

const trips = Array.from({ length: 3000 }, () => ({
  name: anyWord(),
  size: word(() => plain),
  ctypecode: oneOf('19') + oneOf('01'),
  steps: [{ what: anyWord() }],
}))
const model = companyOf(server.db).models.get('trip')
server.db.script('delete from vo_trip')
if (model) fillTable(server.db, model, trips)

type Rows = Record<string, string>[]

async function sortedRows(typeid: string, property: string, direction: string, more = {}): Promise<Rows> {
  const rows: Rows = []
  // The first pages are those of a reader, the others are longer.
  for (const limit of [70, 180, 1000, 1000, 1000]) {
    const asked = { typeid, start: String(rows.length), limit: String(limit), ...more }
    const sort = JSON.stringify([{ property, direction }])
    const reply = await server.ask('sysrun_getvolistdata', { ...asked, sort }, ada)
    rows.push(...reply.json<{ data: Rows }>().data)
  }
  return rows
}

const people = new Intl.Collator('zh-CN', { sensitivity: 'base' })

it.each([
  ['trip_list', 'name', 'keyid'],
  ['trip_list', 'size', 'keyid'],
  ['step_list', 'what', 'linekey'],
])('sorts %s by %s as people read it, each row on one page', async (list, field, key) => {
  const rising = await sortedRows(list, field, 'asc')
  expect(new Set(rising.map((row) => row[key])).size).toBe(trips.length)
  const texts = rising.map((row) => row[field] ?? '')
  const strays = texts.filter((text, at) => at && people.compare(texts[at - 1] ?? '', text) > 0)
  expect(strays).toEqual([])
  expect(await sortedRows(list, field, 'desc')).toEqual(rising.reverse())
})

it('sorts choices by the names that the list shows', async () => {
  const codes = async (more?: object) => [
    ...new Set((await sortedRows('trip_list', 'ctypecode', 'asc', more)).map((row) => row.ctypecode)),
  ]
  // "90" and "91" have no name.
  expect(await codes()).toEqual(['90', '91', '11', '10'])
  const choices = Object.entries({ 10: '中', 11: '李', 90: '安', "'": 'b', 91: 'a' })
  const columnwords = { ctypecode: { choices: choices.map(([code, name]) => ({ code, name })) } }
  expect(await codes({ columnwords: JSON.stringify(columnwords) })).toEqual(['90', '11', '10', '91'])
})
