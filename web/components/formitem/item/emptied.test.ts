// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { isBlank } from '@common/blank'
import { edits } from '@/components/host/edits'
import type { Row } from '@/components/host'
import { saveRequest } from '@/components/host/record/request'
import { fakeHost } from '@/components/host/testing'
import { itemOf } from './testing'

// Checks that emptying a control still reaches the server, over a fake host that has only the
// edits feature. Each row puts a stored value into the record, begins the edit, sends the
// control's own form of "empty" (undefined, null or '') through change, and reads the head of the
// save request back from its JSON.
vi.mock('@/lib/messages')

test.each([
  ['number', 'string', 12, undefined],
  ['number', 'number', 12, undefined],
  ['number', 'number', 12, ''],
  ['text', 'number', 12, ''],
  ['text', 'string', 'a', ''],
  ['date', 'string', '2027/01/05', null],
  ['datetime', 'string', '2027/01/05 08:30:00', null],
  ['select', 'string', 'a', undefined],
  ['select', 'number', 1, undefined],
  ['refer', 'string', 'a', ''],
  // A draft has emptied it, and the record still holds a value.
  ['number', 'number', null, undefined],
  ['select', 'string', null, undefined],
])('a %s box over a %s field that is emptied says so to the server', (type, dbtype, stored, cleared) => {
  const host = fakeHost([edits], {
    formlock: false,
    vostate: 'edit',
    rules: {},
    fieldErrors: {},
    validateField: () => undefined,
    valueChanged: () => undefined,
    setRules: () => undefined,
  })
  host.headitems.f = { field: 'f', title: 'F', type: 'string', dbtype }
  Object.assign(host.data, { keyid: '1', f: stored })
  host.beginEdit('edit')
  itemOf(host, { type, key: '1', name: 'box', field: 'f' }).change(cleared)
  const head = JSON.parse(saveRequest(host, []).head) as Row
  // JSON drops keys whose value is undefined, so a field left at undefined would be missing here,
  // and the server could not tell it from an untouched one.
  expect(head).toHaveProperty('f')
  expect(isBlank(head.f)).toBe(true)
})
