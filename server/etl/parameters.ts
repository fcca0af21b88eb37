import dayjs from 'dayjs'
import isoWeek from 'dayjs/plugin/isoWeek'
import { datePatterns } from '../../common/etl/date-patterns'
import type { ProcessParameter } from '../../common/etl/process'
import { bindParameters, parameterNames, tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { refuse, type User } from '../core/operation'

dayjs.extend(isoWeek)

/** Binds the parameters in a piece of SQL that a designer wrote. */
export type Bind = (sql: string) => Sql

/** Queries name a parameter by its name or its code. For a look at the columns it may be missing. */
export function binder(
  parameters: readonly ProcessParameter[],
  { user, now }: { user: User; now: Date },
  mayMiss = false,
): Bind {
  const params = Object.fromEntries(
    [...parameters]
      .reverse()
      .flatMap(({ paracode, paraname, defvalue = '' }) =>
        [paracode, paraname].map((name) => [name, valueOn(now, defvalue)]),
      ),
  )
  return (sql) => {
    const unknown = parameterNames(sql).find((name) => !Object.hasOwn(params, name) && !/^sys_/i.test(name))
    if (unknown && !mayMiss) refuse(`没有参数[${unknown.slice(0, 100)}]，请在“参数”中添加`)
    return bindParameters({ sql: piece(sql), params }, user)
  }
}

/** A date pattern stands for the day's value, anything else for itself. */
function valueOn(now: Date, value: string): string {
  if (!datePatterns.some(([pattern]) => pattern === value)) return value
  const time = dayjs(now)
  if (value === 'WW') return String(time.isoWeek()).padStart(2, '0')
  return time.format(value.replace('yyyy', 'YYYY').replace('dd', 'DD')).trim()
}

/** Nothing that would end the brackets or the statement around it. */
function piece(sql: string): string {
  const text = sql.replace(/;\s*$/, '').trim()
  let depth = 0
  for (const token of tokensOf(text)) {
    depth += Number(token === '(') - Number(token === ')')
    if (/^\[[^\]]*$/.test(token)) refuse('查询语句的方括号不匹配')
    if (token === ';' || depth < 0) refuse(depth < 0 ? '查询语句的括号不匹配' : '查询语句只能是一条语句')
  }
  return depth ? refuse('查询语句的括号不匹配') : text
}
