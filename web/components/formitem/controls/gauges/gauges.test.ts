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

vi.mock('@/lib/messages')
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

test.each<[type: string, settings: object, data: Record<string, unknown>, shown: string]>([
  ['percentguage', { ...own, formatter: '占比{value}%' }, { rows }, '占比40%'],
  ['percentguage', ofCard, { rate: 100 / 3 }, '33.33'],
  ['percentguage', own, {}, ''],
  ['percentguage', own, { rows: [] }, ''],
  ['circle', own, {}, ''],
  ['ring', own, { rows }, '36%<b>东</b>'],
  ['ring', { ...own, showoriginvalue: true }, { rows }, '40<b>东</b>'],
  ['ring', own, { rows: [{ name: '东', rate: 0 }] }, '0东'],
  ['ring', own, { rows: [{ name: '东', rate: -5.5 }] }, '-5.5东'],
  ['ring', own, { rows: [] }, '暂无数据'],
  ['water', own, { rows }, '70%'],
  ['water', ofCard, { rate: 100 / 3 }, '33.33%'],
  ['water', own, {}, ''],
  ['percent', own, { rows }, '40%'],
  ['percent', own, {}, ''],
  ['percent', own, { rows: [] }, '0%'],
])('%s with %j and %j reads "%s"', async (type, settings, data, shown) => {
  const page = await draw({ type, ...settings }, data)
  expect(page.textContent).toBe(shown)
  expect(alertBox).not.toHaveBeenCalled()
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
