/*
 * Checks readDate and readTime against tables of typed texts and what they give, undefined where a
 * text is refused. The clock stands still because a date typed without its year takes the current
 * one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readDate, readTime } from './read-date'

// Months count from 0, so this is 1 June 2024.
beforeAll(() => void vi.useFakeTimers({ now: new Date(2024, 5, 1) }))
afterAll(() => void vi.useRealTimers())

test.each([
  ['2024-3-5', 'yyyy/MM/dd', new Date(2024, 2, 5)],
  ['20240305', 'yyyy/MM/dd', new Date(2024, 2, 5)],
  ['3/5', 'yyyy/MM/dd', new Date(2024, 2, 5)],
  ['5.3.2024', 'dd.MM.yyyy', new Date(2024, 2, 5)],
  ['2024年3月', 'yyyy/MM', new Date(2024, 2, 1)],
  ['20240305080709', 'yyyy/MM/dd HH:mm:ss', new Date(2024, 2, 5, 8, 7, 9)],
  ['2024 第 11 周', 'yyyy 第 WW 周', new Date(2024, 2, 11)],
  ['1', 'WW', new Date(2024, 0, 1)],
  ['2024 53', 'yyyy 第 WW 周', undefined],
  ['2024/02/30', 'yyyy/MM/dd', undefined],
  ['20244/3/5', 'yyyy/MM/dd', undefined],
  ['202/3/5', 'yyyy/MM/dd', undefined],
  ['soon', 'yyyy/MM/dd', undefined],
])('%s typed as %s', (text, pattern, expected) => {
  expect(readDate(text, pattern)).toEqual(expected)
})

// An empty text has no parts and gives undefined, not midnight.
test.each([
  ['8:7', '08:07:00'],
  ['0807', '08:07:00'],
  ['8', '08:00:00'],
  ['25:00', undefined],
  ['', undefined],
])('the time %j', (text, expected) => {
  expect(readTime(text)).toBe(expected)
})
