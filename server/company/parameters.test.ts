/*
 * Puts values into SQL conditions with bindParameters and checks what comes back. Most cases run
 * the bound condition on a small table in memory and expect the same rows as from a condition with
 * the values written in by hand; the others look only at the bound text or values, or expect a
 * refusal. The tests share one database, and one of them adds a row to it, so their order matters
 * to whoever counts rows.
 */
import Database from 'libsql'
import { expect, it } from 'vitest'
import { bindParameters } from './parameters'

const user = { code: 'sunyue', name: '', rights: [], company: '' }
const db = new Database(':memory:')
// The rows lie where a wrong binding shows: 007 and 7 are different codes but equal numbers, two
// times stand a second apart on either side of midnight, two codes look like dates, and one row
// has empty texts while another has no amount.
db.exec(`
  create table visits (ccode text, ddate text, tmeet text, cday text, iamount real);
  insert into visits values
    ('10', '2026-06-29', '2026-06-29 23:59:59', '2026/06/29', 10), ('007', '2026-06-30', '2026-06-30 00:00:00', '2026/06/30', 7),
    ('7', '2026-06-30', '2026-06-30 15:00:00', '2026/06/30', 100), ('2026/1', '2026-07-01', '2026-07-01 00:00:00', '2026/07/01', 1.5),
    ('2026/06/30', '2025-12-31', '2025-12-31 08:00:00', '2025/12/31', null), ('', '', '', '', -10)`)

/**
 * Here cday is a plain text although it holds days with slashes, just as ccode is one that may
 * look like a day. The type alone doesn't tell these two apart.
 */
const types = { ccode: 'text', ddate: 'date', tmeet: 'datetime', cday: 'text', iamount: 'number' } as const
const fields = Object.entries(types).map(([name, type]) => ({ name, title: '', type }))
const origins = [{ code: 'visit', title: '', key: 'ccode', fields }]

/**
 * Gives the row ids as one flat list, such as [2, 3]. Conditions may call the table v.
 */
const rows = (sql: string, values: unknown[] = []) =>
  db
    .prepare(`select v.rowid from visits v where ${sql}`)
    .raw()
    .all(...values)
    .flat()

/** "X" is what the value "P" meets. */
const equal = [
  'X = P',
  'X like P',
  'X not like P',
  'P <> X',
  'X in (P)',
  "X not in ('', P)",
  "X = coalesce(P, '')",
]
/**
 * The added "and 1 = 1" and "or 1 = 0" change no result, but put something behind the comparison.
 * With one day at both ends, "between" must still find all times of that day: rows 2 and 3 for
 * 2026-06-30.
 */
const ordered = [
  'X < P',
  'X<=P',
  'not X > P',
  'P <= X and 1 = 1',
  "P = '' or X >= (P)",
  'X between P and P',
  'X not between P and P or 1 = 0',
  "X >= case when P = '' then '' else P end",
]
/** Periods may have no end. */
const open = [
  "X <= coalesce(nullif(P, ''), '9999-12-31')",
  "X between P and iif(P = '', '9999', (P))",
  "case P when '' then '9999' else P end >= X",
  'X > (select P)',
  "exists (with p as (select P as q) select 1 from p where p.q = '' or X <= (select q from p))",
  "exists (select 1 from (select P as q, P as r) p where p.q <= X and X <= coalesce(nullif(p.r, ''), '9'))",
  "X < date(P, '+1 day')",
  'X >= trim(P)',
  "X >= (P || '')",
]
/** A statement may name its parameters at its top. */
const named = [
  'exists (select 1 from (select P as p) where X = p)',
  'exists (select 1 from (select P as least) p where X >= p.least)',
]

// Each case crosses all its expressions for X with all its comparisons and values. The values map
// what is sent to the literal that it must act as: ¥7.00 to 7 beside a number, but 007 to '007'
// beside a code. Where "alike" is given, it stands for X in the condition written by hand only, so
// that a time can be compared by its day.
it.each<
  [meets: string, others: string[], comparisons: string[], values: Record<string, string>, alike?: string]
