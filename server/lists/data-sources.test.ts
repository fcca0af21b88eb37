/*
 * Checks how stored queries are run for scripts, forms and exports: how values are bound, when a
 * page is cut out, how it is sorted and what a download contains. Queries are put into the
 * definitions table or into form files and then asked for through the server as a salesman; one
 * test calls `windowedRows` directly to see its order.
 */
import { afterAll, expect, it } from 'vitest'
import { readWorkbook } from '../../common/read-workbook'
import { storeFormFile, type DataSet } from '../setup/form-files'
import { startTestServer } from '../testing'
import { windowedRows } from './row-window'

const server = startTestServer()
const salesman = server.signIn('lina')
afterAll(server.stop)

async function run(name: string, values: Record<string, string>): Promise<string> {
  return (await server.ask(name, values, salesman)).payload
}

it('reads data sources by page, with bound values', async () => {
  const read = async (values: Record<string, string>) =>
    JSON.parse(await run('sysrun_getjson', { mcode: 'customers', ...values })) as unknown[]
  const all = await read({ search: '云砚' })
  const page = await read({ search: '云砚', start: '2', limit: '3' })
  // A start of 2 skips two rows and a limit of 3 takes the next three, hence `slice(2, 5)`.
  expect(page).toEqual(all.slice(2, 5))
  // The total on a row of the page counts all matches, not the three rows returned.
  expect(page[0]).toMatchObject({ ccity: '云砚市', zolva_totalcount: all.length })
  // The quote is part of the text searched for and cannot end the SQL string, so nothing is found.
  expect(await read({ search: "' or 1=1 --" })).toEqual([])

  // This query has a parameter `limit` without `start`, so the value is its own credit limit and
  // not a page size. Taken as a page size, 1 would leave a single row, and the count compared
  // below would differ if more match.
  const sql = 'select ccode, count(*) over () as zolva_totalcount from vo_customer where icredit > :limit'
  const definition =
    "insert into vo_json_definition (keyid, ccode, csql, cparams, crights) values ('k', 'credit', ?, '', 'user')"
  server.db.run(definition, sql)
  const credit = await read({ mcode: 'credit', limit: '1' })
  expect(credit).toHaveLength(Number((credit[0] as { zolva_totalcount: number }).zolva_totalcount))
})

it('sorts a page of a counting query as people read it', async () => {
  const values = "(9), (10), ('Zoe'), ('上海'), ('adam'), ('重庆'), ('安徽'), (null)"
  // The query ends in a line comment. Whatever is put after it on the same line would be
  // swallowed, so wrapping it has to allow for that.
  const sql = `with v(x) as (values ${values}) select x, count(*) over () as zolva_totalcount from v -- all`
  const caller = { db: server.db, user: { code: 'lina', name: '', rights: [], company: '' } }
  const sorted = async (direction: 'asc' | 'desc') => {
    // The page has a column more than the query.
    const sort = ['added', 'x'].map((property) => ({ property, direction }))
    // `added` is no column of the query; sorting by it must be passed over and `x` still count.
    const rows = await windowedRows(caller, { sql }, {}, { limit: 9, sort })
    return rows.map(({ x }) => x)
  }
  // Blank comes first, then numbers by value, so 9 before 10, then Chinese by its pronunciation,
  // then Latin letters regardless of case. By character codes Zoe would precede adam.
  const rising = [null, 9, 10, '安徽', '重庆', '上海', 'adam', 'Zoe']
  expect(await sorted('asc')).toEqual(rising)
  // `reverse` changes the array in place, so the rising order has to be checked before this line.
  expect(await sorted('desc')).toEqual(rising.reverse())
})

