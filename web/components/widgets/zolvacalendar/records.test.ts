import { expect, test } from 'vitest'
import { eventRecord, resourceRecords, resourcesOfEvents, spanOf } from './records'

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
  const row = Object.freeze({
    code: 7,
    from: '2024-03-01 09:00:00',
    to: '2024-03-02',
    subject: 'a',
    room: 'r1',
  })
  expect(eventRecord(row, config)).toEqual({
    ...row,
    id: 7,
    resourceId: 'r1',
    start: '2024-03-01 09:00:00',
    end: '2024-03-02',
    title: 'a',
  })
  expect(eventRecord(row, { ...config, defview: 'dayGridMonth' })).not.toHaveProperty('resourceId')
  expect(eventRecord({ ...row, to: row.from }, config)).not.toHaveProperty('end')
})

test.each([
  ['2024-03-01', '', { start: '2024-03-01', end: '2024-03-01', allDay: true, hasEnd: false }],
  ['2024-03-01', '2024-03-03', { start: '2024-03-01', end: '2024-03-03', allDay: true, hasEnd: true }],
  ['2024-03-01', '2024-03-01 10:00:00', { end: '2024-03-01 10:00:00', allDay: false, hasEnd: true }],
  ['2024-03-01 09:30:00', '2024-02-01', { end: '2024-03-01 10:30:00', allDay: false, hasEnd: false }],
  ['2024-03-01 23:30:00', 'soon', { end: '2024-03-01 23:59:59', allDay: false, hasEnd: false }],
])('an event from "%s" to "%s"', (start, end, span) => {
  expect(spanOf({ start, end })).toMatchObject(span)
})

test.each(['', null, undefined, 'soon'])('an event that starts at %j is left out', (start) => {
  expect(spanOf({ start })).toBeUndefined()
})

test('resources have their id and children at every level, whatever other fields say', () => {
  const rows = [{ no: 1, title: 'no parts', parts: [{ no: 2, id: 'x' }] }]
  expect(resourceRecords(rows, config)).toEqual([
    { id: 1, title: 'no parts', children: [{ id: 2, children: [] }] },
  ])
})

test('a timeline that names a field of its events has a line for each of its values', () => {
  const named = { defview: 'resourceTimelineWeek', labelfield: 'room' }
  const rows = [{ room: 'r1' }, { room: 'r2' }, { room: 'r1' }]
  expect(resourcesOfEvents(rows, named)).toEqual([
    { room: 'r1', id: 'r1' },
    { room: 'r2', id: 'r2' },
  ])
  expect(eventRecord({ room: 'r2' }, named)).toMatchObject({ resourceId: 'r2' })
  expect(resourcesOfEvents(rows, { ...named, resdatasource: 'rooms' })).toEqual([])
})
