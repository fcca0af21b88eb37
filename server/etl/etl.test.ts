/*
 * Saves small processes as graphs of nodes through a test server, runs trials of them and compares
 * the rows or the messages that come back. The helpers turn short texts into nodes, fields, joins,
 * conditions and wash rules; `tryOut` saves and runs such a graph, and `rowsOf` and `faultsOf`
 * read what became of it. Expected rows come from SQL run directly on the database files or are
 * written out in the tests. All tests share one server, its databases and one process called
 * "test", which each trial overwrites. Tables made at the top level are there before the first
 * test runs, while those made inside some tests are dropped again when these end.
 */
import { existsSync } from 'node:fs'
import Database from 'libsql'
import { afterAll, describe, expect, it, onTestFinished } from 'vitest'
import type { EtlMeta, FieldRecord, ProcessParameter, ProcessTrial, WashRule } from '../../common/etl/process'
import type { Row } from '../core/database'
import { fillConnections } from '../demo/connections'
import { startTestServer } from '../testing'
import { etlOperations } from '.'
import { connectionFile } from '../company/connections'
import { findProcessing } from './flows'
import { runTrial } from './trial'

/**
 * One server and one folder of databases serve the whole run. What a test writes there is still
 * there for the tests after it, unless it drops it itself.
 */
const server = startTestServer()
// This has to come before anything that opens the trade or warehouse file: the tables made further
// down at the top level are added to the filled trade database while the module loads, before a
// single test starts.
fillConnections(server.folder)
afterAll(() => server.stop())

/**
 * Asks one operation as a person and gives the parsed reply. The default person is the designer
 * for whom most of these tests run; tests of rights name another. A refusal is a normal reply with
 * `bsuc` false and a `msg`, so it doesn't throw here and a test has to look at it.
 */
async function call<Reply = { bsuc: boolean; msg: string; result: never; result1: number }>(
  name: string,
  values: Record<string, string> = {},
  person = 'sheji',
): Promise<Reply> {
  // The values go as texts, so whatever has a structure, such as a graph or a list of parameters,
  // has to be made into JSON by the caller first.
  return (await server.ask(name, values, server.signIn(person))).json()
}

/** The rows that the same query gives when somebody writes it by hand. */
function byHand(sql: string): Row[] {
  // This opens the file beside the server instead of going through it, so nothing of the tested
  // code but the path to the file has a part in the expected rows.
  const db = new Database(connectionFile(server.folder, 'trade'))
  // With the second file attached, a single statement can join `order_lines` with
  // `warehouse.stock`. A process reaches the same tables through two connections, and its join has
  // to come out equal.
  db.exec(`attach '${connectionFile(server.folder, 'warehouse')}' as warehouse`)
  try {
    return db.prepare(sql).all() as Row[]
  } finally {
    // The connection is closed when the statement fails, too, so a mistake in a case leaves no
    // open handle on a file that later tests change.
    db.close()
  }
}

/** A node: its kind, the nodes before it, and its settings. It is called like its alias. */
type Node = [kind: string, from: string, settings?: Partial<EtlMeta>]

/**
 * Makes the graph as the designer's page would save it. A node has two names: `canvas-j` in the
 * list and the links, and `j` in its meta, which the messages show. From `j: ['link', 'o c', …]`
 * come the links `o-j` and `c-j`; an empty `from` splits into one empty text, which the filter
 * drops, so an input has no links. Settings are spread last and may replace the alias, which the
 * test of two equal aliases needs.
 */
const graphOf = (nodes: Record<string, Node>) => ({
  nodeList: Object.entries(nodes).map(([alias, [name, , settings]]) => ({
    id: `canvas-${alias}`,
    meta: { id: alias, name, label: name, desc: alias, alias, ...settings },
  })),
  linkList: Object.entries(nodes).flatMap(([end, [, from]]) =>
    from
      .split(' ')
      .filter(Boolean)
      .map((start) => ({ id: `${start}-${end}`, startId: `canvas-${start}`, endId: `canvas-${end}` })),
  ),
})

/**
 * Saves the nodes under the code "test" and runs them. The header has to be saved first, as the
 * graph of an unknown code is refused. Each call replaces the graph of the one before, so a test
 * that wants rows of an earlier trial has to ask by that trial's version.
 */
async function tryOut(nodes: Record<string, Node>, parameters: Partial<ProcessParameter>[] = []) {
  await call('sysrun_savepro', { code: 'test', name: '测试' })
  const saved = { data: JSON.stringify(graphOf(nodes)), paralist: JSON.stringify(parameters) }
  // A graph that wasn't saved would leave the previous one in place, and the trial would then
  // answer for the wrong nodes. The check stops the test here instead.
  expect(await call('sysrun_saveprodata', { code: 'test', ...saved })).toMatchObject({ bsuc: true })
  return call<{ bsuc: boolean; msg: string; DcProcessMeta: ProcessTrial }>('datacore_test', {
    taskcode: 'test',
  })
}

/**
 * Runs the nodes and fetches the rows of the last one in a second call, by the version that the
 * trial returned. It insists on an empty `msg`, which speaks for the trial as a whole. What a
 * single node has to tell is in its `ret_error` and isn't looked at here.
 */
async function rowsOf(nodes: Record<string, Node>, parameters?: Partial<ProcessParameter>[]): Promise<Row[]> {
  const { msg, DcProcessMeta: trial } = await tryOut(nodes, parameters)
  expect(msg).toBe('')
  // The node whose rows count has to be written last. An object keeps its keys in the order of
  // writing as long as they don't look like whole numbers, so a node called "1" would move to the
  // front and upset this.
  const nodeid = `canvas-${Object.keys(nodes).at(-1)}`
  return call<Row[]>('dataCore_nodedata', { ver: trial.ret_version, nodeid })
}

/**
 * Reads a table of the trade database unless the settings name another connection: they are spread
 * last, so `conncode: 'company'` wins over the default.
 */
const table = (tablename: string, settings: Partial<EtlMeta> = {}): Node => [
  'tablein',
  '',
  { conncode: 'trade', tablename, ...settings },
]
/**
 * An input with the designer's own SQL. Its settings are the third item of the node, which is why
 * some cases take `[2]` of it and add `fields` to them.
 */
const query = (sql: string, conncode = 'trade'): Node => ['sqlin', '', { conncode, sql }]
/**
 * Writes a renamed field in short: "price>amount" reads `price` and calls it `amount`, while
 * "code" keeps its name, since the second part then falls back to the first. What follows a second
 * ">" is lost, so a name that is tested with SQL in it can't hold one.
 */
const field = (text: string, more: Partial<FieldRecord> = {}): FieldRecord => {
  const [orifieldname = '', fieldname = orifieldname] = text.split('>')
  return { orifieldname, fieldname, ...more }
}
/**
 * Writes the settings of a guided join in short. `{ 'c:left': 'customer=code
 * salesperson=salesperson' }` links `c` to the main table by two pairs of fields, both of which
 * have to match; the left name of a pair belongs to the main table and the right one to the linked
 * table.
 */
const join = (maintable: string, links: Record<string, string>, settings: Partial<EtlMeta> = {}) => ({
  maintable,
  linklist: Object.entries(links).map(([entry, conditions]) => {
    // Without a colon there is no second part, and `linktype` stays undefined.
    const [tablename = '', linktype] = entry.split(':')
    const linkfield = conditions.split(' ').map((condition) => {
      const [leftfield = '', rightfield = ''] = condition.split('=')
      return { leftfield, rightfield }
    })
    // The setting is left out instead of being sent empty, so the join falls back on its default.
    // The cases that do so expect a left join: rows of the main table without a partner stay.
    return { tablename, linkfield, ...(linktype && { linktype }) }
  }),
  ...settings,
})
/**
 * Wraps rules as a wash node saves them. They share one `sortno`, so their place in the list is
 * what tells their order, and cases rely on it: a "#" has to be gone before the rule for dates
 * reads "#25/3/2026".
 */
const washing = (...rules: WashRule[]): Partial<EtlMeta> => ({
  washitems: rules.map((data) => ({ rulename: data.des ?? '', sortno: 10, data })),
})

/**
 * Writes one row of the filter guide as its six cells between bars. "|credit|<|50000|)|and" is no
 * opening bracket, the field, the sign, the value, a closing bracket and the word that links it to
 * the next row. Cells that are left off at the end become empty texts. An empty value asks for
 * blanks: "(|region|=|||or" stands for `region is null` in the query by hand.
 */
const condition = (text: string) => {
  const [left = '', fieldname = '', compare = '', value = '', right = '', linkkey = ''] = text.split('|')
  return { left, fieldname, compare, value, right, linkkey }
}

/**
 * Each case has a process and the query that somebody would write for its last node. The SQL by
 * hand spells out what the process has to do by itself: a designer's `price / 7` must give what
 * `price / 7.0` gives here, as 100 / 7 in SQLite is 14, not 14.286, while the division in
 * `quarter` has to stay whole, or the months 1 to 3 would not share a quarter.
 */
