import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'

/**
 * The next number of a series, such as "SO2026030012". A series begins anew each month. It goes on behind numbers
 * that were typed or imported, and the number of a deleted record is not given again.
 */
export function nextNumber(
  db: Db,
  model: DataModel,
  { prefix, digits }: NonNullable<DataModel['numbering']>,
  day: string,
): string {
  const series = prefix + day.slice(0, 7).replace('-', '')
  const pattern = series + '[0-9]'.repeat(digits)
  const key = quoteName(model.key)
  const { last } = db.one<{ last: number }>(
    `insert into number_series (model, series, last)
     select ?, ?, 1 + coalesce(max(cast(substr(${key}, ?) as integer)), 0)
     from (
       select ${key} from ${tableOf(model)} where ${key} between ? and ? and ${key} glob ?
       order by 1 desc limit 1
     ) where true
     on conflict do update set last = max(last + 1, excluded.last)
     returning last`,
    model.code,
    series,
    series.length + 1,
    series + '0'.repeat(digits),
    series + '9'.repeat(digits),
    pattern,
  ) ?? { last: 1 }
  return series + String(last).padStart(digits, '0')
}
