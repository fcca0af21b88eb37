import { setTimeout as after } from 'node:timers/promises'
import type { Words } from '../../common/sentence'
import { possibleCodes } from '../../common/values-in'
import type { DataSetDefinition } from '../../common/wire/data-set'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { isQuery } from '../company/data-sets'
import { bindParameters, isMacro, parameterNames } from '../company/parameters'
import type { Source } from '../company/source'
import { columnOf, findField, whereOf } from '../company/where'
import { refuse, Refused } from '../core/operation'
import { NotAsked, QueryFault } from '../core/query-pool'
import { mayUseSource } from '../rights/access'
import { limits, runDesignerSql, storedQuery, type Limits } from '../rights/designer-sql'
import { namedOnce, writtenChoices, type FieldInput } from './field-inputs'
import { listedRows, mayOpen, type Caller } from '../rights/forms'
import type { Form } from '../rights/stored-forms'

/** Undefined where the form has no such choices. */
type Way = () => Promise<FieldChoice[] | undefined>

const isUnread = (error: unknown): error is Refused | QueryFault =>
  error instanceof Refused || error instanceof QueryFault

function noneUnread(error: unknown): FieldChoice[] {
  if (isUnread(error)) return []
  throw error
}

/** What the first form that has choices offers. A refusal counts where no other form has any. */
async function firstOf(ways: readonly Way[]): Promise<FieldChoice[]> {
  const refusals: unknown[] = []
  for (const way of ways) {
    try {
      const found = await way()
      if (found) return found
    } catch (error) {
      if (!isUnread(error)) throw error
      refusals.push(error)
    }
  }
  if (refusals.length) throw refusals[0]
  return []
}

/** Where a form fills its choices by a query of its designer. */
export const queriedChoices = (caller: Caller, inputs: readonly FieldInput[]): Promise<FieldChoice[]> =>
  firstOf(inputs.map((input) => () => queriedBy(caller, input)))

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

async function queriedBy(
  caller: Caller,
  input: FieldInput,
  within?: Limits,
): Promise<FieldChoice[] | undefined> {
  const { choiceRows } = input
  const set = queryOf(input)
  if (!set || !choiceRows || hasDependentChoices(input)) return undefined
  const rows = await runDesignerSql(caller, storedQuery(set), undefined, undefined, within)
  return rows.map((row) => choiceOf(row[choiceRows.code], row[choiceRows.name]))
}

/** The list or reference whose rows a form offers. */
export function offeredSource(
  { db }: Pick<Caller, 'db'>,
  { form, choiceRows }: FieldInput,
): Source | undefined {
  const { lists, refers } = companyOf(db)
  const name = choiceRows?.dataSet.toLowerCase()
  // Controls know a list by its own name, whatever code its data set has.
  const isOffered = ({ ctype, cdscode, clistcode }: DataSetDefinition) =>
    (ctype === 'datalist' && clistcode?.toLowerCase() === name) ||
    (ctype === 'refer' && cdscode.toLowerCase() === name)
  const { ctype, clistcode = '', crefertype = '' } = form.definitions.find(isOffered) ?? {}
  return ctype === 'datalist' ? lists.get(clistcode.toLowerCase()) : refers.get(crefertype.toLowerCase())
}

interface ChoiceQuestion {
  within: Limits
  codes?: ReadonlySet<string> | undefined
  /** Only rows of lists that the caller may see. */
  isSeen?: boolean
}

/** What a form calls these codes, or all that it offers, where it takes them from the rows of a list or reference. */
async function listedBy(
  caller: Caller,
  input: FieldInput,
  { within, codes, isSeen }: ChoiceQuestion,
): Promise<FieldChoice[] | undefined> {
  const source = offeredSource(caller, input)
  const [code, name] = ['code', 'name'].map((column) =>
    findField(source?.fields ?? new Map(), input.choiceRows?.[column as keyof FieldChoice] ?? ''),
  )
  if (!source || !code || !name) return undefined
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
  const seen = (isSeen && isList && listedRows(source.name, caller)) || { text: '1', values: [] }
  const query = {
    text: `select distinct ${columnOf(code)} as code, ${columnOf(name)} as name from ${text} m
      where ${chosen.text} and ${seen.text}`,
    values: [...values, ...chosen.values, ...seen.values],
  }
  const rows = await caller.db.queries.read(caller.user, query, within)
  return rows.map(({ code, name }) => choiceOf(code, name))
}

