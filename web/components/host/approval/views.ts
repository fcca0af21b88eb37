import { isOn } from '@common/design'
import { parseRecord } from '@common/record-text'
import type { ApprovalStep } from '@common/wire/approval'
import type { ApprovalRecord } from '../approval'
import type { StoredFile } from '../drafts'

export const isNotice = ({ cverytype }: ApprovalRecord) => cverytype === 'notice'

/** What somebody decided counts no more: the record was changed, and they were asked again. */
export const isOutdated = ({ bpass, cstate }: ApprovalRecord) =>
  String(bpass) === '-1' && ['通过', '驳回'].includes(cstate)

/** The approval steps worth showing: what was skipped is left out as soon as the record has passed it. */
export function stepsToShow(records: readonly ApprovalRecord[], state: unknown): ApprovalRecord[] {
  const steps = records.filter((record) => !isNotice(record))
  const current = Number(steps.find(({ bready }) => isOn(bready))?.cgrade ?? 0)
  // Without a state it was taken back.
  const isOver = ['通过', '驳回', '退回', ''].includes(String(state))
  const isPassed = ({ cgrade }: ApprovalRecord) => isOver || Number(cgrade) < current
  const isSkipped = (step: ApprovalRecord) => String(step.bpass) === '-1' && !isOutdated(step)
  return steps.filter((step) => !isSkipped(step) || !isPassed(step))
}

/** Reads the attachments of each step. */
export function withFiles(records: readonly ApprovalStep[] = []): ApprovalRecord[] {
  return records.map((record) => (record.cfiles ? { ...record, filelist: readFiles(record.cfiles) } : record))
}

function readFiles(text: string): StoredFile[] {
  try {
    const files = parseRecord(text)
    return Array.isArray(files) ? (files as StoredFile[]) : []
  } catch (error) {
    console.error('审批附件无法读取', error)
    return []
  }
}
