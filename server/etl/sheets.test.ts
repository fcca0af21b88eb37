/*
 * Runs SQL over tables whose numbers and days are mostly written as texts, and expects the answers
 * that properly typed columns would give. Loading the module starts a test server, fills its
 * connections and builds the tables in the database file of 'trade'; the tests come afterwards.
 * They go through answer(), which wraps a query in a flow graph, runs it as a trial and returns
 * the last result as joined rows together with its fault text. The tables are shared and the
 * queries only select from them, so the tests do not depend on each other's order.
 */
import Database from 'libsql'
import { afterAll, expect, it } from 'vitest'
import { graphWith } from '../../common/etl/testing'
import { connectionFile } from '../company/connections'
import { fillConnections } from '../demo/connections'
import { startTestServer } from '../testing'
import { runTrial } from './trial'

/**
 * Started while the module loads rather than in a hook, because the tables below are also built at
 * load time and need server.folder.
 */
const server = startTestServer()
fillConnections(server.folder)
// The server has to outlive the last test, since answer() hands server.db to each trial.
afterAll(() => server.stop())

// As accountants fill sheets: every column is a text.
const trade = new Database(connectionFile(server.folder, 'trade'))
// ledger writes days in several ways and amounts with commas, a currency sign, blanks and a null;
// books holds comparable values in typed columns, to join and compare with. Some tables place what
// matters far down: long and cards have their odd value in row 2001, late is blank up to row 1100,
// and guesses has its word in row 1100. A reading that looked only at the first thousand rows
// would miss these, so keep the row counts when changing them.
trade.exec(`
create table ledger (id text, day text, account text, debit text, credit text, note text);
insert into ledger values
  ('1', '2026-03-01', '1002.01', '1,234.50', '', 'x'), ('2', '2026/3/2', '1002.10', '3.00', '', ''),
  ('3', '2026年3月31日', '1002.05', '', '7.30', null), ('4', '2026/4/1', '1002.01', '￥20', '', ''),
  ('5', '', '1002.10', '', '', '');
create table books (id integer, day date, amount decimal(12, 2));
insert into books values (1, '2026-03-01', 1234.5), (2, '2026-03-02', 3), (3, '2026-03-31', 7.3);
create table statements (id integer, day text, amount text);
insert into statements values (1, '2026/3/1', '1,234.50'), (2, '2026-3-2', '3.00'), (4, '2026/3/31', '8');
create table long as with recursive n (i) as (select 1 union all select i + 1 from n where i < 3000)
  select i, case i when 2001 then '1,000.00' else '1.10' end as amount from n;
create table cards as with recursive n (i) as (select 1 union all select i + 1 from n where i < 3000)
  select iif(i = 2001, '0012', cast(i + 20 as text)) as no from n;
create table payments as with recursive n (i) as (select 1 union all select i + 1 from n where i < 40000)
  select 'F' || i as id, 'F' || (i * 2) as invoice from n;
create table marked (id integer, price text);
insert into marked values (1, '1,234.50'), (2, '待定'), (3, '(3)'), (4, '5'), (5, '');
create table budget (item text, amount text);
insert into budget values ('1.1', '3'), ('1.10', '4'), ('9.2', '12.50'), ('10.1', '5');
create table journal (account text, amount text, day text);
insert into journal values ('1002', '5', '2026/03/01'), ('100201', '1,234.50', '2026/03/31'), ('1122', '(3)', '2026/04/01'),
  ('6601', '7.00', '2026/04/02'), ('6602', '-', '');
create table late as with recursive n (i) as (select 1 union all select i + 1 from n where i < 1105)
  select iif(i > 1100, '1,000.50', '') as amount, iif(i > 1100, '2026/3/4', '') as paid from n;
create table untyped (code, amount);
insert into untyped values (1002, 5), ('1002.01', '1,000'), (1122, '');
create table counts (amount text);
insert into counts values ('1,200.00'), ('05'), ('(3)');
create table guesses as
  select id, iif(rowid = 1100, '待定', '1,000.00') as amount from payments where rowid < 1200;
create table discounts (amount text);
insert into discounts values ('1,200.00'), ('5%'), ('-'), ('0');
create table phones (phone text);
insert into phones values ('13800138000'), ('-');
create table codes (code text);
insert into codes values ('1002'), ('1122');
create table rooms (room text);
insert into rooms values ('1车间'), ('2车间');
create table accounts (code text, dr text, cr text, rate text);
insert into accounts values ('1122.02', '', '7.00', ''), ('1122.02.01', '', '11', '6%'), ('2221.01.05', '20', '', '13%');
create table offers (price text, day text);
insert into offers values ('USD 1,000.00', '3/1/2026'), ('USD 20.00', '4/1/2026');
`)
// This handle only sets up the tables; the flows reach them by the connection code 'trade'.
trade.close()

