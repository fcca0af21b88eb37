import { datePatterns } from '../../common/etl/wash-types'
import { say, type Words } from '../../common/sentence'
import type { Sql } from '../core/database'
import { identifier, type Column } from './columns'
import type { Reader } from './reader'
import { selectQuery, type NodeQuery, type Selected } from './select'
import { madeValue, namesTime, wayOf } from './values'
import { washing } from './wash'

/** A field whose values are made. */
export interface Made extends Selected {
  /** Stays as the database has it. */
  isRaw?: boolean
  /** Its texts have numbers among them: databases without types keep the account 1002 as one, and 1002.01 beside it as a text. */
  isMixed?: boolean
  /** Meets texts as a column for numbers does: "1002" is 1002 there. */
  meetsTexts?: boolean
  /** What becomes of words among its numbers, which stop the job otherwise. */
  words?: 'kept' | 'left out' | undefined
}

/** Where rows come from: what stands behind "from", and its database. */
interface Rows extends Sql {
  file: string
}

/** Whoever has more rows can see and filter them all the same. */
const mostChecked = 1_000_000
/** In characters: a column may be written in as many ways as it has rows. */
const mostWritten = { mostSize: 64_000_000, mostRowSize: 64_000_000 }

const isDate = ({ type }: Column) => type === 'date' || type === 'datetime'

/** Rows with the values of their fields made. Where nothing unusual is found a field stays the plain column, which can have an index. */
export async function makeRows(reader: Reader, fields: Made[], from: Rows): Promise<NodeQuery> {
  const warnings: Words[] = []
  const tests = fields.flatMap((field, at) => {
    if (field.isRaw) return []
    const types = isDate(field) ? (['date', 'datetime'] as const) : [field.type]
    const ways = types.map((type) => `max(${wayOf(field.expression, type)}) as ${type}${at}`)
    return isDate(field) ? [...ways, `max(${namesTime(field.expression)}) as time${at}`] : ways
  })
  const text = `select ${[...tests, 'count(*) as count'].join(', ')} from (select * from ${from.text} limit ${mostChecked})`
  const [found = {}] = tests.length ? await reader.read({ ...from, text }) : []

  const joined = { text: '', values: [...from.values] }
  const made: Selected[] = []
  for (const [at, field] of fields.entries()) {
    // All dates of a column have their time as soon as one of them has.
    const type = isDate(field) && !field.isRaw ? (found[`time${at}`] ? 'datetime' : 'date') : field.type
    const [way, column] = [found[`${type}${at}`], field.expression]
    const [written, meant] = ['写法', '值'].map((title) => identifier(`${field.name}的${title}`))
    const pairs = way === 2 ? await readWritten({ ...field, type }) : ''
    const isMixed = field.isMixed && type === 'text'
    const own = isMixed ? `cast(${madeValue(column, type, column)} as text)` : column
    const value = way ? madeValue(column, type, pairs ? meant : 'null') : own
    // Words among them would become 0.
    const meetsTexts = way && field.meetsTexts && !pairs.includes('","')
    made.push({ ...field, type, expression: meetsTexts ? `cast(${value} as numeric)` : value })
    if (!pairs) continue
    // With a limit the database makes these rows once, and an index for them.
    joined.text += `\nleft join (
select value ->> 0 as ${written}, value ->> 1 as ${meant} from json_each(?) limit -1
) on ${written} = quote(${column})`
    joined.values.push(pairs)
  }
  // Without a limit a condition of a later node would keep the database from making that index, and a query would lose its order.
  const rows = joined.text && from.text.startsWith('(') ? `(select * from ${from.text} limit -1)` : from.text
  const rest = `from ${rows}${joined.text && `${joined.text}\nlimit -1`}`
  return {
    ...selectQuery(made, rest, joined.values),
    isComputed: made.some(({ expression, digits }, at) => digits || expression !== fields[at]?.expression),
    warnings,
    note: found.count === mostChecked ? say`数据太多，只检查了前 ${mostChecked} 行中数字和日期的写法` : '',
  }

  /** What people mean by each way in which they have written the values of a field. */
  async function readWritten({ name: fieldname, type, expression, words }: Made): Promise<string> {
    const formatstr = type === 'datetime' ? datePatterns.datetime : datePatterns.date
    const name = type === 'number' ? type : 'dateformat'
    const cols = [{ fieldname, fieldtitle: '', formatstr }]
    const rules = [{ name, fieldname, words, cols, times: '"' }]
    // No field has quotes in its name.
    const columns = [
      { name: '""', type: 'text' } as const,
      { name: fieldname, type },
      { name: '"', type: 'number' } as const,
    ]
    const made = {
      name: 'made',
      text: `select quote(${expression}), ${expression}, count(*) from ${from.text} where ${wayOf(expression, type)} = 2 group by 1`,
      values: from.values,
      file: from.file,
      change: {
        ...washing({ columns, rules, names: [] }),
        tells: true,
        columns: ['written', 'value numeric', 'times'],
      },
    }
    const text = 'select json_group_array(json_array(written, value)) as pairs from made'
    const hear = (told: Words[]) => void warnings.push(...told)
    const [found] = await reader.read({ text, values: [], tables: [made], hear }, mostWritten)
    return String(found?.pairs)
  }
}
