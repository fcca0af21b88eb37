// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { store } from '../store'
import { keepTable } from '../translation'
import { getDateDes, getTimeDes } from './near-dates'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 2, 7, 10, 0) }))
afterEach(() => void vi.useRealTimers())

// Days are counted from midnight to midnight, so 21:30 the evening before is yesterday after only
// 12.5 hours. Tomorrow gives -1, which finds no name, and is written as a date.
test.each([
  ['2024-03-07 08:07:00', '上午08:07'],
  ['2024-03-06 21:30:00', '昨天晚上21:30'],
  ['2024-03-05 00:10:00', '前天凌晨00:10'],
  ['2024-03-04 08:07:00', '3月4号 08:07'],
  ['2024-03-08 08:07:00', '3月8号 08:07'],
  ['2023-12-25 21:30:00', '2023年12月25号 21:30'],
  ['', ''],
])('%s is "%s"', (value, text) => {
  expect(getDateDes(value)).toBe(text)
})

test('in other languages older days are numbers', () => {
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo: [{ cdes: '昨天', clang1: 'Yesterday' }] })
  store.set('zolva_lang', 'clang1')
  const texts = ['2024/03/06 21:30:12', '2024/03/05 00:10:00'].map(getDateDes)
  store.set('zolva_lang', '')
  expect(texts).toEqual(['Yesterday 21:30', '2024-03-05 00:10'])
})

test('the words for the time of day', () => {
  // The bounds are exclusive: 19, 12 and 7 still belong to the earlier part, while 20, 13 and 8
  // begin the next.
  expect([20, 19, 13, 12, 8, 7, 0].map(getTimeDes)).toEqual([
    '晚上',
    '下午',
    '下午',
    '上午',
    '上午',
    '凌晨',
    '凌晨',
  ])
})
