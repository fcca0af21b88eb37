// @vitest-environment happy-dom
import dayjs from 'dayjs'
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test } from 'vitest'
import DatePanel from './DatePanel.vue'

/**
 * Draws the panel with an owner that notes each pick and hands it back as the new value, as a real
 * field would. `part` finds a button or cell by its exact text and fails the test when there is
 * none.
 */
function open(kind: string, start?: Date) {
  document.body.replaceChildren()
  const page = document.createElement('div')
  document.body.append(page)
  const value = ref(start)
  const picked: string[] = []
  const onPick = (day: Date) => {
    picked.push(dayjs(day).format('YYYY/MM/DD HH:mm:ss'))
    value.value = day
  }
  createApp(() => h(DatePanel as Component, { value: value.value, kind, onPick })).mount(page)
  const part = (text: string) =>
    [...page.querySelectorAll<HTMLElement>('.calendar button, td')].find(
      ({ textContent }) => textContent.trim() === text,
    ) ?? expect.unreachable(text)
  const press = async (text: string) => {
    // A click made by script doesn't move the focus as a real one does.
    part(text).focus()
    part(text).click()
    await nextTick()
    await nextTick()
  }
  const keys = async (...names: string[]) => {
    for (const key of names) {
      // Looked up anew for each key, because the focus moves from cell to cell.
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
      await nextTick()
      await nextTick()
    }
  }
  return { value, picked, part, press, keys }
}

test('a day that is clicked in an empty field is given once, and midnight with it', async () => {
  const { picked, press } = open('datetime')
  await press('15')
  expect(picked).toEqual([dayjs().date(15).format('YYYY/MM/DD 00:00:00')])
})

// Month 11 is December, as `Date` counts from 0. The path climbs from the year to the decade to
// the list of decades, then down to March 1961. Only the day at its end is a pick.
test('the heading leads to another year and month, and gives nothing on the way', async () => {
  const { picked, press } = open('date', new Date(2026, 11, 20))
  for (const part of ['2026', '2020 - 2029', '1960-1969', '1961', 'Mar']) await press(part)
  expect(picked).toEqual([])
  await press('14')
  expect(picked).toEqual(['1961/03/14 00:00:00'])
})

// From 31 December 2026, `ArrowDown` gives 7 January, `ArrowLeft` the 6th, `PageDown` 6 February,
// `Home` Sunday 31 January and `End` Saturday 6 February. `PageUp` from the 31st stops at 30
// November, as that month is shorter. Months stand four to a row, so up from November is July; for
// years, `PageUp` goes back ten.
test.each([
  ['date', ['ArrowDown', 'ArrowLeft', 'PageDown', 'Home', 'End'], '2027/02/06'],
  ['datetime', ['PageUp', 'PageUp', 'ArrowRight'], '2026/10/31'],
  // The week of the row, which begins on the Sunday before.
  ['week', ['ArrowDown', 'Home'], '2027/01/04'],
  ['month', ['ArrowLeft', 'ArrowUp'], '2026/07/01'],
  ['year', ['ArrowRight', 'PageUp'], '2017/01/01'],
])('keys move about in a calendar for a %s, and Enter alone chooses', async (kind, moves, day) => {
  const { picked, keys } = open(kind, new Date(2026, 11, 31, 10, 30))
  document.querySelector<HTMLElement>('td[tabindex="0"]')?.focus()
  await keys(...moves)
  expect(picked).toEqual([])
  await keys('Enter')
  expect(picked).toEqual([`${day} ${kind === 'datetime' ? '10:30:00' : '00:00:00'}`])
})

// The cell is taken while December is drawn, then the value moves to March before the click. The
// pick is still 15 December, but its time is the newly typed 10:30, not the 8:00 from the start.
test.each(['date', 'datetime'])(
  'the day that is pressed counts, though a typed %s comes first',
  async (kind) => {
    const { value, picked, part } = open(kind, new Date(2026, 11, 1, 8))
    const pressed = part('15')
    value.value = new Date(2026, 2, 5, 10, 30)
    await nextTick()
    pressed.click()
    expect(picked).toEqual([`2026/12/15 ${kind === 'datetime' ? '10:30:00' : '00:00:00'}`])
  },
)
