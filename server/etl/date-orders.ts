import type { WashField, WashRule } from '../../common/etl/process'
import { foldCase } from '../../common/fold-case'
import { isTwoDates, orderFinder } from '../../common/read-date'
import { say, typed, type Words } from '../../common/sentence'
import { identifier } from './columns'
import { runnableQuery, type DataSet } from './data-set'
import type { Reader } from './reader'
import type { NodeQuery } from './select'
import { washer, washing, type Washing } from './wash'

type WashedSet = DataSet & Pick<NodeQuery, 'warning'>

/**
 * Has each rule for dates know in which order its column writes them: "3/4/2026" is clear beside "25/4/2026". Dates that
 * could be two all the same stay as they are, and the designer reads how many.
 */
export async function withDateOrders<Set extends WashedSet>(set: Set, reader: Reader): Promise<Set> {
  const settings = set.change?.settings as Washing
  const warnings: Words[] = set.warning ? [set.warning] : []
  const rules: WashRule[] = []
  for (const rule of settings.rules) {
    const isDated = ({ formatstr }: WashField) => rule.name === 'dateformat' && Boolean(formatstr?.trim())
    const fields = (rule.cols ?? []).filter(isDated)
    const names = [...new Set(fields.map(({ fieldname }) => foldCase(fieldname)))]
    const found = names.length ? await openDays(set, { ...settings, rules, names }, reader) : []
    const cols = rule.cols?.map((field) => {
      const place = isDated(field) ? names.indexOf(foldCase(field.fieldname)) : -1
      const days = found.filter((each) => each.place === place)
      const finder = orderFinder()
      for (const { day } of days) finder.see(day)
      const order = finder.pattern()
      const left = order ? [] : days.filter(({ day }) => isTwoDates(day))
      const count = left.reduce((sum, { dates }) => sum + dates, 0)
      if (left[0])
        warnings.push(
          say`字段[${typed(field.fieldname)}]中有 ${count} 个日期可能是两个不同的日期，如“${typed(left[0].day)}”，没有转换`,
        )
      return order ? { ...field, order } : field
    })
    rules.push({ ...rule, cols })
  }
  const warning = warnings.length ? warnings.reduce((before, next) => say`${before}\n${next}`) : undefined
  return { ...set, change: washing({ ...settings, rules }), warning }
}

interface OpenDay {
  /** Of its column among the names that were asked for. */
  place: number
  day: string
  dates: number
}

/**
 * The days in some columns, as the rules so far have left them, that don't begin with the year. All columns are read in one
 * go: each row has to be washed for it, and there may be a million.
 */
async function openDays(set: DataSet, settings: Washing, reader: Reader): Promise<OpenDay[]> {
  const { columns } = washer(settings)
  const query = runnableQuery({ ...set, columns, change: washing(settings) }, reader.fileOf)
  const days = columns.map(({ name }, place) => {
    const text = `trim(${identifier(name)})`
    return `select ${place} as place, substr(${text}, 1, instr(${text} || ' ', ' ') - 1) as day from (${query.text})`
  })
  const text = `select place, day, count(*) as dates from (${days.join(' union all ')})
    where day glob '[0-9]*[-/.]*[-/.]*[0-9]' and day not glob '[0-9][0-9][0-9]*' group by place, day`
  return (await reader.read({ ...query, text })) as unknown as OpenDay[]
}
