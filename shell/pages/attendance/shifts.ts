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

/** "hh:mm" */
export const timeOf = (date: string): string => /\d?\d:\d\d/.exec(date)?.[0].padStart(5, '0') ?? ''

function secondsOf(date: string): number {
  const [hours = 0, minutes = 0, seconds = 0] = (/\d+:\d+(:\d+)?/.exec(date)?.[0] ?? '')
    .split(':')
    .map(Number)
  return hours * 3600 + minutes * 60 + seconds
}

/** The shift whose begin or end is nearest, within an hour. Near both, it is its end that counts. */
export function currentShift(shifts: Shift[], now: Date): CurrentShift | undefined {
  const time = secondsOf(getTime(now))
  return shifts
    .map((shift): CurrentShift => {
      const toBegin = Math.abs(secondsOf(shift.dbegin) - time)
      const toEnd = Math.abs(secondsOf(shift.dend) - time)
      return toEnd < near
        ? { shift, clocktype: 'off', span: toEnd }
        : { shift, clocktype: 'on', span: toBegin }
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
  const time = timeOf(getTime(now))
  if (clocktype === 'off') return timeOf(shift.dend) > time ? '早退' : undefined
  return timeOf(shift.dbegin) < time ? '迟到' : undefined
}
