/*
 * Checks runTrial against random processes whose results are known beforehand. For a seed,
 * randomProcess fills tables with values as people write them and chains filters, sums, joins and
 * the like behind them. A step carries the settings of a node and the table it promises, worked
 * out in plain TypeScript from the tables before it. The test runs the same graph on the server
 * and compares rows and remarks. The step makers share one random generator, so the order of their
 * draws decides the process, and the input makers write to databases, so a process has to be made
 * before it runs.
 */
import Database from 'libsql'
import { afterAll, expect, it } from 'vitest'
import type { EtlMeta, WashRule } from '../../common/etl/process'
import { graphWith } from '../../common/etl/testing'
import { readDate } from '../../common/read-date'
import { fixedText } from '../../common/rounding'
import { connectionFile } from '../company/connections'
import { timeOf } from '../core/dates'
import { fillConnections } from '../demo/connections'
import { startTestServer } from '../testing'
import { runTrial } from './trial'

const server = startTestServer()
fillConnections(server.folder)
const trade = new Database(connectionFile(server.folder, 'trade'))
// The test's own handle on the file is closed before the server stops. What stop gives is
// returned, so that vitest waits for it if it is a promise.
afterAll(() => {
  trade.close()
  return server.stop()
})

type Value = string | number | null
type Type = 'number' | 'date' | 'text'

/** What people have written, as a database keeps it, and what they mean. */
const cells: Record<Type, [written: Value, meant: Value][]> = {
  number: [
    [0.1, 0.1],
    [0.2, 0.2],
    [-0.3, -0.3],
    [1.005, 1.005],
    [2.675, 2.675],
    [-2.5, -2.5],
    [100, 100],
    [0.1 + 0.2, 0.3],
    ['1,234.50', 1234.5],
    ['¥0.25', 0.25],
    ['１２', 12],
    ['(3)', -3],
    ['25%', 0.25],
    ['1e3', 1000],
    [0.0001, 0.0001],
    [12345678.45, 12345678.45],
    ['7', 7],
    ['.5', 0.5],
    [' 7 ', 7],
    ['\t', null],
    ['-', null],
    [' ', null],
    ['', null],
    [null, null],
  ],
  date: [
    ['2026-03-04', '2026-03-04 00:00:00'],
    ['2026/3/4', '2026-03-04 00:00:00'],
    [46085, '2026-03-04 00:00:00'],
    [20260305, '2026-03-05 00:00:00'],
    ['2026年2月28日', '2026-02-28 00:00:00'],
    ['25/3/2026', '2026-03-25 00:00:00'],
    [46085.5, '2026-03-04 12:00:00'],
    ['2026-3-5 下午3点', '2026-03-05 15:00:00'],
    [' 2026-03-05 ', '2026-03-05 00:00:00'],
    ['9:30', null],
    ['2026-03-04 00:00:00', '2026-03-04 00:00:00'],
    ['2026-03-04 09:30:00', '2026-03-04 09:30:00'],
    ['2026/3/5 9:30', '2026-03-05 09:30:00'],
    ['2026-02-30', null],
    ['0000-00-00', null],
    ['46085', null],
    ['待定', null],
    ['-', null],
    ['', null],
    [null, null],
  ],
  text: [
    ['a', 'a'],
    ['B', 'B'],
    ['b-c', 'b-c'],
    ['2026-03-04', '2026-03-04'],
    ['007', '007'],
    ['0.2', '0.2'],
    [7, '7'],
    [100.5, '100.5'],
    ['Ａ b', 'Ａ b'],
    [' A', ' A'],
    [' \u3000', null],
    ['', null],
    [null, null],
  ],
}
/** What stays as it is. */
const usual = ([written, meant]: [Value, Value]) =>
  written === meant || written === null || /^\d{4}-[\d-]+( [\d:]+)?$/.test(String(written))

/**
 * This is asked of date cells alone, where it holds for null, the empty text and '-'. They fit
 * among days as well as among moments.
 */
