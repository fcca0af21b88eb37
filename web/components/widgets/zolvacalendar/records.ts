import type { ControlDescriptor } from '@common/design'
import type { Row } from '@/components/host'
import { get_DateTime, type DateValue } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** What scripts and templates get of an event: its row, with the names that calendars know beside its own. */
export function eventRecord(row: Row, config: ControlDescriptor): Row {
  const record: Row = { ...row }
  const take = (name: string, setting: string, read = (value: unknown) => value) => {
    const field = textOf(config[setting])
    if (field) record[name] = read(row[field])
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
  return record
}

/** A row of the area on the left, with its children. */
export interface Resource extends Row {
  id?: unknown
  children?: Resource[]
}

export function resourceRecords(rows: unknown, config: ControlDescriptor): Resource[] {
  if (!Array.isArray(rows)) return []
  const idField = textOf(config.labelfieldid)
  const childField = textOf(config.childname)
  return (rows as Row[]).map((row) => {
    const { [idField]: id, [childField]: children, ...rest } = row
    const record: Resource = rest
    if (idField) record.id = id
    if (childField) record.children = resourceRecords(children, config)
    return record
  })
}

/** For timelines without a data set for the area on the left: what the events have in the field `labelfield`. */
export function resourcesOfEvents(rows: readonly Row[], config: ControlDescriptor): Resource[] {
  const field = textOf(config.labelfield)
  if (!field || config.resdatasource) return []
  return [...new Set(rows.map((row) => textOf(row[field])))].map((id) => ({ [field]: id, id }))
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

/** None for a record without a start, which no calendar can show. */
export function spanOf(record: Row): Span | undefined {
  const start = get_DateTime(record.start as DateValue)
  const end = get_DateTime(record.end as DateValue)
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
