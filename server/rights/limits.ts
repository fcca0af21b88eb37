import { ConditionFault, parseCondition, type Condition } from '../../common/condition/parse'
import { constantsOf, mapTests, testsOf, withConstants } from '../../common/condition/tests'
import type { DataSetDefinition, ParameterDefinition } from '../../common/wire/data-set'
import { colleagues } from '../company/colleagues'
import type { Company } from '../company/company'
import { targetOf } from '../company/data-sets'
import { bracedText, filledText, valueOfParameter, type Parameters } from '../company/parameters'
import { openCompanies, withClosedOnes } from '../company/departments'
import { findField, whereOf, type Fields } from '../company/where'
import type { Sql } from '../core/database'
import type { User } from '../core/operation'
import { mayUse } from '../core/rights'

/** What a data set shows of its model or list, whatever its caller asks for. */
export interface Limit {
  /** Its constants may hold "{name}" for a parameter or a macro. */
  condition?: Condition
  /** Whose records: the caller's own, and with them those of their department, or of the company they work in. */
  makers?: 'self' | 'dep' | 'corp'
  /** What the form's parameters hold unless its caller says otherwise. */
  defaults?: Parameters
}

/** By the code of the model or list. Without an entry, all of it. */
export interface Limits {
  records: ReadonlyMap<string, Limit>
  lists: ReadonlyMap<string, Limit>
}

export function pageLimits(
  company: Company,
  definitions: DataSetDefinition[],
  parameters: ParameterDefinition[],
): Limits {
  const defaults = Object.fromEntries(parameters.map(({ cparaname, cdefvalue }) => [cparaname, cdefvalue]))
  const [records, lists] = [new Map<string, Limit>(), new Map<string, Limit>()]
  for (const definition of definitions) {
    const { model, list } = targetOf(company, definition)
    const limit = limitOf(definition, defaults)
    if (limit && model) records.set(model.code, limit)
    if (limit && list) lists.set(list.name, limit)
  }
  return { records, lists }
}

function limitOf(
  { ctype, clocksql, cauthtype, bsysauth }: DataSetDefinition,
  defaults: Parameters,
): Limit | undefined {
  const makers = ctype === 'datamodel' && String(bsysauth) !== '1' && cauthtype ? cauthtype : undefined
  if (!clocksql?.trim()) return makers && { makers }
  try {
    return { condition: readLimit(clocksql), defaults, ...(makers && { makers }) }
  } catch (error) {
    if (error instanceof ConditionFault) return { condition: { kind: 'nothing' } }
    throw error
  }
}

const pieces =
  /'[^']*(?:''[^']*)*'|@([\p{L}_][\p{L}\p{N}_]*)|\{([\p{L}_][\p{L}\p{N}_]*)\}(?=\s*(?:,|\)|$|and\b|or\b))/giu

/** Parameters of a condition as constants: designers also write {name} or @name. Before a comparison, {name} is a field. */
export const quotedParameters = (text: string): string =>
  text.replace(pieces, (piece, at?: string, braced?: string) =>
    at || braced ? `'{${at ?? braced ?? ''}}'` : piece,
  )

/** The condition where a parameter has got another name. */
export const limitWithParameter = (text: string, from: string, to: string): string =>
  text.replace(pieces, (piece, at?: string, braced?: string) => {
    if (at || braced) return (at || braced) === from ? piece.replace(from, () => to) : piece
    const constant = bracedText(piece.slice(1, -1), (name) => name === from)
    return constant.includes(`{${from}}`) ? `'${constant.replaceAll(`{${from}}`, `{${to}}`)}'` : piece
  })

export const readLimit = (text: string): Condition | undefined => parseCondition(quotedParameters(text))

/** The form's parameters that restrict a data set: clients tell their values with each of its queries. */
export function limitingParameters(
  { clocksql = '' }: DataSetDefinition,
  known: ParameterDefinition[],
): string[] {
  const named = new Set([...clocksql.matchAll(/[{@]([\p{L}_][\p{L}\p{N}_]*)/gu)].map(([, name]) => name))
  return known.map(({ cparaname }) => cparaname).filter((name) => named.has(name))
}

/**
 * The rows that the limit lets through, as what follows "where". What an open form was given closes nothing where no
 * form asks: without `given`, any value is as good as another.
 */
export function limitSql(
  { condition, makers, defaults = {} }: Limit,
  fields: Fields,
  user: User,
  given?: Record<string, unknown>,
): Sql {
  const text = (constant: string) => {
    let isKnown = true
    const braced = bracedText(constant, (name) => Object.hasOwn(defaults, name))
    const whole = filledText(braced, (name) => {
      isKnown &&= given !== undefined || !Object.hasOwn(defaults, name)
      return valueOfParameter(name, user, given ?? {}, defaults)
    })
    return isKnown ? whole : undefined
  }
  const parts = [whereOf([condition && filled(condition, text)], fields)]
  if (makers) parts.push(makersSql(makers, user))
  return { text: parts.map((part) => part.text).join(' and '), values: parts.flatMap(({ values }) => values) }
}

/** The rows that a condition is about; nothing where that depends on who asks, or there is none. */
export function fixedRows({ condition }: Limit = {}, fields: Fields): Sql | undefined {
  const constants = condition ? testsOf(condition).flatMap(constantsOf) : []
  const isFixed = constants.length > 0 && !constants.some((constant) => /[{@]/.test(constant))
  return isFixed ? whereOf([condition], fields) : undefined
}

function makersSql(makers: NonNullable<Limit['makers']>, user: User): Sql {
  const { code, company } = user
  // Where no department is noted, or nobody knows what followed it, a record belongs to that of its maker. Many people have
  // made most of the records: "+" leaves the index to the order in which they are shown.
  const madeIn = (departments: string) =>
    `(zolva_department in (${withClosedOnes(departments)})
      or zolva_department not in (select code from departments where closed = 0 or successor <> '')
        and +zolva_maker in (select code from people where department in (${departments})))`
  const own = {
    self: { text: 'zolva_maker = ?', values: [code] },
    // Messages lead people to their own ones wherever they work now.
    dep: {
      text: `(zolva_maker = ? or ${madeIn('select department from people where code = ?')})`,
      values: [code, code, code],
    },
    // Where no company is noted, or one that is gone, a record goes with its department.
    corp: {
      text: `(zolva_maker = ? or zolva_company = ? or zolva_company not in (select code from ${openCompanies})
        and ${madeIn('select code from departments where company = ?')})`,
      values: [code, company, company, company],
    },
  }[makers]
  if (!mayUse(user, 'admin')) return own
  // Perhaps nobody else could open what people who have left had for themselves, or what the company began with.
  return { ...own, text: `(${own.text} or zolva_maker not in (select code from ${colleagues}))` }
}

/** The condition with other constants. What hangs on one that is not known lets everything through. */
export const filled = (condition: Condition, text: (constant: string) => string | undefined): Condition =>
  mapTests(condition, (test, isNegated) => {
    if (constantsOf(test).every((constant) => text(constant) !== undefined))
      return withConstants(test, (constant) => text(constant) ?? '')
    return isNegated ? { kind: 'nothing' } : { kind: 'not', part: { kind: 'nothing' } }
  })

/** The first field that a condition names and the source lacks. */
export const unknownField = (condition: Condition | undefined, fields: Fields): string | undefined =>
  condition && testsOf(condition).find(({ field }) => !findField(fields, field))?.field