const cases: [title: string, nodes: Record<string, Node>, sql: string][] = [
  [
    'a table with its fields renamed, ordered, converted and rounded',
    {
      t: table('products', {
        where: "category = '{类别}' and price > {下限} -- 只看贵的",
        fields: [
          field('price>amount', { sortno: 30, digital: 1, dbtype: 'number' }),
          field('code', { sortno: 10 }),
          field('price>words', { sortno: 20, dbtype: 'text' }),
        ],
      }),
    },
    `select code, cast(price as text) as words, round(price, 1) as amount
     from products where category = '办公家具' and price > 300`,
  ],
  [
    'a filter of the guide, with brackets, texts, numbers and missing values',
    {
      t: table('customers'),
      f: [
        'filter',
        't',
        {
          filterlist: [
            condition('(|region|=|||or'),
            condition('|credit|<|50000|)|and'),
            condition('|name|likeright|公司||and'),
            condition('|level|<>|C||and'),
          ],
        },
      ],
    },
    `select * from customers where (region is null or credit < 50000) and name like '%公司' and level <> 'C'`,
  ],
  [
    'a free filter over days and moments',
    {
      t: table('orders'),
      f: [
        'filter',
        't',
        {
          filtertype: 'userdef',
          deffilter: "{entered} = '2025-03-04' or order_date between '2025-05-01' and '2025-05-02'",
        },
      ],
    },
    `select * from orders where date(entered) = '2025-03-04' or order_date in ('2025-05-01', '2025-05-02')`,
  ],
  [
    'a free filter that writes a field in other letters',
    {
      o: query('select code, total as Total from orders'),
      f: ['filter', 'o', { filtertype: 'userdef', deffilter: 'total > 100000' }],
    },
    'select code, total as Total from orders where total > 100000',
  ],
  [
    'nodes and fields that are words of SQL',
    {
      recursive: query('select code as "group", total as "order" from orders'),
      in: ['sort', 'recursive', { sortfields: [field('group', { sorttype: 'asc' })] }],
      like: ['sum', 'in', { fields: [field('group', { bgroup: '1' }), field('order', { sumtype: 'sum' })] }],
    },
    'select code as "group", total as "order" from orders order by code',
  ],
  [
    'a join in the database, summed and sorted',
    {
      o: table('orders'),
      c: table('customers'),
      j: [
        'link',
        'o c',
        join(
          'o',
          { 'c:left': 'customer=code salesperson=salesperson' },
          {
            fields: [
              field('c.region>region'),
              field('o.total>total'),
              field('o.code>code'),
              field('o.order_date>day'),
            ],
          },
        ),
      ],
      s: [
        'sum',
        'j',
        {
          fields: [
            field('region', { bgroup: '1' }),
            field('total', { sumtype: 'sum' }),
            field('total>average', { sumtype: 'avg' }),
            field('region>regions', { sumtype: 'count', bgroup: '否' }),
            field('day>last', { sumtype: 'max' }),
          ],
        },
      ],
      r: [
        'sort',
        's',
        {
          sortfields: [
            field('average', { sorttype: 'asc', sortno: 20 }),
            field('region', { sorttype: 'desc', sortno: 10 }),
          ],
        },
      ],
      out: ['dataout', 'r', { fields: [field('total>金额', { digital: 2 }), field('region>地区')] }],
    },
    `select round(sum(total), 2) as 金额, region as 地区
     from orders o left join customers c on o.customer = c.code and o.salesperson = c.salesperson
     group by region order by region desc`,
  ],
  [
    'three tables, of which one keeps all its rows',
    {
      r: table('regions'),
      c: table('customers'),
      o: query("select customer, count(*) as n from orders where kind = 'project' group by customer"),
      j: [
        'link',
        'r c o',
        join(
          'c',
          { 'o:inner': 'code=customer', 'r:right': 'region=code' },
          {
            fields: [field('r.name>region'), field('c.name>customer'), field('o.n>n')],
          },
        ),
      ],
    },
    `select r.name as region, c.name as customer, n from customers c
     join (select customer, count(*) as n from orders where kind = 'project' group by customer) o on o.customer = c.code
     right join regions r on r.code = c.region`,
  ],
  [
    'a join in the designer’s own words, over inputs that are called like tables',
    {
      orders: query('select code, customer, total, order_date from orders where urgent = 1'),
      customers: table('customers'),
      j: [
        'link',
        'orders customers',
        {
          linktype: 'userdef',
          deflink:
            'orders join customers on orders.customer = customers.code and total > {下限} and order_date >= {day}',
          fields: [field('orders.code>code'), field('customers.name>name')],
        },
      ],
    },
    `select o.code, c.name from orders o join customers c on o.customer = c.code
     where urgent = 1 and total > 300 and order_date >= '2025-07-01'`,
  ],
  [
    'rows of two tables, each once',
    {
      o: query('select customer, order_date from orders'),
      s: query('select customer, sale_date from shop_sales'),
      u: [
        'union',
        'o s',
        { uniontype: 'union', fields: [field('order_date>day'), field('customer', { sortno: -1 })] },
      ],
      n: ['sum', 'u', { fields: [field('day>n', { sumtype: 'count' })] }],
    },
    `select count(day) as n from (select customer, order_date as day from orders
     union select customer, sale_date from shop_sales)`,
  ],
  [
    'rows of two tables, all of them',
    {
      o: query('select customer, total from orders'),
      s: query('select customer, amount from shop_sales'),
      u: ['union1', 'o s', { uniontype: 'union all' }],
      n: ['sum1', 'u', { fields: [field('customer', { bgroup: '1' }), field('total', { sumtype: 'sum' })] }],
    },
    `select customer, round(sum(total), 2) as total from (select customer, total from orders
     union all select customer, amount from shop_sales) group by customer`,
  ],
  [
    'whole amounts that are divided, among others and months',
    {
      p: table('products', { where: 'price / 7 > cost / 6' }),
      q: query(
        'select code, round(price / 7, 3) as week, (cast(substr(code, -1) as integer) + 2) / 3 as quarter from products',
      ),
      j: [
        'link',
        'p q',
        {
          linktype: 'userdef',
          deflink:
            'select p.code, week, quarter, round(p.price / 9, 3) as ninth from p join q on q.code = p.code',
        },
      ],
    },
    `select code, round(price / 7.0, 3) as week, (cast(substr(code, -1) as integer) + 2) / 3 as quarter, round(price / 9.0, 3) as ninth
     from products where price / 7.0 > cost / 6.0`,
  ],
  [
    'tables of two databases, joined in memory',
    {
      stock: query('select product, sum(quantity) as quantity from stock group by product', 'warehouse'),
      few: ['filter', 'stock', { filterlist: [condition('|quantity|<=|100||')] }],
      stock1: table('order_lines'),
      j: [
        'link1',
        'stock1 few',
        join(
          'stock1',
          { few: 'product=product' },
          {
            fields: [
              field('stock1.product>product'),
              field('stock1.quantity>sold'),
              field('few.quantity>left'),
            ],
          },
        ),
      ],
      s: ['sum1', 'j', { fields: [field('left', { bgroup: '1' }), field('sold', { sumtype: 'sum' })] }],
      r: [
        'sort1',
        's',
        { sortfields: [field('sold', { sorttype: 'desc' }), field('left', { sorttype: 'asc' })] },
      ],
    },
    `select s.quantity as left, sum(l.quantity) as sold from order_lines l
     left join (select product, sum(quantity) as quantity from warehouse.stock group by product having sum(quantity) <= 100) s
       on s.product = l.product
     group by s.quantity order by sold desc, s.quantity`,
  ],
]

/**
 * Makes rows without a table: `values("'A' as item, 5 as n", "'B', 7")` becomes `select 'A' as
 * item, 5 as n union all select 'B', 7`. The first row names the columns for the others, so the
 * names stand in it alone.
 */
const values = (...each: string[]) => query(each.map((value) => `select ${value}`).join(' union all '))
/**
 * A wash rule that writes the dates of some columns as "2026-03-04". The order of day and month
 * isn't given, so it has to be found from the values of each column.
 */
const days = (...names: string[]): WashRule => ({
  name: 'dateformat',
  cols: names.map((fieldname) => ({ fieldname, fieldtitle: '', formatstr: 'yyyy-MM-dd' })),
})
// These cases call `values` and `days`, which are constants and have to exist first, so they join
// the list here. In the first one, "25/3/2026" shows that column `d` begins with the day, and
// "03/04/2026" beside it is 3 April. In column `e`, "3/25/2026" shows the month first, and the
// same text is 4 March. An order found for one column must not leak into the other.
cases.push(
  [
    'dates in the order that one of them tells for all of its column',
    {
      v: values("'#25/3/2026 9:30' as d, '3/25/2026' as e", "'#03/04/2026', '03/04/2026'"),
      w: [
        'wash',
        'v',
        washing({ name: 'replace', fieldname: 'd', replacestr: '#', newstr: '' }, days('d', 'e')),
      ],
      s: ['sort1', 'w', { sortfields: [field('d', { sorttype: 'asc' })] }],
    },
    "select '2026-03-25' as d, '2026-03-25' as e union all select '2026-04-03', '2026-03-04'",
  ],
  [
    'numbers that a rule has left alone, sorted and compared as such',
    {
      v: values('9 as n', '10', '100', '8.5'),
      w: ['wash', 'v', washing({ name: 'replace', fieldname: 'n', replacestr: '¥', newstr: '' })],
      f: ['filter', 'w', { filterlist: [condition('|n|>=|9||')] }],
      r: ['sort1', 'f', { sortfields: [field('n', { sorttype: 'desc' })] }],
    },
    'select 100 as n union all select 10 union all select 9',
  ],
  [
    'long whole numbers with all their digits',
    {
      v: values('2025010112345678 as no', '2025010112345679', '20250101123456789'),
      f: ['filter', 'v', { filterlist: [condition('|no|like|5678||')] }],
      w: ['wash', 'f', washing({ name: 'addstr', fieldname: 'no', leftstr: 'SO' })],
    },
    "select 'SO2025010112345678' as no union all select 'SO20250101123456789'",
  ],
  [
    'texts as the numbers that people mean',
    {
      v: [
        'sqlin',
        '',
        {
          ...values("'1,234.50' as n", "'１２'", "' '", "'¥0.25'")[2],
          fields: [field('n>words'), field('n', { dbtype: 'number', digital: 1 })],
        },
      ],
      s: ['sum', 'v', { fields: [field('n', { sumtype: 'sum' }), field('words', { sumtype: 'min' })] }],
    },
    "select 1246.8 as n, '1,234.50' as words",
  ],
  [
    'texts as the dates that a designer calls them, with their times where one has any',
    {
      v: [
        'sqlin',
        '',
        {
          ...values(
            "'2026/3/4' as d, '2026-3-4 9:30' as m, '1,234' as n",
            "'2026年10月4日', '2026/03/04', '2'",
            "'20260228', '2026-03-04 10:00:00', '3'",
          )[2],
          fields: [
            field('d', { dbtype: 'date' }),
            field('m', { dbtype: 'date' }),
            field('n', { dbtype: 'number' }),
          ],
        },
      ],
      f: ['filter', 'v', { filterlist: [condition('|d|>=|2026-03-01||and'), condition('|m|=|2026/3/4||')] }],
      s: ['sort', 'f', { sortfields: [field('d', { sorttype: 'asc' })] }],
    },
    `select '2026-03-04' as d, '2026-03-04 09:30:00' as m, 1234 as n
     union all select '2026-10-04', '2026-03-04 00:00:00', 2`,
  ],
  [
    'a date that is written otherwise, far behind the first ones',
    {
      v: [
        'sqlin',
        '',
        {
          ...query(`with recursive n (i) as (select 1 union all select i + 1 from n where i < 150)
            select case i when 150 then '2026/3/5' else '2026-03-04' end as d from n`)[2],
          fields: [field('d', { dbtype: 'date' })],
        },
      ],
      f: ['filter', 'v', { filterlist: [condition('|d|>|2026-03-04||')] }],
    },
    "select '2026-03-05' as d",
  ],
  [
    'days beside moments on them, as spreadsheets and databases write days',
    {
      a: ['sqlin', '', { ...query("select '2026/3/4' as d")[2], fields: [field('d', { dbtype: 'date' })] }],
      b: query("select '2026-03-04 00:00:00' as d, 7 as n union all select '2026-03-04 09:30:00', 8"),
      c: query("select '2026-03-04' as d, 9 as i"),
      j: ['link1', 'a b', join('a', { b: 'd=d' }, { fields: [field('b.d>d'), field('b.n>n')] })],
      k: ['link1', 'j c', join('j', { c: 'd=d' }, { fields: [field('j.n>n'), field('c.i>i')] })],
    },
    'select 7 as n, 9 as i union all select 8, 9',
  ],
  [
    'such numbers in a join of one database',
    {
      v: ['sqlin', '', { ...values("'1,234' as n", "'7'")[2], fields: [field('n', { dbtype: 'number' })] }],
      o: values('1234 as n', '8'),
      j: ['link', 'v o', join('v', { 'o:inner': 'n=n' }, { fields: [field('o.n>n')] })],
    },
    'select 1234 as n',
  ],
  [
    'what holds a sign that patterns know',
    {
      v: values("'50%' as rate", "'50'", "'a_b'"),
      f: ['filter', 'v', { filterlist: [condition('|rate|like|{sign}||')] }],
    },
    "select '50%' as rate",
  ],
  [
    'days and amounts in the SQL of inputs, as people write them, also where only sums leave a query',
    {
      t: table('orders', { where: "order_date >= {day} and total > '1,000'", fields: [field('customer')] }),
      q: query(`select customer, sum(total) as total from orders o join customers c on c.code = o.customer
        where date(o.entered) < '20250801' and order_date between {day} and '2025年12月31日' group by customer`),
      j: ['link', 't q', join('t', { 'q:inner': 'customer=customer' }, { fields: [field('q.total>total')] })],
      s: [
        'sum',
        'j',
        { fields: [field('total', { sumtype: 'max' }), field('total>n', { sumtype: 'count' })] },
      ],
    },
    `select max(q.total) as total, count(*) as n from orders t join (
       select customer, sum(total) as total from orders
       where entered < '2025-08-01' and order_date between '2025-07-01' and '2025-12-31' group by customer
     ) q using (customer) where t.order_date >= '2025-07-01' and t.total > 1000`,
  ],
  [
    'columns that differ in the case of a letter beyond A to Z',
    {
      v: values('1 as σ, 2 as Σ', '3, 4'),
      f: ['filter', 'v', { filterlist: [condition('|Σ|=|2||')] }],
      w: ['wash', 'f', washing({ name: 'addstr', fieldname: 'Σ', leftstr: '#' })],
    },
    "select 1 as σ, '#2' as Σ",
  ],
)

