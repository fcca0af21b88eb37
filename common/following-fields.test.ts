/*
 * Checks which fields are found to change by themselves after others do. Each case describes a
 * small form, has fieldLinks read links from its references, formulas and scripts, and lets
 * followingFields walk them from one changed field. Separate tests cover what is written when a
 * record is shown, and designs too broken to make sense of.
 */
import { expect, test } from 'vitest'
import { walkControls, type ControlDescriptor } from './design'
import { fieldLinks, followingFields, writtenOnLoad } from './following-fields'

/**
 * A column holds the reference's settings one level deeper than the head input in the cases below,
 * where retfield stands directly in options.
 */
const refer = (retfield: unknown) => ({ edittype: 'refer', options: { options: { retfield } } })

/**
 * The given grid is spread last, so a case that brings its own cols replaces the four default
 * columns instead of adding to them. The head inputs stand before the grid in the same card.
 */
function linksOf(grid: ControlDescriptor, settings?: unknown, ...inputs: ControlDescriptor[]) {
  const cols = [{ field: 'goods' }, { field: 'quantity' }, { field: 'price' }, { field: 'amount' }]
  const lines = { type: 'table', name: 'grid', datasource: 'LINES', cols, ...grid }
  const card = { type: 'card', items: [...inputs, lines] }
  return fieldLinks([...walkControls([card])], settings)
}

/**
 * Writes a field of the row by plain assignment and one of the head by a compound assignment with
 * a quoted key, so both spellings must be recognised.
 */
const amountOf = "row.amount = row.quantity * row.price; this.form.data['total'] += 1"

// In the first case goods fills price, price computes amount, and amount computes tax. The column
// "other" stays out although its formula names price, because its trigger fields narrow it to
// quantity. A changed field is never among its own followers: customer is also in its own
// retfield, yet only name and city are expected.
test.each<[what: string, links: ReturnType<typeof linksOf>, changed: string, following: string[]]>([
  [
    'what a reference fills, and what formulas make of that',
    linksOf({
      cols: [
        { field: 'goods', ...refer('goods, price') },
        { field: 'amount', formula: '{quantity}*{price}' },
        { field: 'tax', formula: '{amount}*0.13', formulafields: ['amount'] },
        { field: 'other', formula: '{quantity}*{price}', formulafields: 'quantity' },
      ],
    }),
    'lines.goods',
    ['lines.price', 'lines.amount', 'lines.tax'],
  ],
  [
    'the target of a formula',
    linksOf({ cols: [{ field: 'quantity', formula: '{quantity}*2', targetfield: 'double' }] }),
    'lines.quantity',
    ['lines.double'],
  ],
  [
    'what the script of a grid writes',
    linksOf({ valuechanged: amountOf }),
    'lines.goods',
    ['lines.amount', 'total'],
  ],
  [
    'nothing where the script asks for other fields',
    linksOf({ valuechanged: `if (["quantity", 'price'].includes(field) && value) {\n${amountOf}\n}` }),
    'lines.goods',
    [],
  ],
  [
    'only what such a question is about',
    linksOf({
      valuechanged: `// if (field === 'price')
        if (field === 'price' || field === 'amount') row.price = Math.round(row.price)
        if (field === 'price') { row.memo = 'x' } else { row.quantity ||= 1 }
        if (row.a === 1) row.b = 2`,
    }),
    'lines.goods',
    ['lines.quantity', 'lines.b'],
  ],
  [
    'lines and head fields that follow from the head',
    linksOf(
      {},
      {
        headChange: 'for (const line of this.data.lines) line.price = value\nconst a = { b: 1 }\ndata.c = a',
      },
    ),
    'rate',
    ['lines.price', 'c'],
  ],
  [
    'a total that watches the lines, and what hangs on it',
    linksOf(
      {},
      { watchs: [{ field: 'vostate,data.lines', deep: 1, code: 'this.data.total = 1' }] },
      {
        type: 'number',
        field: 'total',
        txtbtnclickevent: 'this.formdata.words = 1',
      },
    ),
    'lines.price',
    ['total', 'words'],
  ],
  [
    'what a reference of the head and its script bring',
    linksOf({}, undefined, {
      type: 'refer',
      field: 'customer',
      options: { retfield: ['customer', 'name'] },
      afterrefer: "this.form.data.city = 'x' // this.form.data.not = 1",
    }),
    'customer',
    ['name', 'city'],
  ],
  [
    'nothing in a comparison or a text',
    linksOf({}, { headChange: "a.b == 1; c.d => 1; 'data.e = 1'" }),
    'x',
    [],
  ],
])('%s', (_, links, changed, following) => {
  // Sorted on both sides, since the set holds the fields in the order they were reached, which is
  // not what is being tested.
  expect([...followingFields(links, [changed])].sort()).toEqual([...following].sort())
})

test('what the form writes whenever it shows a record is known', () => {
  expect([...writtenOnLoad(linksOf({}, { aftervoucherload: 'this.data.age = 3' }))]).toEqual(['age'])
})

test('no stored design stops the reading', () => {
  // Braces that close nothing, then a text that never ends and holds sixty backslashes: a pattern
  // that could split such a run in several ways would backtrack for a very long time.
  const script = `}} data.x = '${'\\'.repeat(60)}`
  const grid = {
    datasource: 3,
    cols: [null, 1, { field: 2, formula: {} }],
    valuechanged: {},
    afterrefer: script,
  }
  for (const settings of [null, 'x', { watchs: [null, { field: 1 }], headChange: script }])
    expect(() => fieldLinks([grid as never], settings)).not.toThrow()
})
