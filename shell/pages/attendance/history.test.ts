// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { byDay } from './history'

test('check-ins by day, the oldest first, with their photos', () => {
  const row = (id: string, ddate: string) => ({ id, ddate, caddr: '', cmsg: '' })
  const rows = [
    row('3', '2026-03-06 08:00:00'),
    row('1', '2026-03-05 08:00:00'),
    row('2', '2026-03-05 07:00:00'),
  ]
  // "broken" has no ":" and is left out. Owners are compared whole, so the photo of "12" doesn't
  // end up with "1".
  const days = byDay(rows, ['1:a.jpg', '12:b.jpg', 'broken', '1:c.jpg'])
  // Days are sorted, but the checks within one keep the order of the rows: "1" at 08:00 stays
  // before "2" at 07:00.
  expect(days.map(({ date, checks }) => [date, ...checks.map(({ id }) => id)])).toEqual([
    ['2026/03/05', '1', '2'],
    ['2026/03/06', '3'],
  ])
  expect(days[0]?.checks[0]?.photos).toEqual(
    ['a.jpg', 'c.jpg'].map((name) => `sysplat/dataget/files/${name}`),
  )
})
