import { isAfterToday } from '@/kit/today'
import { date } from '.'
import { withMembers } from '../../variant'

/** Parts filter by what has been: no day after today can be picked. */
export const partDate = withMembers(date, (item) => ({
  forbidsDay: (day: Date) => item.filtering && isAfterToday(day),
}))
