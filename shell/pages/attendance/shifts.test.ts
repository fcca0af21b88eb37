/*
 * Checks which shift a check-in at a given time belongs to, whether it is its begin or its end,
 * and whether the user is late or early. Each row passes its time to `currentShift` and the result
 * on to `lateOrEarly`. Both go by the time of day alone, so the dates of the shifts needn't match
 * that of `now`.
 */
import type { Shift } from '@common/wire/phone'
// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { currentShift, lateOrEarly } from './shifts'

const shift = (id: string, begin: string, end: string): Shift => ({
  bs_checkgrouptime_id: 'HQ',
  bs_checkgrouptime_autoid: id,
  dbegin: `2001-01-01 ${begin}:00`,
  dend: `2001-01-01 ${end}:00`,
})
const day = [shift('day', '09:00', '18:00')]
const short = [shift('short', '09:00', '10:00')]
/**
 * At 12:20 the morning's end and the afternoon's begin are both 1200 seconds away, and the earlier
 * in the list wins. At 12:25 it is 1500 against 900.
 */
const two = [shift('morning', '08:00', '12:00'), shift('afternoon', '12:40', '17:00')]
/**
 * At 23:58 the end is 420 seconds ahead but past midnight, so it doesn't count yet, and the begin
 * is too far.
 */
const late = [shift('late', '15:00', '00:05')]
const evening = [shift('evening', '15:00', '23:30')]
/**
 * At 23:45 the begin lies 900 seconds ahead, across midnight.
 */
const night = [shift('night', '00:00', '08:00')]

test.each([
  [day, '07:59:00', ''],
  [day, '08:00:00', ''],
  [day, '08:30:00', 'day on'],
  [day, '09:00:59', 'day on'],
  [day, '09:20:00', 'day on 迟到'],
  [day, '12:00:00', ''],
  [day, '17:30:00', 'day off 早退'],
  [day, '18:00:00', 'day off'],
  [short, '09:30:00', 'short off 早退'],
  [two, '12:15:00', 'morning off'],
  [two, '12:20:00', 'morning off'],
  [two, '12:25:00', 'afternoon on'],
  [late, '23:58:00', ''],
  [late, '00:10:00', 'late off'],
  [evening, '23:20:00', 'evening off 早退'],
  [evening, '00:10:00', 'evening off'],
  [night, '23:45:00', 'night on'],
  [night, '00:00:59', 'night on'],
  [night, '00:01:00', 'night on 迟到'],
  [[shift('guard', '23:30', '07:00')], '00:10:00', 'guard on 迟到'],
])('%#. at %s', (shifts, time, expected) => {
  const now = new Date(`2026-03-05T${time}`)
  const current = currentShift(shifts, now)
  const found = current && [
    current.shift.bs_checkgrouptime_autoid,
    current.clocktype,
    lateOrEarly(current, now),
  ]
  // No shift gives an empty text, and a missing fault leaves no trailing space.
  expect((found ?? []).filter(Boolean).join(' ')).toBe(expected)
})