/** The same where it may also take them from a query. */
async function offeredBy(
  caller: Caller,
  input: FieldInput,
  asked: ChoiceQuestion,
): Promise<FieldChoice[] | undefined> {
  if (!queryOf(input)) return listedBy(caller, input, asked)
  const queried = await queriedBy(caller, input, asked.within)
  return queried?.length ? queried.filter(({ code }) => asked.codes?.has(code) ?? true) : undefined
}

const openInputs = (caller: Caller, inputs: readonly FieldInput[]) =>
  inputs.filter(({ form, choiceRows }) => choiceRows && mayOpen(form, caller))

interface Wanted {
  /** The values whose names are looked for. There may be thousands of others. */
  values?: readonly string[]
  /** In the time of `performance.now()`: names that take longer don't come at all. */
  until?: number | undefined
}

/** What forms call the values that they take from rows: of a query, a list or a reference. */
async function choicesFrom(
  caller: Caller,
  inputs: readonly FieldInput[],
  { values, until = Infinity }: Wanted = {},
): Promise<FieldChoice[]> {
  if (performance.now() >= until) return []
  const codes = values && new Set(values.flatMap(possibleCodes))
  const within = () =>
    until < Infinity ? { ...limits, mostTime: Math.max(until - performance.now(), 0) } : limits
  return firstOf(
    openInputs(caller, inputs).map((input) => () => offeredBy(caller, input, { within: within(), codes })),
  )
}

/**
 * The same for pages that show values: where the choices can't be read, the codes count, as in the form itself. So they do
 * where a code has several names, such as that of a town which only its province tells from others.
 */
export async function foundChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  wanted: Wanted = {},
): Promise<FieldChoice[]> {
  if (inputs.some(hasDependentChoices)) return []
  const found = await inTime(choicesFrom(caller, inputs, wanted).catch(noneUnread), wanted.until)
  return namedOnce([...writtenChoices(inputs), ...found])
}

/** What is found too late for one page is there for the next. */
const listLimits: Limits = { ...limits, mostRows: 1000, mostTime: 3000 }

/**
 * The same for a list: it has the records of all forms, and one code may mean something else in each. From a form that
 * offers more than a page can hold, no names come.
 */
export async function listedChoices(
  caller: Caller,
  inputs: readonly FieldInput[],
  until: number,
): Promise<FieldChoice[]> {
  // One form's names would stand for the codes of another.
  if (inputs.some(hasDependentChoices)) return []
  async function ofAll(): Promise<FieldChoice[]> {
    const found = writtenChoices(inputs)
    for (const input of openInputs(caller, inputs)) {
      if (performance.now() >= until) return []
      const find = () => offeredBy(caller, input, { within: listLimits, isSeen: true })
      found.push(...(await keptOr(find, caller, input)))
    }
    return found
  }
  return namedOnce(await inTime(ofAll(), until))
}

const kept = new WeakMap<Form, Map<string, Promise<FieldChoice[]>>>()

const mostKept = 300_000

/** Lists open often. What took a second to find, or to find missing, is kept for five minutes, and what took less accordingly. */
function keptOr(find: Way, { user }: Caller, { form, choiceRows }: FieldInput): Promise<FieldChoice[]> {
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
  const asked = firstOf([find])
  void asked.then(() => keep(), keep)
  const found = asked.catch(noneUnread)
  ofForm.set(key, found)
  return found
}

/** Queries may wait for others of the same person before their own time begins. */
async function inTime(found: Promise<FieldChoice[]>, until = Infinity): Promise<FieldChoice[]> {
  if (until === Infinity) return found
  const end = new AbortController()
  const late = after(until - performance.now(), [], { signal: end.signal }).catch(() => [])
  return Promise.race([found, late]).finally(() => end.abort())
}

/** The same for whoever must not take a name for a code: why the choices can't be read comes in their place. */
export async function choicesOrFault(
  ...asked: Parameters<typeof choicesFrom>
): Promise<FieldChoice[] | Words> {
  try {
    return await choicesFrom(...asked)
  } catch (error) {
    if (!isUnread(error)) throw error
    return error instanceof Refused ? error.reason : error.message
  }
}
