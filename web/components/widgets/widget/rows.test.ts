// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { Host, Row } from '@/components/host'
import { untilAnswered } from '@/lib/data-facts'
import { createWidget, widgetRows } from './widget'

type Place = Record<'data' | 'remotedata', Row>

interface Asked {
  part?: Place
  /** The row of the card around. */
  row?: Row
  datasource?: string
  recordFirst?: boolean
}

/**
 * Gives the rows of a widget that stands on a bare host. Without `row` it gets the host's own
 * record as its `formdata`, and without `part` it stands in none, so each case names just what
 * differs.
 */
function found(host: Partial<Place>, { part, row, datasource = 'list', recordFirst }: Asked = {}): unknown[] {
  const entry = { type: 'timeline', view: vi.fn<never>(), rows: { code: 'datasource', recordFirst } }
  const given = { config: { datasource }, formdata: row ?? host.data }
  const surroundings = { part: part ?? null, form: host } as { part: Host | null; form: Host }
  return widgetRows(createWidget(entry, given, surroundings))
}

/**
 * One row that carries the name of its place, so that the row found tells where the widget looked.
 */
const rows = (name: string) => [{ name }]
const awaited = { list: untilAnswered([]) }
const both = { data: { list: rows('record') }, remotedata: { list: rows('set') } }

test('a widget finds no lines that nobody has entered yet', () => {
  // Both lines are blank at first. The first then gets a name and the flag '1', so only the second
  // is left out.
  const list = [1, 2].map(() => ({ name: '', sys_zolvaflag: '' }))
  Object.assign(list[0] ?? {}, { name: 'typed', sys_zolvaflag: '1' })
  expect(found({ data: { list }, remotedata: {} })).toEqual(list.slice(0, 1))
})

// The cases call `found` while the table is built, so each holds a finished result. Without a
// third entry nothing may be found: the part that still waits gives [] although the host has rows.
test.each([
  ['what a grid has loaded, not the place that waits', found({ ...both, remotedata: awaited }), 'record'],
  ['its data set before the record', found(both), 'set'],
  ['the record first, where it shares a grid', found(both, { recordFirst: true }), 'record'],
  ['its part first, though that still waits', found(both, { part: { data: awaited, remotedata: {} } })],
  ['the row of the card around it', found(both, { row: { list: rows('own') } }), 'own'],
  ['a list by a name in capitals', found(both, { datasource: 'LIST' }), 'set'],
  ['a record as one row', found({ remotedata: { list: { name: 'one' } } }), 'one'],
  ['no row in an empty record', found({ remotedata: { list: {} } })],
  ['no field of that name', found({ ...both, data: { list: 'text' } }, { recordFirst: true }), 'set'],
])('a widget finds %s', (_what, shown, name?: string) => {
  expect(shown).toEqual(name ? rows(name) : [])
})
