import { isOn } from '@common/design'
import type { TaskSettings } from '@common/wire/approval'
import type { ApprovalRecord } from '@/components/host/approval'
import { nextOpinion } from '@/components/host/approval/batch'
import { isOutdated } from '@/components/host/approval/views'

/** "1" agrees, "0" rejects, "3" returns to a step that the approver picks, "2" returns to the step before. */
export type Decision = '1' | '0' | '3' | '2'

export const decisionNames: Record<Decision, string> = { 1: '同意', 0: '驳回', 3: '退回至', 2: '退回' }

/** What the flow node lets its approver decide. A task of the kind "2" is there to be worked on, not to be judged. */
export function offeredDecisions(
  { brefuse, bback, bcheckjoin }: TaskSettings,
  taskKind: string,
): readonly Decision[] {
  if (taskKind === '2') return ['1']
  const mayRefuse = String(brefuse) !== '0'
  const isAlone = String(bcheckjoin) !== '1'
  const offers: [Decision, boolean][] = [
    ['1', true],
    ['0', mayRefuse],
    ['3', mayRefuse && isAlone],
    ['2', String(bback) !== '0' && isAlone],
  ]
  return offers.flatMap(([decision, isOffered]) => (isOffered ? [decision] : []))
}

const defaultMemos = { 1: 'passmemo', 0: 'rejectmemo', 3: 'rejectmemo', 2: 'backmemo' } as const

export function memoFor(settings: TaskSettings, decision: Decision, memo: string): string {
  const offerOf = (one: Decision) => settings[defaultMemos[one]] ?? ''
  return nextOpinion(memo, offerOf(decision), [offerOf('1'), offerOf('0'), offerOf('2')])
}

export interface ReturnNode {
  cgrade: string
  nodeid: string
  opername: string
  /** The record can be returned there now. */
  isOpen: boolean
}

/** The steps that somebody has passed, with those who have a part in them: what was handed over stays so. */
export function returnNodes(records: readonly ApprovalRecord[]): ReturnNode[] {
  const nodes = new Map<string, ReturnNode>()
  // Some servers don't tell: they are asked.
  const isTold = records.some(({ breturn }) => breturn !== undefined)
  for (const { cgrade, cnodeid, bpass } of records) {
    const grade = String(cgrade)
    if (String(bpass) !== '1' || nodes.has(grade)) continue
    const people = records.filter(
      (record) => String(record.cgrade) === grade && !isOutdated(record) && record.cstate !== '转发',
    )
    const opername = people.map(({ copername }) => copername).join(',')
    const isOpen = !isTold || people.some(({ breturn }) => isOn(breturn))
    nodes.set(grade, { cgrade: grade, nodeid: cnodeid, opername, isOpen })
  }
  return [...nodes.values()].sort((a, b) => Number(a.cgrade) - Number(b.cgrade))
}
