import { setTimeout as after } from 'node:timers/promises'
import type { Words } from '../../common/sentence'
import { possibleCodes } from '../../common/values-in'
import type { DataSetDefinition } from '../../common/wire/data-set'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { isQuery, targetOf } from '../company/data-sets'
import { bindParameters, isMacro, parameterNames } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField, whereOf } from '../company/where'
import { refuse, Refused } from '../core/operation'
import { NotAsked, QueryFault } from '../core/query-pool'
import { mayUseSource } from '../rights/access'
import { limits, runDesignerSql, storedQuery, type Limits } from '../rights/designer-sql'
import { settled } from './codes'
import type { FieldInput } from './field-inputs'
import { listedRows, mayOpen, type Caller } from '../rights/forms'
import type { Form } from '../rights/stored-forms'

/** A row without a name is known by its code: an empty cell would pass for one that nobody has filled in. */
const choiceOf = (code: unknown, name: unknown): FieldChoice => ({
  code: String(code ?? ''),
  name: String(name ?? '') || String(code ?? ''),
})

const queryOf = ({ form, choiceRows }: FieldInput) =>
  form.definitions.find((each) => each.cdscode === choiceRows?.dataSet && isQuery(each))

/** Whether its choices depend on what the form asks for, such as the towns of a province. Nobody knows all of them then. */
export function hasDependentChoices(input: FieldInput): boolean {
  const { csql = '' } = queryOf(input) ?? {}
  return parameterNames(csql).some((name) => !isMacro(name))
}

/** The list or reference whose rows a form offers. */
export function offeredSource(
  { db }: Pick<Caller, 'db'>,
  { form, choiceRows }: FieldInput,
): Source | undefined {
  const name = choiceRows?.dataSet.toLowerCase()
  // Controls know a list by its own name, whatever code its data set has.
  const isOffered = ({ ctype, cdscode, clistcode }: DataSetDefinition) =>
    (ctype === 'datalist' && clistcode?.toLowerCase() === name) ||
    (ctype === 'refer' && cdscode.toLowerCase() === name)
  const offered = form.definitions.find(isOffered)
  const { list, refer } = offered ? targetOf(companyOf(db), offered) : {}
  return list ?? refer
}

interface Asked {
  within: Limits
  /** Among thousands of others. */
  codes?: ReadonlySet<string> | undefined
}

/** What a form calls these codes, or all that it offers its reader, where it takes them from rows. */
async function offeredBy(
  caller: Caller,
  input: FieldInput,
  { within, codes }: Asked,
): Promise<FieldChoice[]> {
  const { choiceRows } = input
  const set = queryOf(input)
  if (set && choiceRows) {
    const rows = await runDesignerSql(caller, storedQuery(set), undefined, undefined, within)
    return rows
      .map((row) => choiceOf(row[choiceRows.code], row[choiceRows.name]))
      .filter(({ code }) => codes?.has(code) ?? true)
  }
  const source = offeredSource(caller, input)
  const [code, name] = ['code', 'name'].map((column) =>
    findField(source?.fields ?? new Map(), choiceRows?.[column as keyof FieldChoice] ?? ''),
  )
  if (!source || !code || !name) return []
  if (!mayUseSource(source, caller)) refuse('没有使用这项功能的权限')
  const { text, values } = bindParameters(source, caller.user)
  // Records may name rows that are no longer offered.
  const chosen = codes
    ? {
        text: `${columnOf(code)} in (select value from json_each(?))`,
        values: [JSON.stringify([...codes])],
      }
    : whereOf([source.condition], source.fields)
  const isList = companyOf(caller.db).lists.get(source.name) === source
  const seen = (!codes && isList && listedRows(source.name, caller)) || { text: '1', values: [] }
  const query = {
    text: `select distinct ${columnOf(code)} as code, ${columnOf(name)} as name from ${text} m
      where ${chosen.text} and ${seen.text}`,
    values: [...values, ...chosen.values, ...seen.values],
  }
  const rows = await caller.db.queries.read(caller.user, query, within)
  return rows.map((row) => choiceOf(row.code, row.name))
}

interface Wanted {
  /** The values whose names are looked for. */
  values?: readonly string[]
  /** In the time of `performance.now()`: names that take longer don't come at all. */
  until?: number | undefined
}

/**
 * What forms call the values that they take from rows: of a query, a list or a reference. Where none of them can be read, why
 * not. Where choices depend on the rest of the record, one record's names would stand for the codes of others: none come.
 */
export async function lookedUp(
  caller: Caller,
  inputs: readonly FieldInput[],
  { values, until = Infinity }: Wanted = {},
): Promise<FieldChoice[] | Words> {
  const asked = inputs.filter(({ form, choiceRows }) => choiceRows && mayOpen(form, caller))
  if (!asked.length || inputs.some(hasDependentChoices)) return []
  const codes = values && new Set(values.flatMap(possibleCodes))
  async function ofAll(): Promise<FieldChoice[] | Words> {
    const found = inputs.flatMap(({ choices = [] }) => choices)
    const faults: Words[] = []
    for (const input of asked) {
      const rest = until - performance.now()
      if (rest <= 0) return []
      const within = rest < Infinity ? { ...limits, mostTime: rest } : limits
      try {
        found.push(
          ...(await (codes || rest === Infinity
            ? offeredBy(caller, input, { within, codes })
            : keptOr(() => offeredBy(caller, input, { within: listLimits }), caller, input))),
        )
      } catch (error) {
        if (!(error instanceof Refused || error instanceof QueryFault)) throw error
        faults.push(error instanceof Refused ? error.reason : error.message)
      }
    }
    return faults.length === asked.length ? (faults[0] ?? []) : found
  }
  return inTime(ofAll(), until)
}

/** The same for whoever reads values: where names can't be had, the codes count, as in the form itself. */
export async function lookedUpNames(...asked: Parameters<typeof lookedUp>): Promise<FieldChoice[]> {
  const found = await lookedUp(...asked)
  return Array.isArray(found) ? settled('code', [found]) : []
}

/** For lists. What is found too late for one page is there for the next, and more than a page can hold never. */
const listLimits: Limits = { ...limits, mostRows: 1000, mostTime: 3000 }

const kept = new WeakMap<Form, Map<string, Promise<FieldChoice[]>>>()

const mostKept = 300_000

/** Lists open often. What took a second to find, or to find missing, is kept for five minutes, and what took less accordingly. */
function keptOr(
  find: () => Promise<FieldChoice[]>,
  { user }: Caller,
  { form, choiceRows }: FieldInput,
): Promise<FieldChoice[]> {
  const ofForm = kept.get(form) ?? new Map<string, Promise<FieldChoice[]>>()
  kept.set(form, ofForm)
  const key = JSON.stringify([user, choiceRows])
  const known = ofForm.get(key)
  if (known) return known
  const start = performance.now()
  const keep = (error?: unknown) => {
    const time = error instanceof NotAsked ? 0 : Math.min(300 * (performance.now() - start), mostKept)
    setTimeout(() => ofForm.delete(key), time).unref()
  }
  const found = find()
  void found.then(() => keep(), keep)
  ofForm.set(key, found)
  return found
}

/** Queries may wait for others of the same person before their own time begins. */
async function inTime<Found>(found: Promise<Found>, until: number): Promise<Found | never[]> {
  if (until === Infinity) return found
  const end = new AbortController()
  const late = after(until - performance.now(), [], { signal: end.signal }).catch(() => [])
  return Promise.race([found, late]).finally(() => end.abort())
}