/**
 * Builds a graph with one query node q, plus the nodes and links a test adds, where 'q>u' leads
 * from q to u. The nodes are spread after q, so a test that passes its own q replaces the whole
 * node, and the sql argument then has no effect.
 */
async function answer(sql: string, nodes = {}, ...links: string[]) {
  // The parameters are given as texts and stand in the SQL as {until}, {share} and {hundredths}. A
  // dr of 20 times '13%' must give 2.6, and so must 20 * ('13' / 100); '2026/3/2' must compare
  // with the stored day 2026-03-02, so that two rows of books lie within it.
  const flow = {
    graph: JSON.stringify(graphWith({ q: { name: 'sqlin', conncode: 'trade', sql }, ...nodes }, ...links)),
    parameters: JSON.stringify(
      Object.entries({ until: '2026/3/2', share: '13%', hundredths: '13' }).map(([paracode, defvalue]) => ({
        paracode,
        paraname: paracode,
        defvalue,
      })),
    ),
  } as Parameters<typeof runTrial>[0]
  const user = { code: 'sheji', name: '', company: '', rights: [] }
  // Only the last result is judged: q when it stands alone, otherwise the node that the links lead
  // to, such as the union or the sum further down.
  const found = (await runTrial(flow, { db: server.db, user, now: new Date() })).at(-1)
  // Joining makes null and the empty text look alike, and likewise the number 5 and the text '5'.
  // A value that was not read as a number still shows by its form, as '1,234.50' instead of
  // 1234.5. With no result at all, fault becomes 'undefined', which cannot pass for the empty text
  // of a run without notices.
  return { rows: found?.rows.map((row) => Object.values(row).join(' | ')), fault: String(found?.fault) }
}

