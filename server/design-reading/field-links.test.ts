/*
 * Feeds small designs to fieldLinks and asks followingFields, or writtenAnytime, what the links it
 * returns lead to. Fields of the head stand under their plain name, those of a grid or a row card
 * under the data set in small letters, as in lines.price, and a star stands for a field whose name
 * the script does not pin down. The last two tests give it broken designs and very long texts,
 * which must neither throw nor take long.
 */
import { expect, test } from 'vitest'
import { walkControls, type ControlDescriptor } from '../../common/design'
import { followingFields, isAmong, writtenAnytime } from '../../common/following-fields'
import { fieldLinks } from './field-links'

/**
 * A grid column carries its retfield two levels down, whereas the reference inputs of the head and
 * of a card below have it directly in options.
 */
const refer = (retfield: unknown) => ({ edittype: 'refer', options: { options: { retfield } } })

function linksOf(grid: ControlDescriptor, settings?: unknown, ...inputs: ControlDescriptor[]) {
  const cols = [{ field: 'goods' }, { field: 'quantity' }, { field: 'price' }, { field: 'amount' }]
  // The grid is spread last, so a case that gives cols replaces all four default columns. The data
  // set is in capitals while the cases expect lines.price, so they also rest on the name being put
  // in small letters.
  const lines = { type: 'table', name: 'grid', datasource: 'LINES', cols, ...grid }
  const card = { type: 'card', items: [...inputs, lines] }
  return fieldLinks([...walkControls([card])], settings)
}

const amountOf = "row.amount = row.quantity * row.price; this.form.data['total'] += 1"

// The links are worked out while this table is built, so an exception in fieldLinks stops the
// whole file from loading instead of failing one case.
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
    'a row of another grid and the head, where the script does not say whose field it is',
    linksOf({}, { headChange: 'for (const line of this.data.lines) line.price = value' }),
    'rate',
    ['price', 'lines.price'],
  ],
  [
    'what a script reads into names of its own, or asks for, is not written',
    linksOf({}, { headChange: 'const { a, b } = data\nconst c = ask({ a, d: b })\ndata.e = c' }),
    'rate',
    ['e'],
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
    'what a watch of the whole record writes',
    linksOf({}, { watchs: [{ field: 'data', deep: 1, code: 'this.data.total = 1' }] }),
    'lines.price',
    ['total'],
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
  [
    'what stands behind a quote that ends no text',
    linksOf(
      {},
      {
        headChange: `const a = b.replace(/'/, ""); data.e = 1 // data.f = 2\ndata.g = 'it\\'s' /* data.h = 1 */`,
      },
    ),
    'x',
    ['e', 'g'],
  ],
])('%s', (_, links, changed, following) => {
  // Links are followed from one to the next. In the first case goods fills price, price sets off
  // amount and amount sets off tax, while other names only quantity as its trigger and stays out.
  expect([...followingFields(links, [changed])].sort()).toEqual([...following].sort())
})

test.each([
  'const head = this.form.data; head.total = 1',
  'const { data } = this.form\ndata["total"] += 1',
  'Object.assign(this.form.data, { note: 1, total: row.amount })',
  "this.$set(this.form.data, 'total', 1)",
  'this.form.recalc()',
  'sumUp.call(this.form); this.sumUp(row)',
  "if (field !== 'quantity') return\nthis.form.recalc()",
  "switch (field) {\n case 'quantity': this.form.recalc() }",
])('a grid changes the total by "%s"', (valuechanged) => {
  // The function that writes the total stands in a script of the form, so a grid script that calls
  // it must be followed there. The case with sumUp takes two steps: the public function, then
  // recalc.
  const aftervoucherinit = 'this.recalc = () => { this.data.total = 1 }'
  const functions = [{ cfunname: 'sumUp', cbody: 'this.recalc?.()' }]
  const links = fieldLinks(
    [{ type: 'table', datasource: 'lines', valuechanged }],
    { aftervoucherinit },
    functions,
  )
  expect([...followingFields(links, ['lines.quantity'])]).toContain('total')
  // The scripts that mention field ask for quantity, so a change of memo must bring nothing. For
  // the others the list is left open.
  expect([...followingFields(links, ['lines.memo'])]).toEqual(
    valuechanged.includes('field') ? [] : expect.anything(),
  )
})

