/*
 * Runs `runDesignerSql` against the database of a test server and holds it to both sides of its
 * contract: which statements it refuses, and what rows it gives for the others. One caller and one
 * database serve all the cases, so the tables, rows, view and index made at the top are there for
 * each of them. The later tests turn on how a value reaches the statement: as text, number or day,
 * depending on what it is compared with or declared as.
 */
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'
import { runDesignerSql } from './designer-sql'

const server = startTestServer()
afterAll(server.stop)

const caller = { db: server.db, user: { code: 'sunyue', name: '', rights: [], company: '' } }
const run = (sql: string, given = {}) => runDesignerSql(caller, { sql }, given)

// `added_later` stands for a table that nobody has declared readable, while the view and the index
// lead to refused tables and columns by a detour. The codes '007' and '7' are equal as numbers and
// different as texts, so a comparison of the wrong kind shows in the result.
server.db.script(`
  create table added_later (secret text);
  create view all_sessions as select * from sessions;
  create index people_by_password on people (kind, password);
  insert into vo_product (keyid, ccode, cname, iprice)
    values ('a', '007', 'numbered', 12.5), ('b', '7', 'numbered', 1), ('c', '100', 'numbered', 200)`)

// The cases fail at different stages. The first has 210,007 characters and is stopped by its
// length alone; others fail by their first word or an inner semicolon, before the database sees
// them. The `with … delete` passes that check and is caught by its explained program, as are
// tables, columns and functions. The endless recursion and the row of 2,000,000 characters are
// sound statements that only the limits of the run stop.
it.each([
  [`select ${'{a}'.repeat(70_000)}`, '查询语句太长'],
  [`update people set rights = 'user,admin' returning code`, '一条 select'],
  [`with one as (select 1) delete from vo_customer returning ccode`, '一条 select'],
  [`vacuum into '${server.folder}/copy.db'`, '一条 select'],
  [`/* select */ pragma hard_heap_limit = 1`, '一条 select'],
  [`select 1; attach '${server.folder}/other.db' as other`, '一条 select'],
  ['select count(*) from sessions', '[sessions]'],
  ['select 1 where exists (select 1 from main."PENDING_sign_ins")', '[pending_sign_ins]'],
  ['select info from all_sessions', '[sessions]'],
  ['select content from drafts', '[drafts]'],
  ['select body from web_messages', '[web_messages]'],
  ['select * from added_later', '[added_later]'],
  ['select sql from sqlite_schema', '[sqlite_master]'],
  ['select * from people', '[people.'],
  [`select name from people not indexed where password like 's%'`, '[people.password]'],
  [`select name from people indexed by people_by_password where kind = 'inner'`, '[people.password]'],
  [`select 1 from people join (select 'none' as password) using (password)`, '[people.password]'],
  ['select hex(data) from sqlite_dbpage', '虚拟表'],
  [`select name from pragma_table_info('people')`, '虚拟表'],
  [`select name from fsdir('/')`, '虚拟表'],
  [`select hex("ReadFile"('${server.folder}/platform.db'))`, '[readfile]'],
  [`select writefile('${server.folder}/page.html', 'x')`, '[writefile]'],
  [`select hex(sha3_query('select * from sessions'))`, '[sha3_query]'],
  [`select load_extension('x')`, '[load_extension]'],
  ['select ?, :sys_person', '{参数名}'],
  ['select nothing_like_it from vo_customer', 'no such column'],
  ['with recursive n (n) as (select 1 union all select n + 1 from n) select n from n', '数据量过大'],
  [`select printf('%.*c', 2000000, 'x')`, '一行的内容太长'],
])('refuses %s', async (sql, message) => {
  await expect(run(sql)).rejects.toThrow(message)
})

it('reads records and the company, with sums and windows', async () => {
  // Semicolons in a comment, in a literal and at the very end must not count as a second
  // statement.
  const sql = `-- whose; orders
    with lines as (select headid, sum(iamount) as amount from vb_order_lines group by headid)
    select p.name, d.name as department, count(*) as orders, round(avg(amount)) as amount,
      rank() over (order by count(*)) as place, ';' as sign
    from vo_order o join lines on headid = keyid join people p on p.code = o.csales
      join departments d on d.code = p.department
    where o.ddate < date('now') group by p.code;`
  const rows = await run(sql)
  // Two empty results would be equal as well, and prove nothing.
  expect(rows.length).toBeGreaterThan(1)
  expect(rows).toEqual(server.db.all(sql))
})

it('finds no column that records keep for lists and rights alone', async () => {
  const [row = {}] = await run('select a.*, b.* from vo_product a, (select * from vo_product) b')
  // That this column is found shows that the star reached the record's own columns, so the absence
  // checked next means something.
  expect(Object.keys(row)).toContain('zolva_maker')
  expect(Object.keys(row).join()).not.toMatch(/zolva_(order|company)/)
})

