// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import { alertBox } from '@/lib/messages'
import { formRenderers } from '../../form-renderers'
import FormItem from '../../FormItem.vue'
import { show } from '../../item/testing'
import * as gauges from '.'

/** What the drawing kit was asked for last. */
const drawn = vi.hoisted(() => vi.fn())

vi.mock('@/lib/messages')
vi.mock('@/kit/decorations', () => {
  const piece = ({ config, option }: { config?: unknown; option?: { series: unknown[] } }) => {
    drawn(config ?? option?.series[0])
    return null
  }
  piece.props = ['config', 'option']
  return { ActiveRing: piece, GaugeChart: piece, PercentPond: piece, WaterPond: piece }
})
beforeEach(() => vi.clearAllMocks())

const controls = formRenderers.with(Object.values(gauges))

async function draw(config: ControlDescriptor, remotedata: Record<string, unknown>) {
  const host = formHost({ remotedata, tbrefs: {} })
  const control = controls.find(config.type)
  await Promise.all([control.component?.preload?.(), control.preload?.(config, host)])
  return show(host, FormItem, { config: { key: 'k', ...config }, remotedata }, controls)
}

const rows = [
  { name: '<b>东</b>', rate: 40 },
  { name: '西', rate: '70' },
]
const own = { datasource: 'rows', numfield: 'rate', valuefield: 'rate', namefield: 'name', field: 'name' }
/** The row of a card stands where the data sets are. */
const ofCard = { ...own, datasource: '', isbindparent: true }

test.each<[type: string, settings: object, data: Record<string, unknown>, shown: object]>([
  ['percentguage', own, { rows }, { data: [{ value: 40 }], max: 100, arcLineWidth: 20 }],
  ['percentguage', own, {}, { data: [{ value: 65 }] }],
  ['percentguage', ofCard, { rate: 12 }, { data: [{ value: 12 }] }],
  ['percentguage', own, { rows: [] }, { data: [{ value: 0 }], details: { show: false } }],
  ['ring', own, { rows }, { data: [{ value: 40 }, { name: '西', value: 70 }] }],
  ['water', own, { rows }, { data: [40, 70], shape: 'roundRect' }],
  ['water', ofCard, { rate: 12 }, { data: [12] }],
  ['percent', own, { rows }, { value: 40, lineDash: [10, 2] }],
  ['percent', own, { rows: [] }, { value: 0 }],
])('%s with %j shows %j', async (type, settings, data, shown) => {
  await draw({ type, ...settings }, data)
  expect(drawn.mock.lastCall?.[0]).toMatchObject(shown)
  expect(alertBox).not.toHaveBeenCalled()
})

test('a ring is not drawn of zeros, which have no shares', async () => {
  const page = await draw({ type: 'ring', ...own }, { rows: [{ name: '东', rate: 0 }] })
  expect(page.textContent).toBe('暂无数据')
  expect(drawn).not.toHaveBeenCalled()
})

test('a panel shows what its row holds as text, and its click script gets the whole row', async () => {
  Object.assign(window, { given: [] as unknown[] })
  const page = await draw({ type: 'circle', clickevent: 'given.push(data)', ...own }, { rows })
  expect(page.querySelector('.display-label')?.textContent).toBe('<b>东</b>')
  page.querySelector<HTMLElement>('[role=button]')?.click()
  expect(Reflect.get(window, 'given')).toMatchObject([{ rate: 40, number: 40, text: '<b>东</b>' }])
})

test('a widget without its settings says what is missing, once', async () => {
  await draw({ type: 'percentguage', datasource: ' ' }, {})
  await draw({ type: 'circle', isbind: true, datasource: 'rows' }, {})
  await draw({ type: 'water', isbindparent: true }, {})
  expect(vi.mocked(alertBox).mock.calls).toEqual([
    ['百分比圆环控件数据源未设置'],
    ['圆环控件数值字段未设置'],
    ['水位图值字段未设置'],
  ])
})
