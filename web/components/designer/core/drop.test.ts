import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formDropRules, receive } from './drop'

const grid = () => ({ type: 'table', name: 'table', cols: [{ key: 'old' }, {}] })

/** Drops a control into a list of the given receiver; "K1" and so on are new keys, 5 is the time. */
function drop(into: string, control: ControlDescriptor) {
  let count = 0
  const rule = formDropRules[into]
  if (!rule) throw new Error(`Nothing can be dropped into ${into}`)
  const outcome = receive(control, rule, { newKey: () => `K${++count}`, now: () => 5 })
  return { control, ...outcome }
}

test.each<[string, string, ControlDescriptor, ControlDescriptor]>([
  ['fresh on the page', 'page', { type: 'text', name: 'mine' }, { key: 'K1', name: 'text_5' }],
  ['moved to the page', 'page', { type: 'text', key: 'a', name: 'mine' }, { key: 'K1', name: 'text_5' }],
  [
    'with columns on the page',
    'page',
    { type: 'layout', cols: [{ items: [] }, {}] },
    { cols: [{ key: 'K2', items: [] }, { key: 'K3' }] },
  ],
  ['moved to an area', 'container', { type: 'text', key: 'a', name: 'mine' }, { key: 'K1', name: 'mine' }],
  ['a fresh grid in an area', 'container', grid(), { name: 'table', cols: [{ key: 'K2' }, { key: 'K3' }] }],
  [
    'fresh in a column',
    'layout',
    { type: 'button', name: 'preset', margin: '0 0 18px 0', padding: '2px' },
    { key: 'K1', name: 'button_5', margin: '', padding: '' },
  ],
  [
    'moved to a column',
    'tabpanel',
    { type: 'text', key: 'a', name: 'mine', margin: '3px' },
    { key: 'a', name: 'mine', margin: '3px' },
  ],
  ['a fresh grid in a column', 'collapse', grid(), { name: 'table_5', cols: [{ key: 'K2' }, { key: 'K3' }] }],
  ['a fresh button in a group', 'btngroup', { type: 'button', name: '' }, { key: 'K1', name: 'btn_5' }],
  ['a layout in a card', 'card', { type: 'layout' }, { key: 'col_5', name: undefined }],
  ['a moved grid in a card', 'view', { ...grid(), key: 'a' }, { key: 'K1', name: 'table' }],
  ['moved to a card', 'affix', { type: 'text', key: 'a' }, { key: 'a', name: undefined }],
])('keys and names: %s', (_case, into, control, expected) => {
  expect({ name: undefined, ...drop(into, control).control }).toMatchObject(expected)
})

test.each<[string, ControlDescriptor, boolean]>([
  ['page', { type: 'text', options: {} }, true],
  ['page', { type: 'button' }, false],
  ['page', { type: 'container' }, true],
  ['btngroup', { type: 'button' }, true],
  ['btngroup', { type: 'button', key: 'a' }, false],
  ['btngroup', { type: 'btngroup' }, false],
  ['card', { type: 'text', key: 'a' }, true],
])('dropped into %s, %o is selected: %s', (into, control, isSelected) => {
  expect(drop(into, control).isSelected).toBe(isSelected)
})

test('columns turn page containers away as they are, and button groups complain of all but buttons', () => {
  const container = { type: 'container', key: 'a', name: 'mine' }
  expect(drop('layout', { ...container })).toMatchObject({
    isRefused: true,
    warning: '此处不允许拖放页面容器',
    control: container,
  })
  expect(drop('btngroup', { type: 'text' })).toMatchObject({
    isRefused: false,
    warning: '此处只允许拖放按钮控件',
  })
  expect(drop('container', container).isRefused).toBe(false)
})
