import { isNamedIn } from '../../common/data-set-names'
import { isOn, walkStored } from '../../common/design'
import { splitFilterKey } from '../../common/filter-key'
import { isQuery } from '../company/data-sets'
import { isMacro, parameterNames } from '../company/parameters'
import type { Db } from '../core/database'
import { quotedParameters } from '../rights/limits'
import { dataSetsOf, designOf, parametersOf } from '../rights/stored-forms'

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
