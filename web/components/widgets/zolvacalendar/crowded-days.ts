import type { Calendar } from '@event-calendar/core'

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

/** Pixels, as in calendar.css: a row of days has at least this height, and an event with its gap takes as much as that. */
const leastRow = 88
const eventHeight = 24

/** One more than a day has room for, so that it gets its link. */
function roomIn(area: HTMLElement, { activeStart, activeEnd }: Calendar.View): number {
  const weeks = Math.max(1, Math.round((+activeEnd - +activeStart) / 604_800_000))
  return Math.ceil(Math.max(leastRow, area.clientHeight / weeks) / eventHeight)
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
  }
  area.addEventListener('click', follow, true)
  area.addEventListener('keydown', follow, true)
  const sizes = new ResizeObserver(renew)
  sizes.observe(area)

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
    },
    end: () => sizes.disconnect(),
  }
}

const dayOf = (element: Element) =>
  +new Date(`${element.closest('.ec-day')?.querySelector('time')?.dateTime ?? ''}T00:00`)
