import type { Calendar } from '@event-calendar/core'
import { dateLocale } from '@/lib/translation'

const hour = (time: Date) => `${time.getHours()}:${String(time.getMinutes()).padStart(2, '0')}`

const day = (date: Date) => String(date.getDate())

/** A narrow column has the weekday in a line of its own. */
const dayAndWeekday = (date: Date) =>
  `${date.getMonth() + 1}/${date.getDate()} ${date.toLocaleDateString(dateLocale(), { weekday: 'short' })}`

/** Pixels of half an hour: an event of 15 minutes has a line. */
const slotHeight = 32

/** What stands above the days and hours of each view. */
export const viewOptions: Record<string, Calendar.ViewOptions> = {
  dayGridWeek: { dayHeaderFormat: dayAndWeekday },
  timeGridWeek: { dayHeaderFormat: dayAndWeekday, slotHeight },
  timeGridDay: { slotHeight },
  resourceTimelineDay: { slotLabelFormat: hour, slotDuration: '01:00', snapDuration: '00:30', slotWidth: 48 },
  resourceTimelineWeek: {
    dayHeaderFormat: { weekday: 'short', day: 'numeric' },
    slotLabelFormat: hour,
    slotDuration: '02:00',
    snapDuration: '00:30',
    slotWidth: 44,
  },
  resourceTimelineMonth: {
    // Above exactly one month its name is left out.
    duration: { months: 1, seconds: 0.001 },
    monthHeaderFormat: { month: 'short' },
    dayHeaderFormat: day,
    columnWidth: 'minmax(36px, 1fr)',
  },
  resourceTimelineYear: {
    monthHeaderFormat: { year: 'numeric', month: 'short' },
    dayHeaderFormat: day,
    columnWidth: '36px',
  },
}
