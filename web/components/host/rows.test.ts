// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { isLine } from '@/lib/lines'
import * as messages from '@/lib/messages'
import type { BodyRow, FormHost } from './host'
import type { GridHandle } from './registries'
import { beginRows, giveUpEmptied } from './record/changes'
import { keepCopiesInPlace } from './record/sort-numbers'
import { rows } from './rows'
import { fakeHost } from './testing'

// Message functions become mocks, so that a test can check whether `alertBox` was called.
vi.mock('@/lib/messages')

const grid: TableDescriptor = {
  name: 'grid',
  datasource: 'lines',
  cols: [{ field: 'qty' }, { field: 'memo' }],
}
/**
 * Three ways for a new row to begin: `qty` has an empty default, `maker` one that must be
 * translated first, and `given` none.
 */
const items = {
  id: { field: 'id', iskey: 1 },
  qty: { field: 'qty', dbtype: '数字', value: '' },
  maker: { field: 'maker', value: '@@maker' },
  given: { field: 'given' },
  l_sortno: { field: 'l_sortno', dbtype: '数字' },
}

function formOf(lines: BodyRow[], members: Partial<FormHost> = {}) {
  // `members` come last and replace what stands here. The lines are set through the host
  // afterwards, and tests take rows from there again, because deleting knows a row by being the
  // same object and not by its content.
  const host = fakeHost([rows], {
    formlock: false,
    isapproving: false,
    ismobile: false,
    bodydeldata: {},
    gridControls: [reactive({ ...grid })],
    bodyitems: { lines: { type: 'datamodel', dscode: '', items } },
    transLateValue: (value) => (value === '@@maker' ? '张伟' : value),
    setReferFieldValues: vi.fn(() => Promise.resolve()),
    ...members,
  })
  host.data.lines = lines
  return host
}
/**
 * Reads the body anew at each call, since a script may have put another array in its place.
 */
const linesOf = (host: FormHost) => host.data.lines as BodyRow[]
const numbers = (host: FormHost) => linesOf(host).map((row) => row.l_sortno)
const numbered = (...all: number[]) => all.map((l_sortno) => ({ l_sortno }))

// Calls of the mocked messages would otherwise carry over into the test that expects none.
beforeEach(() => void vi.clearAllMocks())

test('new rows have their defaults, and scripts see them before their references are asked for', async () => {
  const host = formOf(numbered(3))
  const added: unknown[] = []
  await host.addRow('grid', 2, -1, (fresh) => {
    for (const row of fresh) row.memo = '新'
    added.push(...fresh)
  })
  // The empty default of a number column gives undefined and not 0. An empty `sys_zolvaflag` marks
  // a row that nobody has entered yet. After 3 the new rows get 10 and 15.
  expect(linesOf(host)[2]).toMatchObject({ qty: undefined, maker: '张伟', memo: '新', sys_zolvaflag: '' })
  expect(numbers(host)).toEqual([3, 10, 15])
  // Fields that the callback wrote are passed on as entered, row by row: `memo` is among them, the
  // defaults are not.
  const entered = new Map(added.map((row) => [row, ['memo']]))
  expect(host.setReferFieldValues).toHaveBeenCalledWith(false, null, 'grid', added, entered)
})