const isLeftOut = ([written]: [Value, Value]) => !written || written === '-'
/** A date with its time. */
const clock = /[:点]|\.5/
/**
 * Goes by how the cell was written, so '2026-03-04 00:00:00' has a clock though it means midnight.
 * '9:30' has none, as it means no date.
 */
const hasClock = ([written, meant]: [Value, Value]) => meant !== null && clock.test(String(written))
const isMoment = (cell: [Value, Value]) => isLeftOut(cell) || hasClock(cell)
/**
 * Cells such as '待定' or '9:30', which are written but mean no date, are neither moments nor days.
 * A filtered input therefore has none of them in its date columns, and no lost dates to be told
 * of.
 */
const isDay = (cell: [Value, Value]) => isLeftOut(cell) || (cell[1] !== null && !hasClock(cell))

interface Column {
  name: string
  type: Type
  /** Its dates have their times. */
  hasTime?: boolean
  /** A sum or a count: nothing is missing there. */
  isTotal?: boolean
}
/**
 * Rows hold what is meant, in the order of the columns. Dates stay in full here, as '2026-03-04
 * 00:00:00', and are shortened by shownValue where they are compared or become texts.
 */
interface Table {
  columns: Column[]
  rows: Value[][]
}

/** Always the same numbers for a seed, from 0 to 1. */
function startRandom(seed: number) {
  // Seed 0 would give state 0, and every later product would be 0 too, so it starts from 1.
  let state = (seed * 7919) % 2_147_483_647 || 1
  // The largest product is about 1.04e14, which a double holds exactly. The state stays between 1
  // and the modulus less 1, so the result is below 1 and below(most) never reaches most.
  const random = () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647
  // Small states give small first numbers: seed 0 would begin with 48271 / 2147483647, about
  // 0.00002. The first five are dropped for that.
  for (let count = 0; count < 5; count++) random()
  const below = (most: number) => Math.floor(random() * most)
  return {
    below,
    chance: (share: number) => random() < share,
    // The list must not be empty, since the cast would hide an undefined item.
    oneOf: <Item>(items: readonly Item[]): Item => items[below(items.length)] as Item,
  }
}
type Random = ReturnType<typeof startRandom>

/** As the column shows a date: those of a column have their times, or none has. */
const shownValue = (value: Value, { type, hasTime }: Column): Value =>
  type === 'date' && typeof value === 'string' && !hasTime ? value.slice(0, 10) : value
const shownRows = ({ columns, rows }: Table) =>
  rows.map((row) => row.map((value, at) => shownValue(value, columns[at] as Column)))

/**
 * Nothing comes before any value, as SQLite sorts it. Dates in full compare rightly as texts
 * because their parts have fixed widths.
 */
const compare = (one: Value, other: Value): number =>
  one === other ? 0 : one === null ? -1 : other === null ? 1 : one < other ? -1 : 1

/**
 * The meta goes into the graph as it is, and the table is what the trial has to show for that
 * node. Steps behind it take this table as their input, not the rows that the server gave.
 */
interface Step {
  meta: Partial<EtlMeta> & { name: string }
  table: Table
  /** What the designer has to read at the node. */
  told?: string[]
}

const field = (orifieldname: string, fieldname = orifieldname, more = {}) => ({
  orifieldname,
  fieldname,
  ...more,
})

/**
 * Makes a table in the trade database and a node that reads it. The first three columns have one
 * type each, so a number and a date are there whatever the fourth becomes, and the filter below
 * always finds a column.
 */
