// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { Host } from '@/components/host'
import { createWidget, type Widget } from '../widget/widget'
import { cardKinds } from './exampledata'
import { cardOption } from './option'

/**
 * Makes a real widget over the given rows. The datasource option says list, the key under which
 * the form's remotedata holds them; more adds members beside config, such as bdev.
 */
function widget(type: string, options: object, rows: unknown, more: object = {}): Widget {
  const config = { type, options: { datasource: 'list', ...options } } as ControlDescriptor
  const entry = {
    type,
    view: vi.fn<never>(),
    rows: { code: 'options.datasource' },
  }
  const form = { remotedata: { list: rows } } as unknown as Host
  return createWidget(entry, { config, ...more }, { form, part: null })
}

test('a row fills the fields that the design names, and nothing is invented for the others', () => {
  const rows = [{ kind: '采购', sum: 5, colour: '' }]
  const tabs = widget('data-tabs', { key: 'kind', count: 'sum', color: 'colour' }, rows)
  const clicked = vi.fn()
  tabs.itemClick1 = clicked
  const [entry] = cardOption(tabs).data

  // 采购 is cut to its first character, and the empty colour becomes green, not the colour of the
  // kind. No option names allcount or title, so both are empty text.
  expect(entry).toMatchObject({ key: '采', count: 5, color: 'green', allcount: '', title: '' })
  entry?.click?.(entry)
  expect(clicked).toHaveBeenCalledWith(entry)
  // The shortened key and the replaced colour belong to the card; the row must keep its own
  // values.
  expect(rows).toEqual([{ kind: '采购', sum: 5, colour: '' }])
})

test('price cards gather the rows of a title', () => {
  const options = { title: 'plan', list: 'line', price: 'price', append: 'unit' }
  const row = (plan: string, line: string, price: number) => ({ plan, line, price, unit: '元' })
  // The rows of A are apart and differ in price, which shows that grouping doesn't need sorted
  // rows and that the first price, 1, wins.
  const prices = widget('data-price', options, [row('A', 'x', 1), row('B', 'z', 3), row('A', 'y', 2)])
  expect(cardOption(prices).data).toEqual([
    { title: 'A', list: ['x', 'y'], price: 1, append: '元' },
    { title: 'B', list: ['z'], price: 3, append: '元' },
  ])
})

test('designers see examples', () => {
  const box = cardKinds['data-box']?.example
  // The design sets decimals but no span, so the span must come from the example.
  const designed = cardOption(widget('data-box', { title: 'kind', decimals: 1 }, [], { bdev: true }))
  expect(designed).toMatchObject({ span: box?.span, decimals: 1, data: box?.data })
})
