/*
 * Checks the date helpers against a clock held at 7 March 2024, 10:00 local time. Expected moments
 * are built with the local `Date` constructor, whose months count from 0.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as dates from './dates'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 2, 7, 10, 0) }))
afterEach(() => void vi.useRealTimers())

// `getDateTime1` drops the time for 00:30 too, because it looks at the hour first and finds 0.
test.each([
  ['getDate', '2024/03/05 08:07:09', '2024/03/05'],
  ['getDate', 0, ''],
  ['getDate', 'soon', 'Invalid Date'],
  ['getDateTime', new Date(2024, 2, 5, 20, 7, 9), '2024/03/05 20:07:09'],
  ['get_Date', '2024-03-05', '2024-03-05'],
  ['get_DateTime', '2024/03/05 00:00:00', '2024-03-05'],
  ['get_DateTime', '2024-03-05', '2024-03-05'],
  ['get_DateTime', '2024/03/05 00:00:01', '2024-03-05 00:00:01'],
  ['getDateTime1', '2024/03/05 00:30', '03-05'],
  ['getDateTime1', '2024/03/05 08:00', '03-05 08'],
  ['getDateTime1', '2024/03/05 08:07', '03-05 08:07'],
  ['getTime', '2024/03/05 08:07:09', '08:07:09'],
  ['getTime', '', ''],
  ['getTime1', '2024/03/05 08:07:09', '08:07'],
] as const)('%s of %s is "%s"', (format, value, text) => {
  expect(dates[format](value)).toBe(text)
})

// A missing day counts as 0, the day before the first: "2024-03" becomes 29 February 2024 and
// "2024" becomes 31 December 2023. The constructor takes the year 99 as 1999.
test.each([
  ['2024/3/5 8:07', new Date(2024, 2, 5, 8, 7)],
  ['2024-03-05 08:07:09.123', new Date(2024, 2, 5, 8, 7, 9)],
  ['2024-03', new Date(2024, 2, 0)],
  ['2024', new Date(2024, 0, 0)],
  ['99-1-1', new Date(1999, 0, 1)],
])('the text %s is read as local time', (text, date) => {
  expect(dates.stringToTime(text)).toBe(date.getTime())
})

test('a time of day takes a pattern too', () => {
  expect(dates.formatDate('08:30:00', 'HH:mm')).toBe('08:30')
})

test('dates are subtracted and moved', () => {
  expect(dates.dateDiff('2024/03/05', '2024/03/04')).toBe(1)
  expect(dates.dateDiff('2024/03/05', '2024/03/04', 'h')).toBe(24)
  expect(dates.dateDiff(new Date(2024, 2, 5, 12), new Date(2024, 2, 5).getTime(), 'd')).toBe(0.5)
  expect(dates.dateAdd(-1, 'd', '2024/03/01 08:00:00')).toBe('2024/02/29 08:00:00')
  // February 2024 has no 31st, so the library stops at its last day.
  expect(dates.dateAdd(1, 'M', '2024/01/31')).toBe('2024/02/29 00:00:00')

  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // Without a date the call is logged and still counts from the held clock.
  expect(dates.dateAdd(1, 'd')).toBe('2024/03/08 10:00:00')
  expect(log).toHaveBeenCalledWith('参数不合法，函数:dateAdd')
})
