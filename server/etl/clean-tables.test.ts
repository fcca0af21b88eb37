/*
 * Checks that a query gives the same rows on untidy text tables as on tidy typed ones. Rows are
 * written twice by fill, as typed into the file of the connection trade and as meant into a
 * database in memory. This happens while the module loads, before the first case runs. A case then
 * puts its query into a graph in two places, as the SQL of an input and as that of a join, has
 * runTrial work through it, and compares both answers with what the clean database says.
 */
import Database from 'libsql'
import { afterAll, expect, it } from 'vitest'
import { graphWith } from '../../common/etl/testing'
import { connectionFile } from '../company/connections'
import { fillConnections } from '../demo/connections'
import { startTestServer } from '../testing'
import { runTrial } from './trial'

/**
 * One server and one set of tables serve all cases. The cases only select, so they can run in any
 * order or alone.
 */
const server = startTestServer()
fillConnections(server.folder)
afterAll(() => server.stop())

// What bookkeepers have in their sheets, where every column is a text, and in a well-kept database.
const sheets = new Database(connectionFile(server.folder, 'trade'))
/**
 * Lives only as long as this connection, so it stays open for the cases, while sheets is closed
 * once it is filled.
 */
const clean = new Database(':memory:')

/** Columns as "name:type", and rows as "cell|cell", with what a cell means behind "=" where that is written otherwise. */
function fill(table: string, columns: string, ...rows: string[]) {
  const types = columns.split(' ').map((column) => column.split(':'))
  // SQLite turns texts into numbers by the declared type: "1200" is stored as 1200 in a numeric
  // column, while "2026-03-05" in a date column stays a text. That is why the cells can all be
  // bound as strings. Names go in without quotes, so they must be plain words.
  clean.exec(`create table ${table} (${types.map((each) => each.join(' ')).join()})`)
  // Without types nothing is converted here, and "1,200.00" or "0012" stays letter for letter as
  // it was typed.
  sheets.exec(`create table ${table} (${types.map(([name]) => `${name} text`).join()})`)
  for (const row of rows) {
    // "1,200.00=1200" becomes the pair "1,200.00" and "1200", "-=" becomes "-" and an empty text,
    // and "300.00" stays alone. So no cell can hold "|" or "=" as part of its value.
    const cells = row.split('|').map((cell) => cell.split('='))
    // Without a list of columns SQLite wants a value for every one, so a row needs its "|" even
    // before blank cells at the end.
    const insert = `insert into ${table} values (${cells.map(() => '?').join()})`
    // A blank cell is stored as an empty text, not as null. Queries on the sheets have to treat it
    // as missing all the same.
    sheets.prepare(insert).run(cells.map(([written]) => written))
    // The default steps in only where there was no "=", so "-=" keeps its empty meaning and
    // becomes null, as a blank cell does. In a text column the empty text stays, since there it is
    // a value like others. "0.00" isn't empty and remains a zero, which is not the same as
    // missing.
    const meant = cells.map(([written, value = written], at) =>
      value || types[at]?.[1] === 'text' ? value : null,
    )
    clean.prepare(insert).run(meant)
  }
}
// The days are written in several ways, and brackets stand for a negative amount. The ids go past
// 9 on purpose of order: "id > 4 order by id desc limit 3" must give 11, 10 and 9, while texts
// would give just 9 and 5, as "10" and "11" come before "4".
fill(
  'entries',
  'id:integer day:date acc:text dr:numeric cr:numeric memo:text',
  '1|2026/3/5=2026-03-05|1002|1,200.00=1200||收款',
  '2|2026/3/5=2026-03-05|1122||1,200.00=1200|收款',
  '3|2026-3-18=2026-03-18|100201|45.00|-=|利息',
  '4|2026年3月18日=2026-03-18|6603||45|',
  '5|2026/4/2=2026-04-02|6602|3,500.50=3500.5||工资',
  '9|2026/12/1=2026-12-01|6001|(200.00)=-200||冲销',
  '10||1122|||',
  '11|2026/12/31=2026-12-31|1122|0.00|0.00|结转',
)
// No code comes twice, so a join on it never multiplies entries. Entry 2 has a blank dr beside the
// opening 500 of 1122: as texts the blank would be less and give "部分", but as a missing amount it
// has to fall through to "无".
fill(
  'titles',
  'code:text title:text opening:numeric',
  '1002|银行存款|10,000.00=10000',
  '1122|应收账款|500',
  '6001|收入|',
  '6602|费用|-=',
)
// The pieces tell numbers from texts: "pieces > 9" must find 100, 45 and 12, while as texts none
// of them comes after "9", and the largest would be "45". The rate is a text in both databases,
// yet "13%" plus 0.01 has to be 0.14. F004 lacks its day and its amount.
fill(
  'bills',
  'no:text due:date client:text amount:numeric rate:text pieces:integer',
  'F001|2026/2/5=2026-02-05|C01|1,000.00=1000|13%|3',
  'F002|2026/11/20=2026-11-20|C02|2,500.00=2500|6%|12',
  'F003|2026/3/3=2026-03-03|C01|300.00|13%|100',
  'F004||C03|-=||45',
)
// Days also come as digits alone, with a midnight that means no time, and as the day numbers of
// spreadsheets: 46054 days after 1899-12-30 is 2026-02-01. F001 is paid in two parts, 600 and 400,
// which make up its 1000, so a join on bills repeats that bill. F003 and F004 have no receipt, and
// their sums are null.
fill(
  'receipts',
  'id:integer bill:text day:date amount:numeric fee:numeric booked:date paid:date seen:datetime',
  '1|F001|20260201=2026-02-01|￥600.00=600|1,200.00元=1200|2026/2/1 0:00=2026-02-01|46054=2026-02-01|2026/2/1 14:30=2026-02-01 14:30:00',
  '2|F001|20260310=2026-03-10|￥400.00=400|30.00元=30|2026/3/18 0:00=2026-03-18|46091=2026-03-10|',
  '3|F002|20260301=2026-03-01|￥2,500.00=2500||2026/3/2 0:00=2026-03-02|46082=2026-03-01|2026/3/2 8:05=2026-03-02 08:05:00',
)
// Long digits that must stay texts: from "6902" to before "6903" lies 6902345678901, which as a
// number would be far beyond both.
fill('goods', 'barcode:text', '6901234567890', '6902345678901', '69212345')
// Accounts are asked for by their first digit: "acc < '2'" has to find 1001, 1122 and 140301,
// though no number here is below 2.
fill('ledger2', 'acc:text', '1001', '1122', '140301', '2202', '500101', '6602')
// Codes that look like numbers but must not be read so. As numbers 0012 would equal 12, and 3E02
// would equal the ordered 300. The left join may find pieces only for 0012 and A-01.
fill('parts', 'code:text stock:numeric', '0012|35', '12|8', '1E5|2', '3E02|9', 'A-01|1')
fill('ordered', 'part:text pieces:numeric', '0012|20', 'A-01|4', '300|7')
// A fill after this line would fail, as its sheet could no longer be written.
sheets.close()