/** What scripts do to all rows of a body. */
test.each<[string, (lines: BodyRow[]) => BodyRow[]]>([
  ['computes all lines anew', (lines) => lines],
  ['copies them', (lines) => lines.map((line) => ({ ...line }))],
  ['stores and reads them', (lines) => JSON.parse(JSON.stringify(lines)) as BodyRow[]],
])('rows that stand ready stay so when a script %s, and begin with their first entry', async (_, renew) => {
  // Changed further down, to show that a waiting row takes its default at the first entry and not
  // when it was added.
  let maker = '张伟'
  const host = formOf([], { transLateValue: (value) => (value === '@@maker' ? maker : value) })
  host.voucherinfo.bodys = ['lines']
  // While the inner callback runs, `maker` has its default and `given` can copy it. Afterwards
  // `maker` is held back until somebody enters something, but what the script wrote itself stays.
  await host.addRow('grid', 2, 0, (added) =>
    beginRows(added, (fresh) => fresh.forEach((row) => (row.given = row.maker))),
  )
  const makers = () => linesOf(host).map((row) => [row.maker, row.given, isLine(row)])
  expect(makers()).toEqual(Array(2).fill([undefined, '张伟', false]))
  // `qty` is undefined here, so this writes NaN, which must not count as an entry. Copies are new
  // objects, and JSON also turns NaN into null and drops undefined fields: a row must be known as
  // waiting through all of that.
  for (const line of linesOf(host)) line.qty = Number(line.qty) * 0.9
  host.data.lines = renew(linesOf(host))
  await nextTick()
  expect(makers()).toEqual(Array(2).fill([undefined, '张伟', false]))
  maker = '李娜'
  const [line = {}] = linesOf(host)
  // The first real entry. The line gets its default at once, with the value that holds now, while
  // `given` keeps the earlier one and the second row goes on waiting.
  line.qty = 3
  expect(makers()).toEqual([
    ['李娜', '张伟', true],
    [undefined, '张伟', false],
  ])
  // With its only entry gone the line waits again: it loses the default that came with the entry
  // and keeps what the script gave it.
  Object.assign(line, { qty: undefined })
  giveUpEmptied(items, line)
  expect(makers()[0]).toEqual([undefined, '张伟', false])
})

test('a field that is only called like the one for sorting keeps what it begins with', async () => {
  // `issort` decides which field gets the number 10. `own_sortno` only resembles it by name and
  // keeps its 'a'.
  const told = { l_sortno: { ...items.l_sortno, issort: 1 }, own_sortno: { field: 'own_sortno', value: 'a' } }
  const host = formOf(numbered(3), {
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: { ...items, ...told } } },
  })
  await host.addRow('grid')
  expect(linesOf(host)[1]).toMatchObject({ l_sortno: 10, own_sortno: 'a' })
})

test.each([260, '260'])('number columns begin with numbers, also by the default %j', async (value) => {
  const priced = { price: { field: 'price', dbtype: '数字', value } }
  const host = fakeHost([rows], {
    formlock: false,
    gridControls: [grid],
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: priced } },
    transLateValue: (text) => text,
  })
  // Read inside the callback: the text '260' must have become a number before a script first sees
  // the row, although `transLateValue` hands it back as text.
  const begun: unknown[] = []
  await host.addRow('grid', 1, -1, ([row]) => begun.push(row?.price))
  expect(begun).toEqual([260])
})

test.each([
  ['into an empty body', [], 0, [10, 10]],
  ['where there is room', [20, 25], 0, [20, 25, 21, 21]],
  ['where the next number is taken', [20, 21, 30], 0, [20, 26, 35, 21, 21]],
  ['at the end', [10, 30], 1, [10, 30, 35, 35]],
  ['among the first ones, which have one number', [10, 10], 0, [10, 15, 11, 11]],
])('on phones rows go behind the current one: %s', async (_, before, index, after) => {
  const host = formOf(numbered(...before), { ismobile: true })
  // The rows go to the end of the array, and only their number puts them behind the current one.
  // Behind 20 both get 21 if that is free. In 20, 21, 30 it is taken, so the later lines first
  // move on by five, to 26 and 35.
  await host.addRow('grid', 2, index)
  expect(numbers(host)).toEqual(after)
})

