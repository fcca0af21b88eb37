import { isOn } from '../design'
import type { ApprovalFlow, FlowDetail } from './approval'

/** How far a record has come at a node: it was let through, waits, was refused or sent back, or is still to come. */
export type StepState = 'passed' | 'current' | 'refused' | 'coming'

export interface Step {
  node: string
  names: string
  state: StepState
}

/** Where a record has gone and will go, as things stand. */
export interface Way {
  /** By the nodes' ids. */
  steps: ReadonlyMap<string, Step>
  /** By the links' ids: whether the record has gone over them, or will. */
  links: ReadonlyMap<string, 'passed' | 'coming'>
}

export const noWay: Way = { steps: new Map(), links: new Map() }

const refusals = ['驳回', '退回']
/** Of those who were asked when the submitter took the record back. */
export const withdrawnState = '提交已撤销'

const isWithdrawn = ({ cstate }: FlowDetail) => cstate === withdrawnState

/** One who refuses stops the record, unless a vote went against them: then it has gone on. */
function stateOf(rows: readonly FlowDetail[], hasGoneOn: boolean): StepState {
  if (rows.some(({ bready }) => isOn(bready))) return 'current'
  if (hasGoneOn) return 'passed'
  if (rows.some(({ cstate }) => refusals.includes(cstate))) return 'refused'
  if (rows.some(isWithdrawn)) return 'coming'
  return rows.some(({ bpass, ddate }) => isOn(bpass) || ddate) ? 'passed' : 'coming'
}

/** Nobody has answered: the agreement that had brought the record there was taken back, and it went no further. */
const isDropped = ({ bpass, cstate }: FlowDetail) => bpass === '-1' && !cstate

/** The steps in their order. What a record did before it was sent back is no part of its way any more. */
function stepsOf(rows: readonly FlowDetail[], hasPassed: boolean): Step[] {
  const steps: { node: string; rows: FlowDetail[] }[] = []
  for (const row of [...rows].sort((one, other) => Number(one.igrade) - Number(other.igrade))) {
    const place = steps.findIndex(({ node }) => node === row.cnodeid)
    const last = steps.at(-1)
    if (last?.node === row.cnodeid) last.rows.push(row)
    else {
      if (place >= 0) steps.length = place
      steps.push({ node: row.cnodeid, rows: [row] })
    }
  }
  const reached = steps.filter((step) => !step.rows.every(isDropped))
  return reached.map(({ node, rows }, place) => ({
    node,
    names: [...new Set(rows.map(({ copername }) => copername))].join(),
    state: stateOf(
      rows,
      hasPassed || reached.slice(place + 1).some((step) => step.rows.some(({ ddate }) => ddate)),
    ),
  }))
}

/** Whether the record `hasPassed` at the end, the rows of its last step don't tell. */
export function wayOf(
  { nodeList, linkList }: ApprovalFlow,
  rows: readonly FlowDetail[],
  hasPassed = false,
): Way {
  if (!rows.length) return noWay
  const steps = stepsOf(rows, hasPassed)
  const idOf = (kind: string) => nodeList.find(({ meta }) => meta.prop === kind)?.id ?? ''
  const isTaken = new Set(steps.map(({ node }) => node))
  const links = new Map<string, 'passed' | 'coming'>()

  /** Marks the links from one step to the next: nodes between them were passed over. */
  function lead(from: string, to: string, state: 'passed' | 'coming', seen = new Set<string>()): boolean {
    if (from === to) return true
    seen.add(from)
    const next = linkList.filter(({ startId }) => startId === from)
    const direct = next.filter(({ endId }) => endId === to)
    const found = (direct.length ? direct : next).find(
      ({ endId }) =>
        endId === to || (!isTaken.has(endId) && !seen.has(endId) && lead(endId, to, state, seen)),
    )
    if (found) links.set(found.id, state)
    return found !== undefined
  }

  let before = idOf('start')
  for (const { node, state } of steps) {
    lead(before, node, state === 'coming' ? 'coming' : 'passed')
    before = node
  }
  const last = steps.at(-1)?.state
  if (last !== 'refused' && !rows.some(isWithdrawn))
    lead(before, idOf('end'), last === 'passed' ? 'passed' : 'coming')
  return { steps: new Map(steps.map((step) => [step.node, step])), links }
}
