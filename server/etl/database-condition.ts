import { datePatterns } from '../../common/etl/wash-types'
import { namesTime, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { tokensOf } from '../company/parameters'
import type { Query } from '../core/query-pool'
import { findColumn, identifier, nameIn, type Column } from './columns'
import { textFaults, type Comparison } from './compared-texts'
import { dateText } from './date-text'
import type { Reader } from './reader'

export interface Compared extends Pick<Comparison, 'isOrder' | 'constants'> {
  column: Column
}

/** What a condition of the database compares with something. It meets the values as they are written there. */
export function comparedIn(condition: string, columns: readonly Column[]): Compared[] {
  const words = tokensOf(condition)
  return words.flatMap((word, at) => {
    const column = findColumn({ columns }, nameIn(word))
    const [sign = '', other = ''] = words.slice(at + 1)
    const constant = /^'(.*)'$/s.exec(other)?.[1] ?? (/^\d/.test(other) ? other : undefined)
    // What stands among numbers and dates for a missing one, such as '-' or '待定'.
    const isMark = constant === undefined ? /^(not|null)$/i.test(other) : !isValue(constant)
    if (!column || isMark) return []
    return {
      column,
      isOrder: /^([<>]=?|between)$/i.test(sign),
      constants: constant === undefined ? [] : [constant],
    }
  })
}

const isValue = (text: string) => readNumber(text) !== undefined || readDate(text) !== undefined

/** The database compares texts: to it "2025-12-31" comes before "2025/7/1". */
export const misreadDates = (compared: Compared[]): Words[] =>
  compared.flatMap(({ column: { name, type }, constants = [] }) =>
    constants.flatMap((constant) => {
      const date = type === 'date' || type === 'datetime' ? readDate(constant) : undefined
      if (!date) return []
      const written = dateText(date, datePatterns[type === 'datetime' && namesTime(constant) ? type : 'date'])
      return written.startsWith(constant)
        ? []
        : say`数据库按文字比较字段[${typed(name)}]，条件中的“${typed(constant)}”请写作“${written}”`
    }),
  )

/** Amounts and dates that are texts to the designer, too: the first rows tell whether that finds others than they mean. */
export async function misreadTexts(
  compared: Compared[],
  { text, values, file }: Query,
  reader: Reader,
): Promise<Words[]> {
  const names = [...new Set(compared.map(({ column }) => identifier(column.name)))]
  const beginnings = names.map((name) => `substr(${name}, 1, 40) as ${name}`)
  const rows = await reader.read({
    text: `select ${beginnings.join(', ')} from ${text} limit 1000`,
    values,
    file,
  })
  const comparisons = compared.map(({ column, ...how }): Comparison<typeof rows> => ({
    ...how,
    column: [rows, { ...column, type: 'text' }],
  }))
  return textFaults(comparisons, (own) => own)
}
