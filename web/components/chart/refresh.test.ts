// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import type { Host } from '@/components/host'
import { createWidget } from '@/components/widgets/widget/widget'
import ChartView from './ChartView.vue'
import type { Draw } from './drawing'

// The component renders nothing, so the test needs no real chart and watches only the calls of
// draw.
vi.mock('@/kit/chart/Chart.vue', () => ({ default: () => null }))

test('a chart is drawn anew for other rows alone', async () => {
  const remotedata = reactive({ sales: [{ month: '一月', total: 3 }] })
  const entry = { type: 'chart-bar', view: vi.fn<never>(), rows: { code: 'options.datasource' } }
  const config = { options: { datasource: 'sales' } }
  const widget = createWidget(entry, { config }, { form: { remotedata } as unknown as Host, part: null })
  const draw = vi.fn<Draw>(() => ({ option: {} }))
  createApp(() => h(ChartView, { widget, draw, parts: [] })).mount(document.createElement('div'))
  await nextTick()
  // Counted after mounting, so that the test does not depend on how many draws mounting itself
  // takes.
  const times = draw.mock.calls.length

  // A new array with equal contents does trigger the reactive property, yet must not lead to
  // another draw; the changed total further down must lead to exactly one.
  remotedata.sales = [{ month: '一月', total: 3 }]
  await nextTick()
  expect(draw).toHaveBeenCalledTimes(times)
  remotedata.sales = [{ month: '一月', total: 4 }]
  await nextTick()
  expect(draw).toHaveBeenCalledTimes(times + 1)
})
