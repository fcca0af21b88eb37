import type { Shift } from '@common/wire/phone'
import { getTime } from '@shell/lib/dates'

export interface CurrentShift {
  shift: Shift
  /** Whether its begin or its end is near. */
  clocktype: 'on' | 'off'
  /** Seconds to that time. */
  span: number
}

const near = 3600
const day = 24 * 3600

/** "hh:mm" */
export const timeOf = (date: string): string => /\d?\d:\d\d/.exec(date)?.[0].padStart(5, '0') ?? ''

function secondsOf(date: string): number {
  const [hours = 0, minutes = 0, seconds = 0] = (/\d+:\d+(:\d+)?/.exec(date)?.[0] ?? '')
    .split(':')
    .map(Number)
  return hours * 3600 + minutes * 60 + seconds
}

/** To the nearest such time of day, which may lie on the other side of midnight; less than 0 when it is over. */
const secondsTo = (date: string, time: number): number =>
  ((secondsOf(date) - time + 1.5 * day) % day) - day / 2

/** The shift whose begin or end is nearest, within an hour. Near both, it is its end that counts. */
export function currentShift(shifts: Shift[], now: Date): CurrentShift | undefined {
  const time = secondsOf(getTime(now))
  return shifts
    .map((shift): CurrentShift => {
      const toEnd = secondsTo(shift.dend, time)
      // A shift that ends after midnight can't be left before.
      return Math.abs(toEnd) < near && time + toEnd < day
        ? { shift, clocktype: 'off', span: Math.abs(toEnd) }
        : { shift, clocktype: 'on', span: Math.abs(secondsTo(shift.dbegin, time)) }
    })
    .filter(({ span }) => span < near)
    .reduce<CurrentShift | undefined>(
      (best, each) => (best && best.span <= each.span ? best : each),
      undefined,
    )
}

export type Fault = '迟到' | '早退'

/** Judged by the minute, so nobody is late at the very minute of the begin. */
export function lateOrEarly(
  { shift, clocktype }: { shift: Pick<Shift, 'dbegin' | 'dend'>; clocktype: string },
  now: Date,
): Fault | undefined {
  const time = secondsOf(timeOf(getTime(now)))
  if (clocktype === 'off') return secondsTo(shift.dend, time) > 0 ? '早退' : undefined
  return secondsTo(shift.dbegin, time) < 0 ? '迟到' : undefined
}