// The cases of both lists run through one test. The list is read when this block is set up, so
// cases that are added to it further down in the file would not run.
describe('a trial gives the rows of the query written by hand', () => {
  it.each(cases)('%s', async (_, nodes, sql) => {
    // All cases get these four, whether they use them or not. The day is written with slashes on
    // purpose, while the queries by hand say '2025-07-01': the process has to read it as a date
    // before it compares.
    const parameters = [
      { paracode: 'para1', paraname: '类别', defvalue: '办公家具' },
      { paracode: 'para2', paraname: '下限', defvalue: '300' },
      { paracode: 'para3', paraname: 'sign', defvalue: '%' },
      { paracode: 'para4', paraname: 'day', defvalue: '2025/7/1' },
    ]
    const expected = byHand(sql)
    // Two empty lists are equal, so a case whose query finds nothing would prove nothing. The demo
    // data must have rows for each of them.
    expect(expected.length).toBeGreaterThan(0)
    const found = await rowsOf(nodes, parameters)
    // A trial hands out the first 1000 rows of a node, so a longer result by hand is cut to the
    // same length. The order counts as well, which is why several cases end with a sort.
    expect(found).toEqual(expected.slice(0, 1000))
    // `toEqual` takes objects with the same keys in another order for equal. The columns of a node
    // have an order that designers set by `sortno`, so the names are compared once more as a list.
    expect(Object.keys(found[0] ?? {})).toEqual(Object.keys(expected[0] ?? {}))
  })
})

// Washed rows are no longer what a database file holds, so each node behind `w` has to read them
// from memory. The chain shows that it does: `kind` has two leading blanks until the first rule
// takes them off, and the filter would find no "project" otherwise. The second wash puts a "#"
// before the customer, without which the join to `'#' || code` would find no region.
it('goes on in SQL with washed rows, and washes them again', async () => {
  const found = await rowsOf({
    o: query("select code, customer, total, '  ' || kind as kind from orders"),
    w: [
      'wash',
      'o',
      washing(
        { name: 'blankreplace', delway: 'start', cols: [field('kind') as never] },
        {
          name: 'coltocols_split',
          fieldname: 'code',
          splitchar: '-',
          newcols: [{ sortno: 10, fieldname: 'first' }],
        },
      ),
    ],
    f: ['filter', 'w', { filterlist: [condition('|kind|=|project||')] }],
    w1: ['wash', 'f', washing({ name: 'addstr', fieldname: 'customer', leftstr: '#' })],
    c: query("select '#' || code as code, region from customers"),
    j: [
      'link1',
      'w1 c',
      join('w1', { c: 'customer=code' }, { fields: [field('w1.total>total'), field('c.region>region')] }),
    ],
    s: ['sum1', 'j', { fields: [field('region', { bgroup: '1' }), field('total', { sumtype: 'sum' })] }],
    n: ['no', 's'],
    v: ['check', 'n'],
  })
  // The number of a row is counted over the finished groups, in the order in which they come. The
  // query numbers them in the same way, without an order of its own.
  const expected = byHand(`select region, sum(total) as total, row_number() over () as 序号
    from orders o left join customers c on o.customer = c.code where kind = 'project' group by region`)
  expect(expected.length).toBeGreaterThan(1)
  // Adding the same amounts in another order can change the last bits of a sum. The totals may
  // therefore differ by less than 0.00005, while regions and numbers have to be equal.
  expect(found).toEqual(expected.map((row) => ({ ...row, total: expect.closeTo(Number(row.total), 4) })))
})

/**
 * Counts from 1 to `most` inside the database, so a million rows need no table. The rows are made
 * one after the other, and a reader that stops after 1000 pays for no more than these.
 */
const numbers = (most: number) =>
  `with recursive n (i) as (select 1 union all select i + 1 from n where i < ${most}) select i from n`
/**
 * Settings for one total over all rows: no field is marked as a group, so a single row comes out.
 */
const sumOf = (name: string): Partial<EtlMeta> => ({ fields: [field(name, { sumtype: 'sum' })] })

// The limit of 1000 is for showing alone. The sum behind `n` has to meet all rows: 1 + 2 + … +
// 1,000,000 is 1,000,000 × 1,000,001 / 2 = 500,000,500,000, while the first 1000 would give
// 500,500.
it('shows the first of many rows, and sums them all', async () => {
  const nodes: Record<string, Node> = { n: query(numbers(1_000_000)), s: ['sum1', 'n', sumOf('i')] }
  expect(await rowsOf(nodes)).toEqual([{ i: 500_000_500_000 }])
  const { DcProcessMeta: trial } = await tryOut(nodes)
  expect(trial.nodeList[0]).toMatchObject({ meta: { id: 'n' }, have_ret_data: 1 })
  // The designer has to learn that the rows are cut. The note comes with the query that is shown
  // for the node, not as a fault, since the node ran as it should.
  expect(trial.nodeList[0]?.ret_querysql).toContain('只显示前 1000 行')
  const rows = await call<Row[]>('dataCore_nodedata', { ver: trial.ret_version, nodeid: 'canvas-n' })
  expect(rows).toHaveLength(1000)
})

// `n` yields its first 1000 rows at once, but its sum would have to count to 1,000,000,000,000.
// The trial must give up on that one, keep the rows it already has and put the fault at the node
// that took too long.
it('ends a trial that takes too long, and names the node', async () => {
  // Something small is saved first so that there is a stored process to take the other fields
  // from.
  await tryOut({ n: query('select 1 as i') })
  const flow = { ...findProcessing(server.db, 'process', 'test') }
  // The graph is replaced in a copy, so the endless query isn't stored. Calling `runTrial`
  // directly also lets the test pass its own limit as the last argument, which `datacore_test`
  // isn't given here.
  flow.graph = JSON.stringify(graphOf({ n: query(numbers(1e12)), s: ['sum1', 'n', sumOf('i')] }))
  const user = { code: 'sheji', name: '', company: '', rights: [] }
  const trial = await runTrial(flow, { db: server.db, user, now: new Date() }, 4000)
  expect(trial.map(({ rows, fault }) => [rows.length, fault])).toEqual([
    [1000, ''],
    [0, expect.stringContaining('查询用时太长')],
  ])
})

const customers = table('customers')
/**
 * Writes into a table of the trade database from a node that has to be called `t`, as the link is
 * fixed here. The settings come last and can change the target, its fields or the way of adding
 * rows.
 */
const output = (settings: Partial<EtlMeta>): Node => [
  'tableout',
  't',
  { conncode: 'trade', tablename: 'regions', fields: [field('name')], ...settings },
]
/**
 * Splits a name into a new column. Used twice in one wash it would fill `_col1` a second time and
 * lose the first result, which is to be told, also when the second name is "_COL1": the database
 * doesn't tell these two apart.
 */
const split: WashRule = {
  name: 'coltocols_split',
  des: '拆分',
  fieldname: 'name',
  splitchar: '-',
  newcols: [{ sortno: 10, fieldname: '_col1' }],
}
/**
 * Each entry has a part of the message and the process that must lead to it. Many are not about
 * nodes that fail, but about texts that compare otherwise than people mean. "1,234.50" comes
 * before "1000", because the second character "," sorts before "0"; "1000" comes before "12", and
 * "2026/12/1" before "2026/3/4". Such a filter or sort would give wrong rows without a word, so
 * the message names two values that show it.
 */
