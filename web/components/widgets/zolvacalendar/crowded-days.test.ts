/*
 * Checks which events crowdOf draws and how many it counts as left over, with December 2026 as the
 * visible month.
 */
import { expect, test } from 'vitest'
import { crowdOf } from './crowded-days'

const day = (date: number, hour = 0) => new Date(2026, 11, date, hour)
const month = { start: day(1), end: new Date(2027, 0, 1) }
const meeting = (date: number, hour: number) => ({
  start: day(date, hour),
  end: day(date, hour + 1),
  allDay: false,
})
const trip = { start: day(3), end: day(6), allDay: true }

test('a day draws its first events, and counts the others', () => {
  // The trip starts first and takes one of two places on the 3rd to 5th, leaving room for index 2
  // on the 4th and index 4 on the 5th.
  const events = [meeting(4, 10), meeting(4, 9), meeting(4, 8), trip, meeting(5, 8), meeting(5, 9)]
  const { drawn, left } = crowdOf(events, month, 2)
  expect([...drawn].sort()).toEqual([2, 3, 4])
  expect(left).toEqual(
    new Map([
      [+day(4), 2],
      [+day(5), 1],
    ]),
  )

  const opened = crowdOf(events, month, 2, +day(4))
  expect([...opened.drawn].sort()).toEqual([0, 1, 2, 3, 4])
  expect(opened.left.has(+day(4))).toBe(false)
})

test('what goes on for years counts on the days that are shown', () => {
  const endless = { start: new Date(1900, 0, 1), end: new Date(2900, 0, 1), allDay: true }
  const { left } = crowdOf([endless, endless], month, 1)
  // Cut to the month, the second event finds the single place taken on all 31 days.
  expect(left.size).toBe(31)
})
