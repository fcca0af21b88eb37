// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { formHost, showNext } from '@/components/host/testing'
import { itemOf } from '../../item/testing'
import type { StepItem } from './members'

// Swaps the message module for its mock, so what a failing script reports stays inside the test.
vi.mock('@/lib/messages')

// An empty script and a true answer let the click on step 2 through. False and a thrown error both
// leave 提交 in the record, the first of the two titles, so `stepValue` stays 1.
test.each([
  ['', '审核', 2],
  ['return index > 1 && item.title === "审核"', '审核', 2],
  ['return false', '提交', 1],
  ['throw new Error("no")', '提交', 1],
])('a click on a step with the script %j leaves the record at %j', async (clickevent, value, position) => {
  const host = formHost()
  host.data.s = '提交'
  const options = { options: [{ title: '提交' }, { title: '审核' }] }
  const item = itemOf(host, { type: 'step', key: 's', field: 's', clickevent, options }) as StepItem
  await item.stepNodeClick(2)
  expect([host.data.s, item.stepValue]).toEqual([value, position])
})

test('a click whose script has outlasted its record leaves the next one alone', async () => {
  const host = formHost()
  const options = { options: [{ title: '提交' }] }
  const config = { type: 'step', key: 's', field: 's', options }
  const item = itemOf(host, config, { formdata: undefined }) as StepItem
  // The promise answers undefined, which alone would let the click go on; so what holds the write
  // back here is the change of record.
  Object.assign(item, { btn_s_click: () => new Promise((answer) => setTimeout(answer)) })
  const clicked = item.stepNodeClick(1)
  // Runs while the click still waits, after it has noted which record it belongs to.
  showNext(host)
  await clicked
  expect(host.data.s).toBeUndefined()
})