it('pages a query that counts its rows, whether it names its window or not', async () => {
  const total = 'count(*) over () as zolva_totalcount'
  const query = (code: string, sql: string, params = {}): DataSet => ({
    kind: 'userdef',
    code,
    sql: [sql],
    params,
  })
  // The first query counts its rows but leaves the window to the server, the second sets its own
  // window with defaults of 0 and 7, and the third does neither.
  const datasets = [
    query('plain', `select ccode, ${total} from vo_customer order by ccode; -- all`),
    query('own', `select ccode, ${total} from vo_customer order by ccode limit :limit offset :start`, {
      start: 0,
      limit: 7,
    }),
    query('whole', 'select ccode from vo_customer order by ccode'),
  ]
  storeFormFile(server.db, 'paged', { title: '分页', datasets, design: { form: {}, list: [] } })
  const codes = async (dscode: string, window: Record<string, string> = {}) => {
    const { payload } = await server.ask(
      'sysrun_userdefdata',
      { formid: 'paged', dscode, ...window },
      salesman,
    )
    const { result } = JSON.parse(payload) as { result: { ccode: string }[] }
    return result.map(({ ccode }) => ccode)
  }
  const all = await codes('plain')
  const second = { start: '3', limit: '3' }
  // A list in `params` names no parameters and is taken as none, so all rows come back.
  expect(await codes('plain', { params: '["C0001"]' })).toEqual(all)
  expect(await codes('plain', second)).toEqual(all.slice(3, 6))
  expect(await codes('own', second)).toEqual(all.slice(3, 6))
  expect(await codes('own')).toHaveLength(7)
  // Without a total in its rows the caller couldn't know that more follow, so this query is
  // returned whole despite the window.
  expect(await codes('whole', second)).toEqual(all)
  const sort = JSON.stringify([{ property: 'ccode', direction: 'desc' }])
  // Sorting comes before the window. With ten rows, the falling order skips 9, 8 and 7 and gives
  // 6, 5 and 4, which is `slice(-6, -3)` reversed.
  expect(await codes('plain', { ...second, sort })).toEqual(all.slice(-6, -3).reverse())
})

it('a query reads several choices by a filter that takes them, on whatever page, and by no other name', async () => {
  const sql = ["select count(*) as count from vo_customer where ccity = '{ccity}' or ctrade = '{ctrade}'"]
  const part = { kind: 'userdef', code: 'sold', sql } satisfies DataSet
  storeFormFile(server.db, 'sold', { title: '城市', datasets: [part], design: { form: {}, list: [] } })
  const filter = (field: string, multiple: number) => ({
    type: 'select',
    isfilter: 1,
    field,
    options: { multiple },
  })
  // The filters stand on another form than the query, since a filter may be on the page around it.
  // `ccity` takes several choices and `ctrade` one.
  const list = [{ type: 'panel', items: [filter('ccity', 1), filter('ctrade', 0)] }]
  storeFormFile(server.db, 'around', { title: '客户', design: { form: {}, list } })
  const count = async (name: string, value: string) => {
    const params = JSON.stringify({ [name]: value })
    const answer = await run('sysrun_userdefdata', { formid: 'sold', dscode: 'sold', params })
    return (JSON.parse(answer) as { result: { count: number }[] }).result[0]?.count ?? 0
  }
  for (const [name, isSeveral] of [
    ['ccity', true],
    ['ctrade', false],
  ] as const) {
    const found = server.db.all<Record<string, string>>(`select distinct ${name} from vo_customer limit 2`)
    const [one = '', other = ''] = found.map((row) => String(row[name]))
    const both = (await count(name, one)) + (await count(name, other))
    // For `ccity` the joined text is read as two choices and finds as many as both alone. For
    // `ctrade` it is one text with a comma, which matches nothing. `both > 1` makes sure that
    // there was something to find.
    expect([both > 1, await count(name, `${one},${other}`)]).toEqual([true, isSeveral ? both : 0])
  }
})

it('exports rows as they are for the download', async () => {
  // Each value is one that a spreadsheet might alter: leading zeros, the look of a formula, a
  // number written as text, an early date and a day that doesn't exist.
  const sql = `select '007' as code, '=1+1' as text, printf('%.2f', -5) as written, -5 as number, '2027-01-31' as day,
    '1900-01-01' as early, '2027-02-30' as none`
  server.db.run(
    "insert into vo_json_definition (keyid, ccode, csql, cparams, crights) values ('e', 'export', ?, '', 'user')",
    sql,
  )
  // The export answers with a file name, and a second request fetches the workbook by it.
  const { result } = JSON.parse(await run('userdefexport', { rescode: 'export' })) as { result: string }
  const url = `/plat/userdefexportdown?fname=${result}&title=${encodeURIComponent('缺货')}`
  const file = await server.app.inject({ url, headers: salesman })
  expect(file.headers['content-disposition']).toContain('%E7%BC%BA%E8%B4%A7.xlsx')
  // Only the number and the valid day of 2027 get a type of their own; 1900-01-01 and 30 February
  // stay texts.
  expect(readWorkbook(file.rawPayload)[0]?.rows).toEqual([
    ['code', 'text', 'written', 'number', 'day', 'early', 'none'],
    ['007', '=1+1', '-5.00', -5, new Date('2027-01-31'), '1900-01-01', '2027-02-30'],
  ])
})
