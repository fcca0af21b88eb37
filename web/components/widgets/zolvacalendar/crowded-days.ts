import type { Calendar } from '@event-calendar/core'
import { placeDayList } from './day-list'

type Event = Pick<Calendar.Event, 'start' | 'end' | 'allDay'>

/** Which events a grid of days draws, by their index, and how many each day has beside them, by its first moment. */
interface Crowd {
  drawn: ReadonlySet<number>
  left: ReadonlyMap<number, number>
}

/**
 * The days of a grid show a few events each, and a link to the others. So only those are drawn: the first ones of each
 * day, and all of the day whose link the user has followed. All events of a month at once would stop the page.
 */
export function crowdOf(
  events: readonly Event[],
  { start, end }: { start: Date; end: Date },
  room: number,
  opened?: number,
): Crowd {
  const drawn = new Set<number>()
  const held = new Map<number, number>()
  const left = new Map<number, number>()
  const asDrawn = [...events.entries()].sort(
    ([, one], [, other]) =>
      one.start.getTime() - other.start.getTime() || Number(other.allDay) - Number(one.allDay),
  )
  for (const [index, event] of asDrawn) {
    const days = daysBetween(Math.max(+event.start, +start), Math.min(+event.end, +end))
    const isDrawn = days.some((day) => day === opened || (held.get(day) ?? 0) < room)
    if (isDrawn) drawn.add(index)
    const counts = isDrawn ? held : left
    for (const day of days) counts.set(day, (counts.get(day) ?? 0) + 1)
  }
  return { drawn, left }
}

function daysBetween(start: number, end: number): number[] {
  const days: number[] = []
  const day = new Date(start)
  day.setHours(0, 0, 0, 0)
  for (; day.getTime() < end; day.setDate(day.getDate() + 1)) days.push(day.getTime())
  return days
}

/** Pixels, as in calendar.css. */
const sizes = { header: 35, leastRow: 78, date: 27, event: 25 }

/** One more than a day has room for without a link, so that it gets one. */
function roomIn(area: HTMLElement, { activeStart, activeEnd }: Calendar.View): number {
  const weeks = Math.max(1, Math.round((+activeEnd - +activeStart) / 604_800_000))
  const row = Math.max(sizes.leastRow, (area.clientHeight - sizes.header) / weeks)
  return Math.floor((row - sizes.date) / sizes.event) + 1
}

/** A low calendar scrolls: it begins with the week of today, or with the first one of another month. */
function showToday(area: HTMLElement): void {
  const weeks = area.querySelector('.ec-day-grid .ec-main')
  if (!weeks) return
  const today = weeks.querySelector('.ec-day.ec-today:not(.ec-other-month)')
  if (!today) weeks.scrollTop = 0
  else {
    const [day, view] = [today.getBoundingClientRect(), weeks.getBoundingClientRect()]
    weeks.scrollTop += day.top + day.height / 2 - view.top - (view.height + sizes.header) / 2
  }
}

/** Keeps the days of a drawn calendar to what they show. */
export function thinOut(area: HTMLElement, draw: (options: Calendar.Options) => void) {
  let crowd: Crowd | undefined
  let opened: number | undefined

  const renew = () => {
    let counted: readonly Event[] | undefined
    draw({
      eventFilter({ index, events, view }) {
        if (events !== counted) {
          counted = events
          const shown = { start: view.activeStart, end: view.activeEnd }
          crowd = view.type.startsWith('dayGrid')
            ? crowdOf(events, shown, roomIn(area, view), opened)
            : undefined
        }
        return crowd?.drawn.has(index) ?? true
      },
    })
  }

  function follow(event: MouseEvent | KeyboardEvent): void {
    const link = (event.target as Element).closest('.ec-day-foot a')
    if (!link || ('key' in event && !['Enter', ' '].includes(event.key))) return
    opened = dayOf(link)
    renew()
    const day = link.closest('.ec-day')
    requestAnimationFrame(() => day && placeDayList(day))
  }
  area.addEventListener('click', follow, true)
  area.addEventListener('keydown', follow, true)
  let wasShown = false
  const resizes = new ResizeObserver(() => {
    renew()
    const isShown = area.clientHeight > 0
    if (isShown && !wasShown) showToday(area)
    wasShown = isShown
  })
  resizes.observe(area)

  return {
    /** Counts the events that the library doesn't know of, too. */
    moreLink({ num }: { num: number }): Calendar.Content {
      const text = document.createElement('span')
      text.textContent = `+${num}`
      // The library doesn't say for which day it is.
      queueMicrotask(() => (text.textContent = `+${num + (crowd?.left.get(dayOf(text)) ?? 0)}`))
      return { domNodes: [text] }
    },
    /** Other dates are shown. */
    renew() {
      opened = undefined
      renew()
      requestAnimationFrame(() => showToday(area))
    },
    end: () => resizes.disconnect(),
  }
}

const dayOf = (element: Element) =>
  +new Date(`${element.closest('.ec-day')?.querySelector('time')?.dateTime ?? ''}T00:00`)
