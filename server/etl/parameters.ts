import { datePatterns } from '../../common/etl/date-patterns'
import type { ProcessParameter } from '../../common/etl/process'
import { parameterNameFault } from '../../common/parameter-name'
import { say, typed } from '../../common/sentence'
import {
  bindParameters,
  bracedText,
  filledText,
  isMacro,
  parameterNames,
  tokensOf,
  valueOfParameter,
} from '../company/parameters'
import type { Sql } from '../core/database'
import { refuse, type User } from '../core/operation'
import { dateText } from './date-text'

/** What designers write with the parameters of their process in it. */
export interface ParameterValues {
  /** A piece of SQL, with their values bound. */
  bind(sql: string): Sql
  /** A constant of a condition, with their values in it. */
  fill(constant: string): string
  /** The text with "{name}" for "{ name }". */
  named(text: string): string
}

/** Parameters go by their name or their code. For a look at the columns one may be missing. */
export function parameterValues(
  parameters: readonly ProcessParameter[],
  { user, now }: { user: User; now: Date },
  mayMiss = false,
): ParameterValues {
  const params = Object.fromEntries(
    [...parameters]
      .reverse()
      .flatMap(({ paracode, paraname, defvalue = '' }) =>
        [paracode, paraname].map((name) => [name.trim(), valueOn(now, defvalue)]),
      ),
  )
  const isKnown = (name: string) => Object.hasOwn(params, name) || isMacro(name)
  const check = (name: string): void => {
    if (!isKnown(name) && !mayMiss) refuse(say`没有参数[${typed(name.slice(0, 100))}]，请在“参数”中添加`)
  }
  const named = (text: string) =>
    text.replace(/\{([^{}]*)\}/g, (written, inside: string) => {
      const name = inside.trim()
      if (!isKnown(name)) return written
      const fault = isMacro(name) ? undefined : parameterNameFault(name)
      return fault ? refuse(say`参数[${typed(name)}]不能使用：${fault}`) : `{${name}}`
    })
  return {
    named,
    bind(sql) {
      const text = piece(named(sql))
      parameterNames(text, isKnown).forEach(check)
      return bindParameters({ sql: text, params, keepsTexts: true }, user)
    },
    fill: (constant) =>
      filledText(bracedText(named(constant), isKnown), (name) => {
        check(name)
        return valueOfParameter(name, user, {}, params)
      }),
  }
}

/** A date pattern stands for the day's value, anything else for itself. */
const valueOn = (now: Date, value: string): string =>
  datePatterns.some(([pattern]) => pattern === value) ? dateText(now, value) : value

/** Nothing that would end the brackets or the statement around it. */
function piece(sql: string): string {
  const text = sql.replace(/;\s*$/, '').trim()
  let depth = 0
  for (const token of tokensOf(text)) {
    if (token === '{') refuse('查询语句的大括号中不是参数，参数写作 {参数名}，名称中不能有空格')
    depth += Number(token === '(') - Number(token === ')')
    if (/^\[[^\]]*$/.test(token)) refuse('查询语句的方括号不匹配')
    if (token === ';' || depth < 0) refuse(depth < 0 ? '查询语句的括号不匹配' : '查询语句只能是一条语句')
  }
  return depth ? refuse('查询语句的括号不匹配') : text
}