// Each case is the SQL followed by its rows; a case without rows expects none. Blanks are the
// subtle part. The debits 1234.5, 3 and 20 sum to 1257.5 and average 419.17, so the two blanks are
// left out of the average instead of counting as zero. Yet debit - credit sums to 1250.2, which is
// 1257.5 - 7.3, so a blank beside a minus does count as zero. In coalesce(cr, 2) a blank takes the
// fallback: 20 * 2 = 40.
it.each<[sql: string, ...right: string[]]>([
  ['select sum(debit), round(avg(debit), 2), max(debit) from ledger', '1257.5 | 419.17 | 1234.5'],
  ['select sum(debit - credit) from ledger', '1250.2'],
  ['select id from ledger where debit - credit <> 0', '1', '2', '3', '4'],
  ['with a as (select account, debit d from ledger) select sum(d) from a where d > 3', '1254.5'],
  ["select sum(x) from (select debit as x from ledger where account = '1002.01')", '1254.5'],
  ["select sum(debit) from ledger where substr(day, 1, 7) = '2026-03'", '1237.5'],
  ["select count(*) from ledger where day like '2026-03%'", '3'],
  [
    "select strftime('%Y-%m', day) m, count(*) from ledger where day <> '' group by 1",
    '2026-03 | 3',
    '2026-04 | 1',
  ],
  [
    "select case when amount >= 5 then '5以上' else '5以下' end as band, count(*) from books group by band order by 1",
    '5以上 | 2',
    '5以下 | 1',
  ],
  ["select iif(amount >= 5, '001', '002') as code from books", '001', '002', '001'],
  [
    "select id from (select id, case when amount > 5 then '5以上' else '5以下' end band from books) where band = '5以下'",
    '2',
  ],
  ['select id from ledger where debit = 1234.5 or credit = 7.3', '1', '3'],
  ["select id from ledger where debit >= '1,000'", '1'],
  ['select count(note), count(*) from ledger', '1 | 5'],
  ["select coalesce(note, '-') from ledger where id < 3", 'x', '-'],
  [
    'select account, sum(debit) from ledger group by account order by account',
    '1002.01 | 1254.5',
    '1002.05 | 0',
    '1002.10 | 3',
  ],
  ["select distinct account from ledger where account >= '1002.05' order by 1", '1002.05', '1002.10'],
  ["select substr(day, 1, instr(day, '/') - 1) from ledger where instr(day, '/')", '2026', '2026'],
  ['select sum(b.amount) from books b join statements s on s.id = b.id where b.day <= {until}', '1237.5'],
  ['select sum(s.amount), sum(b.amount) from books b join statements s on s.id = b.id', '1237.5 | 1237.5'],
  ['select b.id from books b join statements s on s.day = b.day and s.amount = b.amount', '1', '2'],
  ['select id from books where amount not in (select amount from statements)', '3'],
  ['select id from books b where not exists (select 1 from statements where day = b.day)'],
  ['select sum(amount) from long', '4298.9'],
  ['select id / 2 from books', '0.5', '1', '1.5'],
  [
    'select amount - (select sum(amount) from books b where b.id = a.id - 1) from books a',
    '1234.5',
    '-1231.5',
    '4.3',
  ],
  [
    'with recursive n as (select id, amount as total from books where id = 1 union all select b.id, total - amount from n join books b on b.id = n.id + 1) select total from n',
    '1234.5',
    '1231.5',
    '1224.2',
  ],
  ["select sum(amount) from untyped where code in ('1002', '1122')", '5'],
  ['select code from untyped where code >= 1002 and code < 1100 order by code', '1002', '1002.01'],
  ['select no from cards order by no limit 1', '0012'],
  ['select sum(id > 2) / count(*) from books', String(1 / 3)],
  ["select sum(price) from marked where price <> '待定'", '1236.5'],
  ["select id from marked where price = '待定'", '2'],
  [
    'select account, sum(debit) from ledger where account > 1001 and account < 2000 group by 1',
    '1002.01 | 1254.5',
    '1002.05 | 0',
    '1002.10 | 3',
  ],
  ['select item, amount item from budget where amount > 4 order by amount desc limit 1', '9.2 | 12.5'],
  ["select sum(amount) from journal where account between '1001' and '1999'", '1236.5'],
  ['select account from journal where amount > 6 order by account', '100201', '6601'],
  [
    'with a (n, x) as (select id, debit from ledger union all select account, amount from journal) select sum(x) from a',
    '2501',
  ],
  ['select sum(x) from (select coalesce(amount, 0) x from journal)', '1243.5'],
  ["select sum(replace(amount, ',', '') + 0) from journal", '1243.5'],
  ["select account from journal where amount like '(%'", '1122'],
  ['select id, day, amount from statements except select id, day, amount from books', '4 | 2026-03-31 | 8'],
  ["select substr(day, 1, 7) m, sum(amount) from journal group by m having m = '2026/04'", '2026-04 | 4'],
  ["select account from journal where replace(day, '/', '') like '202604%'", '1122', '6601'],
  ["select id from ledger where substr(day, 6, 1) = '3'", '2', '3'],
  [
    'select sum(amount) from budget where item in (select item from budget where amount = 4 or amount > 12)',
    '16.5',
  ],
  ['select count(distinct note) from ledger', '1'],
  ['select count(amount), count(account) from journal', '4 | 5'],
  ['select sum(debit) from ledger where rowid in (select min(rowid) from ledger group by account)', '1237.5'],
  [
    'select code, sum(cr) from accounts group by code order by code',
    '1122.02 | 7',
    '1122.02.01 | 11',
    '2221.01.05 | 0',
  ],
  ["select sum(cr) from accounts where code = '1122.02'", '7'],
  [
    'select code, sum(dr) - sum(cr) from accounts group by code having sum(dr) <> sum(cr) order by 1',
    '1122.02 | -7',
    '1122.02.01 | -11',
    '2221.01.05 | 20',
  ],
  ['select sum(dr * (1 - cr)) from accounts', '20'],
  ["select sum(dr * replace(rate, '%', '') / 100) from accounts", '2.6'],
  ['select sum(dr * rate) from accounts', '2.6'],
  ["select code from accounts where cr <> '11' order by code", '1122.02', '2221.01.05'],
  ["select sum(case rate when '13%' then 1 else 0 end) from accounts", '1'],
  ['select sum(dr * (rate + 0) / 100), sum(dr * cast(rate as real) / 100) from accounts', '2.6 | 2.6'],
  ['select code from accounts where dr > cr', '2221.01.05'],
  ['select code from accounts where dr <> cr order by 1', '1122.02', '1122.02.01', '2221.01.05'],
  ['select sum(max(dr, cr)) from accounts', '38'],
  ['select sum(dr * {share}), sum(dr * ({hundredths} / 100)) from accounts', '2.6 | 2.6'],
  ['select room from rooms order by room', '1车间', '2车间'],
  ["select sum(amount) from late where paid >= '2026-03-01' and paid < '2026-04-01'", '5002.5'],
  ['select sum(dr * coalesce(cr, 2)) from accounts', '40'],
  ['select sum(amount) from counts', '1202'],
  ['select phone from phones', '13800138000', '-'],
  ['select sum(cast(amount as real)) from discounts', '1200.05'],
  ['select sum(amount) from main.counts', '1202'],
  [
    "select * from journal where day > '' order by amount desc limit 2",
    '100201 | 1234.5 | 2026-03-31',
    '6601 | 7 | 2026-04-02',
  ],
  [
    'select * from ledger order by debit desc limit 2',
    '1 | 2026-03-01 | 1002.01 | 1234.5 |  | x',
    '4 | 2026-04-01 | 1002.01 | 20 |  | ',
  ],
  ["with a (paid) as (select day from journal) select count(*) from a where paid >= '2026/4/1'", '2'],
  [
    'select j.account from journal j join codes c on c.code = substr(j.account, 1, 4) and c.code > 1100',
    '1122',
  ],
  ["select amount || '元' from counts where amount < 0", '-3元'],
  [`select count(*) from ledger where id in (${Array.from({ length: 900 }, (_, id) => id).join()})`, '5'],
  [
    "select dr * case rate when '13%' then 0.5 when '6%' then 0.2 else 0 end from accounts order by 1",
    '',
    '',
    '10',
  ],
])('SQL over a sheet answers as on paper: %s', async (sql, ...right) => {
  // The empty fault is part of the answer: these readings must raise no notice. Row order counts
  // too, even without "order by". Percentages show how the use decides: dr * rate takes '13%' as
  // 0.13, while replace(rate, '%', '') / 100 needs the sign still there, so usesIn marks such a
  // column as taken apart and it stays text; both give 2.6. That holds only where more than half
  // of the written values end in a percent sign. In discounts one of four does, so the cast sums
  // 1200 + 0.05.
  expect(await answer(sql)).toEqual({ rows: right, fault: '' })
})