test('on phones rows that nobody has entered stay none when others come before them', async () => {
  const host = formOf(numbered(10, 15), { ismobile: true })
  // The first row gets 11, as 15 leaves room. The second finds 11 taken: 15 moves to 20, the first
  // row to 16, and it gets 11 itself. The third moves them to 25, 21 and 16. Being renumbered like
  // this is no entry, so the three rows still don't count as lines.
  for (let count = 0; count < 3; count++) await host.addRow('grid', 1, 0)
  expect(numbers(host)).toEqual([10, 25, 21, 16, 11])
  expect(linesOf(host).map(isLine)).toEqual([true, true, false, false, false])
})

test('copies stand behind the last row that was chosen, in the order of the lines', async () => {
  const host = formOf([
    { id: '1', l_sortno: 10 },
    { id: '2', l_sortno: 15, sys_zolvaflag: '', vofileid: 'its files' },
    { id: '3', l_sortno: 20 },
  ])
  // Chosen as 2, 1 but copied as 1, 2. A copy has no key and no files of its original, and the
  // copy of a waiting row waits too. The numbers 25 and 30 lie behind all others for now, although
  // the copies stand before the line with 20.
  await host.copyRow('grid', linesOf(host).slice(0, 2).reverse())
  expect(linesOf(host).map((row) => [row.id, row.l_sortno, row.sys_zolvaflag, row.vofileid])).toEqual([
    ['1', 10, undefined, undefined],
    ['2', 15, '', 'its files'],
    [null, 25, '1', undefined],
    [null, 30, '', ''],
    ['3', 20, undefined, undefined],
  ])
})

test.each<[string, (number | undefined)[], number[], (number | null | undefined)[]]>([
  ['between others, which keep their numbers', [10, 15, 20], [1], [10, 15, 16, 20]],
  ['behind all others', [5, 10], [1], [5, 10, 15]],
  ['where others have to move on', [5, 6, 7], [0, 1], [5, 6, 7, 8, 12]],
  ['among lines that the server will number', [undefined, undefined], [0], [undefined, null, undefined]],
])('a save leaves copies where they are: %s', async (_, before, chosen, after) => {
  const host = formOf(before.map((l_sortno) => ({ l_sortno })))
  await host.copyRow(
    'grid',
    chosen.map((place) => linesOf(host)[place] ?? {}),
  )
  // Twice, as when a refused save is tried again: the second pass must leave the numbers of the
  // first.
  for (let tries = 0; tries < 2; tries++) keepCopiesInPlace(linesOf(host), 'l_sortno')
  expect(numbers(host)).toEqual(after)
})

test('a copy stays before all others when its original has gone', async () => {
  const host = formOf(numbered(5, 10))
  await host.copyRow('grid', linesOf(host).slice(0, 1))
  host.delRow('grid', linesOf(host).slice(0, 1))
  // Nothing stands before the copy any more, so it gets 1, and 10 can stay.
  keepCopiesInPlace(linesOf(host), 'l_sortno')
  expect(numbers(host)).toEqual([1, 10])
})

test.each<[string, number[], number, (number | undefined)[]]>([
  ['its original, whose number others have too', [10, 10, 10], 1, [10, 10, 11, 15]],
  ['a new line that belongs further up', [10, 20, 11], 2, [10, 20, 11, 12]],
])('on a phone a copy stays behind %s', async (_, before, place, after) => {
  const host = formOf(numbered(...before), { ismobile: true })
  await host.copyRow('grid', linesOf(host).slice(place, place + 1))
  // On a phone the number decides what comes next, not the place in the array. In 10, 20, 11 the
  // last line is the second by number, so its copy takes 12 and 20 stays. Among three equal tens
  // the copy gets 11 and the line after it has to go on to 15.
  keepCopiesInPlace(linesOf(host), 'l_sortno', true)
  expect(numbers(host)).toEqual(after)
})

test('on a phone a copy stays behind its original when a line is added after that', async () => {
  const host = formOf(numbered(10, 20), { ismobile: true })
  await host.copyRow('grid', linesOf(host).slice(0, 1))
  await host.addRow('grid', 1, 0)
  Object.assign(linesOf(host).at(-1) ?? {}, { qty: 1, sys_zolvaflag: '1' })
  keepCopiesInPlace(linesOf(host), 'l_sortno', true)
  expect(numbers(host)).toEqual([10, 11, 25, 16])
})

