import { valuesIn } from '../../common/values-in'
import { companyOf } from '../company/company'
import { isQuery } from '../company/data-sets'
import { bindParameters } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField, whereOf } from '../company/where'
import { Refused } from '../core/operation'
import { QueryFault } from '../core/query-pool'
import { mayUseSource } from './access'
import type { Choice } from './design-uses'
import { limits, runDesignerSql, storedQuery, type Limits } from './designer-sql'
import type { FieldInput } from './field-inputs'
import { mayOpen, type Caller } from './forms'

/** Where a form fills its choices by a query of its designer. */
export async function queriedChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  within?: Limits,
): Promise<Choice[]> {
  for (const { form, choiceRows } of inputs) {
    const set = form.definitions.find((each) => each.cdscode === choiceRows?.dataSet && isQuery(each))
    if (!set || !choiceRows) continue
    const rows = await runDesignerSql(caller, storedQuery(set), undefined, undefined, within)
    return rows.map((row) => {
      const code = String(row[choiceRows.code] ?? '')
      return { code, name: String(row[choiceRows.name] ?? code) }
    })
  }
  return []
}

/** The list or reference whose rows a form offers. */
export function offeredSource(
  { db }: Pick<Caller, 'db'>,
  { form, choiceRows }: FieldInput,
): Source | undefined {
  const { lists, refers } = companyOf(db)
  // A data model may have the same code.
  const set = form.definitions.find(
    ({ cdscode, ctype }) => cdscode === choiceRows?.dataSet && ctype !== 'datamodel',
  )
  const { ctype, clistcode = '', crefertype = '' } = set ?? {}
  if (ctype === 'datalist') return lists.get(clistcode.toLowerCase())
  return ctype === 'refer' ? refers.get(crefertype.toLowerCase()) : undefined
}

/** What a form calls these codes, or all that it offers, where it takes them from the rows of a list or reference. */
async function listedChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  within: Limits,
  codes?: ReadonlySet<string>,
): Promise<Choice[]> {
  for (const input of inputs) {
    const source = offeredSource(caller, input)
    const [code, name] = ['code', 'name'].map((column) =>
      findField(source?.fields ?? new Map(), input.choiceRows?.[column as keyof Choice] ?? ''),
    )
    if (!source || !code || !name || !mayUseSource(source, caller)) continue
    const { text, values } = bindParameters(source, caller.user)
    // Records may name rows that are no longer offered.
    const chosen = codes
      ? {
          text: `${columnOf(code)} in (select value from json_each(?))`,
          values: [JSON.stringify([...codes])],
        }
      : whereOf([source.condition], source.fields)
    const query = {
      text: `select distinct ${columnOf(code)} as code, ${columnOf(name)} as name from ${text} m where ${chosen.text}`,
      values: [...values, ...chosen.values],
    }
    const rows = await caller.db.queries.read(caller.user.code, query, within)
    return rows.map((row) => ({ code: String(row.code), name: String(row.name) }))
  }
  return []
}

interface Wanted {
  /** The values whose names are looked for. There may be thousands of others. */
  values?: readonly string[]
  /** In the time of `performance.now()`: names that take longer don't come at all. */
  until?: number | undefined
}

/** What forms call the values that they take from rows: of a query, a list or a reference. */
export async function foundChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  { values, until = Infinity }: Wanted = {},
): Promise<Choice[]> {
  const open = inputs.filter(({ form, choiceRows }) => choiceRows && mayOpen(form, caller))
  if (!open.length || performance.now() >= until) return []
  const within = () =>
    until < Infinity ? { ...limits, mostTime: Math.max(until - performance.now(), 0) } : limits
  const codes = values && new Set(values.flatMap((value) => [value, ...valuesIn(value)]))
  try {
    const queried = await queriedChoices(caller, open, within())
    return queried.length
      ? queried.filter(({ code }) => codes?.has(code) ?? true)
      : await listedChoices(caller, open, within(), codes)
  } catch (error) {
    // The codes count then, as in the form itself.
    if (error instanceof Refused || error instanceof QueryFault) return []
    throw error
  }
}
