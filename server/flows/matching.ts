/*
 * Decides whether a record, a person or a department meets a flow's condition by turning the
 * condition into SQL and asking the database. On the way filledCondition replaces placeholders
 * with the record's values, drops comparisons that have nothing to compare with, and lets names
 * meet stored codes. matcherOf does this for one unchanged record and remembers its answers, while
 * peopleWho and departmentMeets search with the same steps but stricter rules for empty values.
 * checkCondition tries a condition before any record exists, and missingFields looks for required
 * fields left blank.
 */
import { isBlank, isEmptyText } from '../../common/blank'
import { userMacros } from '../../common/condition/macros'
import {
  constantsOf,
  isPart,
  mapTests,
  testsOf,
  withConstants,
  type Test,
} from '../../common/condition/tests'
import { bodyOf, personFields, type FieldRight } from '../../common/flow/approval'
import type { Condition } from '../../common/condition/parse'
import { literal } from '../../common/condition/print'
import { placeholder } from '../../common/flow/conditions'
import { say } from '../../common/sentence'
import { colleagues } from '../company/colleagues'
import { bodyTableOf, sectionsOf, tableOf, type DataModel } from '../company/model'
import { whereOf, type Fields } from '../company/where'
import type { Db, Sql, SqlValue } from '../core/database'
import type { Lookups } from '../core/lookups'
import { guest, refuse } from '../core/operation'
import { quoteName } from '../core/quote-name'
import {
  departmentValues,
  personValues,
  valuesOfModel,
  type HeldValues,
  type ValuesOf,
} from '../form-words/held-values'
import { shownEverywhere, storedTest } from '../form-words/stored-constant'
import type { RecordCondition } from './conditions'

/** What "{field}" and "@@macro" stand for in a flow's conditions. */
export type FlowValues = ReadonlyMap<string, SqlValue>

type HeldByField = (field: string) => HeldValues | undefined

/**
 * The pattern is global, as matchAll needs. search starts at the beginning each time, where test
 * would go on from the last match.
 */
export const holdsPlaceholder = (text: string): boolean => text.search(placeholder) >= 0

/** The condition with what its constants stand for, which names meet codes in. */
function filledCondition(
  db: Lookups,
  condition: Condition,
  values: FlowValues,
  heldBy: HeldByField,
  isSearch = false,
): Condition {
  // `name` is the placeholder as written and `field` what stands inside its braces; a macro has no
  // such part, so its whole text is the key. A known value of null becomes '', an unknown name is
  // refused.
  const valueOf = (name: string, field = name): string =>
    values.has(field) ? String(values.get(field) ?? '') : refuse(say`流程条件中的[${name}]无法识别`)
  // One empty placeholder makes the whole constant a gap: '{group}%' without a group would
  // otherwise become '%' and fit everything. A constant without placeholders is never a gap.
  const isGap = (constant: string) =>
    [...constant.matchAll(placeholder)].some(([name, field]) => isEmptyText(valueOf(name, field)))

  return mapTests(condition, (written) => {
    const test = withoutGaps(written, isGap, isSearch)
    // The test stays as one that nothing meets. Leaving it out of an "and" would let the other
    // parts decide alone.
    if (!test) return { kind: 'nothing' }
    // In a part, a % from the record must be looked for as it stands: the value 'S%t' is not to
    // fit every text from S to t.
    const fill = (name: string, field?: string) =>
      isPart(test) ? literal(valueOf(name, field)) : valueOf(name, field)
    const filled = withConstants(test, (constant) => constant.replace(placeholder, fill))
    const held = heldBy(test.field)
    // Asked of the test before filling, since afterwards no placeholder is left to find.
    const isGiven = constantsOf(test).some(holdsPlaceholder)
    // Where people may enter others, no check can name a part that is in none of the values.
    const isAnywhere = held && (isGiven || !held.isClosed)
    const stored = storedTest(db, isAnywhere ? shownEverywhere(held) : held, filled)
    return isBelow(test) ? { kind: 'and', parts: [stored, isFilled(test)] } : stored
  })
}