function input(random: Random, tablename: string): Step {
  const columns = (['text', 'number', 'date', random.oneOf(['text', 'number', 'date'])] as Type[]).map(
    (type, at): Column => ({ name: `c${at}`, type }),
  )
  // Drawn before the cells, because it limits which dates may stand together in a column.
  const isFiltered = random.chance(0.4)
  const choices = columns.map(({ type }) => {
    const known = random.chance(0.4) ? cells[type].filter(usual) : cells[type]
    return type === 'date' && isFiltered ? known.filter(random.oneOf([isDay, isMoment])) : known
  })
  const rows = Array.from({ length: random.below(7) }, () => choices.map((choice) => random.oneOf(choice)))
  // Declared types change what is kept, not what is meant.
  const declared = columns.map(({ name, type }) =>
    type === 'number' ? `${name} ${random.oneOf(['', 'decimal(12, 2)', 'text'])}` : name,
  )
  trade.exec(`create table ${tablename} (${declared.join(', ')})`)
  const insert = trade.prepare(`insert into ${tablename} values (?, ?, ?, ?)`)
  for (const row of rows) insert.run(row.map(([written]) => written))
  // Counts dates that were written but can't be read, such as '待定' or '2026-02-30'. A '-' or an
  // empty cell stands for nothing and isn't told.
  const told = columns.flatMap(({ name, type }, at) => {
    const lost = rows.filter(
      (row) => type === 'date' && row[at]?.[0] && row[at][0] !== '-' && row[at][1] === null,
    )
    return lost.length ? `字段[${name}]中有 ${lost.length} 个值不是日期` : []
  })
  // Zero decimals are a choice of their own, so "not rounded" is the empty text, and rounded
  // compares with that instead of testing for a falsy value.
  const digits = columns.map(({ type }) => (type === 'number' && random.chance(0.3) ? random.below(3) : ''))
  const rounded = (value: Value, digital: number | '' = '') =>
    typeof value === 'number' && digital !== '' ? Number(fixedText(value, digital)) : value
  const fields = columns.map(({ name, type }, at) => field(name, name, { dbtype: type, digital: digits[at] }))
  const at = random.oneOf(columns.flatMap(({ type }, at) => (type === 'text' ? [] : at)))
  const { name, type } = columns[at] as Column
  const [sign, wanted] = [random.oneOf(comparisons), random.oneOf(asked[type].filter(Boolean))]
  // To SQL nothing is neither equal to a date nor unequal, while a missing amount is 0.
  const stays = ([, meant = null]: [Value, Value]) =>
    (meant !== null || type === 'number') && meets(meant, columns[at] as Column, sign, wanted)
  // Rows are chosen by the value before rounding. With "<> '0'" and two decimals, 0.0001 stays and
  // is then promised as 0.
  const kept = isFiltered ? rows.filter((row) => stays(row[at] as [Value, Value])) : rows
  // One kept cell with a clock gives the whole column its times: beside '2026/3/5 9:30', the day
  // '2026/3/4' is shown as '2026-03-04 00:00:00'. Rows that the filter has dropped have no say in
  // it.
  for (const [at, column] of columns.entries())
    if (column.type === 'date') column.hasTime = kept.some((row) => clock.test(String(row[at]?.[0])))
  const where = isFiltered ? `${name} ${sign} '${wanted}'` : ''
  return {
    meta: { name: 'tablein', conncode: 'trade', tablename, where, fields },
    table: { columns, rows: kept.map((row) => row.map(([, meant], at) => rounded(meant, digits[at]))) },
    told,
  }
}

/** The company's own records have the empty text where nothing was entered. */
function ownInput(random: Random, code: string): Step {
  const columns: Column[] = [
    { name: 'ccity', type: 'text' },
    { name: 'icredit', type: 'number' },
    { name: 'dsince', type: 'date' },
    { name: 'clevel', type: 'text' },
  ]
  const kept: Record<Type, Value[]> = {
    text: ['', '', 'a', '007'],
    number: [null, 0.2, 100],
    date: ['', '2026-03-04', '2026-03-05'],
  }
  const rows = Array.from({ length: random.below(5) }, () =>
    columns.map(({ type }) => random.oneOf(kept[type])),
  )
  // Rows of all seeds go into the same vo_customer, so their codes begin with the name of this
  // input, and the node's "where" picks them out by it.
  for (const [at, row] of rows.entries())
    server.db.run(
      'insert into vo_customer (keyid, ccode, ccity, icredit, dsince, clevel) values (?, ?, ?, ?, ?, ?)',
      `${code}-${at}`,
      `${code}-${at}`,
      ...row,
    )
  const fields = columns.map(({ name, type }) => field(name, name, { dbtype: type }))
  const where = `ccode like '${code}-%'`
  const meant = (value: Value, at: number) =>
    value === '' ? null : columns[at]?.type === 'date' ? `${value} 00:00:00` : value
  return {
    meta: { name: 'tablein', conncode: 'company', tablename: 'vo_customer', where, fields },
    table: { columns, rows: rows.map((row) => row.map(meant)) },
  }
}

