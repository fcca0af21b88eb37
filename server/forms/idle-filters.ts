import { isNamedIn } from '../../common/data-set-names'
import { isOn, walkStored } from '../../common/design'
import { Fault } from '../../common/fault'
import { splitFilterKey } from '../../common/filter-key'
import { say, type Sentence, type Words } from '../../common/sentence'
import { isQuery } from '../company/data-sets'
import { bracedText, filledText, isMacro, parameterNames } from '../company/parameters'
import type { Db } from '../core/database'
import { comparedTokens } from '../form-words/compared-names'
import type { FieldInput } from '../form-words/field-inputs'
import { lookedUpNames } from '../form-words/queried-choices'
import type { Caller } from '../rights/forms'
import { quotedParameters } from '../rights/limits'
import { dataSetsOf, designOf, formsOf, parametersOf } from '../rights/stored-forms'

/**
 * The filters of a stored page that narrow nothing, whatever people choose: they are for none of its lists, and no query,
 * script or part on the page names them.
 */
export function idleFilters(db: Db, form: string): string[] {
  const design = designOf(db, form)
  const fields = filtersIn(design?.list)
  if (!fields.length) return []
  const parts = partsIn(design?.list)
  const dataSets = [form, ...parts].flatMap((id) => dataSetsOf(db, id))
  const codes = dataSets.flatMap(({ ctype, cdscode, clistcode = '' }) =>
    ctype === 'datalist' || ctype === 'refer' ? [cdscode, clistcode] : [],
  )
  const texts = [design, dataSets, parts.map((id) => designOf(db, id))]
  return fields.filter((field) => !splitFilterKey(field, codes) && !isNamedIn(texts, field))
}

const filtersIn = (list: unknown): string[] =>
  [...walkStored(list)].flatMap(({ isfilter, field }) => (isOn(isfilter) && field ? [field] : []))

const partsIn = (list: unknown): string[] =>
  [...walkStored(list)].flatMap(({ type, formid }) => (type === 'portalpart' ? [String(formid)] : []))

/**
 * What queries of a stored page ask for, though none of its filters, scripts and parameters gives it: they let all rows
 * through while people choose. A page without filters is given everything by its address.
 */
export function missingFilters(db: Db, form: string): string[] {
  const design = designOf(db, form)
  const designs = [design, ...partsIn(design?.list).map((id) => designOf(db, id))]
  const filters = designs.flatMap((one) => filtersIn(one?.list))
  if (!filters.length) return []
  const given = new Set([...filters, ...parametersOf(db, form).map(({ cparaname }) => cparaname)])
  const asked = dataSetsOf(db, form).flatMap((one) => (isQuery(one) ? parameterNames(one.csql ?? '') : []))
  return [...new Set(asked)].filter((name) => !isMacro(name) && !given.has(name) && !isNamedIn(designs, name))
}

/** The names in conditions of a page's lists and records that are none of its parameters: nothing ever fits these. */
export function lostParameters(db: Db, form: string): string[] {
  const known = new Set(parametersOf(db, form).map(({ cparaname }) => cparaname))
  const constants = dataSetsOf(db, form).flatMap(
    ({ clocksql = '' }) => quotedParameters(clocksql).match(/'[^']*'/g) ?? [],
  )
  return [...new Set(constants.flatMap((one) => parameterNames(one)))].filter(
    (name) => !isMacro(name) && !known.has(name),
  )
}

const mostTime = 2000
const mostChoices = 20

/**
 * The filters of a stored page whose choices find nothing, since they send a name where a query compares a code, or the other
 * way round.
 */
export async function misnamedFilters(caller: Caller, id: string): Promise<Sentence[]> {
  const { db } = caller
  const forms = [id, ...partsIn(designOf(db, id)?.list)].flatMap((one) => formsOf(db).get(one) ?? [])
  const queries = forms
    .flatMap(({ definitions }) => definitions.filter(isQuery))
    .map(({ csql = '', cconncode = '' }) => ({ sql: csql, connection: cconncode.trim() }))
  const filters = forms.flatMap((form) => form.uses.filters.map((filter) => ({ ...filter, form })))
  const until = performance.now() + mostTime

  async function faultOf(filter: FieldInput): Promise<Words | undefined> {
    const { field, choices } = filter
    const places = queries.map((query) =>
      comparedTokens(caller, query, (token) => parameterNames(token).includes(field)),
    )
    if (!places.flat().length) return undefined
    const sent = choices ?? (await lookedUpNames(caller, [filter], { until }))
    for (const { code } of sent.slice(0, mostChoices)) {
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