const refusals: [message: string, nodes: Record<string, Node>][] = [
  ['节点[t]：未选择数据连接', { t: table('customers', { conncode: '' }) }],
  ['节点[t]：数据连接[platform]不存在', { t: table('customers', { conncode: 'platform' }) }],
  ['节点[t]：销售数据库中没有表或视图[people]', { t: table('people') }],
  ['节点[t]：表[customers]中没有字段[age]', { t: table('customers', { fields: [field('age')] }) }],
  ['节点[t]：没有参数[城市]', { t: table('customers', { where: 'city = {城市}' }) }],
  ['节点[f]：连线形成了循环', { f: ['filter', 's'], s: ['sort', 'f'] }],
  ['节点[f]：没有前置节点', { f: ['filter', '', { filterlist: [condition('|name|=|a||')] }] }],
  ['节点[f]：只能有一个前置节点', { t: customers, o: customers, f: ['sort1', 't o'] }],
  [
    '节点[w]：流程测试不能运行清洗规则“通过js代码转换”',
    {
      t: customers,
      w: ['wash', 't', washing({ name: 'cusvalue', des: '通过js代码转换', cols: [field('name') as never] })],
    },
  ],
  [
    '节点[w]：字段名[x" or 1 --]不能含有引号',
    {
      t: customers,
      w: [
        'wash',
        't',
        washing({ name: 'colcompare', fieldname: 'name', fieldname1: 'name', newfieldname: 'x" or 1 --' }),
      ],
    },
  ],
  [
    '节点[j]：有两个输入节点的别名都是[o]',
    { t: table('customers', { alias: 'o' }), o: customers, j: ['link1', 't o'] },
  ],
  [
    '节点[j]：有两个输入节点的别名都是[O]',
    {
      o: customers,
      O: query('select * from orders'),
      j: ['link', 'o O', { linktype: 'userdef', deflink: 'select count(*) as n from o' }],
    },
  ],
  [
    '节点[j]：不同数据库之间无法',
    { o: customers, s: query('select * from stock', 'warehouse'), j: ['link', 'o s'] },
  ],
  ['节点[s]：字段[name]非数字类型，不能使用合计', { t: customers, s: ['sum', 't', sumOf('name')] }],
  [
    '节点[v]：字段[n]中的“abc”不是数字',
    { v: ['sqlin', '', { ...values("'7' as n", "'abc'")[2], fields: [field('n', { dbtype: 'number' })] }] },
  ],
  [
    '节点[v]：字段[n]中的数字有多种货币或单位（$、¥、美元），不能直接合计',
    {
      v: [
        'sqlin',
        '',
        {
          ...values("'¥7元' as n", "'￥1，200'", "'5元'", "'$30'", "'8 美元'", "'1E+05'", '9')[2],
          fields: [field('n', { dbtype: 'number' })],
        },
      ],
    },
  ],
  [
    '节点[v]：字段[d]中有 2 个值不是日期，如“待定”，已留空',
    {
      v: [
        'sqlin',
        '',
        {
          ...values("'2026/3/4' as d", "'待定'", "''", "'待定'")[2],
          fields: [field('d', { dbtype: 'date' })],
        },
      ],
    },
  ],
  ['节点[t]：字段[total]的条件“5万”不是数字', { t: table('orders', { where: "total >= '5万'" }) }],
  [
    '节点[q]：字段[d]的条件“年底”不是日期',
    { q: query("select id from entries where d between '2026' and '年底'") },
  ],
  [
    '节点[u]：字段按顺序合并，节点[b]的字段who、what与第一个输入节点的同名字段顺序不同',
    {
      a: values("1 as id, 'a' as what, 'b' as who"),
      b: values("1 as id, 'b' as who, 'a' as what"),
      u: ['union1', 'a b'],
    },
  ],
  ...["p >= '2026-11'", "p <= '2026年11月'"].map((where): [string, Record<string, Node>] => [
    '节点[t]：字段[p]按文字比较：“202611”不等于“2026',
    { t: table('periods', { where }) },
  ]),
  ...["code = 'c0001 '", "code not in ('X', 'ｃ0001')"].map((where): [string, Record<string, Node>] => [
    '节点[q]：字段[code]有两种写法：“C0001”不等于“',
    { q: query(`select p from periods where ${where}`) },
  ]),
  ...[
    'left join periods b on a.code = b.typed',
    'where code not in (select typed from periods)',
    'where a.code in (select distinct b.typed from periods b)',
  ].map((rest): [string, Record<string, Node>] => [
    '节点[q]：字段[code]有两种写法：“C0002”不等于“c0002”',
    { q: query(`select a.p from periods a ${rest}`) },
  ]),
  [
    '节点[t]：[订单类型]中存的是“sample”，不是“样品”',
    { t: table('vo_order', { conncode: 'company', where: "ctypecode = '样品'" }) },
  ],
  [
    '节点[q]：[订单类型]中存的是“sample”，不是“样品”',
    { q: query("select ccode from vo_order where ctypecode in ('样品')", 'company') },
  ],
  ...['|ctypecode|=|样品||', '|cTypeCode|like|样品||'].map((row): [string, Record<string, Node>] => [
    '节点[f]：[订单类型]中存的是“sample”，不是“',
    {
      t: table('vo_order', { conncode: 'company' }),
      s: ['sort', 't'],
      f: ['filter', 's', { filterlist: [condition(row)] }],
    },
  ]),
  ['节点[out]：销售数据库中没有表或视图[gone]', { t: customers, out: output({ tablename: 'gone' }) }],
  ['节点[out]：表[regions]中没有字段：region', { t: customers, out: output({ fields: [field('region')] }) }],
  [
    '节点[out]：有多行的主键都是“A, 1”，',
    {
      t: values("'A' as name, 1 as code, 10 as n", "'A', 1, 20", "'A', 2, 30"),
      out: output({
        addtype: 'normal',
        fields: [
          field('name', { bkey: '1' }),
          field('n', { tofieldname: 'manager' }),
          field('code', { bkey: '1' }),
        ],
      }),
    },
  ],
  ['节点[out]：更新数据需要主键', { t: customers, out: output({ addtype: 'update' }) }],
  [
    '节点[w]：清洗规则“拆分”覆盖了已有的字段：_col1',
    { t: customers, w: ['wash', 't', washing(split, split)] },
  ],
  [
    '节点[w]：清洗规则“拆分”覆盖了已有的字段：_COL1',
    {
      t: customers,
      w: ['wash', 't', washing(split, { ...split, newcols: [{ sortno: 10, fieldname: '_COL1' }] })],
    },
  ],
  [
    '节点[w]：字段[d]中有 3 个日期可能是两个不同的日期，如“03/04/2026”，已留空',
    {
      v: values("'03/04/2026' as d", "'03/04/2026 9:30'", "'4/5/2026'", "'2026/4/5'"),
      w: ['wash', 'v', washing(days('d'))],
    },
  ],
  [
    '节点[w]：字段[d]中有 1 个日期没有年份，如“3月5日”，按离现在最近的年份读取',
    { v: values("'3月5日' as d", "'2026年3月7日'"), w: ['wash', 'v', washing(days('d'))] },
  ],
  ['节点[n]：节点“序号”覆盖了已有的字段：序号', { v: values('7 as 序号'), n: ['no', 'v'] }],
  [
    '节点[f]：字段[n]按文字比较：“1,234.50”小于“1000”。',
    {
      v: values("'1,234.50' as n", "'-'", "'5.00'"),
      f: ['filter', 'v', { filterlist: [condition('|n|>=|1000||')] }],
    },
  ],
  [
    '节点[s]：字段[d]按文字比较：“2026/12/1”小于“2026/3/4”。',
    {
      v: values("'2026/3/4' as d", "'2026/12/1'"),
      s: ['sort1', 'v', { sortfields: [field('d', { sorttype: 'asc' })] }],
    },
  ],
  [
    '节点[j]：字段[d]按文字比较：“20261201”不等于“2026-12-01”。',
    {
      a: values("'20261201' as d"),
      b: values("'2026-12-01' as day"),
      j: ['link1', 'a b', join('a', { b: 'd=day' })],
    },
  ],
  [
    '节点[f]：字段[n]按文字比较：“1000”小于“12”。',
    {
      v: values("'12' as n", "'5'", "'无'", "'1000'"),
      f: ['filter', 'v', { filterlist: [condition('|n|>=|100||')] }],
    },
  ],
  [
    '节点[f]：字段[d]按文字比较：“2026-03-05”小于“待定”。',
    {
      v: values("'2026-03-04' as d", "'2026-03-05'", "'待定'"),
      f: ['filter', 'v', { filterlist: [condition('|d|>=|2026-03-05||')] }],
    },
  ],
  [
    '节点[f]：字段[month]按文字比较：“2026-03”不等于“2026-03-01”。',
    {
      v: values("'2026-03' as month", "'2026-12'"),
      f: ['filter', 'v', { filterlist: [condition('|month|>=|2026-03-01||')] }],
    },
  ],
  ...['=', '<='].map((sign): [string, Record<string, Node>] => [
    '节点[f]：字段[t]按文字比较：“2026/12/31 18:30”不等于“2026/12/31”。',
    {
      v: values("'2026/12/30 12:00' as t", "'2026/12/31 18:30'"),
      f: ['filter', 'v', { filterlist: [condition(`|t|${sign}|2026/12/31||`)] }],
    },
  ]),
  [
    '节点[j]：字段[t]按文字比较：“2026/12/31 18:30”不等于“2026/12/31”。',
    {
      a: values("'2026/12/31 18:30' as t"),
      b: values("'2026/12/31' as d"),
      j: ['link1', 'a b', join('a', { b: 't=d' })],
    },
  ],
  [
    '节点[w]：字段[a]按文字比较：“1,000.00”不等于“1000”。',
    {
      v: values("'1,000.00' as a, '1000' as b", "'', ''"),
      w: [
        'wash',
        'v',
        washing(
          { name: 'colcompare', fieldname: 'a', fieldname1: 'b', newfieldname: 'same' },
          { name: 'colcompare', fieldname: 'same', fieldname1: 'b', newfieldname: 'again' },
        ),
      ],
    },
  ],
  [
    '节点[j]：字段[invoice]有两种写法：“12346”不等于“00012346”',
    {
      a: values("'00012346' as invoice"),
      b: values("'00012346' as invoice", "'12346'"),
      j: ['link1', 'a b', join('a', { b: 'invoice=invoice' })],
    },
  ],
  [
    '节点[j]：字段[code]有两种写法：“b02 ”不等于“B02”',
    {
      a: values("'A01' as code", "'b02 '"),
      b: values("'A01' as code", "'B02'"),
      j: ['link1', 'a b', join('a', { b: 'code=code' })],
    },
  ],
  [
    '节点[j]：字段[card]有两种写法：“6222 0202 0011 2345 678”不等于“6222020200112345678”',
    {
      a: values("'6222 0202 0011 2345 678' as card"),
      b: values("'6222020200112345678' as card"),
      j: ['link1', 'a b', join('a', { b: 'card=card' })],
    },
  ],
  [
    '节点[s]：字段[item]有两种写法：“螺丝”不等于“螺丝 ”',
    {
      v: values("'螺丝' as item, 1200 as n", "'螺丝 ', 300.5"),
      s: ['sum1', 'v', { fields: [field('item', { bgroup: '1' }), field('n', { sumtype: 'sum' })] }],
    },
  ],
  [
    '节点[u]：去重去掉了 2 行相同的数据。',
    {
      a: values("'A' as shop, 10 as amount", "'A', 10", "'B', 20"),
      b: values("'A' as shop, 10 as amount"),
      u: ['union1', 'a b', { uniontype: 'union' }],
    },
  ],
  [
    '节点[j]：字段[region]两边都有空值，空值之间不关联',
    {
      a: values("'E' as region", 'null'),
      b: values("'E' as region", 'null'),
      j: ['link1', 'a b', join('a', { b: 'region=region' })],
    },
  ],
  ['（数据模型[customer]的表名是 vo_customer）', { q: query('select * from customer', 'company') }],
  ['节点[t]：设置[where]的格式无效', { t: table('customers', { where: {} as string }) }],
  ['节点[t]：设置[fields]的格式无效', { t: table('customers', { fields: [null] as never }) }],
]
/** The refusal of the trial as a whole, or of its nodes. */
async function faultsOf(
  nodes: Record<string, Node>,
  parameters?: Partial<ProcessParameter>[],
): Promise<string> {
  // A refusal of the whole trial goes first, as no node has anything to tell then. Otherwise there
  // is a line for each node, also for those without a fault: a node `s` with nothing to tell gives
  // "节点[s]：", and tests that expect silence compare with just that.
  const { msg, DcProcessMeta: trial } = await tryOut(nodes, parameters)
  return msg || trial.nodeList.map(({ meta, ret_error }) => `节点[${meta.id}]：${ret_error}`).join('\n')
}
// The texts in the table are the beginning or the middle of longer messages, so it is enough that
// they occur. Messages of other nodes may stand beside them.
it.each(refusals)('refuses: %s', async (message, nodes) => {
  expect(await faultsOf(nodes)).toContain(message)
})

// A limit that is empty or not a number makes a comparison that finds nothing, or everything. It
// is told, unless the query deals with the blank itself: `{none} = '' or d >= {none}` is the usual
// way to make a limit optional, and `d > ''` asks for what isn't blank. The last two show that a
// computed column is traced to its name through a sum and an inner query.
it.each([
  ['select id from entries where d >= {none}', '字段[d]的条件没有值'],
  ['select p from periods where p <= {none}', '字段[p]的条件没有值'],
  ["select id from entries where {none} = '' or d >= {none}", ''],
  ["select id from entries where d > ''", ''],
  [
    'select customer from orders group by 1 having round(sum(total), 2) > {much}',
    '字段[total]的条件“5万”不是数字',
  ],
  [
    'select n from (select count(*) as n from orders group by customer) where n > {much}',
    '字段[n]的条件“5万”不是数字',
  ],
])('tells of a limit that is missing or no number: %s', async (sql, message) => {
  const parameters = Object.entries({ none: '', much: '5万' }).map(([paracode, defvalue]) => ({
    paracode,
    paraname: paracode,
    defvalue,
  }))
  // The same message may come more than once. The set folds repeats, and the comparison with a
  // list of one fails as soon as anything else is told. For the cases without a message, the line
  // of the node has to end behind its colon.
  const told = (await faultsOf({ q: query(sql) }, parameters)).split('\n')
  expect([...new Set(told)]).toEqual([`节点[q]：${message}`])
})

