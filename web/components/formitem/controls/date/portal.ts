import { isAfterToday } from '@/kit/today'
import { withMembers } from '../../variant'
import { date } from '.'

/** The default that the designer of a page picks is no day to come. */
export const portalDate = withMembers(date, (item) => ({
  forbidsDay: (day: Date) => Boolean(item.bdev) && isAfterToday(day),
}))