test('a line entered after a save was refused stays behind the copies above it', async () => {
  const host = formOf(numbered(10, 15))
  await host.addRow('grid', 2)
  // The copies go behind the second line and so before the two waiting rows. The first of these is
  // therefore at index 4 below.
  await host.copyRow('grid', linesOf(host).slice(0, 2))
  keepCopiesInPlace(linesOf(host), 'l_sortno')
  Object.assign(linesOf(host)[4] ?? {}, { qty: 1, sys_zolvaflag: '1' })
  keepCopiesInPlace(linesOf(host), 'l_sortno')
  // Five lines are sent: two originals, two copies and the row entered in between the saves. The
  // last row is still waiting and stays out. Place and number must agree, or the lines would come
  // back in another order.
  const sent = linesOf(host).filter(isLine)
  expect(sent).toHaveLength(5)
  expect(sent).toEqual([...sent].sort((one, other) => Number(one.l_sortno) - Number(other.l_sortno)))
})

test('a number that somebody gives to a copy stays', async () => {
  const host = formOf(numbered(10, 15, 20))
  await host.copyRow('grid', linesOf(host).slice(0, 1))
  // 17 is neither taken back to 11 nor does it push the 15 behind it further: a number entered by
  // hand goes before the copy's place.
  Object.assign(linesOf(host)[1] ?? {}, { l_sortno: 17 })
  keepCopiesInPlace(linesOf(host), 'l_sortno')
  expect(numbers(host)).toEqual([10, 17, 15, 20])
})

test('deleted rows are kept for the save, and only rows that were there', () => {
  const host = formOf([{ id: '1' }, { id: '2' }, { id: '3' }])
  const onDeleted = vi.fn()
  host.delRow('grid', [linesOf(host)[1] ?? {}, { id: '3' }], onDeleted)
  expect(linesOf(host)).toEqual([{ id: '1' }, { id: '3' }])
  host.delRow('grid', [...linesOf(host)], null)
  // Rows deleted later are added behind those already kept, hence 2 before 1 and 3. A null
  // callback is allowed.
  expect([linesOf(host), host.bodydeldata]).toEqual([[], { lines: [{ id: '2' }, { id: '1' }, { id: '3' }] }])
  expect(onDeleted).toHaveBeenCalledOnce()
})

test('deleted lines are put back where they were, among those that have come and gone since', () => {
  const host = formOf(['1', '2', '3', '4'].map((id) => ({ id })))
  const onDeleted = vi.fn<(putBack?: () => void) => void>()
  host.delRow('grid', [linesOf(host)[0] ?? {}, linesOf(host)[2] ?? {}], onDeleted)
  host.delRow('grid', linesOf(host).slice(0, 1))
  linesOf(host).push({ id: '5' })
  // The callback got a function that undoes its own deletion. By now 2 has gone and 5 has come,
  // yet 1 and 3 return before 4, which they preceded. They also leave the deleted rows, or the
  // save would still remove them; 2 stays there.
  onDeleted.mock.lastCall?.[0]?.()
  expect(linesOf(host).map(({ id }) => id)).toEqual(['1', '3', '4', '5'])
  expect(host.bodydeldata).toEqual({ lines: [{ id: '2' }] })
})

test('a body may be longer than what one call takes', () => {
  // Spreading this many rows into the arguments of one call can exceed what a JavaScript engine
  // takes, so the body must be rewritten in another way.
  const host = formOf(Array.from({ length: 150_000 }, (_, place) => ({ id: String(place) })))
  host.delRow('grid', linesOf(host).slice(0, 1))
  expect([linesOf(host).length, linesOf(host)[0]?.id]).toEqual([149_999, '1'])
})

