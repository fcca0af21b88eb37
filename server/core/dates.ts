import dayjs from 'dayjs'

/** The day as the platform writes it, in the server's own time zone. */
export function dayOf(date: Date): string {
  return dayjs(date).format('YYYY-MM-DD')
}

/** In how many seconds the day ends. */
export function secondsLeft(now: Date): number {
  return Math.ceil(dayjs(now).add(1, 'day').startOf('day').diff(now) / 1000)
}

/** A moment as the platform writes it, in the server's own time zone. */
export function timeOf(date: Date | string): string {
  return dayjs(date).format('YYYY-MM-DD HH:mm:ss')
}

/** Reads a day that a client wrote, "2026/03/02" or "2026-03-02", and gives it as the platform writes it. */
export function readDay(text: string): string | undefined {
  const [, year = '', month = '', day = ''] = /^([1-9]\d{3})[/-](\d\d?)[/-](\d\d?)$/.exec(text) ?? []
  const date = new Date(Number(year), Number(month) - 1, Number(day))
  return year && date.getDate() === Number(day) && date.getMonth() === Number(month) - 1
    ? dayOf(date)
    : undefined
}
