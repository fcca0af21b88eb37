import { constantsOf, isPart, testsOf, type Test } from '../../common/condition/tests'
import { faultIn } from '../../common/fault'
import { bodyOf } from '../../common/flow/approval'
import { onceFor } from '../../common/read-once'
import { colleagues } from '../company/colleagues'
import type { DataModel } from '../company/model'
import { findField } from '../company/where'
import type { Db } from '../core/database'
import type { Lookups } from '../core/lookups'
import { guest } from '../core/operation'
import {
  departmentValues,
  personValues,
  valuesOfModel,
  type HeldValues,
  type ValuesOf,
} from '../form-words/held-values'
import { neverHeld } from '../form-words/never-held'
import { holdsPart } from '../form-words/stored-constant'
import { componentOf } from './automatic'
import { conditionAt, type RecordCondition } from './conditions'
import { namedApprovers, type FlowNode } from './flow'
import { bodyFields, holdsPlaceholder } from './matching'
import { conditionsOf } from './node-conditions'

type StaffKind = 'person' | 'position' | 'role' | 'department' | 'company'

/** Something that a node of a flow names, and the company doesn't have. */
export interface Missing {
  /**
   * "part": a part of a code that none has. "value": one that its field can't hold. "unknown": one that none of those is
   * which its field offers, though others may be typed there.
   */
  kind: StaffKind | 'field' | 'body' | 'choice' | 'component' | 'part' | 'value' | 'unknown'
  name: string
  /** Which setting of the node names it. */
  setting: string
}

/** Roles are the rights that people have. */
export function rolesOf(db: Lookups): string[] {
  const rights = db.list(`select distinct rights from ${colleagues}`)
  return [...new Set(rights.flatMap((person) => person.split(',')))].filter(Boolean).sort()
}

type ApproverKind = NonNullable<ReturnType<typeof namedApprovers>>['kind']

/** What the nodes of a flow are held against. */
export interface Known {
  db: Db
  lookups: Lookups
  /** All that can be named as approvers, by codes and names. */
  approversOf: (kind: ApproverKind) => ReadonlySet<string>
  /** Of the model's fields. */
  valuesOf: ValuesOf
}

export const knownTo = (db: Db, model: DataModel, lookups: Lookups): Known => ({
  db,
  lookups,
  approversOf: onceFor((kind: ApproverKind) => {
    if (kind === 'role') return new Set(rolesOf(lookups))
    const columns = { person: 'code, name', position: 'position, position_name' }[kind]
    return new Set(
      lookups.all(`select distinct ${columns} from ${colleagues}`).flatMap(Object.values).map(String),
    )
  }),
  valuesOf: valuesOfModel({ db, user: guest }, model),
})

/** All that this node names in vain. */
export function missingAt(node: FlowNode, model: DataModel, known: Known): Missing[] {
  const { db, approversOf } = known
  const data = node.meta.data ?? {}
  if (node.meta.prop === 'auto') {
    const isLost = data.eventtype === 'calldll' && !componentOf(db, data)
    return isLost
      ? [{ kind: 'component', name: `${data.assmname}/${data.classname}`, setting: '自动处理' }]
      : []
  }
  const { kind = 'person', entries = [], codeOf = String } = namedApprovers(data) ?? {}
  const approvers = entries.map(codeOf).filter((name) => !approversOf(kind).has(name))
  const rights = (data.editinfo ?? []).filter(
    (right) => !bodyFields(model, bodyOf(right))?.has(right.FieldName),
  )
  return [
    ...approvers.map((name): Missing => ({ kind, name, setting: '审批人' })),
    ...missingInConditions(node, model, known),
    ...rights.map(({ FieldName }): Missing => ({ kind: 'field', name: FieldName, setting: '修改设定' })),
  ]
}

type Found = Omit<Missing, 'setting'>

/** What conditions name that look for people or departments. */
const staffFields: Partial<Record<string, StaffKind>> = {
  copercode: 'person',
  copername: 'person',
  cposition: 'position',
  cdepcode: 'department',
  cdepname: 'department',
  ccorpcode: 'company',
}

function missingInConditions(node: FlowNode, model: DataModel, { lookups, valuesOf }: Known): Missing[] {
  const missingStaff = (heldBy: ValuesOf) => (test: Test) =>
    missingValues(lookups, test, heldBy('', test.field), staffFields[test.field])
  const subjects = {
    record: (test: Test, body: string): Found[] => {
      const fields = bodyFields(model, body)
      if (!fields) return [{ kind: 'body', name: body }]
      const field = findField(fields, test.field)
      if (!field) return [{ kind: 'field', name: test.field }]
      return missingValues(lookups, test, valuesOf(body, test.field), field.choices && 'choice')
    },
    people: missingStaff(personValues),
    departments: missingStaff(departmentValues),
  }
  return conditionsOf(node, subjects).flatMap(([setting, owner, place, missingIn]) => {
    let tests: RecordCondition['tests'] = []
    // What can't be read names nothing.
    faultIn(() => (tests = conditionAt(owner, place).tests))
    return tests
      .flatMap(({ body, condition }) => testsOf(condition).map((test) => ({ test, body })))
      .flatMap(({ test, body }) => [...missingIn(test, body), ...missingFields(test, model)])
      .map((found) => ({ ...found, setting }))
  })
}

/** The values of which there are none. Without a `kind`, the field's list may still be empty. */
function missingValues(
  db: Lookups,
  test: Test,
  held: HeldValues | undefined,
  kind?: Missing['kind'],
): Found[] {
  if (!held || (!kind && !holdsPart(db, held, '%'))) return []
  // Names change; codes are looked for by themselves.
  if (isPart(test) && (!held.isClosed || held.shown[0] !== 'code')) return []
  const whole = kind ?? (held.isClosed ? 'value' : 'unknown')
  return neverHeld(db, held, test)
    .filter((name) => !holdsPlaceholder(name))
    .map((name) => ({ kind: isPart(test) ? 'part' : whole, name }))
}

/** "{field}" is a value of the record's head. */
const missingFields = (test: Test, model: DataModel): Found[] =>
  constantsOf(test)
    .flatMap((constant) => [...constant.matchAll(/\{(\w+)\}/g)].map(([, name = '']) => name))
    .filter((name) => !bodyFields(model, '')?.has(name))
    .map((name) => ({ kind: 'field', name }))