/** How the dates begin that a text names. */
const named = new Map([
  ['2026-03-04', '2026-03-04'],
  ['2026年3月5日', '2026-03-05'],
  ['2026/2', '2026-02'],
])
/**
 * The empty text asks for what is missing. It is left out for the "where" of an input, which
 * compares with a real value.
 */
const asked: Record<Type, string[]> = {
  number: ['0.3', '7', '1,234.5', '0', ''],
  date: [...named.keys(), ''],
  text: ['a', 'b', '7', ''],
}
const comparisons = ['=', '<>', '<', '<=', '>=']

/**
 * What a join puts where no row was found. The type is asked as well, because adding a sign to a
 * total in wash makes it a text but leaves isTotal set.
 */
const nothingOf = ({ type, isTotal }: Column) => (isTotal && type === 'number' ? 0 : null)

function meets(value: Value, column: Column, sign: string, wanted: string): boolean {
  const { type } = column
  // Asking for the empty text asks whether the value is missing. In a column of totals 0 counts as
  // missing, so a sum of 0 meets "= ''".
  if (wanted === '') return (value === nothingOf(column)) === (sign === '=')
  // Nothing is unequal to any constant but 0, and it meets no other sign.
  if (value === null) return sign === '<>' && wanted !== '0'
  // '1,234.5' becomes 1234.5, and '2026/2' becomes '2026-02'. The value '2026-02-28 00:00:00' is
  // then cut to '2026-02' and equals it, so it meets "<=" but not "<".
  const constant = type === 'number' ? Number(wanted.replace(',', '')) : (named.get(wanted) ?? wanted)
  // A month holds its days, and a day all its times.
  const order = compare(type === 'date' ? String(value).slice(0, String(constant).length) : value, constant)
  return (
    { '=': order === 0, '<>': order !== 0, '<': order < 0, '<=': order <= 0, '>=': order >= 0 }[sign] ?? false
  )
}

function filter(random: Random, { columns, rows }: Table): Step {
  const tests = Array.from({ length: 1 + random.below(2) }, () => {
    const at = random.below(columns.length)
    const column = columns[at] as Column
    const value = random.oneOf(asked[column.type])
    // Order against nothing isn't asked, so an empty value gets only the two signs of equality.
    return { at, column, value, compare: random.oneOf(value ? comparisons : ['=', '<>']) }
  })
  // Both tests share one word between them, so the result doesn't depend on whether "and" binds
  // before "or".
  const linkkey = random.oneOf(['and', 'or'])
  const filterlist = tests.map(({ column, value, compare }) => ({
    fieldname: column.name,
    left: '',
    compare,
    value,
    right: '',
    linkkey,
  }))
  const stays = (row: Value[]) => {
    const found = tests.map(({ at, column, value, compare }) =>
      meets(row[at] ?? null, column, compare, value),
    )
    return linkkey === 'and' ? !found.includes(false) : found.includes(true)
  }
  return { meta: { name: 'filter', filterlist }, table: { columns, rows: rows.filter(stays) } }
}

/** In whole millionths, as on paper. */
const total = (numbers: number[]) => numbers.reduce((sum, number) => sum + Math.round(number * 1e6), 0) / 1e6

/**
 * The values come without nulls. An empty list therefore has sum and count 0, while its average,
 * least and greatest are null.
 */
const sums: Record<string, (values: (string | number)[]) => Value> = {
  sum: (values) => total(values as number[]),
  avg: (values) => (values.length ? Number(fixedText(total(values as number[]) / values.length, 6)) : null),
  min: (values) => [...values].sort(compare)[0] ?? null,
  max: (values) => [...values].sort(compare).at(-1) ?? null,
  count: (values) => values.length,
}