// A star is expected where the name is only known at run time, as with rate${i} or a list that is
// pushed to. Where a loop runs over a fixed list, the names themselves are expected. The last case
// has a brace too many, does not parse and so writes nothing.
test.each<[headChange: string, following: string[]]>([
  ["for (const name of ['a', 'b']) this.data[name] = 1", ['a', 'b']],
  ["const all = ['a']; all.push('b'); all.forEach((name) => { this.data[name] = 1 })", ['*']],
  ['for (const [name, value] of Object.entries({ a: data.x, b: 2 })) data[name] = value', ['a', 'b']],
  ["const { one, two = 'b' } = { one: 'a' }; [data[one], data[two]] = [1, 2]", ['*']],
  ["put(`a`); put('b'); function put(name, row = data) { row[name] = 1 }", ['a', 'b']],
  ["const all = ['a', 'b']; for (const name of all) data[name] = 1", ['a', 'b']],
  ["if (x) { const name = 'a' } data[name] = 1", ['*']],
  ["const a = {}; for (const line of lines) a[line.goods] = 1; ['a', 'b'].map((b) => data[b]++)", ['a', 'b']],
  ["this.fill(this.data, 'a')", ['a']],
  ['for (let i = 1; i < 4; i++) data[`rate${i}`] = i', ['*']],
  ['Object.assign(data, await this.ask())', ['*']],
  ["if (field.startsWith('x')) data.a = 1", ['a']],
  ["if (field && field === 'rate') data.a = 1", []],
  ["if (field !== 'a') data.a = 1", ['a']],
  ["if (!['a', 'b'].includes(field) && value) data.a = 1", ['a']],
  ["if (field === 'memo') return\ndata.a = 1", ['a']],
  ["if (!value || field !== 'rate') { return }\ndata.a = 1", []],
  ["switch (field) { case 'rate': data.a = 1; break; default: data.b = 1 }", ['b']],
  ["if (field === 'rate') data.a = 1; else if (field === 'tax') data.b = 1\ndata.c = 1", ['c']],
  ["field === 'rate' && (data.a = 1); data.b = field === 'tax' ? data.c++ : 1", ['b']],
  ['data.a = 1; }', []],
])('the head changes by "%s"', (headChange, following) => {
  const aftervoucherinit = 'this.fill = (row, name) => { row[name] = 1 }'
  const links = fieldLinks([], { headChange, aftervoucherinit })
  // No script compares field with x for equality, so writes behind field === 'rate' drop out,
  // while those behind field !== 'a' or after an early return for memo remain.
  expect([...followingFields(links, ['x'])].sort()).toEqual(following.sort())
})

test('what follows from any field of the head follows from a script that may write it', () => {
  const watchs = [{ field: 'data.rate', code: 'this.data.a = 1' }]
  const lines = { type: 'table', datasource: 'lines', valuechanged: 'this.form.data.b = 1' }
  const links = fieldLinks([lines], { headChange: "if (field === 'x') data[`rate${value}`] = 1", watchs })
  const following = followingFields(links, ['x'])
  // Unsorted, because the order counts here: first the star that the head script writes, then a,
  // since the star may be the rate that is watched. The grid script's b is missing, as a star of
  // the head reaches no rows.
  expect([...following]).toEqual(['*', 'a'])
  expect(['rate', 'lines.rate'].filter((path) => isAmong(following, path))).toEqual(['rate'])
})

test('a card edits rows as a grid does', () => {
  const name = { type: 'refer', field: 'goods', options: { retfield: 'goods,price' } }
  const cardValueChanged = 'row.amount = row.price'
  // The input lies two levels deep in cols, and only the data set of the card around it makes its
  // field lines.goods rather than goods.
  const card = { type: 'card', databind: 1, datasource: 'LINES', cols: [{ cols: [name] }], cardValueChanged }
  const links = fieldLinks([...walkControls([card])])
  expect(followingFields(links, ['lines.goods'])).toEqual(new Set(['lines.price', 'lines.amount']))
  // A plain goods would be a field of the head, and nothing here hangs on that.
  expect([...followingFields(links, ['goods'])]).toEqual([])
})

test('scripts of every edit and save may write without a change, those of other buttons may not', () => {
  const writing = (field: string) => `this.form.data.${field} = 1`
  const links = linksOf(
    {},
    { aftervoucherload: writing('a'), watchs: [{ field: 'vostate', code: writing('b') }] },
    { type: 'button', name: 'button_save', clickevent: writing('c') },
    { type: 'button', name: 'button_zero', clickevent: writing('d') },
  )
  // The load script has no trigger, and neither has the watch, as vostate lies outside data. The
  // save button is known by its name. The script of button_zero runs only when somebody presses
  // it, so d stays out.
  expect([...writtenAnytime(links)].sort()).toEqual(['a', 'b', 'c'])
})

test('no stored design stops the reading', () => {
  // The closing braces match nothing, so this cannot be parsed. The sixty backslashes pair up and
  // leave the quote after them to end the text.
  const script = `}} data.x = '${'\\'.repeat(60)}`
  const grid = {
    type: 'table',
    datasource: 3,
    cols: [null, 1, { field: 2, formula: {} }],
    valuechanged: {},
    afterrefer: script,
  }
  // The first two settings are no records and count as empty ones. The third reaches the watches
  // and the head script with entries of the wrong kind.
  for (const settings of [null, 'x', { watchs: [null, { field: 1 }], headChange: script }])
    expect(() => fieldLinks([grid as never], settings)).not.toThrow()
})

test('the longest scripts are read at once', () => {
  const begun = performance.now()
  for (const text of ["'a\\", '/*', '`"'])
    fieldLinks([{ type: 'input', field: 'x', change: text.repeat(100_000) } as never])
  // The limit covers all three texts together, 800,000 characters in total, so reading time that
  // grows with the square of the length would overrun it.
  expect(performance.now() - begun).toBeLessThan(2000)
})
