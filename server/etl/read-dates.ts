import type { WashField, WashRule } from '../../common/etl/process'
import { foldCase } from '../../common/fold-case'
import { orderFinder } from '../../common/read-date'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { Row } from '../core/database'
import { identifier } from './columns'
import { runnableQuery, type DataSet } from './data-set'
import type { Reader } from './reader'
import type { NodeQuery } from './select'
import { washer, washing, type DateField, type Washing } from './wash'

type WashedSet = DataSet & Pick<NodeQuery, 'warning'>

/**
 * Has each rule for dates know in which order its column writes them: "3/4/2026" is clear beside "25/4/2026". The designer
 * reads how many texts are no date all the same, or could be two.
 */
export async function readingDates(set: WashedSet, reader: Reader): Promise<WashedSet> {
  const settings = set.change?.settings as Washing
  const rules: WashRule[] = []
  const fields: DateField[] = []
  for (const rule of settings.rules) {
    const isDated = ({ formatstr }: WashField) => rule.name === 'dateformat' && Boolean(formatstr?.trim())
    const names = [...new Set(rule.cols?.filter(isDated).map(({ fieldname }) => foldCase(fieldname)))]
    const orders = names.length ? await ordersIn(set, { ...settings, rules, names }, reader) : []
    const cols = rule.cols?.map((field) => {
      if (!isDated(field)) return field
      const dated = { ...field, order: orders[names.indexOf(foldCase(field.fieldname))] }
      fields.push(dated)
      return dated
    })
    rules.push({ ...rule, cols })
  }
  if (!fields.length) return set
  const warnings = [
    ...(set.warning ? [set.warning] : []),
    ...(await unreadIn(set, { ...settings, rules }, fields, reader)),
  ]
  const warning = warnings.length ? warnings.reduce((before, next) => say`${before}\n${next}`) : undefined
  return { ...set, change: washing({ ...settings, rules }), warning }
}

/** The order of each column that is named, as the rules so far have left it. */
async function ordersIn(set: DataSet, settings: Washing, reader: Reader): Promise<(string | undefined)[]> {
  const days = washer(settings).columns.map(({ name }, place) => {
    const text = `trim(${identifier(name)})`
    return `select ${place} as place, substr(${text}, 1, instr(${text} || ' ', ' ') - 1) as day from ${set.name}`
  })
  // Days that begin with the year are clear.
  const text = `select distinct place, day from (${days.join(' union all ')})
    where day glob '[0-9]*[-/.]*[-/.]*[0-9]' and day not glob '[0-9][0-9][0-9]*'`
  const finders = days.map(() => orderFinder())
  for (const { place, day } of await readWashed(set, settings, text, reader))
    finders[Number(place)]?.see(String(day))
  return finders.map((finder) => finder.pattern())
}

/** What the designer reads of texts that have become no date. */
async function unreadIn(
  set: DataSet,
  settings: Washing,
  fields: DateField[],
  reader: Reader,
): Promise<Words[]> {
  const unread = fields.map((_, at): [string, string] => [`none ${at}`, `several ${at}`])
  const rules = settings.rules.map((rule) => ({
    ...rule,
    cols: rule.cols?.map((field) => ({ ...field, unread: unread[fields.indexOf(field)] })),
  }))
  const names = unread.flat()
  const counts = names.map((name, at) => `count("${name}") as count${at}, min("${name}") as text${at}`)
  const text = `select ${counts.join(', ')} from ${set.name}`
  const [found = {}] = await readWashed(set, { ...settings, rules, names }, text, reader)
  return names.flatMap((_, at) => {
    const [count, field] = [Number(found[`count${at}`]), fields[Math.floor(at / 2)]]
    if (!count || !field) return []
    const [name, example] = [typed(field.fieldname), typed(shortened(String(found[`text${at}`])))]
    return at % 2
      ? say`字段[${name}]中有 ${count} 个日期可能是两个不同的日期，如“${example}”，没有转换`
      : say`字段[${name}]中有 ${count} 个值不是日期，如“${example}”，没有转换`
  })
}

/** Asks the rows as some rules leave them. All fields go at once: there may be a million rows to wash. */
function readWashed(set: DataSet, settings: Washing, text: string, reader: Reader): Promise<Row[]> {
  const { change, ...entering } = set
  if (change && settings.rules.length) {
    const washed = { ...set, columns: washer(settings).columns, change: washing(settings) }
    return reader.read({ ...runnableQuery(washed, reader.fileOf), text })
  }
  const query = runnableQuery(entering, reader.fileOf)
  return reader.read({ ...query, text: `with ${set.name} as (\n${query.text}\n)\n${text}` })
}