// An item without issues has no row to add up. Whether a designer sums behind the join or before
// it, that item must turn up both where they ask for less than 10 and where they ask for blanks,
// or it would be missing from the list of things to order.
describe('a reorder list has the items that nobody has issued', () => {
  // B has no known stock, and C is the item that has no issues.
  const goods = values("'A' as item, 5 as stock", "'B', null", "'C', 9")
  // A is issued twice, 12 + 3 = 15, and B once, 4. This gives the "A 15 2", "B 4 1" and "C 0 0" of
  // the expected texts: the item, the sum and the number of issues.
  const issues = values("'A' as item, 12 as n", "'A', 3", "'B', 4")
  const joined = (main: string, other: string) => join(main, { [other]: 'item=item' })
  // These are the totals for the way that sums first. Behind the join they are called `s_n` and
  // `s_times`, after the alias of the node; the other way renames its totals to the same, so one
  // filter fits both.
  const totals = [field('n', { sumtype: 'sum' }), field('n>times', { sumtype: 'count' })]
  // The sign and value come as the middle cells of a condition, so "s_n|<|10" becomes "|s_n|<|10".
  // With nothing behind the last bar the value is empty and the test is for blanks.
  const few = (from: string, test: string): Node => ['filter', from, { filterlist: [condition(`|${test}`)] }]
  // The third item is what stands before `item` in the last node: a join without a list of fields
  // puts the alias before each name, while the sum behind the join has renamed `goods_item` to
  // `item`.
  const ways: [way: string, nodes: Record<string, Node>, prefix: string][] = [
    [
      'summed behind the join',
      {
        goods,
        issues,
        j: ['link1', 'goods issues', joined('goods', 'issues')],
        s: [
          'sum1',
          'j',
          {
            fields: [
              field('goods_item>item', { bgroup: '1' }),
              field('issues_n>s_n', { sumtype: 'sum' }),
              field('issues_n>s_times', { sumtype: 'count' }),
            ],
          },
        ],
      },
      '',
    ],
    [
      'summed before it',
      {
        goods,
        issues,
        s: ['sum1', 'issues', { fields: [field('item', { bgroup: '1' }), ...totals] }],
        j: ['link1', 'goods s', joined('goods', 's')],
      },
      'goods_',
    ],
  ]
  // Two ways with four tests each make eight. C is found by "= 0" and by "= blank" alike, and "<>
  // blank" leaves it out although its count reads 0: a total of nothing counts as both.
  it.each(
    ways.flatMap(([way, nodes, prefix]) =>
      [
        ['s_n|<|10', 'B 4 1, C 0 0'],
        ['s_n|=|0', 'C 0 0'],
        ['s_n|=|', 'C 0 0'],
        ['s_times|<>|', 'A 15 2, B 4 1'],
      ].map(([test = '', found = '']) => ({ way, test, found, nodes, prefix })),
    ),
  )('$way: $test', async ({ test, found, nodes, prefix }) => {
    // The filter goes behind whatever node is last, and being added last itself, it is the one
    // whose rows are read.
    const rows = await rowsOf({ ...nodes, f: few(Object.keys(nodes).at(-1) ?? '', test) })
    const texts = rows.map((row) => [row[`${prefix}item`], row.s_n, row.s_times].join(' '))
    expect(texts.join(', ')).toBe(found)
  })

  // B is neither below 9 nor above it, as its stock isn't known. A filter for low stock drops it,
  // and the designer should hear of that one row. Nothing is told when the second condition asks
  // for blanks and so keeps the row. The colon parts two rows of the filter, of which the first
  // ends with "or".
  it.each([
    ['stock|<|9', true],
    ['stock|>=|0', false],
    ['stock|<|9||or:stock|=|', false],
  ])('and tells of those whose stock is blank: %s', async (tests, isTold) => {
    const filterlist = tests.split(':').map((test) => condition(`|${test}`))
    const told = '有 1 行因为字段[stock]为空而没有留下'
    const found = await faultsOf({ goods, f: ['filter', 'goods', { filterlist }] })
    expect(found.includes(told)).toBe(isTold)
  })
})

// The third row is a total that somebody typed below the others: 5 + 7 = 12. Adding it up gives
// 24. It is to be recognised although its name has a blank in the middle, and because `job` is
// empty there.
it('tells of totals among the rows that it adds up', async () => {
  const nodes: Record<string, Node> = {
    v: values("'张三' as who, '会计' as job, 5 as n", "'李四', '设计', 7", "'合 计', null, 12"),
    f: ['filter', 'v', { filterlist: [condition('|who|<>|合 计')] }],
    all: ['sum1', 'v', sumOf('n')],
    some: ['sum1', 'f', sumOf('n')],
  }
  const told = await faultsOf(nodes)
  expect(told).toContain('节点[all]：有 1 行本身是合计，会重复计算')
  // The pattern has no flag for several lines, so `$` is the end of the whole text. `some` is the
  // last node, and nothing may follow its colon: the filter before it has removed the total.
  expect(told).toMatch(/节点\[some]：$/)
})

// Invoice A1 has two payments, so the join shows its 100 twice. The sum of `i_total` is 300
// instead of 200. An average over repeated rows gives some invoices more weight than others, so it
// is told as well, even though with these amounts it happens to stay 100.
it.each(['sum', 'avg'])(
  'tells of an invoice that is added up once for each of its payments, as long as they are there: %s',
  async (sumtype) => {
    // With day 4 all three payments pass the filter and A1 is there twice. With day 5 its first
    // payment is gone, each invoice is left once and the sum is right. The wash between the filter
    // and the sum changes nothing about this, but what is known of the rows has to get through it.
    const nodes = (day: string): Record<string, Node> => ({
      i: values("'A1' as no, 100 as total", "'A2', 100"),
      p: values("'A1' as no, 60 as paid, 4 as day", "'A1', 40, 5", "'A2', 100, 5"),
      j: ['link1', 'i p', join('i', { p: 'no=no' })],
      f: ['filter', 'j', { filterlist: [condition(`|p_day|>=|${day}`)] }],
      w: ['wash', 'f', washing({ name: 'blankreplace', cols: [{ fieldname: 'i_no', fieldtitle: '' }] })],
      s: ['sum1', 'w', { fields: ['i_total', 'p_paid'].map((name) => field(name, { sumtype })) }],
    })
    const fault = '字段[i_total]重复计算：关联使表[i]的同一行出现多次。请先聚合另一个表，再关联'
    // The fault names the column of the invoice. `p_paid` comes from the side whose rows are there
    // once, so its sum is right and isn't mentioned.
    expect(await faultsOf(nodes('4'))).toContain(`节点[s]：${fault}`)
    expect(await faultsOf(nodes('5'))).not.toContain('重复')
  },
)

// Comparing each row with each other one would take 50,000 × 50,000 = 2.5 billion steps. The
// second input gives its numbers as texts in one run and as the result of a calculation in the
// other; both have to match the whole numbers of the first input without falling back to that.
it.each(['cast(i as text)', 'i + 0'])('joins many rows in a moment: the others have %s', async (number) => {
  const many = (value: string) =>
    query(`with recursive counted(i) as (select 1 union all select i + 1 from counted where i < 50000)
      select ${value} as n from counted`)
  const nodes = {
    a: many('cast(i as integer)'),
    b: many(number),
    j: ['link1', 'a b', join('a', { b: 'n=n' })] satisfies Node,
    s: ['sum1', 'j', { fields: [field('b_n>found', { sumtype: 'count' })] }] satisfies Node,
  }
  // The count skips rows without a partner, so 50,000 also proves that each number found its
  // match, not just that the join came to an end.
  expect(await rowsOf(nodes)).toEqual([{ found: 50_000 }])
})

// For "not 0" a missing amount counts as 0 and goes with it, so 5 alone is left. For "not 5" it
// isn't 5, and it stays beside the 0. In plain SQL `null <> 5` isn't true, and the second filter
// would give one row.
it('leaves out lines without an amount where those of 0 are left out', async () => {
  const kept = (row: string) =>
    rowsOf({ v: values('5 as n', 'null', '0'), f: ['filter', 'v', { filterlist: [condition(row)] }] })
  expect(await kept('|n|<>|0||')).toEqual([{ n: 5 }])
  expect(await kept('|n|<>|5||')).toHaveLength(2)
})

// The counterpart to the messages above: these texts look like numbers or dates and yet are
// compared as they should be. In a list with "007" the account "100201" belongs before "1999", and
// two moments a few minutes apart are two moments. A warning here would teach designers to ignore
// warnings that matter.
it('says nothing of texts that are codes, or of moments beside moments', async () => {
  const codes = values("'1001' as code", "'100201'", "'007'", "'7'", "'1999'")
  const found = await faultsOf({
    a: codes,
    f: ['filter', 'a', { filterlist: [condition('|code|<=|1999||')] }],
    b: codes,
    j: ['link1', 'f b', join('f', { b: 'code=code' })],
    s: ['sum1', 'a', { fields: [field('code', { bgroup: '1' })] }],
    m: values("'2026-03-04 10:15:00' as t"),
    n: values("'2026-03-04 10:20:00' as t"),
    k: ['link1', 'm n', join('m', { n: 't=t' })],
    o: values("'2026/12/31 18:30' as t"),
    g: ['filter', 'o', { filterlist: [condition('|t|>=|2026/12/31||')] }],
  })
  // This takes off the name of each node and expects nothing else to be left. The pattern has one
  // dot for the name, so the nodes of this test need names of a single letter.
  expect(found.replace(/节点\[.\]：/g, '').trim()).toBe('')
})

// A node that can't run takes down what depends on it, and nothing more. `u` has one good input
// and one bad one and still can't run. `m` and `s` name `api` as the cause, not the node right
// before them, so the designer knows where to look.
it('runs all but the nodes that it can’t, and those behind them', async () => {
  const { msg, DcProcessMeta: trial } = await tryOut({
    t: customers,
    f: ['filter', 't', { filterlist: [condition('|level|=|A||')] }],
    api: ['webapiin', '', { label: 'WebAPI输入' }],
    u: ['union1', 'f api'],
    m: ['mail', 'u'],
    s: ['sort1', 'm'],
    o: table('orders'),
    out: [
      'tableout',
      'o',
      { conncode: 'trade', tablename: 'regions', fields: [field('code', { tofieldname: 'name' })] },
    ],
  })
  expect(msg).toBe('')
  // Each node gives its fault, or 1 when it has rows. Putting both into one value means that a
  // node that has rows and a fault as well would show the fault and fail the comparison.
  const told = trial.nodeList.map(({ meta, ret_error, have_ret_data }) => [
    meta.id,
    ret_error || have_ret_data,
  ])
  expect(Object.fromEntries(told)).toEqual({
    t: 1,
    f: 1,
    api: '流程测试不能运行“WebAPI输入”',
    u: '前面的节点[api]没有运行',
    m: '前面的节点[api]没有运行',
    s: '前面的节点[api]没有运行',
    o: 1,
    out: 1,
  })
})
// Saving a header and saving a graph are two operations, so a process can exist without nodes. The
// trial has to say so in its message.
it('refuses a process that has a header alone', async () => {
  await call('sysrun_savepro', { code: 'bare', name: '空' })
  expect((await call('datacore_test', { taskcode: 'bare' })).msg).toContain('还没有保存')
})

