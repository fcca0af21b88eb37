import 'svelte/internal/init-operations'
import {
  createCalendar,
  DayGrid,
  destroyCalendar,
  Interaction,
  ResourceTimeline,
  TimeGrid,
  type Calendar,
} from '@event-calendar/core'
import '@event-calendar/core/index.css'
import { flushSync } from 'svelte'
import type { Row } from '@/components/host'
import { today } from '@/kit/today'
import { getDate, getTime1 } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { dateLocale, getLang } from '@/lib/translation'
import { endAsStored, spanOf, type CalendarEvent, type Resource, type Span } from './records'
import { thinOut } from './crowded-days'
import { watchHands } from './hands'
import { areaHeader, areaRow, type AreaRow } from './resource-area'
import type { CalendarSettings } from './settings'
import { viewOptions } from './view-options'

/** The range of dates that a calendar shows. */
export interface Period {
  /** The view's stored name. */
  type: string
  title: string
  currentStart: Date
  currentEnd: Date
}

/** Every description that scripts get has them. */
interface Described {
  event?: { id: string; start: Date; end: Date | null; extendedProps: Row }
  view: Period
}

/** What happens in a calendar. `record` is that of the event. */
export interface SchedulerEvents {
  shown(info: Described): void
  selected(info: Described): void
  clicked(info: Described, record: Row): void
  moved(info: Described & { revert(): void }, record: Row): void
  resized(info: Described & { revert(): void }, record: Row): void
  entered(info: Described & { el: HTMLElement }, record: Row): void
  left(): void
}

/** A drawn calendar. It knows its views by their stored names. */
export interface Scheduler {
  setEvents(events: readonly CalendarEvent[]): void
  setResources(resources: readonly Resource[]): void
  /** By one range of the view: 1 forwards, -1 back. */
  move(step: 1 | -1): void
  showToday(): void
  setView(name: string): void
  readonly period: Period
  end(): void
}

const colour = '#3BB2E3'

export function createScheduler(
  area: HTMLElement,
  settings: CalendarSettings,
  date: Date | string,
  events: SchedulerEvents,
): Scheduler {
  const withRecord = (tell: (info: never, record: Row) => void) => (info: Info) =>
    tell(describe(info) as never, recordOf(info))
  const tellShown = () => (info: Info) => {
    days.renew()
    events.shown(describe(info))
  }
  const hands = watchHands(area)
  /** A drag that changes nothing, or wasn't meant, is none to scripts. */
  const ended =
    (tell: (info: never, record: Row) => void) =>
    (info: Calendar.EventDropInfo | Calendar.EventResizeInfo) => {
      if (!hands.isMeant(info, info.event.allDay)) info.revert()
      else if (placeOf(info.event) !== placeOf(info.oldEvent)) withRecord(tell)(info)
    }
  const days = thinOut(area, (options) => {
    for (const [name, value] of Object.entries(options)) calendar.setOption(name as never, value as never)
  })

  const calendar: Calendar = createCalendar(area, [DayGrid, TimeGrid, ResourceTimeline, Interaction], {
    ...texts(),
    date,
    view: libraryName(settings.view),
    views: viewOptions,
    height: '100%',
    locale: dateLocale(),
    firstDay: 1,
    headerToolbar: { start: '', center: '', end: '' },
    dayMaxEvents: true,
    moreLinkContent: days.moreLink,
    dayPopoverFormat: { month: 'long', day: 'numeric' },
    // An event is written anew when this changes.
    eventTimeFormat: (start, end) => `${start.getTime()}-${end?.getTime() ?? ''}`,
    displayEventEnd: true,
    eventContent: (info) => eventContent(info, settings.showsTimes),
    eventStartEditable: settings.canMove,
    eventDurationEditable: settings.canResize,
    // The library only knows the browser's day.
    highlightedDates: [today()],
    theme: (names) => ({ ...names, highlight: names.today ?? '', today: '' }),
    // Hands move a little while they click.
    eventDragMinDistance: 10,
    selectable: true,
    selectMinDistance: 0,
    unselectAuto: false,
    longPressDelay: 500,
    resourceLabelContent: ({ resource }) => ({
      domNodes: [areaRow(settings.columns, resource.extendedProps as unknown as AreaRow)],
    }),
    resourceLabelDidMount: ({ el }) => areaHeader(el, settings.columns),
    datesSet: tellShown(),
    select(info) {
      if (hands.isMeant(info, info.allDay)) events.selected(describe(info))
      else calendar.unselect()
    },
    dateClick: hands.tap,
    eventClick: withRecord(events.clicked),
    eventDrop: ended(events.moved),
    eventResize: ended(events.resized),
    eventMouseEnter: withRecord(events.entered),
    eventMouseLeave: () => events.left(),
  })
  // Whoever moves the calendar may ask for its dates at once.
  const now = (change: () => unknown) => void flushSync(change)

  return {
    setEvents: (shown) => calendar.setOption('events', shown.flatMap(toEvent)),
    setResources: (resources) =>
      calendar.setOption(
        'resources',
        toResources(resources, settings.isExpanded, isTree(resources) ? 0 : -1),
      ),
    move: (step) => now(() => (step > 0 ? calendar.next() : calendar.prev())),
    showToday: () => now(() => calendar.gotoDate(today())),
    setView: (name) =>
      now(() => {
        calendar.setOption('view', libraryName(name))
        // Another function is told of a view that shows the same dates, too.
        calendar.setOption('datesSet', tellShown())
      }),
    get period() {
      return storedView(calendar.getView())
    },
    end() {
      days.end()
      hands.end()
      void destroyCalendar(calendar)
    },
  }
}