// No constant in this statement is the word itself, so keepsWords is false and the word is blanked
// and told. In the cases above that compare price with '待定', the word stays and the fault is
// empty.
it('leaves out words among amounts, also behind those that tell what a column holds', async () => {
  const { rows, fault } = await answer('select * from guesses')
  // The first row proves that the column became numbers although the word stands 1099 rows further
  // down.
  expect(rows?.[0]).toBe('F1 | 1000')
  expect(fault).toBe('字段[amount]中有 1 个值不是数字，如“待定”，已留空')
})

// Read as numbers, the amounts 1234.5, 8 and 3 put the ids in the order 1, 4, 2; as texts, '8'
// would come first and '1,234.50' last.
it('keeps the order of a query whose days are read afterwards', async () => {
  const fields = ['n', 'd'].map((fieldname) => ({ fieldname, dbtype: fieldname === 'd' ? 'date' : 'number' }))
  // The day is glued together by the query, so no table column holds it. It can only be read from
  // the result, by the dbtype 'date' declared in fields, and that step must not sort the rows
  // anew.
  const sql = "select id n, '2026年3月' || id || '日' d from statements order by amount desc"
  const { rows } = await answer('', { q: { name: 'sqlin', conncode: 'trade', sql, fields } })
  expect(rows).toEqual(['1 | 2026-03-01', '4 | 2026-03-04', '2 | 2026-03-02'])
})

