import { getLang } from '@/lib/translation'
import type { ApprovalRecord } from '@/components/host/approval'

/** The three lists that an approval area shows. */
export type StepKind = 'progress' | 'notice' | 'history'

const unnamed: Record<string, string> = { redirect: '转发', checkjoin: '加签' }

/** Steps that a transfer or an added signer has made have no name of their own. */
export function stepName({ cnodename, cactiontype }: ApprovalRecord): string {
  return getLang(cnodename || (unnamed[cactiontype] ?? ''))
}

/** Approval steps count from 0. */
export function stepNumber({ cgrade }: ApprovalRecord, kind: StepKind): string {
  return String(kind === 'notice' ? cgrade : Number(cgrade) + 1)
}
