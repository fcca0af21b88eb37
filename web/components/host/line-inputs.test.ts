// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { edits } from './edits'
import type { FormHost } from './host'
import { numbersRead } from './record/read'
import { references } from './references'
import { rules } from './rules'
import { fakeHost } from './testing'

/**
 * The title repeats the field name, and `value` is what the data model gives a new record.
 */
const head = (field: string, value = '') => ({ field, title: field, type: 'string', dbtype: 'string', value })

/** A head and lines whose fields have the same names. */
function tripForm(voucherinfo: Partial<FormHost['voucherinfo']> = {}) {
  const names = ['cno', 'ccode', 'start', 'size']
  // Each of these fields also exists in the head, but here `start` has a default of its own and
  // `size` is a number. That makes it visible when a setting of the lines leaks into the head.
  const line: ControlDescriptor[] = [
    { type: 'text', field: 'ccode' },
    { type: 'date', field: 'start', options: { defaultValue: '2020-01-01' } },
    { type: 'number', field: 'size' },
  ]
  const card = { type: 'card', databind: 1, datasource: 'Steps', cols: line }
  const host = fakeHost([edits, rules, references], {
    controls: { form: {}, list: [...names.map((field) => ({ type: 'text', field })), card] },
    voucherinfo: { voucherno: 'trip', bodys: ['steps'], autocode: true, keyfield: 'cno', ...voucherinfo },
    headitems: Object.fromEntries(
      names.map((field) => [field, head(field, field === 'start' ? 'today' : '')]),
    ),
    bodyitems: { steps: { type: 'datamodel', dscode: '', items: { size: { field: 'size' } } } },
    transLateValue: (value) => value,
    isapproving: false,
  })
  // Names the inputs that have an option switched on, in the order of `inputControls`. A field
  // would appear twice if two inputs of that name had it.
  const having = (option: string) =>
    host.inputControls.flatMap(({ field, options }) => (options?.[option] ? [field] : []))
  return { host, having }
}

test('what is set for an input of lines does nothing to the head', () => {
  const { host, having } = tripForm()
  host.beginEdit('add')
  // `start` takes "today" from its head item; 2020-01-01 would mean that the default of the line's
  // date input had reached the head.
  expect(host.data).toMatchObject({ start: 'today', size: '', ccode: '' })
  // Only the lines have a number input for `size`, so their "12" becomes 12, while the head's text
  // keeps its leading zeros.
  expect(numbersRead(host, { size: '0012', steps: [{ size: '12' }] })).toEqual({
    size: '0012',
    steps: [{ size: 12 }],
  })
  host.setHeadReadonly([], true)
  expect(having('breadonly')).toEqual(['cno', 'ccode', 'start', 'size'])
})

test.each([
  [{}, 'cno', '自动编号'],
  [{ autocode: false }, undefined, ''],
  // A server that doesn't tell the key, nor a type of records.
  [{ keyfield: undefined }, 'ccode', ''],
])('the field that numbers itself is the key: %j', (voucherinfo, locked, begun) => {
  const { host, having } = tripForm(voucherinfo as object)
  host.beginEdit('add')
  // Where nothing is locked, `cno` is looked at instead and must be empty. `size` stays empty in
  // every case, so the numbering text reaches no other field.
  expect([having('locked')[0], host.data[locked ?? 'cno'], host.data.size]).toEqual([locked, begun, ''])
})

test('a new record begins with what the data model says, also for its key and for several values', async () => {
  const { host } = tripForm({ autocode: false })
  const refer = { brefer: '1', reftype: 'place', referfield: 'code,name', retfield: 'ccode,size' }
  // These have to be in place before `beginEdit`, which fills the new record from the head items.
  Object.assign(host.headitems, {
    cno: head('cno', 'P-'),
    ccode: { ...head('ccode'), ...refer },
    size: head('size', 'any'),
    langs: { ...head('langs', '1,10'), type: 'list' },
  })
  // As a new group of boxes stands in its form.
  host.controls.list.push({ type: 'checkboxgroup', field: 'langs', options: { defaultValue: [] } })
  host.beginEdit('add')
  await host.setReferFieldValues(true)
  // Although the reference also fills `size`, its empty `ccode` must not wipe "any" here. The text
  // "1,10" becomes two values and wins over the empty default of the boxes.
  expect(host.data).toMatchObject({ cno: 'P-', size: 'any', langs: ['1', '10'] })
  // Emptied by somebody, the reference takes along what it fills.
  await host.setReferFieldValues(true, ['ccode'])
  expect(host.data.size).toBe('')
})
