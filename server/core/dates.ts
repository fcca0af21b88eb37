import dayjs from 'dayjs'

/** The day as the platform writes it, in the server's own time zone. */
export function dayOf(date: Date): string {
  return dayjs(date).format('YYYY-MM-DD')
}
