/*
 * Drops one control into one container under the page rules or the part rules, and compares what
 * has become of it. The cases of the first two tables run through check, which also demands that
 * nothing was refused; the last table covers what parts turn away. Together they pin down when a
 * control gets a new key or name, loses its spacing, or has its columns keyed anew. New keys count
 * up from K1 within a drop, and new names end in _5.
 */
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DropRules } from '@/components/designer/core/drop'
import { dropWith } from '@/components/designer/core/drop-testing'
import { pageDropRules, partDropRules } from './drop'

/**
 * In order: title, container dropped into, control dropped, and the fields it must have
 * afterwards.
 */
type Case = [string, string, ControlDescriptor, ControlDescriptor]

/**
 * One column has a key and one has none, so a case shows both whether old keys are replaced and
 * whether missing ones are filled in.
 */
const grid = { type: 'table', name: 'table', cols: [{ key: 'old' }, {}] }
const row = { type: 'layout', cols: [{ span: 12, items: [] }] }
/**
 * A key marks a control as moved; fresh below has none and counts as new from the toolbox.
 */
const text = { type: 'text', key: 'a', name: 'mine', margin: '3px' }
const fresh = { type: 'text', name: '', margin: '3px' }
const freshInColumn = { key: 'K1', name: 'text_5', margin: '', padding: '' }

function check(rules: DropRules, [, into, control, expected]: Case) {
  // The constants are shared between cases and a drop may write into its control, so each case
  // works on a copy.
  const outcome = dropWith(rules)(into, structuredClone(control))
  expect(outcome.control).toMatchObject(expected)
  expect(outcome).toMatchObject({ isRefused: false })
}

// In a column a fresh grid takes K1 itself and its columns K2 and K3, while a moved one keeps key
// a, so its columns start at K1. A card leaves the column keys alone.
test.each<Case>([
  ['fresh at the top', 'page', fresh, { key: 'K1', name: 'text_5', margin: '3px' }],
  ['moved to the top', 'page', text, { key: 'K1', name: 'mine' }],
  ['a row at the top', 'page', row, { key: 'K1', name: 'layout_5', cols: [{ span: 12, items: [] }] }],
  ['fresh in a column', 'layout', fresh, freshInColumn],
  ['a fresh grid in a pane', 'tabpanel', grid, { name: 'table', cols: [{ key: 'K2' }, { key: 'K3' }] }],
  ['a moved grid', 'layout', { ...grid, key: 'a' }, { key: 'a', cols: [{ key: 'K1' }, { key: 'K2' }] }],
  ['moved to a panel', 'collapse', text, text],
  ['a moved chart', 'layout', { type: 'chart-bar', key: 'a', name: 'b' }, { key: 'K1', name: 'b' }],
  ['fresh in a card', 'card', fresh, { key: 'K1', name: 'text_5', margin: '3px' }],
  ['a fresh grid in a card', 'card', grid, { name: 'table', cols: [{ key: 'old' }, {}] }],
  ['moved to a card', 'card', text, text],
  ['a page container in a column', 'layout', { type: 'container', key: 'a' }, { key: 'a' }],
  ['a fresh button in a group', 'btngroup', { type: 'button' }, { key: 'K1', name: 'btn_5' }],
])('a page: %s', (...given) => check(pageDropRules, given))

test.each<Case>([
  ['moved to the top', 'page', text, { key: 'K1', name: 'mine' }],
  ['a row at the top', 'page', row, { key: 'K1', name: 'layout_5', cols: [{ key: 'K2' }] }],
  ['moved to an area', 'container', text, { key: 'K1', name: 'mine' }],
  ['a container in an area', 'container', { type: 'container' }, { key: 'K1' }],
  ['fresh in a column', 'layout', fresh, freshInColumn],
  ['a fresh grid in a column', 'layout', grid, { name: 'table', cols: [{ key: 'K2' }, { key: 'K3' }] }],
  ['moved without a name', 'layout', { type: 'text', key: 'a' }, { key: 'a', name: 'text_5' }],
  [
    'a moved grid in a card',
    'card',
    { ...grid, key: 'a' },
    { key: 'K1', cols: [{ key: 'K2' }, { key: 'K3' }] },
  ],
  ['a row in a view', 'view', row, { key: 'col_5' }],
  ['a group in a group', 'btngroup', { type: 'btngroup' }, { key: 'K1', name: 'btn_5' }],
  ['a moved button', 'btngroup', { type: 'button', key: 'a' }, { key: 'a' }],
])('a part: %s', (...given) => check(partDropRules, given))

test.each(['layout', 'tabpanel', 'collapse', 'card', 'view'])(
  'a part takes no page container into a %s',
  (into) => {
    // The drop receives a copy, so comparing with this object shows that a refused control keeps
    // its key and name.
    const container = { type: 'container', key: 'a', name: 'mine' }
    expect(dropWith(partDropRules)(into, { ...container })).toMatchObject({
      isRefused: true,
      warning: '此处不允许拖放页面容器',
      control: container,
    })
  },
)