function aggregate(random: Random, { columns, rows }: Table): Step {
  const group = random.chance(0.8) ? random.below(columns.length) : -1
  const chosen = columns.map(({ type }) =>
    random.oneOf(type === 'number' ? ['sum', 'sum', 'avg', 'min', 'count'] : ['min', 'max', 'count']),
  )
  // Without a group there is one result row even when no rows come in, so its entry is there from
  // the start. With a group, no rows give no groups.
  const groups = new Map<Value, Value[][]>(group < 0 ? [[null, []]] : [])
  for (const row of rows) {
    // With group -1 the lookup finds undefined, which becomes null and meets the entry made above.
    // Rows whose group value is missing share one group in the same way.
    const key = row[group] ?? null
    groups.set(key, [...(groups.get(key) ?? []), row])
  }
  const fields = columns.map(({ name }, at) =>
    field(name, name, at === group ? { bgroup: '1' } : { bgroup: '否', sumtype: chosen[at] }),
  )
  return {
    meta: { name: 'sum1', fields },
    table: {
      columns: columns.map((column, at) =>
        at !== group && /sum|avg|count/.test(chosen[at] ?? '')
          ? { name: column.name, type: 'number', isTotal: chosen[at] !== 'avg' }
          : { ...column, isTotal: at === group && column.isTotal === true },
      ),
      rows: [...groups].map(([key, members]) =>
        columns.map((_, at) => {
          // A null becomes an empty list and drops out, while 0 stays, as ?? passes over null and
          // undefined alone.
          const values = members.flatMap((row) => row[at] ?? [])
          return at === group ? key : (sums[chosen[at] ?? '']?.(values) ?? null)
        }),
      ),
    },
  }
}

const text = (value: Value) => (value === null ? null : String(value))

function unite(random: Random, [one, other]: [Table, Table]): Step {
  // Columns are matched by place and take the names of the first table. Two types become text, and
  // times on either side give the united column its times.
  const columns = one.columns.map((column, at): Column => {
    const beside = other.columns[at] as Column
    if (column.type !== beside.type) return { name: column.name, type: 'text' }
    const isTotal = column.isTotal === true && beside.isTotal === true
    return { ...column, isTotal, ...((column.hasTime || beside.hasTime) && { hasTime: true }) }
  })
  const rows = [one, other].flatMap((table) =>
    table.rows.map((row) =>
      row.map((value, at) => {
        // A value turns into text in the form that its own column shows: a day without times
        // becomes '2026-03-04', and 0.3 becomes '0.3'.
        const own = table.columns[at] as Column
        return columns[at]?.type === own.type ? value : text(shownValue(value, own))
      }),
    ),
  )
  const uniontype = random.oneOf(['union', 'union all', ''])
  // The JSON text tells null from 'null' and 7 from '7', so only rows with equal values of equal
  // types fall together. Of the three kinds, just 'union' drops duplicates.
  const unique = new Map(rows.map((row) => [JSON.stringify(row), row]))
  return {
    meta: { name: 'union1', uniontype },
    table: { columns, rows: uniontype === 'union' ? [...unique.values()] : rows },
  }
}