const isBelow = (test: Test) => test.kind === 'compare' && test.comparison.startsWith('<')
/** A missing text is the empty one, which comes before all others. */
const isFilled = ({ field }: Test): Condition => ({ kind: 'not', part: { kind: 'null', field } })

/**
 * What the record leaves empty is no value to compare with. What is equal to it is empty, too, but nobody is looked for by
 * what they don't have.
 */
function withoutGaps(test: Test, isGap: (constant: string) => boolean, isSearch: boolean): Test | undefined {
  // For a record, "= {group}" is met when both sides are empty. In a search for people or
  // departments the same comparison finds nobody, and only != keeps its gap.
  const takesGaps = isSearch ? /^!=$/ : /^!?=$/
  if (test.kind === 'compare' && takesGaps.test(test.comparison)) return test
  if (test.kind !== 'in') return constantsOf(test).some(isGap) ? undefined : test
  // A list loses only its gaps: "cols in ({hours}, 4)" without hours still looks for 4. When no
  // value is left, the whole test goes.
  const values = test.values.filter((value) => !isGap(value))
  return values.length ? { ...test, values } : undefined
}

export function bodyFields(model: DataModel, body: string): Fields | undefined {
  // The head is the section whose body is ''. An unknown body gives undefined, which callers
  // either refuse or skip.
  const owner = sectionsOf(model).find((section) => section.body === body)
  return owner && new Map(owner.fields.map((field) => [field.name, field]))
}

/** A record that is held against many conditions while nobody changes it. */
interface Candidate {
  db: Db
  lookups: Lookups
  model: DataModel
  key: string
  values: FlowValues
}

export type Meets = (condition: RecordCondition) => boolean

/** Tells what the record meets; equal conditions are looked up once. */
export function matcherOf(candidate: Candidate): Meets {
  // Made once for all conditions, and with the guest as user, so the answer doesn't depend on who
  // is acting.
  const valuesOf = valuesOfModel({ db: candidate.db, user: guest }, candidate.model)
  const known = new Map<string, boolean>()
  return (condition) => {
    // No tests means no restriction. In mode 'one' the search for a met test would otherwise find
    // none and say false.
    if (!condition.tests.length) return true
    // The text is the key, so separate objects with equal content share an answer. Answers stay as
    // long as the matcher does: after a change to the record, a new one is needed.
    const name = JSON.stringify(condition)
    // With `??` a remembered false counts as an answer and isn't looked up again.
    const found = known.get(name) ?? recordMeets(candidate, condition, valuesOf)
    known.set(name, found)
    return found
  }
}

function recordMeets(
  { db, lookups, model, key, values }: Candidate,
  { mode, tests }: RecordCondition,
  valuesOf: ValuesOf,
): boolean {
  const meets = ({ body, condition }: RecordCondition['tests'][number]): boolean => {
    const fields = bodyFields(model, body) ?? refuse(say`流程条件中的表体[${body}]不存在`)
    const filled = filledCondition(lookups, condition, values, (field) => valuesOf(body, field))
    const where = whereOf([filled], fields)
    if (!body) {
      const sql = `select 1 from ${tableOf(model)} where keyid = ? and ${where.text}`
      return db.has(sql, key, ...where.values)
    }
    // Each row adds 1 when it meets the condition, and total gives 0 where there are no rows. Of 3
    // rows with 2 met, 'one' says true and 'all' false; a body without rows meets 'all' but not
    // 'one'. The condition stands before headid here, so its values come before the key.
    const { met = 0, rows = 0 } =
      db.one<{ met: number; rows: number }>(
        `select count(*) as rows, total(${where.text}) as met from ${bodyTableOf({ name: body })} where headid = ?`,
        ...where.values,
        key,
      ) ?? {}
    return mode === 'one' ? met > 0 : met === rows
  }
  // The same mode holds for the rows of a body and for the tests among themselves.
  return mode === 'one' ? tests.some(meets) : tests.every(meets)
}

