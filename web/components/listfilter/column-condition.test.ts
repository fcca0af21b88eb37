// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { GridColumn } from '@common/design'
import { parseCondition } from '@common/condition/parse'
import { setToday } from '@/kit/today'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import type { RowSource } from '@/components/host'
import { askedText, faultOf, type Question } from './column-condition'
import { filterColumns } from './columns'

/**
 * A list such as "1=Berlin,10=Rome" becomes pairs of code and name. An entry without "=" passes
 * both replacements untouched, so "通过" is its own code and its own name. Commas part the entries,
 * so no name here can hold one.
 */
const named = (names: string) =>
  names.split(',').map((name) => ({ code: name.replace(/=.*/, ''), name: name.replace(/.*=/, '') }))

/**
 * The keys are what the tables below call a column; `field` decides whether `source` has an entry
 * for it. Two codes named Rome, a code with the wildcard "%" and names that contain other names
 * are there on purpose: changing them changes the expected conditions.
 */
const columns: Record<string, GridColumn> = {
  city: { field: 'f', enumarr: named('1=Berlin,10=Rome,11=Berlin West,12=Rome,r%=Lodz') },
  marks: { field: 'f', enumarr: named('r=red,rr=dark red,c=a,c2=b') },
  state: { field: 'f', enumarr: named('通过') },
  open: { field: 'f', enumarr: named('1=是,0=否') },
  tags: { field: 'tags', enumarr: named('1=red,2=dark red,3=Rome,4=Rome') },
  codes: { field: 'codes' },
  guide: { field: 'guide' },
  price: { field: 'f', viewtype: 'number' },
  day: { field: 'f', viewtype: 'date', viewformatter: 'DD.MM.YYYY' },
  month: { field: 'f', viewtype: 'date', viewformatter: 'YYYY年MM月' },
  at: { field: 'f', viewtype: 'datetime', viewformatter: 'YYYY-MM-DD HH:mm:ss' },
  moment: { field: 'f', viewtype: 'datetime' },
  minute: { field: 'f', viewtype: 'date', viewformatter: 'YYYY-MM-DD HH:mm' },
  rate: { field: 'f', viewtype: 'number', viewformatter: '#,###.00' },
  total: { field: 'total', viewtype: 'number', viewformatter: '#,###.00' },
  opens: { field: 'opens', viewtype: 'time', viewformatter: 'HH:mm' },
  tagged: { field: 'tags', viewtype: 'number' },
}

/**
 * Keyed by field, so columns on `f` find nothing here. `rate` and `total` have one format, yet
 * only `total` gets a precision: asked for 33.33, the first expects a range and the second a plain
 * equality.
 */
const source = {
  fields: {},
  items: { tags: { dbtype: '文本' }, opens: { dbtype: '文本' }, total: { precision: 2 } },
  items1: { codes: '枚举${"code":"1","name":"Berlin"}', guide: '参照$guide$code' },
} as unknown as RowSource

/**
 * Builds the question from one named column, with the comparison, the value and whether it was
 * picked coming from `more`.
 */
function ask(name: string, more: Omit<Question, 'column'>): Question {
  const rule = { needsLabel: false, kinds: 'items1' } as const
  const [column] = filterColumns([columns[name] ?? {}], source, rule)
  if (!column) throw new Error(`No column ${name}`)
  return { column, ...more }
}

/**
 * The star is where the asked text goes; the percent signs around it let it stand anywhere in the
 * value.
 */
const has = "like N'%*%'"
const picked = { isPicked: true }

