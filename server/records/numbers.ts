import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { storeRow } from '../core/rows'

/**
 * The next number of a series, such as "SO2026030012". A series begins anew each month. It goes on behind numbers
 * that were typed or imported, and the number of a deleted record is not given again. Behind the last number that its
 * digits can write, it goes on with longer ones.
 */
export function nextNumber(
  db: Db,
  model: DataModel,
  { prefix, digits }: NonNullable<DataModel['numbering']>,
  day: string,
): string {
  const series = prefix + day.slice(0, 7).replace('-', '')
  const written = (number: number) => String(number).padStart(digits, '0')
  let last = lastGiven(db, model, series)
  let highest = last
  do {
    last = Math.max(last, highest)
    const { length } = written(last + 1)
    highest = highestOf(db, model, { series, length, most: last + furthest(digits) })
  } while (highest > last)
  storeRow(db, 'number_series', { model: model.code, series }, { last: last + 1 })
  return series + written(last + 1)
}

/** A model whose file has another name now was counted under the former one. */
function lastGiven(db: Db, { code }: DataModel, series: string): number {
  const { models } = companyOf(db)
  const counted = db.all<{ model: string; last: number }>(
    'select model, last from number_series where series = ?',
    series,
  )
  const own = counted.find(({ model }) => model === code)
  return own?.last ?? Math.max(0, ...counted.flatMap(({ model, last }) => (models.has(model) ? [] : last)))
}

/**
 * How far a typed number may lie ahead for the series to go on behind it. It comes to others in its own time: otherwise a
 * few of them would make everybody's numbers longer and longer.
 */
const furthest = (digits: number) => Math.max(10 ** Math.min(digits, 15), 10_000)

/** The highest number of the series that records have, among those with so many digits: the table's index has them by length. */
function highestOf(
  db: Db,
  model: DataModel,
  { series, length, most }: { series: string; length: number; most: number },
): number {
  const key = quoteName(model.key)
  const number = `substr(${key}, ${-length})`
  const lowest = series + '0'.repeat(length)
  const highest = db.value<number>(
    `select cast(${number} as integer) from ${tableOf(model)}
     where length(${key}) = length(?) and ${key} collate nocase between ? and ?
       and ${key} = ? || ${number} and ${number} not glob '*[^0-9]*'
     order by ${key} collate nocase desc limit 1`,
    lowest,
    lowest,
    series + String(Math.min(10 ** length - 1, most)).padStart(length, '0'),
    series,
  )
  return highest ?? 0
}
