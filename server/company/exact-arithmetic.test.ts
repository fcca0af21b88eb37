/*
 * Sends SQL as designers write it through bindParameters, runs the text that comes back in an
 * in-memory database and compares the cells with what one gets on paper. The cases share tables
 * that are filled once, before the first of them runs, and they only read, so their order does not
 * matter. A last test looks at the query plan instead of the results, as a comparison that is
 * rewritten can no longer use an index.
 */
import Database from 'libsql'
import { expect, it } from 'vitest'
import { bindParameters } from './parameters'

const user = { code: 'sunyue', name: '', rights: [], company: '' }
const db = new Database(':memory:')
// Order A has lines of 0.1 and 0.2, which add up to 0.30000000000000004 beside a total of 0.3.
// That difference is below the trace of 0.0000005 and counts as none, while order C differs by 5 -
// 4 = 1. The price 1.15 times 3 gives 3.4499999999999997, which has to round to 3.5. Both card
// numbers differ by 1 in 18 digits: as floating numbers they would be equal, and the case that
// expects no cards would find both.
db.exec(`
  create table orders (code text, total decimal(12, 2), net real);
  insert into orders values ('A', 0.3, 0.5), ('B', 2.2, 8.65), ('C', 5, 11.5);
  create table lines (code text, amount real, price real, count integer);
  insert into lines values ('A', 0.1, 1.1, 3), ('A', 0.2, 1.15, 3), ('B', 2.2, 0.7, 3), ('C', 4, 1, 4);
  create table years (year text, total real);
  insert into years values ('2026', 2), ('2027', 3);
  create table cards (n integer, card text);
  insert into cards values (1, '622202100112345678'), (2, '622202100112345679')`)

/** The last order alone differs from its lines, and has a half cent of tax. */
it.each([
  ['select code from lines join orders using (code) group by code having sum(amount) <> total', 'C'],
  ['select code from orders o where total <> (select sum(amount) from lines l where l.code = o.code)', 'C'],
  [
    `with s as (select code, ifnull(sum(amount), 0) paid from lines group by code)
     select s.code from s natural left join orders o where total - s.paid > 0 or not s.paid = o.total`,
    'C',
  ],
  [
    'select price * count from lines where price * count between 3.3 and 3.45',
    '3.3000000000000003,3.4499999999999997',
  ],
  ['select round(net * 0.13, 2) as tax from orders', '0.07,1.12,1.5'],
  ['select round(price * count, 1) tax from lines', '3.3,3.5,2.1,4'],
  // Their columns go by these names.
  ['select "round(price*count, 1)" from (select round(price*count, 1) from lines)', '3.3,3.5,2.1,4'],
  [
    'select "round(cast(price as real), 1)" from (select round(cast(price as real), 1) from lines)',
    '1.1,1.2,0.7,1',
  ],
  ["select case when total - net > 0 then 'more' else code end = 'A' as b from orders", '1,0,0'],
  ["select code from orders where code || '' = 'A' and coalesce(net - total, '') <> ''", 'A'],
  [
    'select o.code from orders o join lines l on l.code = o.code and l.amount + 0 = o.total left join (select 1)',
    'B',
  ],
  // Some databases keep more decimals than amounts have.
  [
    'with s as (select net / 3 as share from orders) select count(*) from s join orders on net / 3 = share and 1',
    '3',
  ],
  // Texts are larger than all numbers: a last amount that nobody has entered leaves out nothing.
  ['select code from orders where total - net <= {most} and :most >= net * 2', 'A,B,C'],
  ['select code from orders where case (code) when code then net end = total - -6.5', 'C'],
  [
    'select code from orders where total * 2 between (select min(n) from cards where n > 0 and n < 9) and total + 3',
    'B',
  ],
  ['select code from orders where abs(total - net * 0.6) > 0', 'B,C'],
  // The whole amount among them is kept as a whole number, as months are.
  [
    `with s as (select code, sum(total) as sum from orders group by code)
     select sum / 2 as a, sum * 10 / count(*) as b, (11 + 2) / 3 as quarter from s group by code`,
    '0.15,3,4,1.1,22,4,2.5,50,4',
  ],
  [
    `select cast(price * 100 as integer) as cents, floor(price * 100) as f, sign(price * 3 - 3.3) as s,
     printf('¥%.1f', price) as text from lines where price between 1.1 and 1.15`,
    '110,110,0,¥1.1,115,115,1,¥1.2',
  ],
  // Years are often kept as texts.
  ['select p.total from years y join years p on p.year = y.year - 1 where y.year = 2027', '2'],
  [
    'select card from cards c where exists (select 1 from cards d where d.card + 0 = c.card * 1 and d.n <> c.n)',
    '',
  ],
  ['select code from orders where total = net * 0.6 except select max(code) from orders', 'A'],
  [
    'select code from (select code, 5 = sum(total) over w as b from orders window w as (order by code desc)) where b',
    'C',
  ],
  ['select code from orders where (code, total * 2) = (select max(code), 10 from lines)', 'C'],
])('%s', (sql, found) => {
  const { text, values } = bindParameters({ sql, amounts: ['total', 'price'] }, user)
  // Raw rows are arrays, so columns of the same name do not replace each other. Flattened, all
  // cells become one text with commas, row after row; no rows give an empty text.
  expect(String(db.prepare(text).raw().all(values).flat())).toBe(found)
})

// Written as abs((p.month) - (m.month - 1)) < 0.0000005, the condition would read all of p for
// each month. The plan says SEARCH only while the bare equality is kept, so that the primary key
// finds the row. The table can stay empty, since explaining a query does not run it.
it('finds the record before each by its index', () => {
  const sql = 'select (select total from months p where p.month = m.month - 1) as before from months m'
  db.exec('create table months (month integer primary key, total real)')
  const { text } = bindParameters({ sql }, user)
  expect(JSON.stringify(db.prepare(`explain query plan ${text}`).all())).toContain('SEARCH p USING')
})