/** Asks in an input, and in a join of tables and of what another input has computed. */
function graphOf(sql: string) {
  const tables = ['entries', 'titles', 'bills', 'receipts']
  const inputs = tables.map((table) => [table, { name: 'tablein', conncode: 'trade', tablename: table }])
  // The later key replaces the plain table entries but keeps its place, so q and j stay last. Its
  // own join is there to make the input a computed one. It adds no rows, as codes are unique in
  // titles.
  const nodes = {
    ...Object.fromEntries(inputs),
    entries: {
      name: 'sqlin',
      conncode: 'trade',
      sql: 'select e.* from entries e left join titles on code = acc',
    },
    q: { name: 'sqlin', conncode: 'trade', sql },
    j: { name: 'link', linktype: 'userdef', deflink: sql },
  }
  // Only j has inputs. q asks the connection itself and needs no edge.
  return graphWith(nodes, ...tables.map((table) => `${table}>j`))
}

// The second query is given where the clean tables need other words for the same answer. Entry 1
// has no cr, so "dr - cr" is to be 1200, while with null it would be null without ifnull. Likewise
// 3 pieces / 8 is to be 0.375, but whole numbers would give 0, hence the 8.0.
it.each<[sql: string, meant?: string]>([
  ['select e.id, t.title from entries e join titles t on t.code = substr(e.acc, 1, 4)'],
  ['select code from titles where code in (select substr(acc, 1, 4) from entries)'],
  ['select code from titles t where not exists (select 1 from entries e where t.code = substr(e.acc, 1, 4))'],
  ["select (select opening from titles where code = '1002') - 100"],
  ["select printf('%.2f', dr), dr || '元' from entries where id = 1"],
  ['select id from entries where dr <> 0'],
  ['select id, dr - cr from entries', 'select id, ifnull(dr, 0) - ifnull(cr, 0) from entries'],
  [
    "select id, cast(replace(dr, ',', '') as real) - cast(replace(cr, ',', '') as real) from entries",
    'select id, ifnull(dr, 0) - ifnull(cr, 0) from entries',
  ],
  ['select id from entries where dr > cr', 'select id from entries where ifnull(dr, 0) > ifnull(cr, 0)'],
  ["select replace(dr, ',', '') / 2 from entries where id = 3", 'select 22.5'],
  ['select n / 8 from (select pieces n from bills)', 'select pieces / 8.0 from bills'],
  [
    "select id from entries where strftime('%m', day) = 3",
    "select id from entries where strftime('%m', day) = '03'",
  ],
  [
    "select id from (select id, day, strftime('%m', day) m from entries) where m = {month} and strftime('%m', day) = {month} and m = substr('0' || {month}, -2)",
    "select id from entries where strftime('%m', day) = '03'",
  ],
  ["select id from entries where substr('0' || id, -2) = {month}", 'select id from entries where false'],
  [
    'select id from entries where substr(acc, 1, 4) in (1002, 1122)',
    "select id from entries where substr(acc, 1, 4) in ('1002', '1122')",
  ],
  [
    "select id from entries where day = '2026年3月5日' or dr = '1,200'",
    "select id from entries where day = '2026-03-05'",
  ],
  [
    "select id from entries where trim(cr) <> '-' or dr = '——' or '-' = day",
    'select id from entries where cr is not null or dr is null or day is null',
  ],
  [
    "select code, case when opening = '-' then '无' else '有' end from titles where opening not in ('-', '500') or opening = '-'",
    "select code, case when opening is null then '无' else '有' end from titles where opening is not 500",
  ],
  ['select id, dr, day from entries order by dr desc, id'],
  ['select max(dr), min(dr), avg(dr), count(dr), count(day), min(day) from entries'],
  [
    'with c as (select trim(amount) as amount from bills) select sum(amount), max(amount) from c',
    'select sum(amount), max(amount) from bills',
  ],
  ["select id from entries where replace(dr, ',', '') > 100", 'select id from entries where dr > 100'],
  ["select substr(ifnull(day, ''), 1, 7) m, total(dr) from entries group by m order by m"],
  ["select id from entries where day >= '2026-03-01' and day < '2026-04-01'"],
  ['select id from entries where day is null or dr is null'],
  ['select id from entries where dr between 10 and 2000 or dr < 0'],
  ["select id from entries where acc like '1002%' or acc in ('6001', '6602')"],
  ["select id from entries where acc between '1001' and '1999'"],
  ['select distinct acc from entries order by acc'],
  ['select acc from entries except select code from titles'],
  ["select sum(case when strftime('%m', day) = '03' then dr end) from entries"],
  ["select id, coalesce(nullif(dr, ''), cr) from entries"],
  ['select id, iif(dr > 100, dr, 0) from entries'],
  [
    'select acc, dr amount from entries where dr > 0 union all select acc, -cr from entries where cr > 0 order by 2',
  ],
  ['select * from entries where id > 4 order by id desc limit 3'],
  [
    'select b.no, b.amount, coalesce(r.paid, 0) from bills b left join (select bill, sum(amount) paid from receipts group by bill) r on r.bill = b.no',
  ],
  [
    'select b.no from bills b left join receipts r on r.bill = b.no group by b.no having sum(r.amount) is null',
  ],
  [
    "select b.no, case when r.paid < b.amount then '部分' when r.paid is null then '未付' else '清' end from bills b left join (select bill, sum(amount) paid from receipts group by bill) r on r.bill = b.no",
  ],
  [
    "select code, case when dr < opening then '部分' when dr is null then '无' end from titles left join entries on acc = code",
  ],
  [
    "select code, case when dr < opening then '部分' when dr is null then '无' end from (select * from titles left join entries on acc = code)",
  ],
  [
    "select code, case when sum(dr) < opening then '部分' when sum(dr) is null then '无' end from titles left join entries on acc = code group by code",
  ],
  [
    'select no, b.amount - (select sum(r.amount) from receipts r where bill = no) from bills b',
    'select no, ifnull(b.amount, 0) - (select total(r.amount) from receipts r where bill = no) from bills b',
  ],
  ['select r.id from receipts r join bills b on b.no = r.bill and b.amount = r.amount'],
  ['select id from entries join bills on dr = amount'],
  ['select r.id from receipts r join bills b on b.no = r.bill where r.day > b.due'],
  ['select no, julianday(due) - julianday(day) from receipts r join bills b on b.no = r.bill'],
  ["select id from entries where day > date('2026-12-15', '-1 month')"],
  ['select client, sum(amount) s from bills group by client having s > 1000 order by s desc'],
  ["select no, rate from bills where rate = '13%' and amount > 500"],
  ['select no from bills where pieces > 9 order by pieces desc'],
  ['select max(pieces) from bills'],
  [
    'with b as (select no, amount, lag(amount) over (order by no) last from bills) select no, amount - last from b',
    'with b as (select no, amount, lag(amount) over (order by no) last from bills) select no, ifnull(amount, 0) - last from b',
  ],
  [
    'with m as (select client, sum(amount) s from bills group by client) select a.client, round(a.s - b.s, 2) from m a left join m b on b.client < a.client',
    'with m as (select client, total(amount) s from bills group by client) select a.client, a.s - b.s from m a left join m as b on b.client < a.client',
  ],
  [
    'select no, round(pieces - (select b.pieces from bills b where b.no < a.no order by b.no desc limit 1), 2) from bills a',
    'select no, pieces - lag(pieces) over (order by no) from bills',
  ],
  [
    'select no from bills a where amount > (select amount from bills b where b.no < a.no order by no limit 1)',
  ],
  [
    'select b.no, b.amount - r.amount from bills b left join receipts r on r.bill = b.no and r.id > 1',
    'select b.no, ifnull(b.amount, 0) - ifnull(r.amount, 0) from bills b left join receipts r on r.bill = b.no and r.id > 1',
  ],
  [
    'select a.id, a.dr - b.cr from entries a left join entries b on b.id = a.id + 1 where a.id < 6',
    'select a.id, ifnull(a.dr, 0) - ifnull(b.cr, 0) from entries a left join entries b on b.id = a.id + 1 where a.id < 6',
  ],
  ['select no, pieces from bills order by 2'],
  ['select max(x) from (select pieces x from bills union all select dr from entries)'],
  ['select julianday(min(day)) from receipts'],
  ['select no, row_number() over (order by amount desc) r from bills order by r'],
  ["select rate + 0.01 from bills where no = 'F001'", 'select 0.14'],
  ['select no from bills where case rate when 0.13 then 1 end', "select no from bills where rate = '13%'"],
  ['select bill, total(cast(fee as real)) from receipts group by bill'],
  [
    'select pieces / 8 from bills where cast(pieces as decimal) > 3',
    'select pieces / 8.0 from bills where pieces > 3',
  ],
  [
    'select acc, total(x) from (select acc, dr x from entries union all select code, opening from titles) group by acc order by acc',
  ],
  [
    'select d, count(*) from (select booked d from receipts union all select day from entries) group by d order by d',
  ],
  ["select strftime('%Y-%m', paid), sum(amount) from receipts where paid > '2026-01-31' group by 1"],
  ['select acc, total(dr) from entries group by acc union all select no, pieces from bills order by 2, 1'],
  [
    "select * from (select client, max(due) d from bills group by client) where d > '2026/3/10'",
    "select client, due from bills where due > '2026-03-10'",
  ],
  ['select paid from receipts union all select day from entries'],
  [
    "select date('1899-12-30', '+' || paid || ' days'), date((paid - 25569) * 86400, 'unixepoch') from receipts",
    'select paid, paid from receipts',
  ],
  [
    "select no, due - '2026/1/31', {start} - due as early, due - {start} + 1 as span, date('2026-03-31') - due as late from bills where due - {start} > 30 order by due - '2026-01-01'",
    "select no, julianday(due) - julianday('2026-01-31'), julianday('2026-01-31') - julianday(due), julianday(due) - julianday('2026-01-30'), julianday('2026-03-31') - julianday(due) from bills where due > '2026-03-01' order by due",
  ],
  [
    "select no, due + 30, due - pieces * 2, d - due, '2026/3/1' + 1 from (select *, due + pieces + 1 as d from bills) where due + 30 < '2026-04-15' and due is not null",
    "select no, date(due, '30 days'), date(due, (-2 * pieces) || ' days'), pieces + 1, '2026-03-02' from bills where due < '2026-03-16'",
  ],
  [
    "select no, ifnull(b.due, '2026/3/31') - '2026/1/31', min(b.due, b.due, '2026/3/1') from bills b",
    "select no, julianday(ifnull(due, '2026-03-31')) - julianday('2026-01-31'), min(due, '2026-03-01') from bills",
  ],
  [
    "select ifnull(max(due), '2026/3/31'), max('2026/3/1', due) from bills group by no",
    "select ifnull(max(due), '2026-03-31'), max('2026-03-01', due) from bills group by no",
  ],
  [
    'select r.booked - r.day - 1 from receipts r',
    'select julianday(booked) - julianday(day) - 1 from receipts',
  ],
  [
    'select r.booked - r.day, max(booked) - min(due) from receipts r join bills on no = bill group by bill',
    'select julianday(booked) - julianday(day), julianday(max(booked)) - julianday(min(due)) from receipts join bills on no = bill group by bill',
  ],
  [
    "select no from bills where julianday('2026/4/1') - julianday(due) > 30",
    "select no from bills where due < '2026-03-02'",
  ],
  ['select main.entries.acc, total(main.entries.dr) from main.entries group by 1 order by 1'],
  ["select booked, seen from receipts where seen >= '2026-02-02' and booked >= '2026-01-01'"],
  ['select code, stock, pieces from parts left join ordered on part = code'],
  ["select acc from ledger2 where acc < '2' order by acc"],
  ["select barcode from goods where barcode >= '6902' and barcode < '6903'"],
  ["select id from receipts where day like '2026-02%'"],
  [
    "select acc, case when acc < '2' then 'a' when acc >= '6' then 'b' else 'c' end from ledger2 order by acc",
  ],
])('a sheet answers as a clean table does: %s', async (sql, meant = sql) => {
  const user = { code: 'sheji', name: '', company: '', rights: [] }
  // The values are as a person types them, not as days are stored: "3" has to meet the "03" of
  // strftime, and from "2026/1/31" to the due day of F003, 2026-03-03, are 31 days, just over the
  // 30 asked for.
  const parameters = JSON.stringify([
    { paracode: 'month', paraname: '月', defvalue: '3', paramemo: '' },
    { paracode: 'start', paraname: '开始', defvalue: '2026/1/31', paramemo: '' },
  ])
  const flow = { graph: JSON.stringify(graphOf(sql)), parameters } as Parameters<typeof runTrial>[0]
  const results = await runTrial(flow, { db: server.db, user, now: new Date() })
  // Nothing is bound here, so a case with {month} or {start} needs a second query with the values
  // written out. Raw rows are arrays, in which two columns of one name both stay.
  const right = clean.prepare(meant).raw().all() as unknown[][]
  // Joining makes null and the empty text alike, and 1200 the same as "1200", so the two ways of
  // storing what is missing don't count as a difference.
  const texts = (rows: unknown[][]) => rows.map((row) => row.join(' | '))
  // Relies on the last two results being those of q and j.
  for (const { fault, rows } of results.slice(-2)) {
    expect(String(fault)).toBe('')
    // Names of columns don't count, but the order of rows does, even in queries without "order
    // by".
    expect(texts(rows.map((row) => Object.values(row)))).toEqual(texts(right))
  }
})