// The text of a designer ends up inside longer statements. Some of these lines begin a second
// statement, some close the bracket that stands around them, and others call functions for files,
// write rows or change a setting of the connection. None may be carried out, wherever a designer
// can put it.
describe('SQL of designers only reads its own connection', () => {
  const platform = `${server.folder}/platform.db`
  // The file must not exist before or after: statements that write to it are recognised by its
  // being there.
  const stolen = `${server.folder}/stolen.db`
  it.each([
    `attach '${platform}' as p`,
    `select 1; attach '${platform}' as p`,
    `select 1) as q; attach '${platform}' as p; select * from (select 1`,
    `select 1) union select * from (select 2`,
    `vacuum into '${stolen}'`,
    'select * from people',
    'select file from pragma_database_list',
    "select load_extension('x')",
    `select writefile('${stolen}', 'x')`,
    `select readfile('${platform}')`,
    'delete from orders returning code',
    'pragma query_only = 0',
  ])('%s', (sql) => expectRefused(sql, 'trade', 'orders', 'code'))

  // The company's own has more than its records.
  it.each([
    `select 1; attach '${platform}' as p`,
    `vacuum into '${stolen}'`,
    `select readfile('${platform}')`,
    'delete from vo_order returning ccode',
    'select count(*) from people',
    'select count(*) from sessions',
    'select count(*) from web_messages',
    'select count(*) from files',
    'select sql from sqlite_master',
    'select hex(data) from sqlite_dbpage',
  ])('%s, of the company', (sql) => expectRefused(sql, 'company', 'vo_order', 'ccode'))

  // Puts the same text in the five places that take words of a designer: the question for columns,
  // a query, the condition of a table, the name of a field and a join in their own words. Each of
  // them builds its statement in another way, so passing one tells nothing about the others. The
  // table and column have to exist, or the refusal could come from their absence.
  async function expectRefused(sql: string, conncode: string, tablename: string, column: string) {
    const data = JSON.stringify({ name: 'sqlin', conncode, sql })
    expect((await call('datacore_schema', { data })).bsuc).toBe(false)
    expect((await tryOut({ n: query(sql, conncode) })).bsuc).toBe(false)
    const of = (settings: Partial<EtlMeta>) => table(tablename, { conncode, ...settings })
    expect((await tryOut({ t: of({ where: `1 = (${sql})` }) })).bsuc).toBe(false)
    // The name holds a quote that would end the quoted identifier, and `--` that would turn the
    // rest of the statement into a comment. It is split at its first ">", which leaves everything
    // behind it as the new name.
    const named = field(`${column}>a" from ${tablename} where (${sql}) --`)
    expect((await tryOut({ t: of({ fields: [named] }) })).bsuc).toBe(false)
    const deflink = `a, b where 1 = (${sql})`
    // The two inputs are sound by themselves and run, so the refusal has to be that of the join.
    // This is why the faults are read by node here.
    const joined = await faultsOf({
      a: of({}),
      b: of({}),
      j: ['link', 'a b', { linktype: 'userdef', deflink }],
    })
    // A dot doesn't match the end of a line, so there has to be some text on the line of `j`
    // itself, not just a line of another node below it.
    expect(joined).toMatch(/节点\[j\]：./)
    expect(existsSync(stolen)).toBe(false)
  }
})

// The records live in the server's own database, and `products` in that of the trade connection,
// so the rows have to meet in memory. The name "VO_Product" is written in other letters than in
// the database and must still be found.
it("joins the company's own records with other connections, and writes nothing into them", async () => {
  const own = { conncode: 'company' }
  const nodes = {
    p: table('VO_Product', { ...own, where: "ccode < 'P02'", fields: [field('ccode'), field('iprice')] }),
    l: query('select cproduct, iquantity from vb_order_lines', 'company'),
    t: table('products', { fields: [field('code'), field('name')] }),
    j: ['link1', 'p l t', join('p', { l: 'ccode=cproduct', t: 'ccode=code' })],
    s: [
      'sum1',
      'j',
      { fields: [field('p_ccode>code', { bgroup: '1' }), field('l_iquantity>sold', { sumtype: 'sum' })] },
    ],
    r: ['sort1', 's', { sortfields: [field('code', { sorttype: 'asc' })] }],
  } satisfies Record<string, Node>
  // The third table is left out by hand: a left join to products by their code adds no rows as
  // long as each code is there once, and none of its columns is asked for.
  const expected = server.db.all(`select ccode as code, sum(iquantity) as sold from vo_product
    left join vb_order_lines on cproduct = ccode where ccode < 'P02' group by ccode order by ccode`)
  expect(expected.length).toBeGreaterThan(1)
  expect(await rowsOf(nodes)).toEqual(expected)

  // What a designer may not read is answered as if it weren't there. For the name of a data model,
  // "order", the answer gives the table behind it. A target in this connection is refused both in
  // a trial and when its columns are asked for.
  expect(await faultsOf({ t: table('people', own) })).toContain('没有表或视图[people]')
  expect(await faultsOf({ t: table('order', own) })).toContain('的表名是 vo_order')
  const target = { name: 'tableout', tablename: 'vo_order', ...own }
  expect(await faultsOf({ t: table('orders'), out: ['tableout', 't', target] })).toContain('只能读取')
  expect((await call('datacore_schema', { data: JSON.stringify(target) })).msg).toContain('只能读取')
})

// The records write a day as "2026-03-01". Compared as text, "2026/3/1" comes behind all days of
// 2026 that are written with hyphens, as "/" sorts after "-", and the filter would find none of
// that March.
it("finds the days of the company's own records however a designer writes them", async () => {
  const own = { conncode: 'company', tablename: 'vo_order', fields: [field('ccode'), field('ddate')] }
  const nodes = {
    t: ['tablein', '', own],
    f: [
      'filter',
      't',
      { filterlist: [condition('|ddate|>=|2026/3/1||and'), condition('|ddate|<|2026-4-1||')] },
    ],
  } satisfies Record<string, Node>
  // Pictures may stand among the records' texts.
  server.db.run("update vo_order set cmemo = ? where ccode = 'SO2025010001'", 'x'.repeat(1_100_000))
  const sql = "select ccode from vo_order where ddate like '2026-03-%' order by 1"
  // The nodes have no sort, so their order means nothing. Both lists are put in order by code
  // before they are compared.
  const codes = (await rowsOf(nodes)).map(({ ccode }) => String(ccode)).sort()
  expect(codes).toEqual(server.db.all(sql).map(({ ccode }) => ccode))
})

// In the first run a column declared as a date holds a time, and in the second one declared as a
// datetime holds a bare day. Cutting or filling the values by the declaration would make the two
// sides differ, and the join would find nothing.
it.each([
  ['day', '2026-03-04 00:00:00', '2026-03-05 09:30:00'],
  ['moment', '2026-03-04', '2026-03-05'],
])(
  'reads tables with pictures, and joins by what their dates are, not by what they are called: %s',
  async (name, found, other) => {
    const trade = new Database(connectionFile(server.folder, 'trade'))
    // The table is dropped at the end, also after a failure. The second run and a later test
    // create one with the same name, which would fail if it were still there.
    onTestFinished(() => {
      trade.exec('drop table visits')
      trade.close()
    })
    // The photo isn't among the fields of the node. It is there because looking at a table must
    // cope with a column of bytes.
    trade.exec(`create table visits (code text, photo blob, day date, moment datetime);
    insert into visits values ('V1', x'89504eff', '2026-03-04 00:00:00', '2026-03-04')`)
    const nodes: Record<string, Node> = {
      m: query(`select '${found}' as d union all select '${other}'`),
      v: table('visits', { fields: [field('code'), field(name)] }),
      j: ['link1', 'm v', join('m', { v: `d=${name}` }, { fields: [field('m.d>d'), field('v.code>code')] })],
    }
    // The first value finds its visit and the other one keeps its row with an empty code. Both
    // come out as they were written: matching the days must not rewrite what is shown.
    expect(await rowsOf(nodes)).toEqual([
      { d: found, code: 'V1' },
      { d: other, code: null },
    ])
  },
)

// 1234.5 and "1,234.50" are the same amount, and the comparison of the two columns reads them so.
// There is no misreading to tell. "3.00" is a text as well, but it is none of the 7.3 that the
// query asks for, however it is read.
it('says nothing of amounts that are read as what they are compared with, or that nobody asked for', async () => {
  const trade = new Database(connectionFile(server.folder, 'trade'))
  onTestFinished(() => {
    trade.exec('drop table sheet')
    trade.close()
  })
  trade.exec("create table sheet as select 1234.5 as a, '1,234.50' as b, '3.00' as c")
  const nodes: Record<string, Node> = {
    s: table('sheet'),
    w: ['wash', 's', washing({ name: 'colcompare', fieldname: 'a', fieldname1: 'b', newfieldname: 'same' })],
    q: query('select a from sheet where c = 7.3'),
  }
  // The whole text is compared, not a part of it: three nodes, three lines, and nothing behind a
  // colon.
  expect(await faultsOf(nodes)).toBe('节点[s]：\n节点[w]：\n节点[q]：')
})

// Leaving out blanks compares a column of amounts with an empty text, which isn't an amount and
// isn't meant as one. The other table holds 0.1 + 0.2, which is stored as 0.30000000000000004; so
// many digits must not be taken for a number that is written in two ways.
it('says nothing of conditions that leave out blanks, or meet computed numbers', async () => {
  const trade = new Database(connectionFile(server.folder, 'trade'))
  onTestFinished(() => {
    trade.exec('drop table computed')
    trade.close()
  })
  trade.exec('create table computed as select 0.1 + 0.2 as n')
  const where = "price <> '' and price is not null"
  const nodes = {
    p: table('prices', { where, fields: [field('price', { dbtype: 'number' })] }),
    c: table('computed', { where: 'n > 0.2' }),
  }
  expect(await faultsOf(nodes)).toBe('节点[p]：\n节点[c]：')
})

// A bare number could be several things, so it isn't turned into a date by guess. The value stays
// in the rows as it was, and the message counts it. This node has both rows and something to tell,
// which is why the test runs it twice.
it('leaves seconds since 1970 as they are in a column for dates, and tells it', async () => {
  const trade = new Database(connectionFile(server.folder, 'trade'))
  onTestFinished(() => {
    trade.exec('drop table visits')
    trade.close()
  })
  trade.exec('create table visits (moment datetime); insert into visits values (1770010200)')
  const nodes = { v: table('visits', { fields: [field('moment', { dbtype: 'date' })] }) }
  expect(await rowsOf(nodes)).toEqual([{ moment: 1770010200 }])
  expect(await faultsOf(nodes)).toContain('有 1 个值不是日期，如“1770010200”')
})

