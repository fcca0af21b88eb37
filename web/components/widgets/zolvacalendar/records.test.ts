/*
 * Checks how rows become events, spans and resources, and how a changed end goes back into its
 * row. The tests follow a row from calendarEvent to spanOf and back through endAsStored, since the
 * end that a calendar draws is the moment after the event, while a row may hold its last day. The
 * second half covers what is left out: events without a usable start, and fields that no setting
 * names.
 */
import { expect, test } from 'vitest'
import { get_DateTime, timestampOf } from '@/lib/format/dates'
import { calendarEvent, endAsStored, resourcesOf, resourcesOfEvents, spanOf } from './records'

const config = {
  defview: 'resourceTimeline',
  idfield: 'code',
  startfield: 'from',
  endfield: 'to',
  titlefield: 'subject',
  labelfieldid: 'no',
  labelfieldid1: 'room',
  childname: 'parts',
}

test('an event has its row with the names that calendars know, and the row stays as it was', () => {
  // Modules run in strict mode, so a write to the frozen row would throw and fail the test.
  const row = Object.freeze({
    code: 7,
    from: '2024-03-01 09:00:00',
    to: '2024-03-02',
    subject: 'a',
    room: 'r1',
  })
  // The id, resourceId and title come from code, room and subject.
  expect(calendarEvent(row, config).record).toEqual({
    ...row,
    id: 7,
    resourceId: 'r1',
    start: '2024-03-01 09:00:00',
    end: '2024-03-02',
    title: 'a',
  })
  // Only a defview that begins with "resource" takes a resourceId.
  expect(calendarEvent(row, { ...config, defview: 'dayGridMonth' }).drawn).not.toHaveProperty('resourceId')
  // Equal start and end values count as no end, so the end is not taken over.
  expect(calendarEvent({ ...row, to: row.from }, config).drawn).not.toHaveProperty('end')
})

test.each([
  ['2024-03-01', '', { start: '2024-03-01', end: '2024-03-01', allDay: true, hasEnd: false }],
  // A day is the last one that the event covers; a midnight is the moment after it.
  ['2024-02-27', '2024-02-29', { start: '2024-02-27', end: '2024-03-01', allDay: true, hasEnd: true }],
  ['2024/02/27 09:30:00', '2024/02/29', { end: '2024-03-01', allDay: false, hasEnd: true }],
  ['2024-02-27 00:00:00', '2024-02-29 00:00:00', { end: '2024-02-29', allDay: true, hasEnd: true }],
  ['2024-03-01', '2024-03-01 10:00:00', { end: '2024-03-01 10:00:00', allDay: false, hasEnd: true }],
  ['2024-03-01 09:30:00', '2024-02-01', { end: '2024-03-01 10:30:00', allDay: false, hasEnd: false }],
  ['2024-03-01 23:30:00', 'soon', { end: '2024-03-01 23:59:59', allDay: false, hasEnd: false }],
])('an event from "%s" to "%s"', (start, end, span) => {
  expect(spanOf({ start, end })).toMatchObject(span)
})

test.each([
  ['2024-02-27', '2024-02-29', '2024-03-01'],
  ['2024-02-27', '', '2024-02-28'],
  ['2024-02-27 00:00:00', '2024-02-29 00:00:00', '2024-03-01 00:00:00'],
  ['2024-02-27 09:00:00', '2024-02-29 10:00:00', '2024-03-01 10:00:00'],
])(
  'an event from %j to %j that is made a day longer ends there when it is loaded again',
  (start, end, stored) => {
    // Without an end the span ends on its start day, 2024-02-27. Two days more give the 29th, and
    // the stored last day is the 28th.
    const span = spanOf({ start, end })
    const day = new Date(timestampOf(span?.end))
    // The calendar gives an event without an end one day.
    day.setDate(day.getDate() + (end ? 1 : 2))
    // Both sides pass through get_DateTime, because one is a Date and the other a text.
    expect(get_DateTime(endAsStored({ end: day, allDay: span?.allDay ?? false }, span))).toBe(
      get_DateTime(stored),
    )
    expect(get_DateTime(spanOf({ start, end: stored })?.end)).toBe(get_DateTime(day))
  },
)

test.each(['2024-02-27', '2024-02-29'])(
  'an event of some hours ends at its hour, though its row says %s',
  (end) => {
    // Months count from 0, so this is 27 February.
    const noon = new Date(2024, 1, 27, 12)
    expect(endAsStored({ end: noon, allDay: false }, spanOf({ start: '2024-02-27 09:00:00', end }))).toBe(
      noon,
    )
  },
)

test.each(['', null, undefined, 'soon'])('an event that starts at %j is left out', (start) => {
  expect(spanOf({ start })).toBeUndefined()
})

test('fields that bear the calendar’s own names count only where the design names them', () => {
  // The equal from and to keep an end out, and the row's own end of 2030 must not slip in instead.
  const row = { code: 7, from: '2024-03-01', to: '2024-03-01', end: '2030-01-01', color: 'red', title: 'Dr.' }
  const { drawn } = calendarEvent(row, { idfield: 'code', startfield: 'from', endfield: 'to' })
  expect(drawn).toEqual({ id: 7, start: '2024-03-01' })

  // The number in children must not be taken for child rows, nor the x in id for the id.
  const rooms = [{ no: 1, children: 3, parts: [{ no: 2, id: 'x' }] }]
  expect(resourcesOf(rooms, { ...config, childname: '' })).toEqual([{ id: 1, row: rooms[0], children: [] }])
  expect(resourcesOf(rooms, config)[0]?.children).toEqual([{ id: 2, row: { no: 2, id: 'x' }, children: [] }])
})

test('a timeline that names a field of its events has a line for each of its values', () => {
  const named = { defview: 'resourceTimelineWeek', labelfield: 'room' }
  // r1 occurs twice but gives one line, at its first place.
  const rows = [{ room: 'r1' }, { room: 'r2' }, { room: 'r1' }]
  expect(resourcesOfEvents(rows, named)).toEqual([
    { id: 'r1', row: { room: 'r1' }, children: [] },
    { id: 'r2', row: { room: 'r2' }, children: [] },
  ])
  expect(calendarEvent({ room: 'r2' }, named).drawn).toMatchObject({ resourceId: 'r2' })
  expect(resourcesOfEvents(rows, { ...named, resdatasource: 'rooms' })).toEqual([])
})
