import { parameterName as name } from '../../common/parameter-name'
import { readNumber } from '../../common/read-number'
import { say, typed } from '../../common/sentence'
import { valuesIn } from '../../common/values-in'
import { textOf } from '../core/call'
import type { Sql, SqlValue } from '../core/database'
import { refuse, type User } from '../core/operation'
import { comparisonsIn } from './comparisons'
import { sectionsOf, type DataModel } from './model'
import { mostComparisons } from './where'

/** What a query lets callers set, with what holds otherwise. A number here takes numbers only. */
export type Parameters = Record<string, string | number>

export interface StoredQuery {
  /**
   * ":name", "@name" and "{name}" stand for a parameter, in quotes as without them. Inside a longer text only "{name}"
   * does. Names that begin with "sys_" are macros.
   */
  sql: string
  params?: Parameters
  /** The parameters that stand for each of several choices where one of them is compared. */
  several?: ReadonlySet<string>
  /** The data connection that it reads in place of the platform's own data. */
  connection?: string
  /** Whose records it reads. */
  origins?: readonly DataModel[]
  /** The columns of a data connection that hold amounts. */
  amounts?: readonly string[]
  /** Whoever binds its values knows what they meet, and makes numbers of them. */
  keepsTexts?: boolean
}

const inText = new RegExp(String.raw`\{(${name})\}`, 'gu')
const alone = new RegExp(`^(%*)[:@](${name})(%*)$`, 'u')
/** A token that is a parameter and nothing else. */
const sole = new RegExp(`^'?[:@{](${name})\\}?'?$`, 'u')

/** Whether there is a parameter of that name. */
type KnownName = (name: string) => boolean

/**
 * A text in quotes, with "{name}" for each parameter in it. '@name' is one, and so is '%@name%' where that name is known:
 * 'a@b.com' and '%@b%' are texts.
 */
export function bracedText(text: string, isKnown: KnownName = () => false): string {
  return text.replace(alone, (whole: string, before: string, name: string, after: string) =>
    (before || after) && !isKnown(name) ? whole : `${before}{${name}}${after}`,
  )
}

/** The text with the value of each "{name}". */
export const filledText = (text: string, valueOf: (name: string) => SqlValue): string =>
  text.replace(inText, (_, name: string) => String(valueOf(name)))