function join(
  random: Random,
  [main, other]: [Table, Table],
  [left, right]: [string, string],
  isInDatabase: boolean,
): Step {
  const [at, to] = [random.below(main.columns.length), random.below(other.columns.length)]
  const [own, beside] = [main.columns[at] as Column, other.columns[to] as Column]
  const isNumeric = [own, beside].some(({ type }) => type === 'number')
  // The key by which rows meet. A missing value has none and so meets nothing, not even another
  // missing value.
  const keyOf = (value: Value, column: Column) => {
    if (value === null) return undefined
    // Moments meet as moments only if both columns have times; otherwise '2026-03-04 09:30:00'
    // meets the day '2026-03-04'.
    if (own.type === 'date' && beside.type === 'date')
      return own.hasTime && beside.hasTime ? value : String(value).slice(0, 10)
    const shown = shownValue(value, column)
    // Beside a number, the text '007' counts as 7. A day such as '2026-03-04' passes the pattern
    // too and becomes NaN, which equals nothing.
    return isNumeric && /^[-.\d]+$/.test(String(shown)) ? Number(shown) : shown
  }
  const linktype = isInDatabase ? random.oneOf(['left', 'right', 'inner']) : 'left'
  // Holds the row arrays themselves, so two rows with equal values are still told apart when a
  // right join looks for those that found no partner.
  const found = new Set<Value[]>()
  const rows = main.rows.flatMap((row) => {
    const key = keyOf(row[at] ?? null, own)
    const others = other.rows.filter((each) => key !== undefined && keyOf(each[to] ?? null, beside) === key)
    for (const each of others) found.add(each)
    if (!others.length && linktype === 'left') return [[...row, ...other.columns.map(nothingOf)]]
    return others.map((each) => [...row, ...each])
  })
  if (linktype === 'right')
    for (const row of other.rows) if (!found.has(row)) rows.push([...main.columns.map(nothingOf), ...row])
  // The names of the joined columns carry the name of the node they come from, as in n0_c1, and
  // grow with each further join.
  const named = (alias: string, { columns }: Table) =>
    columns.map((column) => ({ ...column, name: `${alias}_${column.name}` }))
  const linkfield = [{ leftfield: own.name, rightfield: beside.name }]
  return {
    meta: {
      name: isInDatabase ? 'link' : 'link1',
      maintable: left,
      linklist: [{ tablename: right, linkfield, ...(isInDatabase && { linktype }) }],
    },
    table: { columns: [...named(left, main), ...named(right, other)], rows },
  }
}

function wash(random: Random, { columns, rows }: Table): Step {
  const at = random.below(columns.length)
  const column = columns[at] as Column
  // Makes a step that changes the one chosen column, in its description and its values, and passes
  // the others on as they are.
  const change = (data: WashRule, changed: Partial<Column>, value: (old: Value) => Value): Step => ({
    meta: { name: 'wash', washitems: [{ rulename: '', sortno: 10, data }] },
    table: {
      columns: columns.map((each, place) => (place === at ? { ...each, ...changed } : each)),
      rows: rows.map((row) => row.map((old, place) => (place === at ? value(old) : old))),
    },
  })
  const named = { fieldname: column.name, fieldtitle: '' }
  // The new value as a designer enters it. The line below has what it means: a day is filled in as
  // its midnight.
  const newvalue = { number: '0', date: '2026-01-01', text: '无' }[column.type]
  const filled = { number: 0, date: '2026-01-01 00:00:00', text: '无' }[column.type]
  if (random.chance(0.2))
    return change({ name: 'blankreplace', delway: 'all', cols: [named] }, {}, (old) =>
      column.type === 'text' && old !== null && !/^\d{4}-\d\d-\d\d \d/.test(String(old))
        ? String(old).replace(/\s/g, '')
        : old,
    )
  if (random.chance(0.2))
    return change({ name: 'addstr', fieldname: column.name, leftstr: '#' }, { type: 'text' }, (old) =>
      old === null ? null : `#${shownValue(old, column)}`,
    )
  // Columns of numbers and dates end here at the latest, so what follows reads dates from texts
  // alone.
  if (column.type !== 'text' || random.chance(0.4))
    return change({ name: 'nullreplace', cols: [{ ...named, newvalue }] }, {}, (old) => old ?? filled)
  const dated = change(
    { name: 'dateformat', cols: [{ ...named, formatstr: 'yyyy-MM-dd' }] },
    { type: 'date' },
    (old) => {
      const date = readDate(String(old))
      return date ? `${timeOf(date).slice(0, 10)} 00:00:00` : null
    },
  )
  // Texts with more than blanks that gave no date. Both lists of rows have the same order, so the
  // place finds the result of a row.
  const lost = rows.filter(
    (row, place) => String(row[at] ?? '').trim() && dated.table.rows[place]?.[at] === null,
  )
  return { ...dated, told: lost.length ? [`字段[${column.name}]中有 ${lost.length} 个`] : [] }
}