test('a pivoted grid keeps its rows itself', async () => {
  const handle = {
    pivotData: [{ id: 'a', jan: 1 }],
    commitPivot: vi.fn(() => true),
    rowNow: (row) => row,
    showAdded: vi.fn(),
  } as Partial<GridHandle> as GridHandle
  const host = formOf([{ id: '1' }], { tbrefs: { grid: handle }, gridControls: [{ ...grid, bpivot: '1' }] })
  // The new row goes behind the pivoted one at index 0 and has the same fields, all null.
  await host.addRow('grid', 1, 0)
  expect(handle.pivotData[1]).toMatchObject({ id: null, jan: null })
  // Only the pivoted rows change here: the body keeps its line, and nothing is noted as deleted
  // yet.
  host.delRow('grid', handle.pivotData.slice(0, 1))
  expect([handle.pivotData.length, linesOf(host).length, host.bodydeldata]).toEqual([1, 1, {}])

  // Without a pivoted row to take the fields from, the new row goes into the body itself.
  handle.pivotData.splice(0)
  await host.addRow('grid')
  // What the user has removed must be out of the body before it is pivoted anew.
  expect(handle.commitPivot).toHaveBeenCalledOnce()
  expect(linesOf(host).map((row) => row.id)).toEqual([undefined, '1'])
})

test.each<[string, Partial<FormHost>, string[], number]>([
  ['a locked record', {}, ['qty'], 1],
  ['one that its approver only reads', { isapproving: true, vostate: 'browse' }, ['qty'], 1],
  ['a body that the step keeps closed', { isapproving: true, vostate: 'edit' }, [], 1],
  ['a body with fields that the step opens', { isapproving: true, vostate: 'edit' }, ['qty'], 2],
])('rows of %s', async (_case, members, approveeditablecols, count) => {
  const gridControls = [{ ...grid, approveeditablecols }]
  const host = formOf([{ id: '1' }], { formlock: true, gridControls, ...members })
  // One line, plus an added one, plus a copy, minus a deleted one makes 2 where the step opens a
  // field. Where the body is closed each of the three calls must do nothing, which leaves 1.
  await host.addRow('grid', 1)
  await host.copyRow('grid', linesOf(host).slice(0, 1))
  host.delRow('grid', linesOf(host).slice(0, 1))
  expect(linesOf(host)).toHaveLength(count)
})

test('a grid that is not there is told, unless the record is locked', async () => {
  const host = formOf([], { formlock: true })
  // The lock is looked at before the grid's name, so a locked form stays silent even about a wrong
  // name.
  await host.addRow('nowhere')
  expect(messages.alertBox).not.toHaveBeenCalled()
  host.formlock = false
  await host.addRow('nowhere')
  expect(messages.alertBox).toHaveBeenCalledWith('表格名称:nowhere未发现定义，请检查该名称是否存在')
})

test('scripts hide and lock columns', () => {
  const host = formOf([])
  host.setBodyVisible('grid', ['memo'], false)
  // An empty list of fields means all columns. Hiding also sets `withheld`, which locking leaves
  // alone.
  host.setBodyReadonly('grid', [], true)
  expect(host.gridControls[0]?.cols).toEqual([
    { field: 'qty', editable: false },
    { field: 'memo', editable: false, visible: false, withheld: true },
  ])
})

test('what a script shows again is the column that the design shows of its field', () => {
  // Two columns share one field. Hiding and showing by that field must not bring up the second,
  // which the design had hidden from the start.
  const cols = [true, false].map((originvisible) => ({ field: 'memo', originvisible }))
  const host = formOf([], { gridControls: [reactive({ ...grid, cols })] })
  for (const visible of [false, true]) host.setBodyVisible('grid', ['memo'], visible)
  expect(host.gridControls[0]?.cols.map(({ visible }) => visible)).toEqual([true, false])
})
