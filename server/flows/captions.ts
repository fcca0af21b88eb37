import { findComparison } from '../../common/condition/comparisons'
import { printCondition } from '../../common/condition/print'
import {
  constantsOf,
  isOrder,
  isPart,
  mapTests,
  testsOf,
  withConstants,
  type Test,
} from '../../common/condition/tests'
import { faultIn } from '../../common/fault'
import { personFields } from '../../common/flow/approval'
import type { ConditionPlace } from '../../common/flow/condition-places'
import { bodyOfLine, type ConditionRow } from '../../common/flow/conditions'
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
import { vainTest } from '../form-words/never-held'
import { namesOf, storedConstant } from '../form-words/stored-constant'
import type { Caller } from '../rights/forms'
import { conditionAt, readFlowCondition } from './conditions'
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
  for (const { body, condition } of conditionAt(owner, place).tests)
    for (const test of testsOf(condition)) checkTest(db, body, test, subject)
  if (owner[place.form] === 'guide') {
    const rows = (owner[place.rows] ?? []) as ConditionRow[]
    owner[place.rows] = rows.map((row) => readRow(db, row, subject))
    return
  }
  const condition = readFlowCondition(String(owner[place.text] ?? ''))
  if (!condition) return
  const stored = mapTests(condition, (test) =>
    isPart(test) || isOrder(test)
      ? test
      : withConstants(test, (value) => storedValue(db, subject.valuesOf('', test.field), value)),
  )
  if (JSON.stringify(stored) !== JSON.stringify(condition)) owner[place.text] = printCondition(stored)
}

/** Refuses a test that nothing can meet. What a placeholder stands for is known with the record alone. */
function checkTest(db: Lookups, body: string, test: Test, { valuesOf, titleOf, isNew }: Subject): void {
  const { field } = test
  const values = constantsOf(test).filter((constant) => !holdsPlaceholder(constant))
  if (!values.length) return
  const held = valuesOf(body, field)
  const known = held && { ...held, former: isNew ? held.former : [] }
  const written = isPart(test) || isOrder(test) ? test : ({ kind: 'in', field, values } as const)
  const fault = vainTest(db, known, titleOf(body, field), written)
  if (fault) refuse(fault)
}

function readRow(db: Lookups, row: ConditionRow, { valuesOf, titleOf }: Subject): ConditionRow {
  const { field = '', compare = '', value, left = '', right = '' } = row
  const found = findComparison(compare)
  const text = String(value ?? '')
  const body = bodyOfLine(row)
  if (!field || !found) return row
  if (!text.trim()) {
    // It may stand there for its bracket.
    if (left.trim() || right.trim()) return row
    return refuse(say`没有填写“${titleOf(body, field)}”的值`)
  }
  if (!/^!?=$/.test(found.comparison)) return row
  const stored = storedValue(db, valuesOf(body, field), text)
  return stored === text ? row : { ...row, value: stored, valuename: text }
}

const storedValue = (db: Lookups, held: HeldValues | undefined, value: string): string =>
  held && value.trim() && !holdsPlaceholder(value) ? (storedConstant(db, held, value) ?? value) : value
