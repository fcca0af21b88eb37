// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { buttons } from './buttons'
import type { FormHost } from './host'
import { fakeHost } from './testing'

/**
 * The order counts: `locked` lists buttons as they stand on the form, so the expected texts follow
 * it.
 */
const all = 'add edit giveup del save commit uncommit very unvery'.split(' ')

/**
 * Adds two custom buttons to the nine standard ones. These answer to their own names alone, so the
 * lock on copying still reaches `button_copy`, while `mine` changes only by a designer's row.
 */
function formOf(data: object, members: Partial<FormHost> = {}) {
  const buttonControls = [
    ...all.map((btnfun) => ({ type: 'button', name: `button_${btnfun}`, btnfun })),
    { type: 'button', name: 'mine', btnfun: 'custom' },
    { type: 'button', name: 'button_copy', btnfun: 'custom' },
  ]
  const host = fakeHost([buttons], { buttonControls, isapproving: false, ...members })
  Object.assign(host.data, data)
  return host
}

const locked = (host: FormHost) =>
  host.buttonControls
    .filter(({ disabled }) => disabled)
    .map(({ name }) => name?.replace('button_', ''))
    .join(' ')

/**
 * `cversion` counts by being there, even as null, and brings in the steps of the flow. With an
 * empty `cvery` the record can be audited but isn't yet.
 */
const flow = { keyid: '1', cversion: null, cvery: '' }
const approving = { isapproving: true }
/**
 * A `voucherno` without a `keyid` is what locks copying.
 */
const ofOrders = { voucherinfo: { voucherno: 'order', bodys: [], autocode: false } }

// For 'submitted', browsing locks every standard button but `add`, the `keyid` frees `edit` and
// `del`, and the flow locks these two again and frees `uncommit`. `very` stays locked from the
// first step.
test.each<[string, object, Partial<FormHost>, string]>([
  ['no record', {}, ofOrders, 'edit giveup del save commit uncommit very unvery copy'],
  ['a page of lists', {}, {}, 'edit giveup del save commit uncommit very unvery'],
  ['a record without flow', { keyid: '1' }, {}, 'giveup save commit uncommit very unvery'],
  ['not submitted', { ...flow, cstate: '' }, {}, 'giveup save uncommit unvery'],
  ['submitted', { ...flow, cstate: '提交' }, {}, 'edit giveup del save commit very unvery'],
  [
    'submitted by somebody else',
    { ...flow, cstate: '提交' },
    { approveset: { bwithdraw: '0' } },
    'edit giveup del save commit uncommit very unvery',
  ],
  ['passed', { ...flow, cstate: '通过' }, {}, 'edit giveup del save commit uncommit very unvery'],
  [
    'being approved',
    { ...flow, cstate: '审批中' },
    approving,
    'add edit giveup del save commit uncommit very unvery',
  ],
  ['audited', { ...flow, cvery: '张伟' }, {}, 'edit giveup del save uncommit very'],
  ['being edited', { ...flow, cvery: '' }, { vostate: 'edit', formlock: false }, ''],
])('locked buttons: %s', (_, data, members, expected) => {
  const host = formOf(data, members)
  host.setButtonStatus()
  expect(locked(host)).toBe(expected)
})

test('the designer decides first, the rights last', () => {
  const host = formOf(
    { keyid: '1' },
    {
      vostate: 'edit',
      formlock: false,
      btnstatus: [
        { target: 'button_save', targetfun: 'save', mine: '1' },
        { target: 'Button_Edit', targetfun: 'edit', button_add: '1', button_edit: '1', button_save: '0' },
      ],
      btnauthdata: [
        { cbtnid: 'button_giveup', bauth: '0' },
        { cbtnid: 'button_save', bauth: '1' },
      ],
    },
  )
  // One host serves all rounds, as each call sets every button anew. `edit` and `button_edit` both
  // find the row of `Button_Edit`, whatever its case; without a name, the current `button_save`
  // picks the other row.
  for (const [name, expected] of [
    ['edit', 'add edit giveup'],
    ['button_edit', 'add edit giveup'],
    [undefined, 'giveup mine'],
  ] as const) {
    host.setButtonStatus(name)
    expect(locked(host)).toBe(expected)
  }
})

test('a button does what it is for when it has no script', async () => {
  const done: unknown[] = []
  const host = formOf(
    {},
    {
      addVoucher: async (name) => Boolean(done.push(['add', name])),
      commitVoucher: async (submit) => void done.push(['commit', submit]),
    },
  )
  // `custom` and undefined have no command and pass without a call or an error.
  for (const kind of ['add', 'uncommit', 'custom', undefined]) await host.runButtonFunction(kind)
  expect(done).toEqual([
    ['add', undefined],
    ['commit', false],
  ])
})