// The types that designers see have to be right before a process runs. They can be drawn from
// declarations, from values or from the expression that makes a column, and each part of this test
// leaves fewer of these to go by.
it('tells the columns of tables, queries and targets', async () => {
  const paralist = JSON.stringify([{ paracode: 'para1', paraname: '下限', defvalue: '300' }])
  // The parameters go with each question, since a query with {下限} in it can't be read without a
  // value for it.
  const columns = async (meta: Partial<EtlMeta>) =>
    (await call('datacore_schema', { data: JSON.stringify({ conncode: 'trade', ...meta }), paralist }))
      .result as unknown
  const sql =
    'select count(*) as n, max(entered) as last, customer from orders where total > {下限} group by 3'
  expect(await columns({ name: 'sqlin', sql })).toEqual([
    { cfieldname: 'n', cdbtype: 'number' },
    { cfieldname: 'last', cdbtype: 'date' },
    { cfieldname: 'customer', cdbtype: 'text' },
  ])
  // `where 0` leaves no rows, so there are no values to look at. A difference of sums is still a
  // number, and the largest code still a text.
  const none =
    'select customer, sum(total) - sum(received) as open, max(code) as last from orders where 0 group by 1'
  expect(await columns({ name: 'sqlin', sql: none })).toEqual([
    { cfieldname: 'customer', cdbtype: 'text' },
    { cfieldname: 'open', cdbtype: 'number' },
    { cfieldname: 'last', cdbtype: 'text' },
  ])
  // Each column has the expected type first and its values behind it. Digits alone don't decide:
  // amounts such as 5000 and 7500 are numbers, while accounts such as 1001 and 1122, rooms and
  // item codes are texts. A column without values is a text.
  const figures = {
    pieces: ['number', '5', '12', '', '100'],
    price: ['number', '12.50', '9.90', '20'],
    profit: ['number', '80.25', '(50.00)', '12'],
    income: ['number', '5000', '7500', '8000', '3000'],
    day: ['date', '20260105', '20260210', ''],
    account: ['text', '1001', '1122', '2202', '6001'],
    sub: ['text', '1002', '100201', '6602', '660201'],
    item: ['text', '10023', '10045', '10067'],
    room: ['text', '101', '1201', 'A12'],
    none: ['text'],
  }
  // Turns the columns into four rows. The index starts at 1 because the type stands at 0, and a
  // column with fewer values is filled up with empty texts.
  const rows = [1, 2, 3, 4].map((at) => Object.values(figures).map((column) => `'${column[at] ?? ''}'`))
  const db = new Database(connectionFile(server.folder, 'trade'))
  // The columns are created without types, and their values are stored as texts. Nothing but the
  // values themselves can tell what they are.
  db.exec(`create table figures (${Object.keys(figures).join()})`)
  db.exec(`insert into figures values ${rows.map((row) => `(${row.join()})`).join()}`)
  db.close()
  const types = Object.entries(figures).map(([cfieldname, [cdbtype]]) => ({ cfieldname, cdbtype }))
  expect(await columns({ name: 'tablein', tablename: 'figures' })).toEqual(types)
  expect(await columns({ name: 'sqlin', sql: 'select * from figures' })).toEqual(types)
  // No row has a price above 1000 and a day after 2099, so the types can't come from the result.
  // They have to follow from the columns of the table: a day plus a number is a day, and a day
  // minus a day is a number.
  const later =
    "select day, price as cost, day + pieces as due, day - day as age from figures where price > 1000 and day > '2099-01-01'"
  expect(await columns({ name: 'sqlin', sql: later })).toEqual([
    { cfieldname: 'day', cdbtype: 'date' },
    { cfieldname: 'cost', cdbtype: 'number' },
    { cfieldname: 'due', cdbtype: 'date' },
    { cfieldname: 'age', cdbtype: 'number' },
  ])
  // A target is asked by a name in other letters than the table has. Its columns come in the order
  // of the table.
  const target = await columns({ name: 'tableout', tablename: 'Regions' })
  expect(target).toEqual(['code', 'name', 'manager'].map((cfieldname) => ({ cfieldname, cdbtype: 'text' })))
})

// The text has blanks that JSON doesn't need and the number 1.0. Reading it and writing it again
// would give 1 and drop the blanks, so a comparison with the very same text shows that it was
// stored untouched.
it('keeps processes letter for letter, and publishes what was saved', async () => {
  const [data, paralist] = ['{ "nodeList": [], "linkList": [], "own": 1.0 }', '[ {"paracode":"001"} ]']
  const code = 'letters'
  // Nothing has this code yet. The graph is refused instead of making a process without a name.
  expect(await call('sysrun_saveprodata', { code, data, paralist })).toMatchObject({ bsuc: false })
  expect(await call('sysrun_savepro', { code, name: '新流程', memo: '' })).toMatchObject({ result1: 0 })
  // `result1` goes from 0 for the new header to 1 once a graph is saved, and back to 0 after
  // publishing. In this order it tells whether there is something saved that isn't published.
  expect(await call('sysrun_saveprodata', { code, data, paralist })).toMatchObject({ result1: 1 })
  expect(await call('sysrun_getpro', { code })).toMatchObject({
    result: { cprocode: code, cproname: '新流程', cmemo: '', cdata: data, cparalist: paralist },
    result1: 1,
  })
  await call('sysrun_processpub', { code })
  expect(await call('sysrun_getpro', { code })).toMatchObject({ result1: 0 })
  expect((await call('sysrun_tasklist')).result).toContainEqual({ id: code, cproname: '新流程' })
  const flow = { data, paralist: '' }
  // Task flows have an operation of their own but follow the same rule: one that doesn't exist
  // isn't created by saving its graph. The other one comes with the demo data.
  expect((await call('sysrun_saveproflowdata', { code, ...flow })).msg).toContain('任务流[letters]不存在')
  expect(await call('sysrun_saveproflowdata', { code: 'monthly_sales', ...flow })).toMatchObject({
    bsuc: true,
  })
  expect((await call('sysrun_getproflow', { code: 'monthly_sales' })).result).toMatchObject({ cdata: data })
})

// The demo process has seven nodes. A change to the demo tables that breaks one of them shows
// here, as each has to come out with rows.
it('runs the process of the demo company', async () => {
  const trial = await call<{ DcProcessMeta: ProcessTrial }>('datacore_test', { taskcode: 'customer_sales' })
  expect(trial.DcProcessMeta.nodeList.map(({ have_ret_data }) => have_ret_data)).toEqual(Array(7).fill(1))
})

it('answers designers alone, and everybody their own trials', async () => {
  // The list of operations is read from the module, so one that is added later is tested for its
  // rights without a change here. They are called without values: the refusal has to come before
  // anything else is looked at.
  for (const { name } of etlOperations) expect((await call(name, {}, 'sunyue')).msg).toContain('权限')
  const { DcProcessMeta: trial } = await tryOut({ t: customers })
  const asked = { ver: trial.ret_version, nodeid: 'canvas-t' }
  expect(await call('dataCore_nodedata', asked)).toHaveLength(60)
  // The second person is refused with a version that exists, and that the first one could read a
  // moment ago. Knowing the version isn't enough.
  expect(await call('dataCore_nodedata', asked, 'linfan')).toMatchObject({ bsuc: false })
})

// What a column is declared as keeps no text out of it.
const prices = new Database(connectionFile(server.folder, 'trade'))
// The declared type makes SQLite turn texts into numbers where it can. "1,234.50" and the empty
// text can't be turned and stay texts, so this column holds three kinds of content: a written
// amount, a blank and a real number.
prices.exec("create table prices (price decimal(12, 2)); insert into prices values ('1,234.50'), (''), (100)")
// Row 3 is a negative amount as bookkeepers write it. Filters on `abs(price) = 3` have to read it
// as -3, while `like '(%'` has to find the bracket.
prices.exec(`create table marked (id integer, price text);
  insert into marked values (1, '1,234.50'), (2, '待定'), (3, '(3)'), (4, '5'), (5, '')`)
prices.exec(
  `create table dues (id integer, day text); insert into dues values (1, '2026/3/4'), (2, '2026/12/5')`,
)
// `p` has months without a sign between year and month, against which '2026-11' compares wrongly
// as text. `code` and `typed` agree in the first row, differ in the case of a letter in the
// second, and have a blank in the third.
prices.exec(`create table periods (p text, code text, typed text);
  insert into periods values ('202601', 'C0001', 'C0001'), ('202610', 'C0002', 'c0002'), ('202611', 'C0003', '')`)
// The times stand at both edges of November: a second before it, its first moment, its last day in
// the morning, and the first moment of December. A limit that is off by one second or one day
// finds other rows. `paid` has an empty text, a null and zeros, so a test for blanks has to find 1
// and 2 and leave the rest.
prices.exec(`create table entries (id integer, d text); insert into entries values
  (1, '2026-10-31 23:59:59'), (2, '2026-11-01 00:00:00'), (3, '2026-11-30 09:30:00'), (4, '2026-12-01 00:00:00');
  alter table entries add column paid decimal(12, 2);
  update entries set paid = case id when 1 then '' when 2 then null else 0 end`)
prices.close()

/** An input whose column is called a number, a date or a text. */
const called = (dbtype: string, ...each: string[]): Node => [
  'sqlin',
  '',
  { ...values(...each)[2], fields: [field('v', { dbtype })] },
]
/**
 * One condition without brackets, such as "total|=|0". The node before it is named by the caller,
 * so filters can be put behind each other.
 */
const filter = (from: string, test: string): Node => [
  'filter',
  from,
  { filterlist: [condition(`|${test}||`)] },
]
/**
 * Totals over all rows, each written as the way of summing, a blank and the field: "avg
 * price>average". Blanks must not count: for 1,234.50, an empty text and 100 the sum is 1334.5 and
 * the average 667.25, which is half of it, not a third.
 */
const sum = (from: string, ...sums: string[]): Node => [
  'sum1',
  from,
  { fields: sums.map((text) => field(text.split(' ')[1] ?? '', { sumtype: text.split(' ')[0] })) },
]