function sort(random: Random, { columns, rows }: Table): Step {
  const at = random.below(columns.length)
  const sorttype = random.oneOf(['asc', 'desc'])
  // Sorts a copy, since the rows belong to the promise of the node before. The final comparison
  // sorts both sides, so it checks that no row is lost or changed here, not their order.
  const sorted = [...rows].sort((one, other) => compare(one[at] ?? null, other[at] ?? null))
  return {
    meta: { name: 'sort1', sortfields: [{ fieldname: columns[at]?.name ?? '', sorttype }] },
    table: { columns, rows: sorttype === 'asc' ? sorted : sorted.reverse() },
  }
}

/** A process with what each of its nodes promises. */
function randomProcess(seed: number) {
  const random = startRandom(seed)
  const nodes: Record<string, Step & { from: string[] }> = {}
  // The nodes that nothing reads yet. A step takes its inputs out of this list and adds itself, so
  // no node is read twice and no cycle can arise.
  const ends: string[] = []
  const add = (step: Step, from: string[] = []) => {
    const name = `n${Object.keys(nodes).length}`
    nodes[name] = { ...step, from }
    ends.push(name)
  }
  const tableOf = (name: string) => nodes[name]?.table as Table
  for (let count = 0; count < 3; count++)
    add((random.chance(0.25) ? ownInput : input)(random, `walk${seed}_${count}`))
  for (let count = 0; count < 7; count++) {
    const [one = ''] = ends.splice(random.below(ends.length), 1)
    // The search runs after the first node has been taken out, so a node can't become its own
    // partner. The limit on the partner's columns slows the growth of joined tables.
    const partner = random.chance(0.4) ? ends.findIndex((name) => tableOf(name).columns.length < 9) : -1
    if (partner < 0) {
      add(random.oneOf([filter, aggregate, wash, sort])(random, tableOf(one)), [one])
      continue
    }
    const [other = ''] = ends.splice(partner, 1)
    const tables: [Table, Table] = [tableOf(one), tableOf(other)]
    // Only inputs from trade have this conncode in their settings. Two of them are joined by the
    // node that works in the database, which also knows right and inner joins.
    const areTables = [one, other].every((name) => nodes[name]?.meta.conncode === 'trade')
    const isSame = tables[0].columns.length === tables[1].columns.length
    // Tables can be united only if they have equally many columns, as these are matched by place;
    // otherwise they are joined.
    const step =
      isSame && random.chance(0.5) ? unite(random, tables) : join(random, tables, [one, other], areTables)
    add(step, [one, other])
  }
  return nodes
}

const sorted = (rows: Value[][]) => rows.map((row) => JSON.stringify(row)).sort()

it.each(Array.from({ length: 40 }, (_, seed) => seed))(
  'process %i gives what its nodes promise',
  async (seed) => {
    const nodes = randomProcess(seed)
    const graph = graphWith(
      Object.fromEntries(Object.entries(nodes).map(([name, { meta }]) => [name, meta])),
      ...Object.entries(nodes).flatMap(([name, { from }]) => from.map((start) => `${start}>${name}`)),
    )
    const flow = { graph: JSON.stringify(graph), parameters: '' } as Parameters<typeof runTrial>[0]
    const user = { code: 'sheji', name: '', company: '', rights: [] }
    for (const { node, rows, fault, query } of await runTrial(flow, {
      db: server.db,
      user,
      now: new Date(),
    })) {
      const { table, told = [] } = nodes[node.id] as Step
      const context = `${node.id} ${JSON.stringify(nodes[node.id]?.meta)}\n${String(query)}`
      // Compares values by place, without column names or the order of rows. The context shows the
      // settings and the query when it fails.
      expect(sorted(rows.map((row) => Object.values(row))), context).toEqual(sorted(shownRows(table)))
      // Another test has what is said of texts that stand for numbers and dates, of what is missing, and of equal rows.
      const faults = String(fault)
        .split('\n')
        .filter(
          (text) =>
            text && !/按文字比较|两种写法|两边都有空值|行相同的数据|没有年份|算作 0|重复计算/.test(text),
        )
      // The remarks left over must be as many as promised and in the same order, while their
      // wording need only contain the promised text.
      expect(faults, context).toEqual(told.map((text) => expect.stringContaining(text)))
    }
  },
)
