/*
 * Runs typed times, times behind a date and a sheet's fraction of a day through `timeText.read`,
 * expecting "HH:mm:ss".
 */
import { expect, test } from 'vitest'
import { timeText } from './text-forms'

test.each([
  ['9 30', '09:30:00'],
  ['12 5 7', '12:05:07'],
  ['9.30.15', '09:30:15'],
  ['2026/3/5 9:30', '09:30:00'],
  ['2026年3月5日 9时30分', '09:30:00'],
  [0.5, '12:00:00'],
])('%j is the time of day %s', (entered, time) => {
  expect(timeText.read(entered)).toBe(time)
})
