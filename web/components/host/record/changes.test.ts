/*
 * Pins down which rows of a body are sent on saving. countUnchanged or beginRows fixes the start
 * of a row, the test then writes into it, and changedRows and goneRows compare the outcome with
 * that start and with the rows held before. giveUpEmptied is tried on new lines whose entries were
 * taken back.
 */
import { reactive } from 'vue'
import { expect, test } from 'vitest'
import type { BodyRow } from '../host'
import { isLine } from '@/lib/lines'
import { beginRows, changedRows, goneRows, countUnchanged, giveUpEmptied } from './changes'
import { beginEntry } from './written'

const items = { id: { field: 'id', iskey: 1 }, qty: { field: 'qty' }, line_sortno: { field: 'line_sortno' } }
const isChanged = (row: BodyRow) => changedRows(items, [row], []).length > 0
const ids = (rows: BodyRow[]) => rows.map(({ id }) => id)

// The null matters: JSON leaves out an undefined value, so the stored 5 would not be overwritten.
test('a cell that a script has taken out of its row is sent as an emptied one', () => {
  const row: BodyRow = { id: '1', qty: 5, line_sortno: 5 }
  countUnchanged([row])
  delete row.qty
  expect(changedRows(items, [row], []).map(({ sent }) => sent.qty)).toEqual([null])
})

// The row has no qty from the start, so a comparison alone finds nothing to send. Its id in the
// last argument marks it as one that a save may have reached, and qty goes out as null.
test('a cell that only an unanswered save has filled is emptied with its line', () => {
  const row: BodyRow = { id: '1' }
  countUnchanged([row])
  expect(changedRows(items, [row], [], ['1']).map(({ sent }) => sent)).toMatchObject([{ id: '1', qty: null }])
})

test('rows count as changed when they differ from their start, whoever has written into them', () => {
  const stored: BodyRow[] = reactive(['1', '2', '3', '4'].map((id) => ({ id, qty: 5 })))
  const blank: BodyRow = { qty: null, line_sortno: 10, sys_zolvaflag: '' }
  countUnchanged([...stored, blank])
  const before = [...stored]
  const [first, second, third] = stored as [BodyRow, BodyRow, BodyRow]
  // The text '5' equals the stored 5, so this row stays out of the expected list, while the 0
  // below counts as a change.
  first.qty = '5'
  second.qty = 0
  third.sys_zolvaflag = '1'
  // Plain copies carry the same values but are other objects, so the second round shows that
  // stored rows are matched by id.
  const copies = stored.map((row) => ({ ...row }))
  const added: BodyRow[] = [{ line_sortno: 15 }, { qty: 7, line_sortno: 20 }, { ...first }]

  for (const rows of [stored, copies]) {
    const changed = changedRows(items, [...rows.slice(0, 3), blank, ...added], before)
    // Places count through the whole list: 0 to 2 are stored rows, 3 is the blank one and 4 to 6
    // are the added ones. Place 4 has only its line_sortno and is not sent.
    expect(changed.map(({ place, sent }) => [place, sent.id, sent.qty, sent.sys_zolvaflag])).toEqual([
      [1, '2', 0, '1'],
      [2, '3', 5, '1'],
      [5, undefined, 7, '1'],
      // A second copy of a stored row is a new one.
      [6, null, '5', '1'],
    ])
    expect(ids(goneRows(items, rows.slice(0, 3), before))).toEqual(['4'])
  }
  // A row nested under "below" still counts as present, so only 3 and 4 are gone.
  expect(ids(goneRows(items, [{ id: '1', below: [{ id: '2' }] }], before, 'below'))).toEqual(['3', '4'])
  expect([first, second, blank].map(isChanged)).toEqual([false, true, false])
})

// A sum of 0 that nobody entered doesn't keep a line, but a typed 0 or a sum of 5 does. A line
// that is given up is no longer a line and sends nothing.
test.each<[string, BodyRow, string[], boolean]>([
  ['emptied again, with a sum of nothing', { qty: undefined, sum: 0 }, ['qty'], false],
  ['with a 0 that somebody has typed', { qty: 0, sum: 0 }, ['qty'], true],
  ['with something else left', { qty: undefined, sum: 5 }, ['qty'], true],
])('a new line %s', (_, values, entered, isLeft) => {
  const own = { ...items, sum: { field: 'sum' } }
  const row: BodyRow = { id: '', line_sortno: 10, sys_zolvaflag: '' }
  countUnchanged([row])
  beginEntry(row).wrote(entered)
  Object.assign(row, values, { sys_zolvaflag: '1' })
  giveUpEmptied(own, row)
  expect([isLine(row), changedRows(own, [row], []).length]).toEqual([isLeft, Number(isLeft)])
})

// Nothing differs from the counted start here, yet the line must still be sent, since it held a
// qty of 5 before anything was entered.
test('a line of a draft stays one when what was added to it is taken out again', () => {
  const row: BodyRow = { id: '', qty: 5, sys_zolvaflag: '1' }
  countUnchanged([row])
  giveUpEmptied(items, row)
  expect(changedRows(items, [row], [])).toHaveLength(1)
})

test('a new row starts with what its own script puts there, and not with what the user enters meanwhile', async () => {
  const [first, second] = [reactive<BodyRow>({ qty: 1 }), reactive<BodyRow>({ qty: 1 })]
  countUnchanged([first, second])
  const script = async (rows: BodyRow[]) => {
    for (const row of rows) row.qty = 2
    // The pause lets the user's 3 land between the two writes of the script.
    await null
    for (const row of rows) row.line_sortno = 5
  }
  const done = beginRows([first, second], script)
  second.qty = 3
  await done
  // The script's 2 and 5 became part of the start of both rows; only the 3 in the second differs
  // from it.
  expect([first, second].map(isChanged)).toEqual([false, true])
})
