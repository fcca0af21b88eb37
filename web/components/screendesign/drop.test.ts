import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { dropWith } from '@/components/designer/core/drop-testing'
import { screenDropRules } from './drop'

const drop = dropWith(screenDropRules)
const template = { type: 'usertmp', name: '', options: { methods: [] } }
const pie = { type: 'chart-pie', options: { title: {} } }

test.each<[string, string, ControlDescriptor, ControlDescriptor, string]>([
  [
    'a row',
    'page',
    { type: 'layout', cols: [{ items: [] }] },
    { key: 'K1', cols: [{ items: [] }] },
    'control',
  ],
  [
    'fresh in a column',
    'layout',
    { type: 'select', name: '', options: {} },
    { key: 'K1', name: 'select_5', margin: '', padding: '', options: { options: null } },
    'control',
  ],
  ['moved to a column', 'layout', { type: 'text', key: 'a', name: 'b' }, { key: 'a', name: 'b' }, 'control'],
  ['a fresh chart', 'layout', pie, { key: 'K1', options: { key: 'K1', title: {} } }, 'control'],
  ['a moved chart', 'layout', { ...pie, key: 'a' }, { key: 'K1', options: { key: 'K1' } }, 'control'],
  ['a chart moved to a border', 'border', { ...pie, key: 'a' }, { key: 'a', options: { title: {} } }, 'same'],
  [
    'a scroll table',
    'layout',
    { type: 'scrolltable', header: [{ label: '列1' }, {}] },
    { key: 'K1', header: [{ key: 'K2', label: '列1' }, { key: 'K3' }] },
    'control',
  ],
  ['a template in a column', 'layout', template, { key: 'K1', name: '' }, 'control'],
  ['a template in a card', 'card', template, { key: 'K1', name: '' }, 'same'],
  ['a template in a border', 'border', template, { key: 'K1', name: 'usertmp_5' }, 'control'],
  ['fresh in a card', 'card', { type: 'ring' }, { key: 'K1', name: 'ring_5' }, 'holder'],
])('%s', (_, into, control, expected, selects) => {
  const outcome = drop(into, structuredClone(control))
  expect(outcome.control).toMatchObject(expected)
  expect(outcome.selects).toBe(selects)
})
