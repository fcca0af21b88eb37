// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ApprovalRecord } from '@/components/host/approval'
import { fakeHost, show } from '@/components/host/testing'
import StepTimeline from './StepTimeline.vue'

test('phones tell why somebody is asked, and which decisions count no more', () => {
  // Only the steps with a memo yield a note. 'redirect' puts its prefix before the memo, while an
  // empty `cactiontype` leaves the memo bare.
  const steps: Partial<ApprovalRecord>[] = [
    { cstate: '驳回', bpass: '-1' },
    { cstate: '待审批', ccheckmemo: '单据已修改，请重新审批', cactiontype: '' },
    { cstate: '待审批', ccheckmemo: '先看报价', cactiontype: 'redirect' },
  ]
  const host = fakeHost([])
  const page = show(host, StepTimeline, { host, kind: 'progress', steps })
  expect(Array.from(page.querySelectorAll('.note'), (note) => note.textContent)).toEqual([
    '单据已修改，请重新审批',
    '转发说明：先看报价',
  ])
  // The first caption belongs to the rejected step, whose state carries the word for decisions
  // that no longer count.
  expect(page.querySelector('.caption')?.textContent).toContain('已失效')
})
