import { expect, test } from 'vitest'
import {
  askedOn,
  isPartOfDay,
  isTwoDates,
  nearYear,
  orderFinder,
  readDate,
  readTime,
  unitIn,
  writtenOn,
} from './read-date'

const now = new Date(2026, 8, 20, 12)

test.each([
  ['2024-3-5', '2024/3/5'],
  ['２０２４．３．５', '2024/3/5'],
  ['24/3/5', '2024/3/5'],
  ['85/3/5', '1985/3/5'],
  ['20240305', '2024/3/5'],
  ['2024年3月5日 星期二', '2024/3/5'],
  ['2024-3', '2024/3/1'],
  ['3/25/2024', '2024/3/25'],
  ['25/3/2024', '2024/3/25'],
  ['3/3/2024', '2024/3/3'],
  ['3.5.2024', '2024/5/3'],
  ['24. 12. 2024', '2024/12/24'],
  ['1/13/26', '2026/1/13'],
  ['31/12/26', '2026/12/31'],
  ['31.12.26', '2026/12/31'],
  ['26/1/12', '2026/1/12'],
  ['24/3/15', '2024/3/15'],
  ['14/02/85', '1985/2/14'],
  ['15/08/26', '2026/8/15'],
  ['March 5, 2024', '2024/3/5'],
  ['5-Mar-24', '2024/3/5'],
  ['Tue Mar 05 2024', '2024/3/5'],
  // Without their year.
  ['5-1', '2026/5/1'],
  ['5月1日', '2026/5/1'],
  ['5.1.', '2026/1/5'],
  ['31. 12. 9:05', '2026/12/31 9:05'],
  ['5-1 9:05', '2026/5/1 9:05'],
  ['5-1 9', '2026/5/1 9:00'],
  ['9:05', '2026/9/20 9:05'],
  ['10:12:30', '2026/9/20 10:12:30'],
  ['下午 3：05', '2026/9/20 15:05'],
  // With a time.
  ['2024-03-05T08:07:09.123', '2024/3/5 8:07:09'],
  ['2024/3/5, 8:07:09 PM', '2024/3/5 20:07:09'],
  ['2024年3月5日8时7分', '2024/3/5 8:07'],
  ['2024年3月5日上午12点', '2024/3/5'],
  ['2024-3-5 9', '2024/3/5 9:00'],
  ['2024-3-5 930', '2024/3/5 9:30'],
  ['20240305080709', '2024/3/5 8:07:09'],
  [String(new Date(2024, 2, 5, 8, 7, 9)), '2024/3/5 8:07:09'],
  [new Date(2024, 2, 5, 8, 7, 9).toISOString(), '2024/3/5 8:07:09'],
])('%s is the date %s', (text, date) => {
  expect(readDate(text, undefined, now)).toEqual(new Date(date))
})

test.each([
  ['12月2日', undefined, true],
  ['2026-12', undefined, true],
  ['9:05', undefined, true],
  ['2025年12月2日', undefined, false],
  ['2025/12/02', undefined, false],
  ['2026-12', 'yyyy/MM', false],
  ['12月', 'yyyy/MM', true],
  ['2026', 'yyyy', false],
  ['9:05', 'HH:mm', false],
])('%s leaves a part of its day to the reader of %s: %s', (text, pattern, isPart) => {
  expect(isPartOfDay(text, pattern, now)).toBe(isPart)
})

test.each([
  [['3月5日', '12月2日'], '2026/3/5'],
  [['3月5日', '6月2日'], '2027/3/5'],
  [['3月5日', '2027年12月2日'], '2027/3/5'],
  [['1月4日', '12月28日'], '2027/1/4'],
  [['12月28日', '1月4日'], '2026/12/28'],
  [['1月12日', '12月28日'], '2027/1/12'],
  [['1月4日', '3月5日', '12月28日'], '2026/1/4'],
])('in January a column of %j begins with the day %s', (texts, date) => {
  const january = new Date(2027, 0, 8, 12)
  const order = orderFinder(january)
  for (const text of texts) order.see(text)
  expect(readDate(texts[0] ?? '', undefined, order.writtenOn(texts[0] ?? '') ?? january)).toEqual(
    new Date(date),
  )
})

test.each([
  ['5.3.2024', 'dd.MM.yyyy', '2024/3/5'],
  ['5.3.', 'dd.MM.yyyy', '2026/3/5'],
  ['2024年3月5日', 'dd.MM.yyyy', '2024/3/5'],
  ['2024年3月', 'YYYY/MM', '2024/3/1'],
  ['202403', 'yyyy/MM', '2024/3/1'],
  ['3', 'yyyy/MM', '2026/3/1'],
  ['2024', 'yyyy', '2024/1/1'],
  ['24-3-5', 'yyyy/MM', '2024/3/5'],
  ['24/12/25', 'yy/MM/dd', '2024/12/25'],
  ['2024 第 11 周', 'yyyy 第 WW 周', '2024/3/11'],
  ['1', 'WW', '2025/12/29'],
  ['3/5', 'yyyy 第 WW 周', '2026/3/5'],
])('%s typed by the pattern %s is the date %s', (text, pattern, date) => {
  expect(readDate(text, pattern, now)).toEqual(new Date(date))
})

