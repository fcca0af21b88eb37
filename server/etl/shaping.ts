import { printConstant, printField } from '../../common/condition/print'
import type { EtlMeta, FieldRecord, FilterRow } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { readCondition, whereOf } from '../company/where'
import { refuse } from '../core/refusal'
import { columnOf, identifier, type DataSet } from './data-set'
import { plain, selectFields, selectQuery, type NodeQuery, type Selected } from './select'

const theInput = '前置节点'

const all = (input: DataSet, rest = ''): NodeQuery => ({
  columns: input.columns,
  sql: { text: `select *\nfrom ${input.name}${rest && `\n${rest}`}`, values: [] },
})

export function filterQuery(meta: EtlMeta, input: DataSet): NodeQuery {
  const { filtertype, filterlist = [], deffilter = '' } = meta
  const isFree = filtertype === 'userdef'
  if (isFree ? !deffilter.trim() : !filterlist.length) refuse('未设置过滤条件')
  const condition = readCondition(isFree ? deffilter : filterlist.map(conditionText).join(' '))
  // In small letters a field is found however the condition writes it.
  const fields = new Map(
    input.columns.map((column) => [column.name.toLowerCase(), { ...column, title: column.name }]),
  )
  const { text, values } = whereOf([condition], fields)
  const { columns, sql } = all(input, `where ${text}`)
  return { columns, sql: { ...sql, values } }
}

const patterns = new Map(Object.entries({ likeleft: '*%', likeright: '%*', like: '%*%' }))

/** A row of the guide; without a value it asks whether the field has one. */
function conditionText(
  { fieldname, left, compare, value, right, linkkey }: FilterRow,
  at: number,
  rows: FilterRow[],
) {
  const field = printField(fieldname, false)
  const next = at < rows.length - 1 ? linkkey || 'and' : ''
  const pattern = patterns.get(compare)
  const test = pattern
    ? `like ${printConstant(pattern.replace('*', () => String(value)))}`
    : `${compare} ${printConstant(String(value))}`
  const isAbsence = String(value).trim() === '' && (compare === '=' || compare === '<>')
  const absence = compare === '=' ? 'is null' : 'is not null'
  return [left, field, isAbsence ? absence : test, right, next].filter(Boolean).join(' ')
}

export function sortQuery({ sortfields }: EtlMeta, input: DataSet): NodeQuery {
  const order = inOrder(sortfields)
    .filter(({ sorttype }) => sorttype === 'asc' || sorttype === 'desc')
    .map(({ fieldname, sorttype }) => `${identifier(columnOf(input, fieldname, theInput).name)} ${sorttype}`)
  return all(input, order.length ? `order by ${order.join(', ')}` : '')
}

const sums = new Set(['sum', 'min', 'max', 'avg', 'count'])

export function sumQuery({ fields }: EtlMeta, input: DataSet): NodeQuery {
  if (!fields?.length) refuse('聚合字段列表为空')
  const groups: string[] = []
  const selected = inOrder(fields).map((field): Selected => {
    const column = columnOf(input, field.orifieldname || field.fieldname, theInput)
    const name = field.fieldname || column.name
    const { expression } = plain(column)
    if (field.bgroup === '1') {
      groups.push(expression)
      return { name, type: column.type, expression }
    }
    return { name, type: typeOfSum(field, column.type), expression: `${field.sumtype}(${expression})` }
  })
  const grouping = groups.length ? `\ngroup by ${groups.join(', ')}` : ''
  return selectQuery(selected, `from ${input.name}${grouping}`)
}

function typeOfSum({ fieldname, sumtype = '' }: FieldRecord, type: Selected['type']): Selected['type'] {
  if (!sums.has(sumtype)) refuse(`字段[${fieldname}]非分组字段，需要指定聚合方式`)
  if (sumtype === 'sum' && type !== 'number') refuse(`字段[${fieldname}]非数字类型，不能使用合计`)
  return sumtype === 'min' || sumtype === 'max' ? type : 'number'
}

/** The first input gives the fields; those of the others answer to them by their place. */
export function unionQuery({ fields, uniontype }: EtlMeta, inputs: DataSet[]): NodeQuery {
  const [first] = inputs
  if (!first || inputs.length < 2) return refuse('请选择至少2个输入节点')
  const other = inputs.find(({ columns }) => columns.length !== first.columns.length)
  if (other) refuse(`节点[${other.node.meta.desc}]与节点[${first.node.meta.desc}]列数量不一致`)
  const wanted = fields?.length
    ? inOrder(fields).map((field) => ({
        name: field.fieldname,
        place: first.columns.indexOf(columnOf(first, field.orifieldname || field.fieldname, theInput)),
      }))
    : first.columns.map(({ name }, place) => ({ name, place }))
  const queries = inputs.map((input) =>
    selectQuery(
      wanted.flatMap(({ name, place }) => {
        const column = input.columns[place]
        return column ? { ...plain(column), name } : []
      }),
      `from ${input.name}`,
    ),
  )
  // Nothing chosen keeps every row.
  const joint = uniontype === 'union' ? 'union' : 'union all'
  return {
    columns: queries[0]?.columns ?? [],
    sql: { text: queries.map(({ sql }) => sql.text).join(`\n${joint}\n`), values: [] },
  }
}

export function resultQuery({ fields }: EtlMeta, input: DataSet): NodeQuery {
  return selectQuery(selectFields(fields, input, theInput), `from ${input.name}`)
}
