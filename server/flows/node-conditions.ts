/*
 * Selects the conditions of a node that count and pairs each with the object holding it, the place
 * to read it from and the caller's `about`. `conditionsOf` lists the entry condition first, then a
 * branch's, then what `approverConditions` picks. Nothing is parsed here.
 */
import {
  approverCondition,
  branchCondition,
  entryCondition,
  personCondition,
  type ConditionPlace,
} from '../../common/flow/condition-places'
import { isBranch, namedApprovers, type FlowNode, type NodeSettings } from './flow'

type Settings = Record<string, unknown>
type Found<About> = [title: string, owner: Settings, place: ConditionPlace, about: About]
type Subjects<About> = Record<'record' | 'people' | 'departments', About>

/** The conditions of a node that are in force, each with what it is about. */
export function conditionsOf<About>(node: FlowNode, about: Subjects<About>): Found<About>[] {
  const data = node.meta.data ?? {}
  return [
    ['入口条件', data as Settings, entryCondition, about.record],
    ...(isBranch(node)
      ? [['转入条件', data as Settings, branchCondition, about.record] satisfies Found<About>]
      : []),
    ...approverConditions(data, about),
  ]
}

/** Those that decide who is asked there. */
export function approverConditions<About>(data: NodeSettings, about: Subjects<About>): Found<About>[] {
  const named = namedApprovers(data)?.entries.map((entry): Found<About> => [
    '审批人条件',
    entry as Settings,
    approverCondition,
    about.record,
  ])
  // Even an empty list of entries ends it here; `pertype` matters only when `namedApprovers` gives
  // nothing.
  if (named) return named
  const written = (text: keyof NodeSettings): Found<About>[] => [
    ['部门条件', data as Settings, { form: '', rows: '', text }, about.departments],
  ]
  switch (data.pertype) {
    case '4':
      // The number -1 and the text "-1" both match; with any other `depzg`, a condition left in
      // `depzgcond` is ignored.
      return String(data.depzg) === '-1' ? written('depzgcond') : []
    case '7':
      return String(data.depfg) === '-1' ? written('depfgcond') : []
    case '5':
      return written('depdeepcond')
    case '6':
      return [['人员条件', data as Settings, personCondition, about.people]]
    default:
      return []
  }
}
