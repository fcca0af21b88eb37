import type { ControlDescriptor } from '@common/design'
import type { Row } from '@/components/host'
import { asStored } from '@/components/host/row-words'
import { get_Date, get_DateTime, timestampOf, type DateValue } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** A row as an event. Whatever its fields are called, the calendar draws only what the design names. */
export interface CalendarEvent {
  /** With the names that calendars know. */
  drawn: Row
  /** What scripts and templates get: the row, with these names beside its own. */
  record: Row
}

export function calendarEvent(row: Row, config: ControlDescriptor, words = asStored): CalendarEvent {
  // Scripts may bring rows that are events already.
  const drawn: Row = config.startfield ? {} : { ...row }
  const moments: Row = {}
  const take = (name: string, setting: string) => {
    const field = textOf(config[setting])
    if (field) drawn[name] = row[field]
  }
  const takeMoment = (name: string, setting: string) => {
    take(name, setting)
    if (config[setting]) moments[name] = get_DateTime(drawn[name] as DateValue)
  }
  take('id', 'idfield')
  if (textOf(config.defview).startsWith('resource')) {
    take('resourceId', config.labelfieldid1 ? 'labelfieldid1' : 'labelfield')
  }
  takeMoment('start', 'startfield')
  if (row[textOf(config.endfield)] !== row[textOf(config.startfield)]) takeMoment('end', 'endfield')
  take('title', 'titlefield')
  take('color', 'colorfield')
  take('backgroundColor', 'bgcolorfield')
  take('borderColor', 'bordercolorfield')
  take('textColor', 'textcolorfield')
  const record = { ...row, ...drawn, ...moments }
  drawn.title = words(config.titlefield || 'title', drawn.title)
  return { drawn, record }
}

/** A row of the area on the left, with its children. */
export interface Resource {
  id: unknown
  /** As people read it. */
  row: Row
  children: Resource[]
}

export function resourcesOf(rows: unknown, config: ControlDescriptor, words = asStored): Resource[] {
  if (!Array.isArray(rows)) return []
  const childField = textOf(config.childname)
  return (rows as Row[]).map((row) => ({
    id: row[textOf(config.labelfieldid) || 'id'],
    row: Object.fromEntries(Object.entries(row).map(([field, value]) => [field, words(field, value)])),
    children: childField ? resourcesOf(row[childField], config, words) : [],
  }))
}

/** For timelines without a data set for the area on the left: what the events have in the field `labelfield`. */
export function resourcesOfEvents(
  rows: readonly Row[],
  config: ControlDescriptor,
  words = asStored,
): Resource[] {
  const field = textOf(config.labelfield)
  if (!field || config.resdatasource) return []
  return [...new Set(rows.map((row) => textOf(row[field])))].map((id) => ({
    id,
    row: { [field]: words(field, id) },
    children: [],
  }))
}

/** Where an event lies in a calendar. */
export interface Span {
  start: string
  /** The first moment after it. */
  end: string
  allDay: boolean
  /** Its row says when it ends. */
  hasEnd: boolean
  /** Its row has days without a time: the end is the last day that the event covers. */
  endsWithDay: boolean
}

const isMoment = (text: string) => /^\d{4}-\d\d-\d\d/.test(text)
const isDay = (text: string) => text.length === 10
const isWithoutTime = (value: unknown) => /^\d+([-/])\d+\1\d+$/.test(textOf(value).trim())

/** None for an event without a start, which no calendar can show. */
export function spanOf(drawn: Row): Span | undefined {
  const start = get_DateTime(drawn.start as DateValue)
  const end = get_DateTime(drawn.end as DateValue)
  if (!isMoment(start)) return undefined
  const hasEnd = isMoment(end) && end > start
  const allDay = isDay(start) && (!hasEnd || isDay(end))
  const endsWithDay = isWithoutTime(hasEnd ? drawn.end : drawn.start)
  const span = { start, allDay, hasEnd, endsWithDay }
  if (!hasEnd) return { ...span, end: allDay ? start : anHourAfter(start) }
  return { ...span, end: endsWithDay ? get_Date(besideDay(new Date(timestampOf(end)), 1)) : end }
}

/** The end of an event that the user has moved or resized, as its row says it: where days stand there, the last one. */
export function endAsStored({ end, allDay }: { end: Date; allDay: boolean }, before: Span | undefined): Date {
  const isLastDay = before?.endsWithDay && before.allDay === allDay && isDay(get_DateTime(end))
  return isLastDay ? besideDay(end, -1) : end
}

/** The same time on another day. */
function besideDay(date: Date, days: number): Date {
  const other = new Date(date)
  other.setDate(date.getDate() + days)
  return other
}

/** Within the same day, so that the event doesn't show in two. */
function anHourAfter(start: string): string {
  const hour = Number(start.slice(11, 13)) + 1
  return hour < 24
    ? `${start.slice(0, 11)}${String(hour).padStart(2, '0')}${start.slice(13)}`
    : `${start.slice(0, 11)}23:59:59`
}
