/*
 * Runs adding, copying and deleting in turn on one reactive list, so each expectation builds on
 * the rows that the step before left behind.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import type { Widget } from '@/components/widgets/widget'
import { dataSetRows } from './data-set-rows'

const names = (rows: unknown) => (rows as { name: unknown }[]).map(({ name }) => name)

test('rows of a data set come, are copied and go where the table shows them', async () => {
  const config = { cols: [{ field: 'name' }, { coltype: 'index' }] }
  const rows = reactive<Record<string, unknown>[]>([{ name: 'a' }, { name: 'b' }])
  const { addRow, copyRow, delRow } = dataSetRows({ config, rows } as unknown as Widget)

  // An index of -1 adds at the end, and the callback gets the rows as they stand in the list.
  await addRow('t', 2, -1, (added) => {
    added.forEach((row, index) => (row.name = `new ${index}`))
  })
  expect(names(rows)).toEqual(['a', 'b', 'new 0', 'new 1'])

  await copyRow('t', rows.slice(1, 2))
  expect(names(rows)).toEqual(['a', 'b', 'b', 'new 0', 'new 1'])
  expect(rows[1]?.sys_zolvaguid).not.toBe(rows[2]?.sys_zolvaguid)

  let isDone = false
  // Places 0 and 3 go, and the callback has run when `delRow` returns.
  delRow(
    't',
    rows.filter((_, place) => place % 3 === 0),
    () => (isDone = true),
  )
  expect(names(rows)).toEqual(['b', 'b', 'new 1'])
  expect(isDone).toBe(true)
})
