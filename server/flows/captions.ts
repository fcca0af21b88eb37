import { findComparison } from '../../common/condition/comparisons'
import type { Condition } from '../../common/condition/parse'
import { printCondition } from '../../common/condition/print'
import { constantsOf, mapTests, withConstants } from '../../common/condition/tests'
import { faultIn } from '../../common/fault'
import { personFields } from '../../common/flow/approval'
import type { ConditionPlace } from '../../common/flow/condition-places'
import { bodyOfLine, constantOf, type ConditionRow } from '../../common/flow/conditions'
import { say, type Sentence } from '../../common/sentence'
import type { DataModel } from '../company/model'
import { rememberedLookups, type Lookups } from '../core/lookups'
import { isRecordList, refuse } from '../core/operation'
import { yieldToOthers } from '../core/pace'
import {
  departmentValues,
  personValues,
  valuesOfModel,
  type HeldValues,
  type ValuesOf,
} from '../form-words/held-values'
import { formerName, noSuchPart, noSuchValue } from '../form-words/never-held'
import { holdsPart, namesOf, storedConstant } from '../form-words/stored-constant'
import type { Caller } from '../rights/forms'
import { readFlowCondition } from './conditions'
import { nodeName, type Flow } from './flow'
import { bodyFields, holdsPlaceholder } from './matching'
import { conditionsOf } from './node-conditions'

/** What a condition is about. */
interface Subject {
  valuesOf: ValuesOf
  titleOf: (body: string, field: string) => string
  /** What is published anew calls choices as forms do. Flows in use go on with the names that they have. */
  isNew?: boolean
}

type Settings = Record<string, unknown>

/**
 * Designers write what they see: "补充库存" where records hold "stock". Such names become what is stored. What a field can
 * never hold is refused, since the record would pass with nobody asked.
 */
export function readCaptions(caller: Caller, flow: Flow, model: DataModel, lookups: Lookups): Flow {
  for (const fault of captionFaults(caller, flow, model, lookups, true)) refuse(fault)
  return flow
}

/** Each condition that can't be true as it is written. The others of the flow are read on the way. */
export function* captionFaults(
  caller: Caller,
  flow: Flow,
  model: DataModel,
  lookups: Lookups,
  isNew = false,
): Generator<Sentence> {
  const record: Subject = {
    isNew,
    valuesOf: valuesOfModel(caller, model),
    titleOf: (body, field) => bodyFields(model, body)?.get(field)?.title ?? field,
  }
  for (const node of flow.nodeList) {
    for (const [title, ...where] of conditionsOf(node, { record, people, departments })) {
      const fault = faultIn(() => readPlace(lookups, ...where))
      if (fault)
        yield say`审批流程“${model.title}”：${say`${say`节点“${nodeName(node)}”`}的${title}无效：${fault}`}`
    }
  }
}

/** A flow as its designer reads it: its conditions keep the names that values had when it was drawn. */
export async function withPresentNames(caller: Caller, graph: string, model: DataModel): Promise<string> {
  const flow = JSON.parse(graph) as Flow
  const lookups = rememberedLookups(caller.db)
  const valuesOf = valuesOfModel(caller, model)
  for (const node of flow.nodeList) {
    await yieldToOthers()
    for (const [, owner, place, isRecord] of conditionsOf(node, {
      record: true,
      people: false,
      departments: false,
    })) {
      const rows: unknown = owner[place.rows]
      if (isRecord && isRecordList(rows))
        owner[place.rows] = rows.map((row: ConditionRow) => {
          const held = valuesOf(bodyOfLine(row), row.field ?? '')
          return held && row.valuename ? { ...row, valuename: presentName(lookups, held, row) } : row
        })
    }
  }
  return JSON.stringify(flow)
}

function presentName(db: Lookups, held: HeldValues, { value, valuename = '' }: ConditionRow): string {
  const names = String(value)
    .split(',')
    .map((code) => namesOf(db, held, code))
  const isKnown = valuename.split(/[,、]/).every((name) => names.flat().includes(name))
  return isKnown || names.some(([name]) => !name) ? valuename : names.map(([name]) => name).join()
}

const titleOfPerson = (_: string, field: string) =>
  personFields.find(({ code }) => code === field)?.name ?? field
const people: Subject = { valuesOf: personValues, titleOf: titleOfPerson }
const departments: Subject = { valuesOf: departmentValues, titleOf: titleOfPerson }

function readPlace(db: Lookups, owner: Settings, place: ConditionPlace, subject: Subject): void {
  if (owner[place.form] === 'guide') {
    const rows = (owner[place.rows] ?? []) as ConditionRow[]
    owner[place.rows] = rows.map((row) => readRow(db, row, subject))
    return
  }
  const condition = readFlowCondition(String(owner[place.text] ?? ''))
  if (!condition) return
  const stored = withStored(db, condition, subject)
  if (JSON.stringify(stored) !== JSON.stringify(condition)) owner[place.text] = printCondition(stored)
}

function readRow(db: Lookups, row: ConditionRow, subject: Subject): ConditionRow {
  const { field = '', compare = '', value, left = '', right = '' } = row
  const found = findComparison(compare)
  const text = String(value ?? '')
  const body = bodyOfLine(row)
  if (!field || !found) return row
  if (!text.trim()) {
    // It may stand there for its bracket.
    if (left.trim() || right.trim()) return row
    return refuse(say`没有填写“${subject.titleOf(body, field)}”的值`)
  }
  if (found.comparison === 'like') {
    checkPart(db, { body, field, value: constantOf(found, text) }, subject)
    return row
  }
  if (/^[<>]/.test(found.comparison)) return row
  const stored = storedValue(db, { body, field, value: text }, subject)
  return stored === text ? row : { ...row, value: stored, valuename: text }
}

const withStored = (db: Lookups, condition: Condition, subject: Subject): Condition =>
  mapTests(condition, (test) => {
    const { field } = test
    const comparison = test.kind === 'compare' ? test.comparison : test.kind
    if (comparison === 'like')
      for (const value of constantsOf(test)) checkPart(db, { body: '', field, value }, subject)
    if (!['=', '!=', 'in'].includes(comparison)) return test
    return withConstants(test, (value) => storedValue(db, { body: '', field, value }, subject))
  })

interface Constant {
  body: string
  field: string
  value: string
}

function storedValue(db: Lookups, { body, field, value }: Constant, subject: Subject): string {
  const held = subject.valuesOf(body, field)
  if (!held || !value.trim() || holdsPlaceholder(value)) return value
  const stored = storedConstant(db, held, value)
  const title = subject.titleOf(body, field)
  const former = subject.isNew && formerName(held, title, value)
  if (former) refuse(former)
  if (stored !== undefined || !held.isClosed) return stored ?? value
  return refuse(noSuchValue(db, held, title, value))
}

/** Refuses a part of a text that is in none of those that the field can hold. */
function checkPart(db: Lookups, { body, field, value }: Constant, subject: Subject): void {
  const held = subject.valuesOf(body, field)
  if (!held?.isClosed || holdsPlaceholder(value) || holdsPart(db, held, value)) return
  refuse(noSuchPart(db, held, subject.titleOf(body, field), value))
}