// Each row holds column, comparison, value, expected text and, for some, more of the question.
// Conditions name `f` even for columns with another field, because `askedText` is told that name.
// Where cells show less than is stored, equality becomes a range: `rate` shows two decimals, so
// 33.33 stands for 33.32499995 to 33.33499995, and ">" starts from the upper end. In the same way
// "<=" on `month` takes the last day of May.
test.each<[string, string, unknown, string, Partial<Question>?]>([
  ['city', has, 'berlin\t', "f = N'1'"],
  ['city', "!=N'*'", 'Rome', "not (f in (N'10', N'12'))"],
  ['city', '', 'Berlin West', "f = N'11'"],
  ['city', ">N'*'", 'Berlin West', "f >N'11'"],
  ['city', "like '%*'", 'west', "(f = N'11' or f like N'%west')"],
  // Nobody sees the codes, and other values are shown as they are.
  ['city', has, '10', "(f like N'%10%' and not (f = N'10'))"],
  ['city', has, 'r%', "(f like N'%r[%]%' and not (f = N'r%'))"],
  ['city', "!=N'*'", '10', "not (f = N'10' and not (f = N'10'))"],
  ['city', has, 'Hamburg', "f like N'%Hamburg%'"],
  ['city', has, '1', "f = N'1'", picked],
  ['city', "=N'*'", '12', "f in (N'12', N'10')", picked],
  ['codes', has, '1', "f = N'1'", picked],
  ['codes', has, '1', "f like N'%1%'"],
  ['marks', has, 'dark red,b', "(f = N'rr,c2' or (f = N'rr' and f = N'c2'))"],
  ['marks', "=N'*'", 'dark red,b', "f =N'rr,c2'"],
  ['marks', "=N'*'", 'dark red、b', "f =N'rr,c2'"],
  [
    'tags',
    "!=N'*'",
    'red',
    "not (f = N'1' or (f like N'%,%' and (f like N'1,%' or f like N'%,1,%' or f like N'%,1')))",
  ],
  ['guide', has, 'C1', "f = N'C1'", picked],
  ['guide', "<N'*'", 'C1', "f <N'C1'", picked],
  ['guide', has, 'C1', "f like N'%C1%'"],
  ['open', has, '否', "f = N'0'"],
  ['price', ">N'*'", '1,137.37', "f >N'1137.37'"],
  ['price', has, '1,137', "f like N'%1,137%'"],
  ['rate', "=N'*'", '33.33', "f between N'33.32499995' and N'33.33499995'"],
  ['rate', ">N'*'", '33.33', "f >N'33.33499995'"],
  ['rate', "=N'*'", '33', "f between N'32.99499995' and N'33.00499995'"],
  ['price', ">N'*'", '0', "f >N'0.499995'"],
  ['tagged', "=N'*'", '435', "f =N'435'"],
  ['total', "=N'*'", '33.33', "f =N'33.33'"],
  ['month', "!=N'*'", '2026-05', "not (f between N'2026/05/01' and N'2026/05/31')"],
  ['month', "<=N'*'", '2026年05月', "f <=N'2026/05/31'"],
  ['month', has, '2026年05月', "f like N'%2026-05%'"],
  ['at', "=N'*'", '2026-05-03 21:00', "f between N'2026/05/03 21:00:00' and N'2026/05/03 21:00:59'"],
  ['day', "=N'*'", '3.5.2026', "f =N'2026/05/03'"],
  ['day', has, '03.05.2026', "f like N'%2026-05-03%'"],
  ['day', has, '2026年5月3日', "f like N'%2026-05-03%'"],
  ['day', has, '2026-5', "f like N'%2026-05%'"],
  ['day', has, '5月3日', "f like N'%-05-03%'"],
  ['day', has, '5月', "f like N'%-05-%'"],
  ['day', has, '05-0', "f like N'%05-0%'"],
  ['day', has, '下午3点', "f like N'%下午3点%'"],
  ['at', has, '2026/5/3 下午9点', "f like N'%2026-05-03 21:00%'"],
  // Seconds that no cell shows.
  ['moment', has, '21:00', "f like N'%21:00%:%'"],
  ['moment', "like '%*'", '2026/5/3 21:00', "f like N'%2026-05-03 21:00:%'"],
  ['moment', "like '%*'", '05', "f like N'%:%05:%'"],
  ['minute', ">N'*'", '2026-05-03 21:00', "f >N'2026/05/03 21:00:59'"],
  // Editors add the seconds.
  ['minute', "=N'*'", '2026/05/03 21:00:00', "f between N'2026/05/03 21:00:00' and N'2026/05/03 21:00:59'"],
  ['at', "<=N'*'", '2026-05-03', "f <=N'2026/05/03'"],
  ['at', "=N'*'", '2026-05-03 00:00:00', "f =N'2026/05/03 00:00:00'"],
  ['at', "!=N'*'", '8:05', "not (f like N'% 08:05%')"],
  // Times of day that are stored without one.
  ['opens', "=N'*'", '8:05', "f between N'08:05:00' and N'08:05:59'"],
  ['opens', ">N'*'", '8:05', "f >N'08:05:59'"],
  ['opens', has, '08:05', "f like N'%08:05%:%'"],
  ['opens', has, '下午3点', "f like N'%15:00%:%'"],
])('%s %s %j asks for %s', (name, compare, value, text, more) => {
  // Rows without a fifth entry leave `more` undefined, and spreading that adds nothing.
  const question = ask(name, { compare, value, ...more })
  expect(askedText('f', question)).toBe(text)
  // The text equals the answer by now, so this shows that the parser can read back what is sent.
  expect(parseCondition(text)).toBeDefined()
  expect(faultOf(question)).toBeUndefined()
})