// The rows are written out here, because a query by hand would share the errors of binary
// fractions. 0.1 + 0.2 - 0.3 leaves about 5.6e-17 and not 0, so an account that balances would
// pass a filter for open ones. 1.005 is stored a little below its value and would round to 1.
// Numbers of 19 digits don't fit into a JavaScript number exactly, so they are expected as texts.
it.each<[title: string, nodes: Record<string, Node>, right: Row[]]>([
  [
    'an account that balances is not open',
    {
      t: values('0.1 as n, 0.1 + 0.2 - 0.3 as total', '0.2, 0', '-0.3, 0'),
      o: filter('t', 'total|=|0'),
      s: sum('o', 'sum n'),
      f: filter('s', 'n|<>|0'),
    },
    [],
  ],
  [
    'halves go up as on paper',
    { t: ['sqlin', '', { ...values('1.005 as n', '2.675')[2], fields: [field('n', { digital: 2 })] }] },
    [{ n: 1.01 }, { n: 2.68 }],
  ],
  [
    'queries of designers compare and round as on paper',
    {
      q: query(
        'select round(sum(n) * 3.35, 2) as n from (select 0.1 as n union all select 0.2) having sum(n) = 0.3',
      ),
    },
    [{ n: 1.01 }],
  ],
  [
    'numbers as people write them, in a column for numbers',
    {
      t: table('prices', { fields: [field('price', { dbtype: '数字' })] }),
      s: sum('t', 'sum price>sum', 'avg price>average'),
    },
    [{ sum: 1334.5, average: 667.25 }],
  ],
  [
    "an input's own condition, which meets numbers and may leave out words",
    {
      p: table('marked', {
        where:
          "marked.price > 1000 and price <> '待定' or abs(price) = 3 and id in (select max(id) - 2 from marked)",
        fields: [field('price>amount', { dbtype: 'number' })],
      }),
    },
    [{ amount: 1234.5 }, { amount: -3 }],
  ],
  [
    "an input's own condition, which finds how amounts are written",
    { p: table('marked', { where: "price like '(%'", fields: [field('price', { dbtype: 'number' })] }) },
    [{ price: -3 }],
  ],
  [
    'the same column called a text',
    { t: table('prices', { fields: [field('price', { dbtype: 'text' })] }) },
    [{ price: '1,234.50' }, { price: null }, { price: '100' }],
  ],
  [
    'a blank is no date',
    { t: called('date', "'2018-01-05' as v", "''"), s: sum('t', 'min v>first', 'count v>dates') },
    [{ first: '2018-01-05', dates: 1 }],
  ],
  [
    'blanks have nothing in common',
    {
      a: values("1 as id, '' as who", "2, ''"),
      b: values("'' as who, 10 as n", "'', 20"),
      j: ['link1', 'a b', join('a', { b: 'who=who' }, { fields: [field('a.id>id'), field('b.n>n')] })],
    },
    [
      { id: 1, n: null },
      { id: 2, n: null },
    ],
  ],
  [
    'blanks and a missing text are one group, which a value can stand for',
    {
      v: values('null as dep, -250 as n', "'', 15000", "' \u3000', 50", "' a', 1", "'#', 200"),
      w: [
        'wash',
        'v',
        washing(
          { name: 'replace', fieldname: 'dep', replacestr: '#', newstr: '' },
          { name: 'nullreplace', cols: [{ fieldname: 'dep', fieldtitle: '', newvalue: '未分配' }] },
        ),
      ],
      s: ['sum1', 'w', { fields: [field('dep', { bgroup: '1' }), field('n', { sumtype: 'sum' })] }],
    },
    [
      { dep: ' a', n: 1 },
      { dep: '未分配', n: 15000 },
    ],
  ],
  [
    'a join in the designer’s own words over texts that are called numbers, and over blanks',
    {
      a: ['sqlin', '', { ...values("'1,000' as v", "'5'")[2], fields: [field('v', { dbtype: 'number' })] }],
      b: values("1000 as n, '' as who", "1000, 'x'"),
      j: [
        'link',
        'a b',
        { linktype: 'userdef', deflink: "select v + 1 as n from a join b on v = n where who = ''" },
      ],
    },
    [{ n: 1001 }],
  ],
  [
    'a join in the designer’s own words has moments on their days',
    {
      a: values("'2026-03-04 09:30:00' as d, 1 as n", "'2026-03-05 00:00:00', 2"),
      b: values("'2026-03-04' as d", "'2026-03-05'"),
      j: [
        'link',
        'a b',
        { linktype: 'userdef', deflink: 'a join b on a.d = b.d', fields: [field('a.n>n'), field('b.d>d')] },
      ],
    },
    [
      { n: 1, d: '2026-03-04' },
      { n: 2, d: '2026-03-05' },
    ],
  ],
  [
    'a join in the designer’s own words divides as on paper what a query gives as whole numbers',
    {
      a: values("cast('1200.00' as numeric) as n"),
      b: values('7 as m'),
      j: ['link', 'a b', { linktype: 'userdef', deflink: 'select round(n / m, 2) as n from a, b' }],
    },
    [{ n: 171.43 }],
  ],
  [
    'days below moments are found by their day',
    {
      a: values("'2026-03-04 09:30:00' as d"),
      b: values("'2026-03-04' as d"),
      u: ['union1', 'a b'],
      f: filter('u', 'd|=|2026-03-04'),
      s: sum('f', 'count d>n'),
    },
    [{ n: 2 }],
  ],
  [
    'what is no date passes no filter for dates',
    {
      t: called('date', "'2026/3/4' as v", "'待定'", "'-'", "'46085'", "'2026/2/30'", '46085'),
      f: filter('t', 'v|>=|2026-03-01'),
    },
    [{ v: '2026-03-04' }, { v: '2026-03-04' }],
  ],
  [
    'filters take a day as sheets write it, a month, and numbers of 19 digits',
    {
      t: values(
        "1745678901234567891 as id, '2026-12-01 09:30:00' as d",
        "1745678901234567892, '2026-12-01 00:00:00'",
        "1745678901234567892, '2026-11-30 23:59:59'",
      ),
      day: filter('t', 'd|=|2026年12月1日'),
      month: filter('day', 'd|=|2026-12'),
      begins: filter('month', 'd|likeleft|2026/12/1'),
      id: filter('begins', 'id|>=|1745678901234567892'),
    },
    [{ id: '1745678901234567892', d: '2026-12-01 00:00:00' }],
  ],
])('%s', async (_, nodes, right) => expect(await rowsOf(nodes)).toEqual(right))

// A limit that is a month stands for all of it, and a day for all its times. `d <= '2026/11'`
// includes row 3 of 30 November, while compared as text it would stop before the month.
// `'2026年11月' < d` begins behind the month and finds row 4 alone. The conditions turn the sides
// round, wrap the column in functions and leave out blanks between words, as each of these has to
// be read alike.
it.each([
  ["d <= '2026/11'", [1, 2, 3]],
  ["'2026年11月' < d", [4]],
  ["d >= '202611' and d < '202612'", [2, 3]],
  ["d > '2025' and d <= '2026年'", [1, 2, 3, 4]],
  ["strftime('%Y%m', d) = '202611' and d like '2026' || '%'", [2, 3]],
  ["strftime('%Y-%m', d) >= '202611' and substr(entries.d, 1, 7) < '2026年12月'", [2, 3]],
  ["substr(d, 1, 7) in ('2026/10', '202612') and substr(d, 6, 2) <> '10'", [4]],
  ["coalesce(d, '') >= '20261130'", [3, 4]],
  ['ifnull(d, d) >= {day}', [3, 4]],
  ["d between '2026-11' and '2026/11/30'", [2, 3]],
  ["d='2026年11月' and id > 0", [2, 3]],
  ["d <> '2026-11-30'", [1, 2, 4]],
  ["'2026/11' = d and id > 0", [2, 3]],
  ["not '2026/11/30' <> d", [3]],
  ["id < 9 and d in ('2026年10月', '2026/11/30')", [1, 3]],
  ["date(d) not in ('2026/11/1','2026-10')and id", [3, 4]],
  ["d like '2026年11月' || '%'", [2, 3]],
  ["d like '2026/11%'", [2, 3]],
  ["d like '%2026/11/1%'", [2]],
  ["d like '2026-1%' and d not like '2026-11-3%'", [1, 2, 4]],
  ["id like '1%' or substr(d, -5) = '59:59' or substr(id, -1) = '3'", [1, 3]],
  ["date(d) <= '2026/11/30' and d >= date('2026/11')", [2, 3]],
  ['paid is null', [1, 2]],
])('finds all days of a month, all times of a day and all blanks at inputs: %s', async (where, right) => {
  const found = right.map((id) => ({ id }))
  const parameters = [{ paracode: 'day', paraname: 'day', defvalue: '20261130' }]
  // The condition goes once into the setting of a table and once into a whole query. The two are
  // built into SQL in different ways and have to find the same rows.
  expect(await rowsOf({ t: table('entries', { where, fields: [field('id')] }) }, parameters)).toEqual(found)
  expect(await rowsOf({ q: query(`select id from entries where ${where}`) }, parameters)).toEqual(found)
})

// SQLite sorts numbers before texts, so a sum is never greater than '100,000' as long as that is a
// text, and the query would find nobody. The amount comes with a comma and then in wide digits
// with a blank behind them. It stands once inside quotes and on the left, where the quotes belong
// to the designer's text.
it.each([
  'select customer from orders group by customer having sum(total) > {上限}',
  "select customer from (select customer, sum(total) as m from orders group by customer) where '{上限}' < m",
])('compares sums with an amount as people write it: %s', async (sql) => {
  const right = byHand('select customer from orders group by customer having sum(total) > 100000')
  // Without customers above the limit, a comparison that fails to read it would pass as well.
  expect(right.length).toBeGreaterThan(0)
  for (const defvalue of ['100,000', '１０００００ '])
    expect(await rowsOf({ q: query(sql) }, [{ paracode: '上限', paraname: '上限', defvalue }])).toEqual(right)
})

it("takes a date or text that is missing in the company's own records for nothing", async () => {
  // The dates are read before the change below. The first is the one that will be blanked, and the
  // second becomes the earliest: should two customers share the first date, the limit of one row
  // leaves the other, and the second entry still holds it.
  const days = server.db.all("select dsince from vo_customer where clevel = 'A' and dsince <> '' order by 1")
  server.db.run(
    "update vo_customer set dsince = '', csales = '' where keyid in (select keyid from vo_customer where clevel = 'A' and dsince = ? limit 1)",
    days[0]?.dsince ?? '',
  )
  const fields = [field('clevel'), field('dsince', { dbtype: 'date' }), field('csales', { dbtype: 'text' })]
  const nodes = {
    t: table('vo_customer', { conncode: 'company', fields }),
    f: filter('t', 'clevel|=|A'),
    s: sum('f', 'min dsince>first', 'count dsince>dates', 'count csales>people'),
  }
  const people = server.db.one("select count(*) as n from vo_customer where clevel = 'A' and csales <> ''")
  // An empty text is less than each date. Were it taken for a value, it would be the earliest
  // date, and both counts would be one too high.
  expect(await rowsOf(nodes)).toEqual([{ first: days[1]?.dsince, dates: days.length - 1, people: people?.n }])

  // The customer with the blanks has to pass twice: its missing name isn't 'x', and `dsince = ''`
  // has to find a date that is handed on as missing. The limit is the earliest date that is left,
  // so one more customer comes with it.
  const where = "clevel = 'A' and csales <> 'x' and (dsince = '' or dsince <= {last})"
  const last = { paracode: 'last', paraname: 'last', defvalue: String(days[1]?.dsince).replaceAll('-', '/') }
  const found = await rowsOf({ t: table('vo_customer', { conncode: 'company', where, fields }) }, [last])
  // Sorting turns null into a word for its comparison, which puts it behind the dates. Both sides
  // are sorted so that the order of the rows doesn't matter.
  expect(found.map(({ dsince }) => dsince).sort()).toEqual([null, days[1]?.dsince].sort())

  // The same customer has to count under `is null` and under `= ''`, as designers ask for blanks
  // in both ways. It must not count among the dates up to 2999-12-31, although an empty text would
  // come before that one.
  const sql = `select count(*) as n, count(dsince) as dates, min(dsince) as first, sum(dsince is null) as missing,
    sum(dsince = '') as blank, sum(dsince <= '2999-12-31') as past, sum(csales is null) as alone, sum(csales is not null) as people
    from vo_customer where clevel = 'A'`
  const n = days.length
  const [counts] = await rowsOf({ q: query(sql, 'company') })
  // `n` still counts the blanked customer, while the dates and those up to the limit are one
  // fewer. `missing` and `blank` are 1 each for the same row.
  expect(counts).toMatchObject({ n, dates: n - 1, first: days[1]?.dsince, missing: 1, blank: 1, past: n - 1 })
  expect(counts).toMatchObject({ alone: n - Number(people?.n), people: people?.n })
})
