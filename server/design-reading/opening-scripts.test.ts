/*
 * Checks which form ids formsOpenedBy finds in scripts, whether written outright or passed through
 * variables, tables, functions and addresses put together from pieces.
 */
import { expect, test } from 'vitest'
import { formsOpenedBy } from './opening-scripts'

// Each case is a list, as scripts are read together: openBill stands in one and gets 'order' from
// another. A variable counts only within its own script, so the second name, 'leave', adds
// nothing.
test.each<[what: string, scripts: string[], forms: string[]]>([
  ['a name', ["this.form.showDialog({ id: 'window', name: 'order', title: 'leave' })"], ['order']],
  [
    'one of several',
    ["openDrawer({ name: row.kind === 'a' ? 'order' : row.b && 'leave' })"],
    ['order', 'leave'],
  ],
  [
    'a variable, and not by one of another script',
    ["const name = 'order'\nshowDialog({ name })", "const name = 'leave'\nthis.loadListData(name)"],
    ['order'],
  ],
  [
    'a table',
    ["const forms = { a: 'order', b: 'leave' }\nshowDialog({ name: forms[row.kind] })"],
    ['order', 'leave'],
  ],
  [
    'what another script gives a function',
    [
      'function openBill(key, name) { showDialog({ name, formpara: { key } }) }',
      "openBill(row.keyid, 'order')",
    ],
    ['order'],
  ],
  [
    'what a function finds out',
    [
      "this.formOf = (row) => { if (row.a) return 'order'; return formOf(row.b) }",
      'showDialog({ name: this.formOf(row) })',
    ],
    ['order'],
  ],
  ['an address', ["const id = 'order'; open('#/show?formid=' + id + '&key=' + row.keyid)"], ['order']],
  ['an address in one piece', ["const id = 'order'; open(`#/show?a=1&formid=${id}`)"], ['order']],
  ['nothing that only a run can tell', ["this.loadListData('leave'); showDialog({ name: row.cformid })"], []],
])('scripts open forms by %s', (_, scripts, forms) => {
  // Compares the ids in the order they are found, so a form found twice would fail the case.
  expect(formsOpenedBy(scripts).map(({ id }) => id)).toEqual(forms)
})