/** Designs call the day "resourceTimeline". */
const libraryName = (view: string) => (view === 'resourceTimeline' ? 'resourceTimelineDay' : view)

const storedView = (view: Calendar.View): Period => ({
  ...view,
  type: view.type === 'resourceTimelineDay' ? 'resourceTimeline' : view.type,
})

/** What the library tells of an event, or of the dates on the screen. */
interface Info {
  view: Calendar.View
  event?: Calendar.Event
  oldEvent?: Calendar.Event
}

const spanIn = ({ extendedProps }: Calendar.Event) => extendedProps.span as Span | undefined

const recordOf = ({ event }: Info): Row => (event?.extendedProps.record ?? {}) as Row

/** The description for scripts, with the names and ids of their records. */
function describe<Given extends Info>(info: Given): Given & Described {
  const events = Object.fromEntries(
    (['event', 'oldEvent'] as const).flatMap((name) => {
      const event = info[name]
      if (!event) return []
      const record = recordOf({ ...info, event })
      const span = spanIn(event)
      const hasEnd = span?.hasEnd || lengthOf(event) !== event.extendedProps.length
      return [
        [
          name,
          {
            ...event,
            id: textOf(event.extendedProps.id),
            end: hasEnd ? endAsStored(event, span) : null,
            extendedProps: record,
          },
        ],
      ]
    }),
  )
  return { ...info, ...events, view: storedView(info.view) } as Given & Described
}

const placeOf = ({ start, end, resourceIds }: Calendar.Event) => JSON.stringify([start, end, resourceIds])

const lengthOf = ({ start, end }: { start: Date; end: Date }) => end.getTime() - start.getTime()

function toEvent({ drawn, record }: CalendarEvent): Calendar.EventInput[] {
  const span = spanOf(drawn)
  if (!span) return []
  const { start, end, allDay } = span
  const fill = styleValue(drawn.backgroundColor) || styleValue(drawn.color) || colour
  const border = styleValue(drawn.borderColor) || styleValue(drawn.color)
  const length = allDay ? 86_400_000 : Date.parse(end) - Date.parse(start)
  return [
    {
      start,
      end,
      allDay,
      title: textOf(drawn.title),
      resourceIds: textOf(drawn.resourceId) ? [textOf(drawn.resourceId)] : [],
      backgroundColor: fill,
      textColor: styleValue(drawn.textColor) || undefined,
      styles: [`--event-colour:${fill}`, ...(border ? [`border-color:${border}`] : [])],
      extendedProps: { record, id: drawn.id, span, length },
    },
  ]
}

/** Colours of rows become a part of a style: nothing but a colour may come in. */
const styleValue = (value: unknown) => (/^[\w#%.,()/ -]+$/.test(textOf(value)) ? textOf(value) : '')

const isTree = (resources: readonly Resource[]) => resources.some(({ children }) => children.length)

/** `depth` is -1 in a flat list, whose rows have nothing to open. */
function toResources(
  resources: readonly Resource[],
  expanded: boolean,
  depth: number,
): Calendar.ResourceInput[] {
  return resources.map((resource) => ({
    id: textOf(resource.id),
    expanded,
    extendedProps: { resource, indents: depth + 1 } satisfies AreaRow,
    children: toResources(resource.children, expanded, depth + 1),
  }))
}

/** `timeText` begins with the first moment of the piece that is drawn: only the first piece of an event has its time. */
function eventContent(
  { event, timeText, view }: Calendar.EventContentInfo,
  showsTimes: boolean,
): Calendar.Content {
  const title = part('span', 'ec-event-title', textOf(event.title))
  if (!showsTimes || event.allDay || parseInt(timeText) !== event.start.getTime())
    return { domNodes: [title] }
  const time = part('time', 'ec-event-time', getTime1(event.start))
  const hasEnd = spanIn(event)?.hasEnd !== false && getDate(event.start) === getDate(event.end)
  if (hasEnd && !view.type.startsWith('dayGrid'))
    time.append(part('span', 'event-end', `–${getTime1(event.end)}`))
  return { domNodes: [time, title] }
}

function part(tag: string, className: string, text: string): HTMLElement {
  const element = document.createElement(tag)
  element.className = className
  element.textContent = text
  return element
}

const texts = (): Calendar.Options => ({
  allDayContent: getLang('全天'),
  buttonText: (names) => ({
    ...names,
    close: getLang('关闭'),
    expand: getLang('展开'),
    collapse: getLang('收起'),
  }),
})