test('what a column can not be compared with is told before it is sent', () => {
  // One value for four kinds of column: it is no number, no date and neither yes nor no. `city`
  // accepts it, since its cells may hold values outside the list.
  const faults = ['price', 'day', 'open', 'city'].map((name) =>
    faultOf(ask(name, { compare: "=N'*'", value: '1,5x' })),
  )
  expect(faults).toEqual(['number', 'date', 'choice', undefined])
  // A time without a day has no order among dates, so ">" is refused even for a column that shows
  // times. The table above has "!=" with 8:05 pass on `at`.
  const times = ['day', 'at'].map((name) => faultOf(ask(name, { compare: ">N'*'", value: '08:05' })))
  expect(times).toEqual(['date', 'date'])
  // Searching for a part can fail too: "03/04/2026" is refused, while the unfinished "2026-0"
  // passes as text.
  const parts = ['03/04/2026', '2026-0'].map((value) => faultOf(ask('at', { compare: has, value })))
  expect(parts).toEqual(['date', undefined])
})

test('parts of a name are looked for in the language of whoever reads it', () => {
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo: [{ cdes: '通过', clang1: 'Approved' }] })
  // Selects the `clang1` column of the table just kept, in which "通过" reads "Approved". That name
  // contains "prov"; the stored value doesn't.
  store.set('zolva_lang', 'clang1')
  const text = askedText('f', ask('state', { compare: has, value: 'prov' }))
  // Reset ahead of the expectation, so that a mismatch doesn't leave later tests in English.
  store.set('zolva_lang', '')
  expect(text).toBe("(f = N'通过' or f like N'%prov%')")
})

test('in January, December is the last one; in December, January is where the year began', () => {
  const asked = ['2027/01/04', '2026/12/28'].flatMap((day) => {
    // Dates typed without a year take it from this day, so it must be set before the two questions
    // are asked.
    setToday(day)
    return ['12-20', '1-1'].map((value) => askedText('f', ask('at', { compare: ">=N'*'", value })))
  })
  // Both answers for January come first, then both for December. On 2027/01/04, "12-20" goes back
  // to 2026; on 2026/12/28, "1-1" stays in 2026 although the next New Year is only four days off.
  expect(asked).toEqual(
    ['2026/12/20', '2027/01/01', '2026/12/20', '2026/01/01'].map((day) => `f >=N'${day}'`),
  )
})