/** Texts, quoted names and comments: what stands in them is no part of the statement. */
const quotedPieces = /'[^']*(?:''[^']*)*'|"[^"]*"|`[^`]*`|\[[^\]]*(?:\]|$)|--[^\n]*|\/\*[^]*?(?:\*\/|$)/
const signs = String.raw`\|\||->>?|<<|>>|<>|[<>=!]=`
const tokens = new RegExp(
  [
    quotedPieces.source,
    String.raw`[:@]${name}|\{${name}\}|\d+\.\d+|[\p{L}\p{N}_][\p{L}\p{N}_$]*|${signs}|\S`,
  ].join('|'),
  'gu',
)

const isComment = (token: string) => /^(--|\/\*)/.test(token)

/** The number that a text is written for, as "100,000". "007" is a code, and "3楼" may be a name. */
const amountIn = (value: SqlValue) => (/^\s*0\d|\p{L}/u.test(String(value)) ? undefined : readNumber(value))

/** As pages write a day or a moment, also for a "like". The database has "2026-06-30". */
const sentDay = /^%?\d{4}\/\d\d\/\d\d( \d\d:\d\d(:\d\d)?)?%?$/

/** The words, signs and quoted pieces of a statement, without its comments. */
export function tokensOf(sql: string): string[] {
  return (sql.match(tokens) ?? []).filter((token) => !isComment(token))
}

/** Gives the statement's text between two places among its tokens. */
export function writtenIn(sql: string): (start: number, end: number) => string {
  const found = [...sql.matchAll(tokens)].filter(([token]) => !isComment(token))
  return (start, end) => {
    const last = found[end - 1]
    return sql.slice(found[start]?.index, last && last.index + last[0].length)
  }
}

/** The statement with other pieces in place of its tokens, which come with their place among them. */
export function mapTokens(sql: string, change: (token: string, place: number) => string): string {
  let place = 0
  return sql.replace(tokens, (token) => (isComment(token) ? token : change(token, place++)))
}

/** The statement as it can stand within another. */
export const withoutEnd = (sql: string): string => mapTokens(sql, (token) => (token === ';' ? '' : token))

/** The names that a statement takes values for. */
export function parameterNames(sql: string, isKnown?: KnownName): string[] {
  return tokensOf(sql).flatMap((token) => {
    if (token.startsWith("'"))
      return Array.from(bracedText(token.slice(1, -1), isKnown).matchAll(inText), ([, name = '']) => name)
    return /^[:@{]./u.test(token) ? [token.slice(1).replace(/\}$/, '')] : []
  })
}

/** The statement with every value bound. Macros come from the session, whatever the caller gave. */
export function bindParameters(
  { sql, params = {}, several = new Set(), origins = [], amounts = [], connection, keepsTexts }: StoredQuery,
  user: User,
  given: Record<string, unknown> = {},
): Sql {
  const values: SqlValue[] = []
  const bind = (value: SqlValue): string => {
    values.push(value)
    return '?'
  }
  const isKnown = (name: string) => isMacro(name) || Object.hasOwn(given, name) || Object.hasOwn(params, name)

  const valueOf = (name: string) => valueOfParameter(name, user, given, params)
  function valueIn(token: string): SqlValue | undefined {
    if (token.startsWith("'")) {
      const quoted = bracedText(token.slice(1, -1).replaceAll("''", "'"), isKnown)
      return quoted.search(inText) < 0 ? undefined : filledText(quoted, valueOf)
    }
    if (/^[:@{]./u.test(token)) return valueOf(token.slice(1).replace(/\}$/, ''))
    // The database's own placeholders would take the values of those behind them.
    return /^[?$:@#]$/.test(token)
      ? refuse(say`查询语句中不能使用“${typed(token)}”，参数请写作 {参数名}`)
      : undefined
  }

  const fields = origins.flatMap(sectionsOf).flatMap((section) => section.fields)
  const all = tokensOf(sql)
  const comparisons = comparisonsIn(all, fields, amounts)
  const isSent = (token: string) =>
    parameterNames(token, isKnown).some((name) => !isMacro(name) && Object.hasOwn(given, name))

  function bindAt(place: number, token: string, value: SqlValue): string {
    const amount = keepsTexts ? undefined : amountIn(value)
    if (amount !== undefined && comparisons.meetsNumber(place))
      return `cast(${bind(String(amount))} as numeric)`
    // What designers have set themselves is written as they want it, and nobody knows how other databases write days.
    if (connection || !isSent(token) || !sentDay.test(String(value))) return bind(value)
    const day = comparisons.hasSlashes(place) ? String(value) : String(value).replaceAll('/', '-')
    // "~" comes after all times of the day.
    return bind(day.length === 10 && comparisons.isLastDay(place) ? `${day}~` : day)
  }

  /** Where a parameter stands, but for the questions whether it was given. */
  const usesOf = (name: string) =>
    all.filter(
      (token, place) =>
        parameterNames(token, isKnown).includes(name) &&
        !(/^([!=]?=|<>)$/.test(all[place + 1] ?? '') && all[place + 2] === "''"),
    )
  const asksForUser = all.some((token) => parameterNames(token, isKnown).some(isMacro))

  /** Of each parameter that holds several choices all that it may be equal to. */
  const chosen = new Map<string, string[]>()
  for (const name of several) {
    if (isMacro(name) || !Object.hasOwn(given, name)) continue
    const text = String(valueOf(name))
    const values = valuesIn(text).filter(Boolean)
    if (values.length > mostComparisons) refuse('条件太多')
    // Where a query checks the value against its user before it reads by it, one that passes would let in the others.
    const isChecked = asksForUser && usesOf(name).length > 1
    // A single one may have commas of its own.
    if (values.length > 1 && !isChecked) chosen.set(name, [text, ...values])
  }

  /** Only where the parameter stands alone: a text around it holds for none but the first choice. */
  function severalAt(place: number): string[] | undefined {
    const [, name = ''] = sole.exec(all[place] ?? '') ?? []
    return chosen.has(name) && comparisons.takesSeveral(place) ? chosen.get(name) : undefined
  }

  const exactly = keepsTexts
    ? (_: number, piece: string) => piece
    : comparisons.exactPieces(writtenIn(sql), (place) => {
        const value = valueIn(all[place] ?? '')
        return severalAt(place) !== undefined || (value !== undefined && amountIn(value) === undefined)
      })
  const text = mapTokens(sql, (token, place) => {
    const choices = severalAt(place)
    if (choices) {
      const list = choices.map((value) => bindAt(place, token, value)).join(', ')
      return /^[(,]$/.test(all[place - 1] ?? '') ? list : `(${list})`
    }
    if (/^[=!<]/.test(token) && severalAt(place + 1)) return /^=/.test(token) ? ' in ' : ' not in '
    const value = valueIn(token)
    const piece = value === undefined ? token : bindAt(place, token, value)
    return exactly(place, piece)
  })
  return { text, values }
}

/** Macros have their value from the session. */
export const isMacro: KnownName = (name) => /^sys_/i.test(name)

/** What a name stands for: a macro, or what the caller gave for a parameter. */
export function valueOfParameter(
  name: string,
  user: User,
  given: Record<string, unknown>,
  params: Parameters = {},
): SqlValue {
  if (!isMacro(name)) return parameterOf(name, ownValue(given, name), ownValue(params, name))
  return { sys_person: user.code }[name.toLowerCase()] ?? ''
}

function ownValue<Value>(record: Record<string, Value>, name: string): Value | undefined {
  return Object.hasOwn(record, name) ? record[name] : undefined
}

function parameterOf(name: string, given: unknown, defaultValue: SqlValue = ''): SqlValue {
  const sent = textOf(given)
  if (!sent) return defaultValue
  if (typeof defaultValue !== 'number') return sent
  const number = Number(sent)
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : refuse(say`参数 ${typed(name)} 必须是数字`)
}
