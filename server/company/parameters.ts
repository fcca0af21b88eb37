import { parameterName as name } from '../../common/parameter-name'
import { textOf } from '../core/call'
import type { Sql, SqlValue } from '../core/database'
import { refuse, type User } from '../core/operation'
import { meetings, type Meeting } from './comparisons'

/** What a query lets callers set, with what holds otherwise. A number here takes numbers only. */
export type Parameters = Record<string, string | number>

export interface StoredQuery {
  /**
   * ":name", "@name" and "{name}" stand for a parameter, in quotes as without them. Inside a longer text only "{name}"
   * does. Names that begin with "sys_" are macros.
   */
  sql: string
  params?: Parameters
  /** The data connection that it reads in place of the platform's own data. */
  connection?: string
}

const inText = new RegExp(String.raw`\{(${name})\}`, 'gu')
const alone = new RegExp(`^(%*)[:@](${name})(%*)$`, 'u')

/** Whether there is a parameter of that name. */
export type KnownName = (name: string) => boolean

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
export const quotedPieces =
  /'[^']*(?:''[^']*)*'|"[^"]*"|`[^`]*`|\[[^\]]*(?:\]|$)|--[^\n]*|\/\*[^]*?(?:\*\/|$)/
const signs = String.raw`\|\||->>?|<<|>>|<>|[<>=!]=`
const tokens = new RegExp(
  [quotedPieces.source, String.raw`[:@]${name}|\{${name}\}|[\p{L}\p{N}_][\p{L}\p{N}_$]*|${signs}|\S`].join(
    '|',
  ),
  'gu',
)

const isComment = (token: string) => /^(--|\/\*)/.test(token)

type Bind = (value: SqlValue) => string

/** What a value meets, with the text of the expression that it is compared with. */
type Met = Omit<Meeting, 'other'> & { other: (() => string) | undefined }

/** Values that may stand for a text or for something else: what they meet decides, row by row. */
const forms: { pattern: RegExp; bindAs(value: SqlValue, met: Met, bind: Bind): string }[] = [
  {
    // As numbers are written; "007" is a code, and so is "7" beside it.
    pattern: /^-?(0|[1-9]\d{0,14})(\.\d+)?$/,
    bindAs(value, { outcome, other }, bind) {
      if (!outcome || !other) return bind(value)
      const number = () => `cast(${bind(value)} as numeric)`
      return outcome === 'number'
        ? number()
        : `iif(typeof(${other()}) = 'text', ${bind(String(value))}, ${number()})`
    },
  },
  {
    // As pages write a day or a moment, also for a "like". Databases write "2026-06-30", but a text may have slashes.
    pattern: /^%?\d{4}\/\d\d\/\d\d( \d\d:\d\d(:\d\d)?)?%?$/,
    bindAs(value, { isWhole, other }, bind) {
      const day = String(value).replaceAll('/', '-')
      if (!other) return bind(day)
      const written = () => `iif(substr(${other()}, 5, 1) = '-', ${bind(day)}, ${bind(value)})`
      // A day stands for all its times.
      return isWhole && day.length === 10
        ? `iif(substr(${other()}, 1, 10) = ${bind(day)}, ${other()}, ${written()})`
        : written()
    },
  },
]

/** The words, signs and quoted pieces of a statement, without its comments. */
export function tokensOf(sql: string): string[] {
  return (sql.match(tokens) ?? []).filter((token) => !isComment(token))
}

/** The names that a statement takes values for. */
export function parameterNames(sql: string, isKnown?: KnownName): string[] {
  return tokensOf(sql).flatMap((token) => {
    if (token.startsWith("'"))
      return Array.from(bracedText(token.slice(1, -1), isKnown).matchAll(inText), ([, name = '']) => name)
    return /^[:@{]./u.test(token) ? [token.slice(1).replace(/\}$/, '')] : []
  })
}

/** The statement with every value bound as what it meets. Macros come from the session, whatever the caller gave. */
export function bindParameters(
  { sql, params = {} }: StoredQuery,
  user: User,
  given: Record<string, unknown> = {},
): Sql {
  const values: SqlValue[] = []
  const bind: Bind = (value) => {
    values.push(value)
    return '?'
  }
  const valueOf = (name: string) => valueOfParameter(name, user, given, params)
  const isKnown = (name: string) => isMacro(name) || Object.hasOwn(given, name) || Object.hasOwn(params, name)

  const pieces = [...sql.matchAll(tokens)].filter(([token]) => !isComment(token))
  const meetingAt = meetings(pieces.map(([token]) => token))

  /** The statement from one place to another. */
  function written(start: number, end: number, write: (value: SqlValue, place: number) => string): string {
    let text = ''
    let from = pieces[start]?.index ?? 0
    pieces.slice(start, end + 1).forEach(({ 0: token, index }, at) => {
      const value = valueIn(token)
      text += sql.slice(from, index) + (value === undefined ? token : write(value, start + at))
      from = index + token.length
    })
    return text
  }

  function valueIn(token: string): SqlValue | undefined {
    if (token.startsWith("'")) {
      const quoted = bracedText(token.slice(1, -1).replaceAll("''", "'"), isKnown)
      return quoted.search(inText) < 0 ? undefined : filledText(quoted, valueOf)
    }
    if (/^[:@{]./u.test(token)) return valueOf(token.slice(1).replace(/\}$/, ''))
    // The database's own placeholders would take the values of those behind them.
    return /^[?$:@#]$/.test(token) ? refuse(`查询语句中不能使用“${token}”，参数请写作 {参数名}`) : undefined
  }

  const text = written(0, pieces.length, (value, place) => {
    const form = forms.find(({ pattern }) => pattern.test(String(value)))
    const meeting = form && meetingAt(place)
    if (!meeting) return bind(value)
    const { other } = meeting
    return form.bindAs(
      value,
      { ...meeting, other: other && (() => written(other.start, other.end, bind)) },
      bind,
    )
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
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : refuse(`参数 ${name} 必须是数字`)
}
