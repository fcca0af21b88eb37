import { constantsOf, isOrder, isPart, testsOf, type Test } from '../../common/condition/tests'
import type { Condition } from '../../common/condition/parse'
import { faultIn } from '../../common/fault'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { companyOf } from '../company/company'
import { comparisonsIn } from '../company/comparisons'
import { ownConnection } from '../company/connections'
import { sectionsOf, type DataModel } from '../company/model'
import { bindParameters, parameterNames, tokensOf, type StoredQuery } from '../company/parameters'
import { modelsIn, type Source } from '../company/source'
import { recordFields } from '../company/tables'
import { findField, knownField, whereOf, type Fields } from '../company/where'
import type { Sql } from '../core/database'
import { refuse } from '../core/operation'
import type { Caller } from '../rights/forms'
import { filled } from '../rights/limits'
import { heldByChoices, valuesOfModel, type HeldValues } from './held-values'
import { vainTest } from './never-held'
import { codesMeant } from './stored-constant'

/** The rows that a designer's condition is about. */
export interface Compared {
  fields: Fields
  rows: Sql
  heldBy: (field: string) => HeldValues | undefined
}

/** Those of a list or reference. */
export function rowsOfSource(caller: Caller, source: Source): Compared {
  const { model, fields } = source
  const ofModel = model && valuesOfModel(caller, model)
  return {
    fields,
    rows: bindParameters(source, caller.user),
    heldBy: (name) => ofModel?.('', name) ?? heldByChoices(findField(fields, name)),
  }
}

/** Those of a model's head and bodies, by the names of these. */
export function rowsOfModel(caller: Caller, model: DataModel): ReadonlyMap<string, Compared> {
  const valuesOf = valuesOfModel(caller, model)
  return new Map(
    sectionsOf(model).map(({ body, table, fields: own }) => {
      const fields = body ? new Map(own.map((field) => [field.name, field])) : recordFields(model)
      const heldBy = (name: string) => valuesOf(body, name) ?? heldByChoices(findField(fields, name))
      return [body, { fields, rows: { text: table, values: [] }, heldBy }]
    }),
  )
}

const isGiven = (constant: string) => parameterNames(`'${constant}'`).length > 0

/** What a condition asks for by itself. What parameters hold is known to whoever opens the page. */
export const withoutGiven = (condition: Condition): Condition =>
  filled(condition, (constant) => (isGiven(constant) ? undefined : constant))

/**
 * Refuses a designer's condition that no row can be read by, and one with a name where records hold a code: it would let
 * through no row, or all of them.
 */
export function checkCompared({ db }: Caller, compared: Compared, condition: Condition): void {
  const { fields, rows, heldBy } = compared
  for (const { field } of testsOf(condition)) knownField(fields, field)
  const written = withoutGiven(condition)
  whereOf([written], fields)
  for (const test of testsOf(written)) {
    const held = heldBy(test.field)
    if (!held || isOrder(test)) continue
    const comparison = isPart(test) ? 'like' : '='
    for (const value of constantsOf(test)) {
      // Parts of names may stand for thousands.
      const codes = value ? codesMeant(db, held, comparison, value).slice(0, 3) : []
      if (!codes.length) continue
      const where = whereOf([{ kind: 'compare', field: test.field, comparison, value }], fields)
      const values = [...rows.values, ...where.values]
      if (db.has(`select 1 from ${rows.text} m where ${where.text} limit 1`, ...values)) continue
      const { title = test.field } = findField(fields, test.field) ?? {}
      refuse(
        say`[${title}]中存的是“${codes.map((code) => typed(code))}”，不是“${typed(shortened(value))}”，请按存的值比较`,
      )
    }
  }
}

/** What is wrong with a test of such rows. */
type FaultOf = (caller: Caller, compared: Compared, test: Test) => Words | undefined

const misnamed: FaultOf = (caller, compared, test) => faultIn(() => checkCompared(caller, compared, test))

/** Also that no row can hold what the test looks for. */
export const vain: FaultOf = (caller, compared, test) => {
  const { title = test.field } = findField(compared.fields, test.field) ?? {}
  const held = compared.heldBy(test.field)
  return misnamed(caller, compared, test) ?? vainTest(caller.db, held, title, test, 'code')
}

export interface ComparedToken {
  token: string
  /** What is wrong with a text in its place. */
  faultOf: (text: string) => Words | undefined
}

/**
 * The tokens of a query that it compares with fields of the company's records. A name that it gives to something of its own is
 * no field.
 */
export function comparedTokens(
  caller: Caller,
  { sql, connection = '' }: StoredQuery,
  isWanted: (token: string) => boolean,
  fault = misnamed,
): ComparedToken[] {
  if (connection && connection !== ownConnection.code) return []
  const tokens = tokensOf(sql)
  const { columnBeside } = comparisonsIn(tokens)
  const tables = modelsIn(sql, companyOf(caller.db).models).flatMap((model) => [
    ...rowsOfModel(caller, model).values(),
  ])
  return tokens.flatMap((token, place) => {
    const { name = '', isPart: isLike } = (isWanted(token) && columnBeside(place)) || {}
    const owners = tables.filter(({ fields }) => findField(fields, name))
    if (!owners.length) return []
    const faultOf = (value: string) => {
      const test: Test = { kind: 'compare', field: name, comparison: isLike ? 'like' : '=', value }
      const faults = owners.map((owner) => fault(caller, owner, test))
      return faults.every(Boolean) ? faults[0] : undefined
    }
    return { token, faultOf }
  })
}

/** As `checkCompared` does, for the texts in a query. */
export function checkQueryCompares(caller: Caller, query: StoredQuery): void {
  for (const { token, faultOf } of comparedTokens(caller, query, (token) => /^'[^]*'$/.test(token))) {
    const fault = faultOf(token.slice(1, -1).replaceAll("''", "'"))
    if (fault) refuse(fault)
  }
}
