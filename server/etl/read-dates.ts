import { identifier } from './columns'
import { runnableQuery, type DataSet } from './data-set'
import { withDateOrders } from './date-orders'
import type { Reader } from './reader'
import type { InputQuery } from './inputs'
import { plain, selectQuery } from './select'
import { washer, washing } from './wash'

const digit = '[0-9]'
const day = `${digit.repeat(4)}-${digit.repeat(2)}-${digit.repeat(2)}`
const moment = `${day} ${digit.repeat(2)}:${digit.repeat(2)}:${digit.repeat(2)}`

/**
 * The rows with dates in some columns as later nodes compare them: to the database, "2026/3/4" is a text like any other.
 * All dates of a column have their time as soon as one of them has.
 */
export async function readingDates(
  set: DataSet,
  names: readonly string[],
  reader: Reader,
): Promise<InputQuery> {
  const query = runnableQuery(set, reader.fileOf)
  const tests = names.flatMap((name, at) => {
    const column = identifier(name)
    const hasTime = `${column} glob '*[:时点]*' or ${column} glob '${digit.repeat(12)}*'`
    const isOther = `trim(${column}) <> '' and ${column} not glob '${moment}' and ${column} not glob '${day}'`
    return [
      `max(${hasTime}) as time${at}`,
      `max(${column} glob '${day}') as day${at}`,
      `max(${isOther}) as other${at}`,
      `max(trim(${column}) glob '${digit}*' and ${column} not glob '${digit.repeat(4)}*') as open${at}`,
    ]
  })
  const [found = {}] = await reader.read({
    ...query,
    text: `select ${tests.join(', ')} from (\n${query.text}\n)`,
  })

  const cols = names.map((fieldname, at) => ({
    fieldname,
    fieldtitle: '',
    formatstr: found[`time${at}`] ? 'yyyy-MM-dd HH:mm:ss' : 'yyyy-MM-dd',
  }))
  const settings = { columns: set.columns, rules: [{ name: 'dateformat', cols }], names: [] }
  const { columns } = washer(settings)
  const isStored = names.every((_, at) => !found[`other${at}`] && !(found[`time${at}`] && found[`day${at}`]))
  if (isStored) return { sql: set.sql, columns, inputs: set.inputs, connection: set.connection }

  const washed: DataSet & Pick<InputQuery, 'warning'> = { ...set, columns, change: washing(settings) }
  // Only dates that don't begin with their year can be written in several orders.
  const read = names.some((_, at) => found[`open${at}`]) ? await withDateOrders(washed, reader) : washed
  return {
    ...selectQuery(columns.map(plain), `from ${set.name}`),
    inputs: [read],
    warning: read.warning,
  }
}
