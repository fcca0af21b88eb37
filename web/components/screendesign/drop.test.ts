/*
 * Drops controls into the containers of a screen and checks what the drop rules make of them. Each
 * case names the container, the control and the properties that the result must have.
 */
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { dropWith } from '@/components/designer/core/drop-testing'
import { screenDropRules } from './drop'

const drop = dropWith(screenDropRules)
const template = { type: 'usertmp', name: '', options: { methods: [] } }
const pie = { type: 'chart-pie', options: { title: {} } }

// New keys count up from K1 in the order they are given: a scroll table takes K1 before its
// columns take K2 and K3. A moved text keeps its key 'a'. A moved chart gets a new one in a
// column, where `options.key` must follow it, but keeps its own in a border.
test.each<[string, string, ControlDescriptor, ControlDescriptor]>([
  ['a row', 'page', { type: 'layout', cols: [{ items: [] }] }, { key: 'K1', cols: [{ items: [] }] }],
  [
    'fresh in a column',
    'layout',
    { type: 'select', name: '', options: {} },
    { key: 'K1', name: 'select_5', margin: '', padding: '', options: { options: null } },
  ],
  ['moved to a column', 'layout', { type: 'text', key: 'a', name: 'b' }, { key: 'a', name: 'b' }],
  ['a fresh chart', 'layout', pie, { key: 'K1', options: { key: 'K1', title: {} } }],
  ['a moved chart', 'layout', { ...pie, key: 'a' }, { key: 'K1', options: { key: 'K1' } }],
  ['a chart moved to a border', 'border', { ...pie, key: 'a' }, { key: 'a', options: { title: {} } }],
  [
    'a scroll table',
    'layout',
    { type: 'scrolltable', header: [{ label: '列1' }, {}] },
    { key: 'K1', header: [{ key: 'K2', label: '列1' }, { key: 'K3' }] },
  ],
  ['a template in a column', 'layout', template, { key: 'K1', name: 'usertmp_5' }],
  ['a template in a card', 'card', template, { key: 'K1', name: 'usertmp_5' }],
  ['a template in a border', 'border', template, { key: 'K1', name: 'usertmp_5' }],
  ['fresh in a card', 'card', { type: 'ring' }, { key: 'K1', name: 'ring_5' }],
])('%s', (_, into, control, expected) => {
  // Some cases share `pie` and `template`, and the rules write into the control, so each drop
  // works on a copy. Properties that a case doesn't list are not compared.
  expect(drop(into, structuredClone(control)).control).toMatchObject(expected)
})
