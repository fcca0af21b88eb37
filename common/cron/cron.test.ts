/*
 * Checks cron expressions of seven fields in two ways: by the times at which they run next,
 * counted from a fixed moment, and by reading them into the editor's state and writing them back.
 * The fixed moment lies just before a leap day and shortly after noon, which the expected dates
 * rely on.
 */
import { expect, test } from 'vitest'
import { readCron } from './read'
import { previewTexts } from './run-times'
import { newCronState } from './state'
import { writeCron } from './write'

/** A Wednesday, the day before a leap day. */
const now = new Date(2024, 1, 28, 12, 30, 45)

// The moment itself counts as a run if it fits, as in the first row. Ranges may wrap: `22-2` goes
// on past midnight, and `50-10/10` gives the seconds 50, 0 and 10.
test.each([
  ['* * * * * ? *', '2024-02-28 12:30:45', '2024-02-28 12:30:46', '2024-02-28 12:30:47'],
  ['10,5 * * * * ? *', '2024-02-28 12:31:05', '2024-02-28 12:31:10', '2024-02-28 12:32:05'],
  ['0 15,30,45 * * * ? *', '2024-02-28 12:45:00', '2024-02-28 13:15:00', '2024-02-28 13:30:00'],
  ['0 0 22-2 * * ? *', '2024-02-28 22:00:00', '2024-02-28 23:00:00', '2024-02-29 00:00:00'],
  ['50-10/10 30 12 * * ? *', '2024-02-28 12:30:50', '2024-02-29 12:30:00', '2024-02-29 12:30:10'],
])('%s runs at %s, %s and %s', (expression, ...times) => {
  expect(previewTexts(expression, 3, now)).toEqual(times)
})

// As an independent scheduler computes them, but for 30W and the weekly steps, which it reads in other ways.
test.each([
  ['31 * ?', '2024-03-31', '2024-05-31', '2024-07-31'],
  ['30 1,2 ?', '2025-01-30', '2026-01-30', '2027-01-30'],
  ['29 2 ?', '2024-02-29', '2028-02-29', '2032-02-29'],
  ['1/10 11-2 ?', '2024-11-01', '2024-11-11', '2024-11-21'],
  ['L * ?', '2024-02-29', '2024-03-31', '2024-04-30'],
  ['L-3 * ?', '2024-03-28', '2024-04-27', '2024-05-28'],
  ['LW 3,6 ?', '2024-03-29', '2024-06-28', '2025-03-31'],
  ['0L * ?', '2024-03-31', '2024-04-28', '2024-05-26'],
  ['6L * ?', '2024-03-30', '2024-04-27', '2024-05-25'],
  ['15W 6,9 ?', '2024-06-14', '2024-09-16', '2025-06-16'],
  ['1W 6,9 ?', '2024-06-03', '2024-09-02', '2025-06-02'],
  ['31W 6 ?', '2024-06-28', '2025-06-30', '2026-06-30'],
  ['? * ?', '2024-02-29', '2024-03-01', '2024-03-02'],
  ['? * MON,WED', '2024-03-04', '2024-03-06', '2024-03-11'],
  ['? * FRI-SUN', '2024-03-01', '2024-03-02', '2024-03-03'],
  ['? * 6#1', '2024-03-01', '2024-04-05', '2024-05-03'],
  ['? * 7#5', '2024-03-30', '2024-06-29', '2024-08-31'],
  ['? * 2/2', '2024-03-11', '2024-03-25', '2024-04-08'],
])('the days %s are %s, %s and %s', (days, ...dates) => {
  // Noon has already passed on 28 February, so the 29th is the first day possible. Weekdays count
  // from 0 for Sunday in `6L`, a Saturday, but from 1 in `6#1`, a Friday. `2/2` means Mondays in
  // every second week from the current one: 4 March is left out, 11 March fits.
  expect(previewTexts(`0 0 12 ${days} *`, 3, now)).toEqual(dates.map((date) => `${date} 12:00:00`))
})

// Impossible dates, years gone by, steps of 0 and values out of range give no run rather than an
// error. Unlike hours, years don't wrap: `2030-2028` is empty.
test.each([
  '0 0 12 31 2 ? *',
  '0 0 12 * * ? 2020-2023',
  '0 0 12 * * ? 2030-2028',
  '1/0 * * * * ? *',
  'x * * * * ? *',
  '70 * * * * ? *',
  '0 0 12 ? * 1/0 *',
])('%s never runs', (expression) => {
  expect(previewTexts(expression, 3, now).map(String)).toEqual(['没有达到条件的结果！'])
})

// Three runs are wanted but two exist, so a notice with their number takes the next place.
test('the preview says where an expression ends', () => {
  expect(previewTexts('0 0 12 1 1 ? 2025,2027', 3, now).map(String)).toEqual([
    '2025-01-01 12:00:00',
    '2027-01-01 12:00:00',
    '此表达式只够运行出以上2条结果！',
  ])
})

// In the day field, ranges and `?` are kept as single items of the list, while a range of seconds
// has a start and an end. Lists keep their order, so `15,1` isn't sorted. With `?` as the day, the
// form of the weekday is noted in the day's `cronEvery`.
test.each([
  ['5-10 1/5 * * 1,6 ? 2022/2', { second: { cronEvery: '4', rangeStart: '5', rangeEnd: '10' } }],
  ['0 0 12 L-3 * ? *', { day: { cronEvery: '9', cronDaysBeforeEomMinus: '3' } }],
  ['0 0 12 15W * ? *', { day: { cronEvery: '10', cronDaysNearestWeekday: '15' } }],
  ['0 0 12 5L * ? *', { day: { cronEvery: '8', cronLastSpecificDomDay: '5' } }],
  ['0 0 12 L * ? *', { day: { cronEvery: '6' } }],
  ['0 0 12 LW * ? *', { day: { cronEvery: '7' } }],
  ['0 0 12 1/5 * ? *', { day: { cronEvery: '3', incrementIncrement: '5' } }],
  ['0 0 12 15,1 * ? *', { day: { cronEvery: '5', specificSpecific: [15, 1] } }],
  ['0 0 12 1-5 * ? *', { day: { cronEvery: '5', specificSpecific: ['1-5'] } }],
  ['0 0 12 ? * ? *', { day: { cronEvery: '5', specificSpecific: ['?'] } }],
  ['0 0 12 ? * 1/2 *', { day: { cronEvery: '2' }, week: { incrementIncrement: '2' } }],
  ['0 0 12 ? * MON *', { day: { cronEvery: '4' }, week: { specificSpecific: ['MON'] } }],
  ['* * 12 ? * 6#1 *', { day: { cronEvery: '11' }, week: { cronNthDayDay: '6', cronNthDayNth: '1' } }],
])('%s is read and written again', (expression, fields) => {
  const state = readCron(expression)
  // Compares just the fields named in the row; writing the expression again covers the others.
  expect(state).toMatchObject(fields)
  expect(state && writeCron(state)).toBe(expression)
})

test('only seven fields are an expression; nothing chosen means every second', () => {
  expect([readCron('0 0 12 * * ?'), readCron('0 0 12 * * ? * *')]).toEqual([undefined, undefined])
  expect(writeCron(newCronState())).toBe('* * * * * ? *')
})