// A name counts between quotes when it fills the literal or stands between percent signs, and in
// braces anywhere; 'mailto:name' stays as it is. In the third case {name} gives a'1, the doubled
// quote one more quote and {missing} nothing: %a'1'%.
it.each([
  [':sys_person || @SYS_PERSON || {sys_person}', 'sunyuesunyuesunyue'],
  [`'to {sys_person}'`, 'to sunyue'],
  [':name || @name || {name} || {名称}', `a'1a'1a'1甲`],
  [`'%{name}''{missing}%'`, `%a'1'%`],
  [`'@name' || ':name' || '%@name%'`, `a'1a'1%a'1%`],
  [`'mailto:name' || 'a@name' || '@name.com' || '%@other%'`, 'mailto:namea@name@name.com%@other%'],
  [`'a' || '@other' /* :name */ || '{"a":1}' || :name`, `a{"a":1}a'1`],
])('binds %s', async (expression, value) => {
  // The caller sends another `sys_person` in both spellings, yet the signed-in user's code must
  // win. The alias holds ":name" too, and has to come back untouched.
  const given = { sys_person: 'zhangwei', SYS_PERSON: 'zhangwei', name: `a'1`, 名称: '甲' }
  expect(await run(`select ${expression} as "a :name"`, given)).toEqual([{ 'a :name': value }])
})

// The other side of the comparison decides what the value is. Beside `sum(iprice)`, '100' has to
// be a number: SQLite ranks any text above any number, so as text it would find nothing instead of
// the product at 200. Beside `ccode`, '7' has to stay text, or it would find '007' as well.
it.each([
  ['sum(iprice) > {n}', '100', ['100']],
  ['total >= {n}', '12.5', ['007', '100']],
  ['"Total" >= {n}', '12.5', ['007', '100']],
  ['{n} < sum(p.iprice)', '-1', ['007', '100', '7']],
  ['iprice * 2 = {n}', '25', ['007']],
  ['count(*) between {n} and {n}', '1', ['007', '100', '7']],
  ['count(*) between ({n}) and ({n})', '1', ['007', '100', '7']],
  ['sum(iprice) >= ({n})', '100', ['100']],
  ['(({n})) < sum(p.iprice)', '12', ['007', '100']],
  ['sum(iprice) > coalesce({n}, 0)', '12', ['007', '100']],
  ['iprice * 2 > case when 1 = 1 then {n} else 0 end', '25', ['100']],
  ['sum(iprice) in (0, {n})', '12.5', ['007']],
  ['ccode = ({n})', '7', ['7']],
  ["ccode = coalesce({n}, '')", '7', ['7']],
  ['ccode in ({n}, {n})', '007', ['007']],
  ['ccode = {n}', '100', ['100']],
  ['ccode = {n}', '007', ['007']],
  ['code = {n}', '7', ['7']],
  ['{n} = substr(ccode, 1, 3)', '7', ['7']],
  ['max(ccode) = {n}', '100', ['100']],
])('compares %s for "%s"', async (condition, n, codes) => {
  // Each group is one product, so its sum is its price and its count 1. The codes are sorted as
  // texts, hence '007', '100', '7'.
  const sql = `select ccode as code, sum(iprice) as total from vo_product p /* the three */
    where cname = 'numbered' group by ccode having ${condition} order by ccode`
  expect((await run(sql, { n })).map(({ code }) => code)).toEqual(codes)
})

it('takes fractions and negative values for a parameter that is declared as a number', async () => {
  const query = { sql: 'select {a} + {b} as sum, {a} > {c} as more', params: { a: 0, b: 0, c: 0 } }
  // As numbers, 12.5 + -3 is 9.5 and 12.5 > 9 holds; as texts, '12.5' would come before '9' and
  // `more` would be 0.
  const given = { a: '12.5', b: '-3', c: '9' }
  expect(await runDesignerSql(caller, query, given)).toEqual([{ sum: 9.5, more: 1 }])
})

it('finds days in texts as they were sent', async () => {
  const day = '2026/06/30'
  // The slashes are part of this text, so turning the value into a day with dashes would miss the
  // row.
  server.db.run("insert into vo_product (keyid, ccode, cname) values ('d', 'd', ?)", day)
  expect(await run('select ccode from vo_product where cname = {day}', { day })).toEqual([{ ccode: 'd' }])
})

it('takes the company’s own records for no other database, whichever way a query names them', async () => {
  const sql = 'select ccode from vo_order where ddate = {day} limit 1'
  const { day = '' } = server.db.one<{ day: string }>('select max(ddate) as day from vo_order') ?? {}
  // Here the column holds days with dashes, so the slashes sent must be converted for the row to
  // be found.
  const given = { day: day.replaceAll('-', '/') }
  for (const connection of ['', 'company'])
    expect(await runDesignerSql(caller, { sql, connection }, given)).toHaveLength(1)
})

it('thousands of parameters side by side keep nobody waiting', async () => {
  // With 100,007 characters this is within the limit on length, so it is the number of parameters
  // that is refused.
  await expect(run(`select ${':a'.repeat(50_000)}`, { a: '1' })).rejects.toThrow('查询语句中的参数太多')
  // Only the literal at the end of the list equals 'x', so the row shows that the statement ran
  // whole with its 5,000 parameters.
  expect(await run(`select 1 as n where 'x' in (${':a, '.repeat(5000)}'x')`, { a: '1' })).toEqual([{ n: 1 }])
})