test.each([
  '',
  'soon',
  // The fifth of March, or the third of May.
  '3/5/2024',
  '03-05-2024 9:30',
  '1/12/26',
  '12/1/26',
  '12/3/15',
  '03/04/24',
  // Christmas, or the 26th of December 2025.
  '25/12/26',
  '27/12/26',
  'abc 1',
  '5',
  '4500',
  '2024/02/30',
  '13/1',
  '20240231',
  '20244/3/5',
  '202/3/5',
  '2024/3/5-2024/3/7',
  '9:05-10:05',
  '2024/3/5 25:00',
  '5月1日前',
])('%j is no date', (text) => {
  expect(readDate(text, undefined, now)).toBeUndefined()
})

test.each([
  ['3/5/2024', true],
  ['25/12/26', true],
  ['31/2/2024', false],
  ['13/1', false],
  ['3.5.2024', false],
])('%s could be two dates: %s', (text, isTwo) => {
  expect(isTwoDates(text, now)).toBe(isTwo)
})

test.each([
  ['1-5', '2026-12-28', 1, 2026],
  ['12-30', '2027-01-02', -1, 2026],
  ['12月', '2027-01-02', -1, 2026],
  ['10月8日', '2027-01-02', undefined, 2027],
  ['12-30', '2026-12-28', undefined, 2026],
  ['2027-12-30', '2027-01-02', undefined, 2027],
  ['1-5', '2026-08-20', undefined, 2026],
  ['9:05', '2026-12-28', undefined, 2026],
])('%s, written on %s, is near %s years from then, and of %s', (text, day, near, year) => {
  const now = new Date(day)
  expect(nearYear(text, undefined, now)).toBe(near)
  expect(readDate(text, undefined, writtenOn(text, undefined, now))?.getFullYear()).toBe(year)
})

test.each([
  ['10月8日', undefined, 2026],
  ['11月', undefined, 2026],
  ['6-30', undefined, 2027],
  ['12-31', '2027-01-01', 2027],
  ['10-31', '2026-10-01', 2026],
  ['1-5', '2026-12-30', 2027],
  ['2025-12-31', '2027-01-01', 2025],
  ['1-3', '2027-01-03 10:00', 2027],
  ['6:00', '2027-01-03 20:00', 2027],
  ['18:00', '2027-02-01 09:00', 2027],
])('a list that is asked for %s in January, from %s on, is asked for %s', (text, start, year) => {
  const january = new Date(2027, 0, 3)
  const day = askedOn(text, undefined, january, start === undefined ? undefined : readDate(start))
  expect(readDate(text, undefined, day)?.getFullYear()).toBe(year)
})

test.each([
  [['1/12/2026', '1/13/2026 9:30', '2026-05-04', 'soon'], 'MM/dd/yy'],
  [['03/04/26', '28/12/26', '14/02/26'], 'dd/MM/yy'],
  [['24/12/25', '24/3/5'], 'yy/MM/dd'],
  [['1/13/2026', '13/1/2026', '1/14/2026'], undefined],
  [['1/12/2026', '3/3/2026'], undefined],
])('a column with %j is written as %s', (texts, pattern) => {
  const order = orderFinder(now)
  texts.forEach(order.see)
  expect(order.pattern()).toBe(pattern)
})

test.each([
  ['2026', 'YYYY', 'year'],
  ['2026-05', undefined, 'month'],
  ['2026年5月', undefined, 'month'],
  ['5-3', undefined, 'day'],
  ['2024 12', 'YYYY WW', 'week'],
  ['2026-05-03 9点', undefined, 'minute'],
  ['2026-05-03 21', undefined, 'hour'],
  ['20260503090507', undefined, 'second'],
])('%j by %s names a time as long as a %s', (text, pattern, unit) => {
  expect(unitIn(text, pattern, now)).toBe(unit)
})

test('a year has 52 or 53 weeks', () => {
  expect(readDate('2024 53', 'yyyy 第 WW 周')).toBeUndefined()
  expect(readDate('2020 53', 'yyyy 第 WW 周')).toEqual(new Date(2020, 11, 28))
})

test.each([
  ['8:7', '08:07:00'],
  ['0807', '08:07:00'],
  ['830', '08:30:00'],
  ['115', '01:15:00'],
  ['83015', '08:30:15'],
  ['下午130', '13:30:00'],
  ['8', '08:00:00'],
  ['8。30', '08:30:00'],
  ['下午3点5分', '15:05:00'],
  ['12:05 am', '00:05:00'],
  ['25:00', undefined],
  ['abc 1', undefined],
  ['', undefined],
])('the time %j', (text, time) => {
  expect(readTime(text)).toBe(time)
})
