import { say, typed } from '@common/sentence'
import { getLang, getSaid } from '@/lib/translation'
import type { ApprovalRecord } from '@/components/host/approval'
import { isOutdated } from '@/components/host/approval/views'

/** The three lists that an approval area shows. */
export type StepKind = 'progress' | 'notice' | 'history'

const unnamed: Record<string, string> = { redirect: '转发', checkjoin: '加签' }

/** Steps that a transfer or an added signer has made have no name of their own. */
export function stepName({ cnodename, cactiontype }: ApprovalRecord): string {
  return getLang(cnodename || (unnamed[cactiontype] ?? ''))
}

/** With a word for decisions that count no more. */
export function stepState(step: ApprovalRecord): string {
  const state = getLang(step.cstate, 'state')
  return isOutdated(step) ? `${state} (${getLang('已失效')})` : state
}

const noteNames: Record<string, string> = { redirect: '转发说明', checkjoin: '加签说明' }

/** Why somebody was asked who is none of the step's own people, or was asked again. */
export function stepNote({ ccheckmemo, cactiontype }: ApprovalRecord): string {
  const name = noteNames[cactiontype]
  const note = getSaid(ccheckmemo)
  return note && name ? getLang(say`${name}：${typed(note)}`) : note
}

/** Approval steps count from 0. */
export function stepNumber({ cgrade }: ApprovalRecord, kind: StepKind): string {
  return String(kind === 'notice' ? cgrade : Number(cgrade) + 1)
}
