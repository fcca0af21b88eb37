/*
 * Checks what becomes of a control that is dropped into a list of a business form: whether it is
 * turned away, what the user is told, and which key, name and spacing it ends up with. The cases
 * run `formDropRules` through `dropWith`, which counts new keys from K1 again for each drop and
 * holds the time at 5, so that results can be written out. A drop writes into the control itself,
 * hence the fixtures that are built anew or copied.
 */
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formDropRules } from './drop'
import { dropWith } from './drop-testing'

/**
 * One column has a key and the other has none: both must get new ones, so that `old` is replaced
 * too.
 */
const grid = () => ({ type: 'table', name: 'table', cols: [{ key: 'old' }, {}] })

const drop = dropWith(formDropRules)

// The control takes its key before its columns do: K1, then K2 and K3. A layout in a card gets
// `col_5` from the time and uses up no new key.
test.each<[string, string, ControlDescriptor, ControlDescriptor]>([
  ['fresh on the page', 'page', { type: 'text', name: 'mine' }, { key: 'K1', name: 'text_5' }],
  ['moved to the page', 'page', { type: 'text', key: 'a', name: 'mine' }, { key: 'K1', name: 'mine' }],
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
  ['a layout in a card', 'card', { type: 'layout' }, { key: 'col_5', name: 'layout_5' }],
  ['a moved grid in a card', 'view', { ...grid(), key: 'a' }, { key: 'K1', name: 'table' }],
  ['moved to a card', 'affix', { type: 'text', key: 'a' }, { key: 'a', name: 'text_5' }],
])('keys and names: %s', (_case, into, control, expected) => {
  expect(drop(into, control).control).toMatchObject(expected)
})

test('columns turn page containers away as they are, and button groups complain of all but buttons', () => {
  const container = { type: 'container', key: 'a', name: 'mine' }
  // `receive` returns before it writes a key or a name, so the container still has its key `a`.
  expect(drop('layout', { ...container })).toMatchObject({
    isRefused: true,
    warning: '此处不允许拖放页面容器',
    control: container,
  })
  expect(drop('btngroup', { type: 'text' })).toMatchObject({
    isRefused: false,
    warning: '此处只允许拖放按钮控件',
  })
  // An area has no `refuses`, so it takes the same container that a column turns away.
  expect(drop('container', container).isRefused).toBe(false)
})
