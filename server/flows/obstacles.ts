import { isOn } from '../../common/design'
import { bodyOf } from '../../common/flow/approval'
import { obstacleFault, obstacleTo, type Obstacle } from '../../common/flow/obstacles'
import { fieldPath, followingFields, isAmong } from '../../common/following-fields'
import { once, onceFor } from '../../common/read-once'
import { say, type Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { rememberedLookups } from '../core/lookups'
import { inputsOf } from '../form-words/field-inputs'
import { speakingForms, type Caller } from '../rights/forms'
import { designOf, formsOf } from '../rights/stored-forms'
import { captionFaults } from './captions'
import { nodeName, type FieldRight, type Flow, type NodeSettings } from './flow'
import { flowsInUse } from './outdated'

export const pathOf = (right: FieldRight): string => fieldPath(bodyOf(right), right.FieldName)

/** Tells what keeps approvers from filling one of the fields that their step names, if the step requires it. */
export type FindObstacle = (right: FieldRight, editinfo: readonly FieldRight[]) => Obstacle | undefined

/** In one form, or in all that speak for the model. */
export function obstaclesIn(db: Db, model: DataModel, form?: string): FindObstacle {
  const inputs = once(() => inputsOf(db, model, form))
  const links = once(() => speakingForms(db, model.code, form).flatMap(({ uses }) => uses.links))
  const followersOf = onceFor((path: string) => followingFields(links(), [path]))
  return (right, editinfo) => {
    if (!isOn(right.Notnull)) return undefined
    const path = pathOf(right)
    const own = inputs().get(path) ?? []
    const changed = editinfo.filter(({ Editable }) => isOn(Editable)).map(pathOf)
    return obstacleTo({ isEditable: isOn(right.Editable), isHidden: isOn(right.Hidden) }, own, () =>
      changed.some((other) => other !== path && isAmong(followersOf(other), path)),
    )
  }
}

/** Nobody could agree any more at a node, `at`, whose required fields can't be filled. */
export function rightsFault(
  at: Sentence,
  { editinfo = [] }: NodeSettings,
  findObstacle: FindObstacle,
): Words | undefined {
  for (const right of editinfo) {
    const obstacle = findObstacle(right, editinfo)
    const field = say`${at}的修改设定中，字段[${right.FieldTitle ?? right.FieldName}]`
    if (obstacle) return obstacleFault(field, obstacle)
  }
  return undefined
}

/** The faults of all nodes of a flow. */
const rightsFaults = ({ nodeList }: Flow, findObstacle: FindObstacle): Words[] =>
  nodeList.flatMap(
    (node) => rightsFault(say`节点“${nodeName(node)}”`, node.meta.data ?? {}, findObstacle) ?? [],
  )

/** Whether people may get to see a field in one of the forms that speak for the model. */
export function reachableIn(db: Db, model: DataModel, form?: string): (right: FieldRight) => boolean {
  const inputs = once(() => inputsOf(db, model, form))
  return (right) =>
    inputs()
      .get(pathOf(right))
      ?.some(({ isReachable }) => isReachable) ?? false
}

/** What steps require and approvers can't fill, or don't see, in forms where people submit records. */
export function doubtsByForms(db: Db, model: DataModel, flow: Flow): Sentence[] {
  const forms = speakingForms(db, model.code)
  return forms.flatMap((form) => {
    const findObstacle = obstaclesIn(db, model, form.id)
    const isReachable = reachableIn(db, model, form.id)
    const faults = rightsFaults(
      flow,
      (right, editinfo) =>
        findObstacle(right, editinfo) ?? (isOn(right.Notnull) && !isReachable(right) ? 'hidden' : undefined),
    )
    const isSubmitted = faults.length && /commit/i.test(JSON.stringify(designOf(db, form.id)))
    return isSubmitted ? faults.map((fault) => say`${say`窗体“${form.title}”`}：${fault}`) : []
  })
}

/**
 * Where approvals of a model stop, by the flows that records take or are on: in one form, or in all that speak for it. And
 * where new records would pass with nobody asked, since their flow asks for what no form offers.
 */
export function stopsOf(caller: Caller, model: DataModel, form?: string): Sentence[] {
  const { db } = caller
  const findObstacle = obstaclesIn(db, model, form)
  const flows = flowsInUse(db, model.code).map(({ graph, newest }) => ({
    flow: JSON.parse(graph) as Flow,
    newest,
  }))
  const stops = flows
    .flatMap(({ flow }) => rightsFaults(flow, findObstacle))
    .map((fault) => say`审批流程“${model.title}”：${fault}`)
  const taken = flows.filter(({ newest }) => newest)
  const lookups = rememberedLookups(db)
  const all = [...stops, ...taken.flatMap(({ flow }) => [...captionFaults(caller, flow, model, lookups)])]
  return [...new Map(all.map((stop) => [String(stop), stop])).values()]
}

/** The same for all models of a form, whose records are submitted in it. */
export const stopsIn = (caller: Caller, form: string): Sentence[] =>
  (formsOf(caller.db).get(form)?.models ?? []).flatMap((code) => {
    const model = companyOf(caller.db).models.get(code)
    return model?.flow ? stopsOf(caller, model, form) : []
  })
