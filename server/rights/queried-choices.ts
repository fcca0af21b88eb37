import { companyOf } from '../company/company'
import { isQuery } from '../company/data-sets'
import { bindParameters } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField } from '../company/where'
import { mayUseSource } from './access'
import type { Choice } from './design-uses'
import { runDesignerSql, storedQuery, type Limits } from './designer-sql'
import type { FieldInput } from './field-inputs'
import type { Caller } from './forms'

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

/** What a form calls these codes, where it offers the rows of a list or reference. */
export async function offeredChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  codes: readonly string[],
  within?: Limits,
): Promise<Choice[]> {
  for (const input of inputs) {
    const source = offeredSource(caller, input)
    const [code, name] = ['code', 'name'].map((column) =>
      findField(source?.fields ?? new Map(), input.choiceRows?.[column as keyof Choice] ?? ''),
    )
    if (!source || !code || !name || !mayUseSource(source, caller)) continue
    const { text, values } = bindParameters(source, caller.user)
    const query = {
      text: `select distinct ${columnOf(code)} as code, ${columnOf(name)} as name from ${text} m
        where ${columnOf(code)} in (select value from json_each(?))`,
      values: [...values, JSON.stringify(codes)],
    }
    const rows = await caller.db.queries.read(caller.user.code, query, within)
    return rows.map((row) => ({ code: String(row.code), name: String(row.name) }))
  }
  return []
}