>([
  [
    'days',
    [
      'ddate',
      'v."ddate"',
      'date(tmeet)',
      "coalesce(ddate, '')",
      "ddate || ''",
      "replace(cday, '/', '-')",
      'ddate collate nocase',
      '(select max(o.ddate) from visits o where o.ccode = v.ccode)',
    ],
    [
      ...equal,
      ...ordered,
      ...open,
      ...named,
      'P in (X, X)',
      'P between X and X',
      "X < P || ' 23:59:59'",
      'substr(X, 1, 7) = substr(P, 1, 7)',
      "X <= P || ' 23:59:59'",
      "X >= replace(P, '/', '-')",
    ],
    { '2026/06/30': "'2026-06-30'", '2026-06-30': "'2026-06-30'", '': "''" },
  ],
  [
    'times',
    ['tmeet', "coalesce(v.tmeet, '')"],
    [...ordered, ...open],
    { '2026/06/30': "'2026-06-30'" },
    'substr(tmeet, 1, 10)',
  ],
  ['times', ['tmeet'], [...equal, ...ordered], { '2026/06/30 15:00:00': "'2026-06-30 15:00:00'" }],
  [
    'days with slashes',
    ["replace(ddate, '-', '/')", "strftime('%Y/%m/%d', tmeet)"],
    [
      ...equal,
      ...ordered,
      'substr(X, 1, 7) = substr(P, 1, 7)',
      'exists (select 1 from (select X as shown) s where s.shown <= P)',
      "exists (with p as (select P as q) select 1 from p where p.q = '' or X <= p.q)",
    ],
    { '2026/06/30': "'2026/06/30'" },
  ],
  [
    'days with slashes',
    ['cday', 'v."cday"', "coalesce(cday, '')"],
    [...equal, ...ordered, ...named, 'substr(X, 1, 7) = substr(P, 1, 7)'],
    { '2026/06/30': "'2026/06/30'" },
  ],
  [
    'days with slashes',
    ['ddate'],
    ["replace(X, '-', '') = replace(P, '/', '')"],
    { '2026/06/30': "'2026/06/30'" },
  ],
  [
    'codes',
    [
      'ccode',
      "coalesce(ccode, '')",
      "max(ccode, '')",
      'substr(ccode, -2)',
      'substr(ccode, length(ccode) - 1)',
      '(select ccode)',
      "iif(iamount, ccode, '')",
      '(select max(o.ccode) from visits o where o.ccode = v.ccode)',
    ],
    [
      ...equal,
      ...named.slice(0, 1),
      'P in (X, X)',
      // What else is selected changes nothing.
      'X in (P, P) and (select coalesce(round(sum(iamount), 2), 0) from visits) > 0',
    ],
    Object.fromEntries(['10', '7', '007', '2026/1', '1.50'].map((code) => [code, `'${code}'`])),
  ],
  [
    'numbers',
    [
      'iamount',
      'iamount * 1',
      'abs(iamount)',
      'coalesce(iamount, 0)',
      '(select sum(o.iamount) from visits o where o.ccode = v.ccode)',
      '-iamount',
    ],
    [...equal, ...ordered, ...named, 'P between X and X'],
    { '10': '10', '7': '7', '-10': '-10', '1.5': '1.5', ' １０ ': '10', '¥7.00': '7', '1,000': '1000' },
  ],
])('binds values as the %s that they meet', (_, others, comparisons, values, alike) => {
  const wrong = others.flatMap((other) =>
    comparisons.flatMap((comparison) =>
      Object.entries(values).flatMap(([p, byHand]) => {
        // For "X <= P" with tmeet and a day this gives "substr(tmeet, 1, 10) <= '2026-06-30'",
        // which takes in 15:00 on that day.
        const wanted = comparison.replaceAll('X', alike ?? other).replaceAll(/\bP\b/g, byHand)
        // Both ways to write a parameter must find the same rows, also the one inside quotes.
        return [':p', "'{p}'"].flatMap((written) => {
          const sql = comparison.replaceAll('X', other).replaceAll(/\bP\b/g, written)
          const bound = bindParameters({ sql, origins }, user, { p })
          const [found, expected] = [rows(bound.text, bound.values), rows(wanted)]
          // The other side may cost much.
          const parts = sql.split(other)
          // The expression must occur as often after binding as before: once in "X between P and
          // P", which makes 2 parts.
          expect(bound.text.split(other)).toHaveLength(parts.length)
          // Differences are gathered with their statement and value, so one failure lists all that
          // were found instead of stopping at the first.
          return String(found) === String(expected) ? [] : [`${sql}, ${p}: ${found}, not ${expected}`]
        })
      }),
    ),
  )
  expect(wrong).toEqual([])
})

