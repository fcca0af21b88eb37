import type { ControlDescriptor } from '@common/design'
import type { Row } from '@/components/host'
import { get_DateTime, type DateValue } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** A row as an event. Whatever its fields are called, the calendar draws only what the design names. */
export interface CalendarEvent {
  /** With the names that calendars know. */
  drawn: Row
  /** What scripts and templates get: the row, with these names beside its own. */
  record: Row
}

export function calendarEvent(row: Row, config: ControlDescriptor): CalendarEvent {
  // Scripts may bring rows that are events already.
  const drawn: Row = config.startfield ? {} : { ...row }
  const take = (name: string, setting: string, read = (value: unknown) => value) => {
    const field = textOf(config[setting])
    if (field) drawn[name] = read(row[field])
  }
  const moment = (value: unknown) => get_DateTime(value as DateValue)
  take('id', 'idfield')
  if (textOf(config.defview).startsWith('resource')) {
    take('resourceId', config.labelfieldid1 ? 'labelfieldid1' : 'labelfield')
  }
  take('start', 'startfield', moment)
  if (row[textOf(config.endfield)] !== row[textOf(config.startfield)]) take('end', 'endfield', moment)
  take('title', 'titlefield')
  take('color', 'colorfield')
  take('backgroundColor', 'bgcolorfield')
  take('borderColor', 'bordercolorfield')
  take('textColor', 'textcolorfield')
  return { drawn, record: { ...row, ...drawn } }
}

/** A row of the area on the left, with its children. */
export interface Resource {
  id: unknown
  row: Row
  children: Resource[]
}

export function resourcesOf(rows: unknown, config: ControlDescriptor): Resource[] {
  if (!Array.isArray(rows)) return []
  const childField = textOf(config.childname)
  return (rows as Row[]).map((row) => ({
    id: row[textOf(config.labelfieldid) || 'id'],
    row,
    children: childField ? resourcesOf(row[childField], config) : [],
  }))
}

/** For timelines without a data set for the area on the left: what the events have in the field `labelfield`. */
export function resourcesOfEvents(rows: readonly Row[], config: ControlDescriptor): Resource[] {
  const field = textOf(config.labelfield)
  if (!field || config.resdatasource) return []
  return [...new Set(rows.map((row) => textOf(row[field])))].map((id) => ({
    id,
    row: { [field]: id },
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
}

const isMoment = (text: string) => /^\d{4}-\d\d-\d\d/.test(text)
const isDay = (text: string) => text.length === 10

/** None for an event without a start, which no calendar can show. */
export function spanOf(drawn: Row): Span | undefined {
  const start = get_DateTime(drawn.start as DateValue)
  const end = get_DateTime(drawn.end as DateValue)
  if (!isMoment(start)) return undefined
  const hasEnd = isMoment(end) && end > start
  const allDay = isDay(start) && (!hasEnd || isDay(end))
  return { start, end: hasEnd ? end : allDay ? start : anHourAfter(start), allDay, hasEnd }
}

/** Within the same day, so that the event doesn't show in two. */
function anHourAfter(start: string): string {
  const hour = Number(start.slice(11, 13)) + 1
  return hour < 24
    ? `${start.slice(0, 11)}${String(hour).padStart(2, '0')}${start.slice(13)}`
    : `${start.slice(0, 11)}23:59:59`
}