const textFields = (names: readonly string[]): Fields =>
  new Map(names.map((name) => [name, { name, title: name, type: 'text' }]))

/**
 * These codes are named in the SQL of peopleWho, so each needs a column of that name in its inner
 * select.
 */
const aboutPeople = textFields(personFields.map(({ code }) => code))
const aboutDepartments = textFields(['cdepcode', 'cdepname', 'ccorpcode'])

function searchOf(
  db: Lookups,
  condition: Condition,
  values: FlowValues,
  fields: Fields,
  valuesOf: ValuesOf,
): Sql {
  return whereOf([filledCondition(db, condition, values, (field) => valuesOf('', field), true)], fields)
}

export function peopleWho(db: Lookups, condition: Condition, values: FlowValues): string[] {
  const where = searchOf(db, condition, values, aboutPeople, personValues)
  // The inner select gives the columns the names that conditions use, so that the outer where can
  // refer to them. People whose department isn't in the table drop out with the join.
  return db.list(
    `select copercode from (
         select p.code as copercode, p.name as copername, d.code as cdepcode, d.company as ccorpcode,
           p.position as cposition
         from ${colleagues} p join departments d on d.code = p.department
       ) where ${where.text} order by copercode`,
    ...where.values,
  )
}

export function departmentMeets(
  db: Lookups,
  code: string,
  condition: Condition,
  values: FlowValues,
): boolean {
  // Same search rules as for people, but held against one department; an unknown code gives false.
  const where = searchOf(db, condition, values, aboutDepartments, departmentValues)
  const departments = 'select code as cdepcode, name as cdepname, company as ccorpcode from departments'
  return db.has(`select 1 from (${departments}) where cdepcode = ? and ${where.text}`, code, ...where.values)
}

export type Subject = 'people' | 'departments' | Fields

/** Refuses a condition that can't be used when a record of this model is on its way. */
export function checkCondition(condition: Condition, subject: Subject, model: DataModel): void {
  const known = new Set([...userMacros.map(({ code }) => code), ...model.fields.map(({ name }) => name)])
  const fields = subject === 'people' ? aboutPeople : subject === 'departments' ? aboutDepartments : subject
  for (const constant of testsOf(condition).flatMap(constantsOf)) {
    for (const [name, field] of constant.matchAll(placeholder)) {
      // A braced placeholder is checked by the field inside it, a macro by its whole text, and the
      // refusal shows either as it was written.
      if (!known.has(field ?? name)) refuse(say`[${name}]无法识别`)
    }
  }
  // The SQL is thrown away: building it is the trial of the fields and comparisons.
  whereOf([withoutPlaceholders(condition)], fields)
}

/** What a placeholder stands for is known with the record alone: of its comparison the field can be tried. */
const withoutPlaceholders = (condition: Condition) =>
  mapTests(condition, (test) =>
    constantsOf(test).some(holdsPlaceholder) ? { kind: 'null', field: test.field } : test,
  )

/** The fields that the step requires and the record lacks. */
export function missingFields(db: Db, model: DataModel, key: string, required: FieldRight[]): FieldRight[] {
  const head = db.one(`select * from ${tableOf(model)} where keyid = ?`, key) ?? {}
  return required.filter((right) => {
    const { FieldName: name } = right
    const body = bodyOf(right)
    // A right to a field or body that the model doesn't have is passed over, as nobody could fill
    // it in.
    if (!bodyFields(model, body)?.has(name)) return false
    // One blank row is enough to report a body's field, while a body without rows lacks nothing.
    // The name is quoted because a field may be called like an SQL word, such as order.
    const rows = body
      ? db.all(`select ${quoteName(name)} from ${bodyTableOf({ name: body })} where headid = ?`, key)
      : [head]
    return rows.some((row) => isBlank(row[name]))
  })
}