it('leaves days as designers have set them', () => {
  const query = { sql: "select :day, '{day}'", params: { day: '2026/06/30' } }
  // The day comes from the query's own params and not from the values sent with the call, so it
  // keeps its slashes. Each of the two places gets a value.
  expect(bindParameters(query, user).values).toEqual(['2026/06/30', '2026/06/30'])
})

it('leaves days as they were sent for other databases, which write them in their own way', () => {
  const sql = 'select 1 from visits where cday <= :p'
  // Only the values are compared, as nothing runs this statement. Without a connection, the cases
  // above expect a day to follow the way its column writes days.
  expect(bindParameters({ sql, connection: 'old' }, user, { p: '2026/06/30' }).values).toEqual(['2026/06/30'])
})

it.each([
  ["ccode = '{p}'", "ccode in ('10', '7')"],
  ["('{p}' = '' or v.ccode={p}) and iamount > 1", "ccode in ('10', '7')"],
  ['ccode in (:p)', "ccode in ('10', '7')"],
  ["ccode not in ('007', :p)", "ccode not in ('007', '10', '7')"],
  ["iif(ccode <> :p, 1, 0) and ccode > ''", "ccode not in ('10', '7', '')"],
  ['iamount * 1 = :p', 'iamount in (10, 7)'],
  // Not a comparison of one value.
  ["',' || :p || ',' like '%,' || ccode || ',%'", "ccode in ('10', '7')"],
])('compares each of several choices: %s', (sql, byHand) => {
  // A Set made from a string holds its characters, so this names the parameter p only because that
  // is a single letter. Codes 10 and 7 are rows 1 and 3, while amounts 10 and 7 are rows 1 and 2.
  const bound = bindParameters({ sql, origins, several: new Set('p') }, user, { p: '10,7' })
  expect(rows(bound.text, bound.values)).toEqual(rows(byHand))
})

it('takes a single choice with commas of its own as a whole, too', () => {
  // The row stays in the shared database for the tests that follow. Split at its comma, the value
  // would give a and b, which no row has.
  db.exec("insert into visits (ccode) values ('a,b')")
  const bound = bindParameters({ sql: 'ccode = :p', several: new Set('p') }, user, { p: 'a,b' })
  expect(rows(bound.text, bound.values)).toEqual(rows("ccode = 'a,b'"))
})

it.each([
  "ccode = '{sys_person}/{p}'",
  "ccode = 'open-{p}'",
  "ccode = :p and exists (select 1 from people where code = :sys_person and department = '{p}')",
  "('{p}' = '' or ccode = '{p}') and instr(',' || :p || ',', :sys_person)",
])('takes a value as a whole where a part of it may not count: %s', (sql) => {
  const bound = bindParameters({ sql, several: new Set('p') }, user, { p: '10,sunyue/7' })
  // None of these statements contains " in " itself, so finding it would mean that the value had
  // been split. They are never run: there is no table of people here.
  expect(bound.text).not.toContain(' in ')
})

it('reads several choices where a filter takes them, and no more than a filter may have', () => {
  const sql = 'ccode = :code and cpin = :pin'
  const bind = (several: string, pin: string) =>
    bindParameters({ sql, several: new Set([several]) }, user, { code: '7', pin })
  expect(bind('code', '1,2').values).toEqual(['7', '1,2'])
  // The whole value is bound once more beside its parts, as it may be a single choice with a
  // comma. In the line above, pin takes no several choices and stays one value.
  expect(bind('pin', '1,2').values).toEqual(['7', '1,2', '1', '2'])
  expect(() => bind('pin', '1,'.repeat(501))).toThrow('条件太多')
})
