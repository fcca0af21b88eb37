import { isNamedIn } from '../../common/data-set-names'
import { isOn, walkStored } from '../../common/design'
import { Fault } from '../../common/fault'
import { splitFilterKey } from '../../common/filter-key'
import { say, type Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import { isQuery, targetOf } from '../company/data-sets'
import { bracedText, filledText, isMacro, parameterNames, tokensOf } from '../company/parameters'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { comparedTokens, rowsOfSource, vain, type ComparedToken } from '../form-words/compared-names'
import type { FieldInput } from '../form-words/field-inputs'
import { lookedUpNames } from '../form-words/queried-choices'
import { filteredField } from '../lists/selection'
import type { Caller } from '../rights/forms'
import { dataSetsOf, designOf, formsOf, parametersOf } from '../rights/stored-forms'

/** For whoever has stored a page: which of its filters and parameters narrow nothing. */
export function filterGaps(db: Db, form: string): Sentence[] {
  const design = designOf(db, form)
  const parts = partsIn(design?.list)
  const designs = [design, ...parts.map((id) => designOf(db, id))]
  const [own = [], ...others] = designs.map((one) => filtersIn(one?.list))
  const filters = [own, ...others].flat()
  const parameters = parametersOf(db, form).map(({ cparaname }) => cparaname)
  const definitions = dataSetsOf(db, form)
  const dataSets = [...definitions, ...parts.flatMap((id) => dataSetsOf(db, id))]
  const codes = dataSets.flatMap(({ ctype, cdscode, clistcode = '' }) =>
    ctype === 'datalist' || ctype === 'refer' ? [cdscode, clistcode] : [],
  )
  const asked = definitions.flatMap((one) => (isQuery(one) ? parameterNames(one.csql ?? '') : []))

  const idle = own.filter((field) => !splitFilterKey(field, codes) && !isNamedIn([designs, dataSets], field))
  // A page without filters is given everything by its address.
  const given = [...filters, ...parameters]
  const missing = filters.length ? asked.filter((name) => !isMacro(name) && !given.includes(name)) : []
  return [
    ...sayOf(idle, (names) => say`没有查询或脚本使用查询条件 ${names}，选择后不起作用`),
    ...sayOf(
      missing.filter((name) => !isNamedIn(designs, name)),
      (names) => say`没有查询条件提供查询中的参数 ${names}，选择后仍显示全部`,
    ),
  ]
}

const filtersIn = (list: unknown): string[] =>
  [...walkStored(list)].flatMap(({ isfilter, field }) => (isOn(isfilter) && field ? [field] : []))

const partsIn = (list: unknown): string[] =>
  [...walkStored(list)].flatMap(({ type, formid }) => (type === 'portalpart' ? [String(formid)] : []))

const mostTime = 2000
const mostChoices = 20

/**
 * The filters of a stored page whose choices find nothing: they send a name where a query compares a code or the other way
 * round, or what no record can hold, as the choices that the toolbox brings.
 */
export async function misnamedFilters(caller: Caller, id: string): Promise<Sentence[]> {
  const { db } = caller
  const forms = [id, ...partsIn(designOf(db, id)?.list)].flatMap((one) => formsOf(db).get(one) ?? [])
  const queries = forms
    .flatMap(({ definitions }) => definitions.filter(isQuery))
    .map(({ csql = '', cconncode = '' }) => ({ sql: csql, connection: cconncode.trim() }))
  const filters = forms.flatMap((form) => form.uses.filters.map((filter) => ({ ...filter, form })))
  /** A query may ask for one choice by itself, as for "all". */
  const constants = new Set(queries.flatMap(({ sql }) => tokensOf(sql)))
  const until = performance.now() + mostTime

  async function faultOf(filter: FieldInput): Promise<Words | undefined> {
    const { field, choices } = filter
    const isWanted = (token: string) => parameterNames(token).includes(field)
    const places = queries.map((query) => comparedTokens(caller, query, isWanted, choices && vain))
    places.push(comparedInList(caller, filter))
    if (!places.flat().length) return undefined
    const sent = choices ?? (await lookedUpNames(caller, [filter], { until }))
    for (const { code } of sent.slice(0, mostChoices)) {
      if (!code || constants.has(`'${code}'`)) continue
      const text = (token: string) => filledText(bracedText(token.replace(/^'(.*)'$/s, '$1')), () => code)
      for (const compared of places) {
        const faults = compared.map(({ token, faultOf }) => faultOf(text(token)))
        // A query may look for one text in several fields.
        if (faults[0] && faults.every(Boolean)) return faults[0]
      }
    }
    return undefined
  }

  const faults = await Promise.all(
    filters.map((filter) =>
      faultOf(filter).catch((error: unknown) => {
        // The page is stored: a query that can't be read is told with its data set.
        if (error instanceof Fault) return undefined
        throw error
      }),
    ),
  )
  return filters.flatMap(({ field }, at) => {
    const fault = faults[at]
    return fault ? say`查询条件[${field}]的选项找不到数据，请检查选项的值或“Value字段”：${fault}` : []
  })
}

/** The same of a filter that goes by a field of a list. */
function comparedInList(caller: Caller, { field: key, form, choices }: FieldInput): ComparedToken[] {
  const codes = form.definitions.map(({ cdscode }) => cdscode)
  const { field = '', code } = splitFilterKey(key, codes) ?? {}
  const definition = form.definitions.find(({ cdscode }) => cdscode === code)
  const list = definition && targetOf(companyOf(caller.db), definition).list
  if (!choices || !list || !filteredField(list, field)) return []
  const rows = rowsOfSource(caller, list)
  const faultOf = (value: string) => vain(caller, rows, { kind: 'compare', field, comparison: '=', value })
  return [{ token: `{${key}}`, faultOf }]
}
