import { createHash } from 'node:crypto'
import { isBlank, isDash, isEmptyText } from '../../common/blank'
import { dateOfCell } from '../../common/cell-content'
import type { WashRule } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { foldCase } from '../../common/fold-case'
import { halfWidth, halfWidthFigures } from '../../common/half-width'
import { numberFault, typeAfter, typeOfPattern } from '../../common/etl/wash-types'
import { isTwoDates, orderFinder } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { plainText, storedNumber } from '../../common/rounding'
import { say, typed as quoted, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { SqlValue } from '../core/database'
import { refuse, Refused } from '../core/refusal'
import { findColumn, type Column } from './columns'
import type { RowChange } from './data-set'
import { dateText } from './date-text'

type Row = SqlValue[]
/** Rules for dates look at all rows first, to learn in which order a column writes them. */
type Change = (row: Row, isFirstLook?: boolean) => void

interface PlacedColumn extends Column {
  place: number
}

interface Unread {
  field: string
  /** What the texts are not: a number, a date, or one date alone. Some have no year. */
  kind: 'number' | 'date' | 'one date' | 'year'
  count: number
  text: string
  isKept: boolean
}

/** The columns while rules change them. Values keep their places in a row, whatever is deleted or comes anew. */
class WashedColumns {
  all: PlacedColumn[]
  private width: number
  /** Texts among numbers and dates that are none, or could be two. */
  readonly unread = new Map<string, Unread>()

  /** Takes down what a text that can't be read has become, for so many rows. */
  lose(found: Omit<Unread, 'count'>, times: SqlValue = 1): void {
    const key = `${found.field} ${found.kind}`
    const known = this.unread.get(key) ?? { ...found, count: 0 }
    this.unread.set(key, { ...known, count: known.count + Number(times) })
  }

  /** In which currencies and units each field has its numbers. */
  readonly units = new Map<string, Set<string>>()

  constructor(entering: readonly Column[]) {
    this.all = entering.map((column, place) => ({ ...column, place }))
    this.width = entering.length
  }

  find = (name: string) => findColumn({ columns: this.all }, name)

  placeOf(name: unknown): number {
    if (isBlank(name)) refuse('没有选择字段')
    const column = this.find(String(name)) ?? refuse(say`没有字段[${quoted(String(name).slice(0, 100))}]`)
    return column.place
  }

  /** Where a rule writes its result: over the field of that name, or into a new one. */
  target(name: string): number {
    const column: PlacedColumn = this.find(name) ?? { name, type: 'text', place: this.width++ }
    if (!this.all.includes(column)) this.all.push(column)
    column.type = 'text'
    return column.place
  }
}

/** A number as people write it: a sum of 0.1 and 0.2 is 0.3, and a whole one has all its digits. */
const textOf = (value: SqlValue | undefined): string =>
  typeof value === 'number' ? plainText(Number.isInteger(value) ? value : storedNumber(value)) : (value ?? '')

/** What a rule writes: blanks stand for nothing, as at inputs. */
const written = (text: string): SqlValue => (isEmptyText(text) ? null : text)

/** As joins have it: a moment is on its day, and a number any text that people write for it. */
function isSame(...values: [SqlValue, SqlValue]): boolean {
  const isByDay = values.some((value) => /^\d{4}-\d\d-\d\d$/.test(textOf(value)))
  const [one, other] = values.map((value) => textOf(value).replace(isByDay ? / \d\d:\d\d:\d\d$/ : '', ''))
  if (one === other || !values.some((value) => typeof value === 'number')) return one === other
  const [number, beside] = values.map((value) => readNumber(value))
  return number !== undefined && number === beside
}

/** Changes the texts in some fields, and the numbers as they are read. What is missing, or not changed, stays. */
function changeText(
  columns: WashedColumns,
  names: readonly unknown[],
  change: (text: string) => string,
): Change {
  if (!names.length) refuse('没有选择字段')
  const places = names.map((name) => columns.placeOf(name))
  return (row) => {
    for (const place of places) {
      const value = row[place] ?? null
      if (value === null) continue
      const text = textOf(value)
      const changed = change(text)
      if (changed !== text) row[place] = written(changed)
    }
  }
}

/** The parts of a text go into fields of their own, in their order. */
function splitText(columns: WashedColumns, rule: WashRule, partsOf: (text: string) => string[]): Change {
  const source = columns.placeOf(rule.fieldname)
  const names = inOrder(rule.newcols as never).flatMap(({ fieldname }) => fieldname || [])
  if (!names.length) refuse('没有填写新字段的名称')
  const places = names.map((name) => columns.target(name))
  return (row) => {
    const value = row[source] ?? null
    const parts = value === null ? [] : partsOf(textOf(value))
    places.forEach((place, at) => (row[place] = written(parts[at] ?? '')))
  }
}

/** What stands between two signs. Without one of them, a part reaches to the next of the other or to the text's end. */
function between(text: string, before: string, after: string): string[] {
  if (!after) return text.split(before).slice(1)
  if (!before) return text.split(after).slice(0, -1)
  const [start, end] = [before, after].map((sign) => sign.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&'))
  return Array.from(text.matchAll(new RegExp(`${start}(.*?)${end}`, 'gs')), ([, part = '']) => part)
}

const needed = (value: unknown, title: string): string =>
  isBlank(value) ? refuse(say`没有填写${title}`) : String(value)

const letters = 'abcdefghijklmnopqrstuvwxyz0123456789'

/** The same ones in every run: each node behind washes the rows again, and has to find what this one shows. */
function letterSource(): () => string {
  let state = 1
  return () => {
    state = (state * 48271) % 2147483647
    return letters[state % letters.length] ?? ''
  }
}

const hashed = (algorithm: string) => (columns: WashedColumns, rule: WashRule) =>
  changeText(columns, namesOf(rule), (text) => createHash(algorithm).update(text).digest('hex'))

/** Some count the seconds since 1970, or the milliseconds. Read as a date that would be another one. */
const countsSeconds = (value: SqlValue) => typeof value === 'number' && /^\d{10}(\d{3})?$/.test(String(value))

/** In the same century as most dates. */
const longAgo = new Date(2020, 0, 1)

const namesOf = ({ cols = [] }: WashRule) => cols.map(({ fieldname }) => fieldname)

const blanks: Record<string, (text: string) => string> = {
  start: (text) => text.trimStart(),
  end: (text) => text.trimEnd(),
  startend: (text) => text.trim(),
  // Lines stay lines, and moments moments.
  all: (text) => (/^[\d-]{10} [\d:]{8}$/.test(text) ? text : text.replace(/[^\S\r\n]/g, '')),
}

/** A column has the same dates again and again, and reading one takes long. */
function remembered<Value, Result>(work: (value: Value) => Result): (value: Value) => Result {
  const known = new Map<Value, Result>()
  return (value) => {
    if (known.has(value)) return known.get(value) as Result
    const result = work(value)
    if (known.size < 100_000) known.set(value, result)
    return result
  }
}

/** What stands beside a number: "12元" and "￥12" are in one currency. */
function unitIn(text: string): string {
  const unit = halfWidthFigures(text).replace(/(?<=\d)e(?=[+-]?\d)|[\d\s.,()+\u2212%‰-]/gi, '')
  return foldCase(unit).replace(/^([¥￥]元?|元)$/, '¥')
}

/** What each rule does to the columns, and then to each row. Inputs have "number" for themselves. */
const rules: Record<string, (columns: WashedColumns, rule: WashRule) => Change | Change[]> = {
  number(columns, { fieldname = '', words, times }) {
    const place = columns.placeOf(fieldname)
    const timesOf = columns.placeOf(times)
    const units = new Set<string>()
    columns.units.set(fieldname, units)
    return (row) => {
      const value = row[place] ?? null
      const text = textOf(value)
      const number = readNumber(value)
      if (number !== undefined && typeof value === 'string') units.add(unitIn(value))
      const isWord = number === undefined && text.trim() !== '' && !isDash(text)
      if (isWord && !words) refuse(say`字段[${fieldname}]中的“${quoted(shortened(text))}”不是数字`)
      row[place] = number === undefined ? (isWord && words === 'kept' ? value : null) : storedNumber(number)
      if (isWord && words !== 'kept')
        columns.lose({ field: fieldname, kind: 'number', text, isKept: false }, row[timesOf])
    }
  },
  coltocols_split(columns, rule) {
    const sign = needed(rule.splitchar, '分隔符')
    return splitText(columns, rule, (text) => text.split(sign))
  },
  coltocols_char(columns, rule) {
    const [before, after] = [String(rule.splitchar), String(rule.splitchar1)]
    needed(before + after, '分隔符')
    return splitText(columns, rule, (text) => between(text, before, after))
  },
  colscombine(columns, { fieldname, newcols }) {
    const sources = inOrder(newcols as never).map((source) => ({
      place: columns.placeOf(source.fieldname),
      joint: (source as { linkchar?: string }).linkchar ?? '',
    }))
    if (!sources.length) refuse('没有选择来源字段')
    const target = columns.target(needed(fieldname, '新增字段名'))
    return (row) => {
      const parts = sources.map(
        ({ place, joint }, at) => textOf(row[place]) + (at < sources.length - 1 ? joint : ''),
      )
      row[target] = written(parts.join(''))
    }
  },
  coldelete(columns, rule) {
    if (!rule.cols?.length) refuse('没有选择字段')
    const gone = new Set(namesOf(rule).map((name) => columns.find(name)))
    columns.all = columns.all.filter((column) => !gone.has(column))
    return []
  },
  colcompare(columns, { fieldname, fieldname1, newfieldname, trueval, falseval }) {
    const [one, other] = [columns.placeOf(fieldname), columns.placeOf(fieldname1)]
    const target = columns.target(needed(newfieldname, '匹配结果字段'))
    return (row) => {
      row[target] = written(String(isSame(row[one] ?? null, row[other] ?? null) ? trueval : falseval))
    }
  },
  padding(columns, { paddingfields, paddingstr, paddingway, locklen, maxlen }) {
    const filling = needed(paddingstr, '填充字符')
    const isLeft = paddingway !== 'right'
    const length = String(locklen) === '1' ? Number(maxlen) : undefined
    return changeText(columns, paddingfields as string[], (text) => {
      if (length === undefined) return isLeft ? filling + text : text + filling
      const missing = Math.max(0, length - [...text].length)
      const added = [...filling.repeat(missing)].slice(0, missing).join('')
      return isLeft ? added + text : text + added
    })
  },
  replace(columns, { fieldname, replacestr, replaceway, newstr }) {
    const old = needed(replacestr, '原内容')
    const now = String(newstr)
    return changeText(columns, [fieldname], (text) => {
      if (replaceway === 'all') return text.replaceAll(old, () => now)
      if (replaceway === 'right') return text.endsWith(old) ? text.slice(0, -old.length) + now : text
      return text.startsWith(old) ? now + text.slice(old.length) : text
    })
  },
  addstr: (columns, { fieldname, leftstr, rightstr }) =>
    changeText(columns, [fieldname], (text) => String(leftstr) + text + String(rightstr)),
  delstr(columns, { fieldname, delnum, delway }) {
    const number = Number(delnum)
    return changeText(columns, [fieldname], (text) => {
      const letters = [...text]
      const rest =
        delway === 'right' ? letters.slice(0, Math.max(0, letters.length - number)) : letters.slice(number)
      return rest.join('')
    })
  },
  nullreplace(columns, { cols = [] }) {
    if (!cols.length) refuse('没有选择字段')
    return cols.map(({ fieldname, newvalue = '' }): Change => {
      const place = columns.placeOf(fieldname)
      return (row) => void (row[place] ??= written(newvalue))
    })
  },
  blankreplace: (columns, rule) =>
    changeText(columns, namesOf(rule), blanks[String(rule.delway)] ?? ((text) => text.trim())),
  fulltohalf: (columns, rule) =>
    changeText(columns, namesOf(rule), (text) => halfWidth(text).replaceAll('\u3000', ' ')),
  dateformat(columns, { cols = [], times }) {
    if (!cols.length) refuse('没有选择字段')
    const timesOf = times ? columns.placeOf(times) : -1
    return cols.map(({ fieldname, formatstr = '' }): Change => {
      const place = columns.placeOf(fieldname)
      const hasTime = !/[yMdW]/.test(formatstr)
      const isText = typeOfPattern(formatstr) === 'text'
      // "3/4/2026" is clear beside "25/4/2026".
      const finder = orderFinder()
      const see = remembered(finder.see)
      const writtenIn = (value: SqlValue, writtenOn?: Date) => {
        const date = dateOfCell(value ?? '', { pattern: finder.pattern(), writtenOn, hasTime })
        return date && dateText(date, formatstr)
      }
      const written = remembered((value: SqlValue) => {
        if (countsSeconds(value)) return undefined
        return writtenIn(value, finder.writtenOn(textOf(value)))
      })
      return (row, isFirstLook) => {
        const value = row[place] ?? null
        if (value === null || !formatstr.trim()) return
        if (isFirstLook) return see(textOf(value))
        const text = written(value)
        // Among texts it can be found, among dates it would count as one.
        row[place] = text ?? (isText || countsSeconds(value) ? value : null)
        const hasYear =
          text === undefined || /\d{4}/.test(textOf(value)) || writtenIn(value, longAgo) === text
        if ((text !== undefined && hasYear) || !textOf(value).trim() || isDash(value)) return
        const kind = !hasYear ? 'year' : isTwoDates(textOf(value)) ? 'one date' : 'date'
        columns.lose(
          { field: fieldname, kind, text: textOf(value), isKept: row[place] !== null },
          row[timesOf] ?? 1,
        )
      }
    })
  },
  datadim(columns, { fieldname, startnum, dimlen, autodimchar, dimchar }) {
    const [start, length] = [Number(startnum), Number(dimlen)]
    const randomLetter = letterSource()
    const sign = String(dimchar) || '*'
    const letter = String(autodimchar) === '1' ? randomLetter : () => sign
    return changeText(columns, [fieldname], (text) =>
      [...text].map((own, at) => (at >= start && at < start + length ? letter() : own)).join(''),
    )
  },
  md5: hashed('md5'),
  hash: hashed('sha256'),
}

interface Washing {
  columns: Column[]
  rules: WashRule[]
  /** Which fields leave the node, in their order; all of them without a name. */
  names: string[]
}

export const washing = (settings: Washing): RowChange => ({ module: import.meta.url, settings })

/** The columns that leave a washing node, and what its rules make of each row. Made once more where the rows are. */
export default function washer({ columns: entering, rules: wanted, names }: Washing) {
  const columns = new WashedColumns(entering)
  const changes = wanted.flatMap((rule) => changeOf(columns, rule))
  const leaving = names.length
    ? names.map(
        (name) =>
          columns.find(name) ??
          refuse(say`没有字段[${quoted(name.slice(0, 100))}]，请在“清洗设置”中确认字段列表`),
      )
    : columns.all
  return {
    columns: leaving,
    looksFirst: wanted.some(({ name }) => name === 'dateformat'),
    /** What the designer reads of texts in columns for dates, and of amounts that can't be added up. */
    told: (): Words[] => [
      ...Array.from(columns.unread.values(), ({ field, kind, count, text, isKept }) => {
        const example = quoted(shortened(text))
        const outcome = isKept ? say`没有转换` : say`已留空`
        if (kind === 'number')
          return say`字段[${quoted(field)}]中有 ${count} 个值不是数字，如“${example}”，${outcome}`
        // The process may run in another year, and would have other dates then.
        if (kind === 'year')
          return say`字段[${quoted(field)}]中有 ${count} 个日期没有年份，如“${example}”，按离现在最近的年份读取`
        return kind === 'one date'
          ? say`字段[${quoted(field)}]中有 ${count} 个日期可能是两个不同的日期，如“${example}”，${outcome}`
          : say`字段[${quoted(field)}]中有 ${count} 个值不是日期，如“${example}”，${outcome}`
      }),
      ...Array.from(columns.units, ([field, units]) => {
        const known = [...units].filter(Boolean).map((unit) => quoted(shortened(unit)))
        return known.length > 1
          ? say`字段[${quoted(field)}]中的数字有多种货币或单位（${known.slice(0, 5)}），不能直接合计`
          : []
      }).flat(),
    ],
    wash(row: Row, isFirstLook = false): Row {
      const washed = [...row]
      for (const change of changes) change(washed, isFirstLook)
      return leaving.map(({ place, type }) => typed(washed[place] ?? null, type))
    },
  }
}

/** Later nodes sort and compare by the type of the whole column. */
function typed(value: SqlValue, type: Column['type']): SqlValue {
  if (type === 'text') return typeof value === 'number' ? textOf(value) : value
  // What stands for a missing date may be a day among moments.
  if (type === 'datetime' && typeof value === 'string') return value.padEnd(19, ' 00:00:00')
  if (type === 'date' && typeof value === 'string') return value.slice(0, 10)
  // The table reads what is written or rounded otherwise.
  return typeof value === 'string' && String(Number(value)) === value ? Number(value) : value
}

function changeOf(columns: WashedColumns, rule: WashRule): Change | Change[] {
  const title = say`清洗规则“${String(rule.des || rule.name).slice(0, 100)}”`
  const change = Object.hasOwn(rules, rule.name) ? rules[rule.name] : undefined
  if (!change) return refuse(say`流程测试不能运行${title}`)
  try {
    const fault = numberFault(rule)
    if (fault) refuse(fault)
    const found = change(columns, rule)
    for (const column of columns.all) column.type = typeAfter(rule, column.name, column.type)
    return found
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    return refuse(say`${title}：${error.reason}`)
  }
}
