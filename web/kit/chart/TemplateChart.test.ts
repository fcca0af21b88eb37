// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import type { ChartOption } from './option'
import { isSameShape } from './same-shape'
import TemplateChart from './TemplateChart.vue'

/**
 * The call of vi.mock is lifted above the imports, so the list that its component fills is hoisted
 * too.
 */
const drawn = vi.hoisted(() => [] as ChartOption[])
vi.mock('./Chart.vue', () => ({
  default: { props: ['option'], render: ({ option }: { option: ChartOption }) => void drawn.push(option) },
}))

test('a series that a template takes out of its options leaves the chart', async () => {
  const series = [
    { type: 'bar', data: [1] },
    { type: 'line', data: [2] },
  ]
  const options = reactive({ series }) as ChartOption & { series: object[] }
  createApp(() => h(TemplateChart, { options })).mount(document.createElement('div'))
  // The options stay the same object; only the list inside gets shorter.
  options.series.pop()
  await nextTick()
  // Without a second drawing, now is an empty object and the length check fails.
  const [before = {}, now = {}] = drawn
  expect(now.series).toHaveLength(1)
  // Two entries against one: the lengths differ, so the shapes do too.
  expect(isSameShape(before, now)).toBe(false)
})
