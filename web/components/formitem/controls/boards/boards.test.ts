// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import { formRenderers } from '../../form-renderers'
import FormItem from '../../FormItem.vue'
import { show } from '../../item/testing'
import * as boards from '.'

// Vitest hoists this above the imports, so the boards get mocked message functions and no real box
// opens.
vi.mock('@/lib/messages')

/**
 * Takes every export of the boards' index as a control, so that module must export nothing else.
 */
const controls = formRenderers.with(Object.values(boards))
/**
 * A third of 100 has endless decimals, which lets the tests see the rounding to 33.33.
 */
const rows = [
  { name: '东', total: 100 / 3 },
  { name: '西', total: 70 },
  { name: '南', total: 5 },
]

async function draw(config: ControlDescriptor) {
  const host = formHost({ remotedata: { rows }, tbrefs: {} })
  const control = controls.find(config.type)
  const settings = { key: 'k', datasource: 'rows', namefield: 'name', valuefield: 'total', ...config }
  // Both the component and the widget's view load on demand; waiting for them here lets the page
  // show the board at once.
  await Promise.all([control.component?.preload?.(), control.preload?.(settings, host)])
  const page = await show(host, FormItem, { config: settings, remotedata: host.remotedata }, controls)
  return { page, host }
}

test('a click on a cell of a scroll table gives its script the row, the text and their places', async () => {
  // The script is text and finds the array as a global, so it must exist before the click.
  Object.assign(window, { clicked: [] as unknown[] })
  const header = [{ field: 'name' }, { field: 'total' }]
  const clickevent = 'clicked.push(row, cell, rowindex, colindex)'
  const { page } = await draw({ type: 'scrolltable', header, index: true, clickevent })
  const cell = [...page.querySelectorAll<HTMLElement>('.cell')].find((one) => one.textContent === '33.33')
  cell?.click()
  // The line number is a column of its own: it puts '1' in front of the row and makes the total
  // column 2, while rows count from 0.
  expect(Reflect.get(window, 'clicked')).toEqual([['1', '东', '33.33'], '33.33', 0, 2])
})

test('a ranking shows the largest first, and a changed row in its place', async () => {
  const { page, host } = await draw({ type: 'scrollranking', unit: '元' })
  const entries = () => [...page.querySelectorAll('.entry')]
  const texts = () => entries().map((entry) => entry.textContent)
  expect(texts()).toEqual(['No.1西70元', 'No.2东33.33元', 'No.3南5元'])
  const [first] = entries()
  // New row objects with 1 added to each total: 70 becomes 71 and the order stays.
  host.remotedata.rows = rows.map((row) => ({ ...row, total: Number(row.total) + 1 }))
  await nextTick()
  expect(texts()[0]).toBe('No.1西71元')
  // Compares the elements themselves, so it fails if the entry is built anew instead of updated.
  expect(entries()[0]).toBe(first)
})
