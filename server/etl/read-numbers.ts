import { readNumber } from '../../common/read-number'
import { say, typed } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { SqlValue } from '../core/database'
import { refuse } from '../core/refusal'
import type { RowChange } from './data-set'

/** The columns whose texts are to be numbers, by their places in a row. */
type Wanted = [place: number, name: string][]

/** Made where the rows are: the database itself reads "1,234.50" as 1. */
export default (wanted: Wanted) => (row: SqlValue[]) => {
  const read = [...row]
  for (const [place, name] of wanted) {
    const text = row[place]
    if (typeof text !== 'string') continue
    read[place] = text.trim()
      ? (readNumber(text) ?? refuse(say`字段[${name}]中的“${typed(shortened(text))}”不是数字`))
      : null
  }
  return read
}

export const readingNumbers = (settings: Wanted): RowChange => ({ module: import.meta.url, settings })