// The same table comes in once through SQL and once directly. Both ways must read '1,234.50' and
// '2026/03/31' alike, or the union would find the rows different and keep all ten.
it('has equal rows of a table and of a query', async () => {
  const nodes = {
    t: { name: 'tablein', conncode: 'trade', tablename: 'journal' },
    u: { name: 'union1', uniontype: 'union' },
  }
  const { rows, fault } = await answer('select * from journal', nodes, 'q>u', 't>u')
  expect(rows).toHaveLength(5)
  // Ten rows go in and five are dropped, which the union tells along with the choice that would
  // keep them.
  expect(fault).toBe('去重去掉了 5 行相同的数据。要全部保留，请选择“不去重”')
})

it('has the fields of a sheet also where no row meets the condition', async () => {
  // The latest day in journal is 2026-04-02, so the condition leaves no row. The sum must still
  // find the field amount and give 0, not a blank or a fault. No link joins q to these nodes.
  const nodes = {
    t: { name: 'tablein', conncode: 'trade', tablename: 'journal', where: "day > '2027'" },
    s: { name: 'sum1', fields: [{ fieldname: 'amount', sumtype: 'sum' }] },
  }
  expect(await answer('select 1', nodes, 't>s')).toEqual({ rows: ['0'], fault: '' })
})

// Without an index the database would take minutes, and be stopped.
it('looks up what a subquery asks for by an index', async () => {
  // Invoices are the even numbers from F2 to F80000, so of the ids F1 to F40000 the 20000 odd ones
  // have no match. Comparing each row with each other would take up to 1.6 billion steps.
  const open =
    'select count(*) from payments a where not exists (select 1 from payments b where b.invoice = a.id)'
  expect(await answer(open)).toEqual({ rows: ['20000'], fault: '' })
})

/**
 * Only the word counts as lost: '(3)' is read as -3 and the blank is no word. The average is
 * therefore (1234.5 - 3 + 5) / 3 = 412.17.
 */
const lostWord = '字段[price]中有 1 个值不是数字，如“待定”，已留空'
// Here the notice stands between the SQL and its rows. In budget, '1.1' and '1.10' are different
// items that would be one number, so item stays text: '10.1' sorts before '9.2', and the constant
// 1.10 finds only the item written that way. In offers, '3/1/2026' may be the third of January or
// the first of March, so the month is left blank instead of chosen.
it.each([
  ['select round(avg(price), 2) from marked', lostWord, '412.17'],
  ['select price from marked where price > 2 or id = 2 order by price', lostWord, '', '5', '1234.5'],
  [
    'select item, max(amount) from budget group by item order by item',
    '字段[item]按文字比较：“10.1”小于“9.2”',
    '1.1 | 3',
    '1.10 | 4',
    '10.1 | 5',
    '9.2 | 12.5',
  ],
  ['select amount from budget where item = 1.1', '字段[item]按文字比较：“1.10”不等于“1.1”', '3'],
  ['select sum(price) from offers', '字段[price]中有 2 个值不是数字', '0'],
  ['select price from offers where price > 100', '字段[price]按文字比较', 'USD 1,000.00', 'USD 20.00'],
  ["select strftime('%m', day) from offers", '字段[day]中有 2 个日期可能是两个不同的日期', '', ''],
  ['select amount from budget where item = 1.10', '字段[item]按文字比较：“1.10”不等于“1.1”', '4'],
])('tells of words among numbers, and of items that are texts: %s', async (sql, told, ...right) => {
  const { rows, fault } = await answer(sql)
  // A notice does not replace the answer: the rows are still expected in full, with blanks where
  // values were left out.
  expect(rows).toEqual(right)
  // Contained, not equal, because several of the expected texts are only the beginning or a part
  // of the notice.
  expect(fault).toContain(told)
})
