import type { Condition } from '../../common/condition/parse'
import { Fault } from '../../common/fault'
import { say, type Sentence } from '../../common/sentence'
import type { DataSetDefinition } from '../../common/wire/data-set'
import { companyOf } from '../company/company'
import { targetOf } from '../company/data-sets'
import { isMacro, parameterNames } from '../company/parameters'
import { whereOf } from '../company/where'
import { sayOf } from '../core/said'
import { rowsOfModel, rowsOfSource, withoutGiven, type Compared } from '../form-words/compared-names'
import type { Caller } from '../rights/forms'
import { quotedParameters, readLimit } from '../rights/limits'
import { dataSetsOf, parametersOf } from '../rights/stored-forms'

/** The rows that a data set's restricting condition is about. */
export function limitedRows(definition: DataSetDefinition, caller: Caller): Compared | undefined {
  const { model, list } = targetOf(companyOf(caller.db), definition)
  return model ? rowsOfModel(caller, model).get('') : list && rowsOfSource(caller, list)
}

/** For whoever has stored a page or one of its data sets: restricting conditions that let no row through. */
export function limitGaps(caller: Caller, form: string): Sentence[] {
  const definitions = dataSetsOf(caller.db, form)
  const known = parametersOf(caller.db, form).map(({ cparaname }) => cparaname)
  const strange = definitions.flatMap(({ clocksql = '' }) => {
    const constants = quotedParameters(clocksql).match(/'[^']*'/g) ?? []
    return constants.flatMap((constant) => parameterNames(constant))
  })
  return [
    ...sayOf(
      strange.filter((name) => !isMacro(name) && !known.includes(name)),
      (names) => say`限定条件中的 ${names} 不是此设计的参数，不会有数据`,
    ),
    ...sayOf(
      definitions.filter((one) => letsNothingThrough(one, caller)).map(({ cdscode }) => cdscode),
      (names) => say`没有数据符合数据集 ${names} 的限定条件`,
    ),
  ]
}

/** Whether there are rows, and none meets what the condition asks for itself: parameters are known to an open page. */
function letsNothingThrough(definition: DataSetDefinition, caller: Caller): boolean {
  const { list } = targetOf(companyOf(caller.db), definition)
  // Its other readers have other rows.
  const isPersonal = list && parameterNames(list.sql).some(isMacro)
  const compared = isPersonal ? undefined : limitedRows(definition, caller)
  if (!compared) return false
  const { fields, rows } = compared
  const hasRow = (condition?: Condition) => {
    const { text, values } = whereOf([condition], fields)
    return caller.db.has(`select 1 from ${rows.text} m where ${text} limit 1`, ...rows.values, ...values)
  }
  try {
    const condition = readLimit(definition.clocksql ?? '')
    return condition !== undefined && !hasRow(withoutGiven(condition)) && hasRow()
  } catch (error) {
    // What can't be read is refused when the data set is saved.
    if (error instanceof Fault) return false
    throw error
  }
}
