// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { formHost, show } from '@/components/host/testing'
import { mousePlace, placeOf } from './place'
import { createSchedule } from './schedule'
import { hasTools } from './settings'
import ToolButton from './ToolButton.vue'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

const page = { width: 800, height: 600 }

// On a page of 800 by 600, "900,700" lies outside both ways and becomes 800 - 30 = 770 and 600 -
// 30 = 570, whatever the designer chose. "100" lacks its second number and gives undefined instead
// of falling back to the corner. In the "def" case the empty pointleft is left out, and without
// any pointpos no corner matches.
test.each([
  ['900,700', { pointpos: 'lt' }, { left: '770px', top: '570px' }],
  ['100,0', {}, { left: '100px', top: '0px' }],
  ['100', { pointpos: 'lt' }, undefined],
  ['', { pointpos: 'lb' }, { left: '10px', bottom: '10px' }],
  ['', { pointpos: 'def', pointbottom: '20px', pointleft: '' }, { bottom: '20px' }],
  ['', {}, undefined],
])('dragged to "%s" with %o the button stands at %o', (dragged, settings, place) => {
  expect(placeOf(dragged, settings, page)).toEqual(place)
})

test('a dragged button stays in its area', () => {
  // The lowest top is 600 - 20 = 580, so 900 is set to 580 - 30 = 550, and the negative left is
  // raised to 0.
  expect(mousePlace({ left: -5, top: 900 }, page)).toEqual({ left: 0, top: 550 })
  // The left edge may reach 800 - 40 = 760 at most.
  expect(mousePlace({ left: 790, top: -1 }, page)).toEqual({ left: 760, top: 0 })
})

test('a form has the tools that its designer switched on', async () => {
  expect([{}, undefined, { helpInfo: 'x' }, { bitemset: '1' }].map(hasTools)).toEqual([
    false,
    false,
    true,
    true,
  ])
  // Switches come as text, number or boolean, and the 0 of bviewlog counts as off, so no log entry
  // is expected in the list.
  const formconfig = { helpInfo: 'x', bitemset: 1, btempsave: true, bviewlog: 0 }
  const element = show(formHost({ formid: 'f' }), ToolButton, { host: formHost(), formconfig })
  element.querySelector('button')?.click()
  await nextTick()
  expect([...element.querySelectorAll('li')].map((item) => item.textContent?.trim())).toEqual([
    '功能说明',
    '暂存数据',
    '打开暂存',
  ])
})

test('a press that moves the button is no click, and its place is kept', async () => {
  // The form id is part of the key under which the place is stored, so an id of its own keeps this
  // test apart from the others.
  const host = formHost({ formid: 'moved' })
  const element = show(host, ToolButton, { host, formconfig: { btempsave: 1 } })
  const button = element.querySelector('button')
  const mouse = (type: string, x: number) =>
    new MouseEvent(type, { bubbles: true, clientX: x, clientY: 0, buttons: 1, detail: 1 })
  button?.dispatchEvent(mouse('mousedown', 0))
  // The move and the release go to the document, as the mouse may have left the button by then.
  document.dispatchEvent(mouse('mousemove', 30))
  document.dispatchEvent(mouse('mouseup', 30))
  // A browser can send a click after the release even when the mouse was moved, so the test sends
  // one too; it must not open the list.
  button?.dispatchEvent(mouse('click', 30))
  await nextTick()
  expect(element.querySelector('li')).toBeNull()
  // Two whole numbers with a comma are the form that placeOf splits again.
  expect(store.get('zolva_toolbarpostmoved')).toMatch(/^-?\d+,-?\d+$/)
  // This press has no move in between and must open the list, which shows that the drag swallowed
  // only its own click.
  button?.dispatchEvent(mouse('mousedown', 30))
  button?.dispatchEvent(mouse('click', 30))
  await nextTick()
  expect(element.querySelector('li')).not.toBeNull()
})

// Calls and prepared replies would otherwise last from test to test, and the tests below count
// calls or pick them by position.
beforeEach(() => {
  vi.mocked(callOperation).mockReset()
})

test('a page whose reminder did not come is no page without one', async () => {
  const schedule = createSchedule('/show?formid=f')
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await schedule.load()
  expect(schedule.fault).toContain('无法连接服务器')
  // A refusal is an answer, namely that there is no reminder, so it also wipes the fault left by
  // the lost connection before.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '还没有订阅' })
  await schedule.load()
  expect(schedule.fault).toBe('')
})

test('a reminder keeps the time that its user reads', async () => {
  const stored = { scheduletype: 'w', weekdays: [1, 3], dtime: '2026-03-02T09:30:00', id: '7' }
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: stored })
  const schedule = createSchedule('/show?formid=f')
  await schedule.load()
  await schedule.save()
  // Call 0 is the loading and call 1 the saving. The stored reply has no curl, so the one expected
  // below comes from createSchedule.
  const [, sent] = vi.mocked(callOperation).mock.calls[1] ?? []
  expect(JSON.parse(String(sent?.data))).toMatchObject({
    dtime: '2026-03-02 09:30:00',
    weekdays: [1, 3],
    id: '7',
    curl: '/show?formid=f',
  })
})

// Both lists start empty, so choosing the kind alone is not enough, and the server must not be
// asked.
test.each(['w', 'm'] as const)('a reminder of the kind "%s" needs a day', async (scheduletype) => {
  const schedule = createSchedule('/show?formid=f')
  schedule.info.scheduletype = scheduletype
  expect(await schedule.save()).toBe(false)
  expect(callOperation).not.toHaveBeenCalled()
})
