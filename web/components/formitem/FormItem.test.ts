// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick, reactive, watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { inputKinds } from '@common/fields/input-kinds'
import { setToday } from '@/kit/today'
import { getDate } from '@/lib/format/dates'
import { createHost } from '@/components/host'
import { toasts } from '@/lib/testing'
import { beginEntry } from '@/components/host/record/written'
import { formHost, showNext } from '@/components/host/testing'
import { show } from './item/testing'
import * as controls from './controls'
import FormItem from './FormItem.vue'

// Vitest lifts both mock calls above the imports, so the modules imported further up already
// receive the replaced versions.
vi.mock('@/lib/messages')
// The real module is spread in first, so just `callOperation` differs: it resolves at once with
// success and an empty result, while its sibling exports keep working as they do elsewhere.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: () => Promise.resolve({ bsuc: true, result: [] }),
}))

/**
 * A missing element makes this a silent no-op, so a test has to notice the absence by its own
 * expectations. The event cannot be cancelled, therefore `defaultPrevented` stays false on it; the
 * test of line breaks builds its own event for that reason. No keyup follows.
 */
const press = (element: Element | null | undefined, key: string) =>
  element?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))

/**
 * Replaces the whole text of the box instead of adding to it. Setting `value` from code fires no
 * event, so `input` is sent by hand; `change` follows unless `isDone` is false, which stands for a
 * user who is still typing.
 */
function type(input: HTMLInputElement | null | undefined, text: string, isDone = true): void {
  if (!input) throw new Error('There is no input')
  input.value = text
  input.dispatchEvent(new Event('input', { bubbles: true }))
  if (isDone) input.dispatchEvent(new Event('change', { bubbles: true }))
}

function draw(config: ControlDescriptor, members: Parameters<typeof formHost>[0] = {}) {
  // The item gets the host's own `data` and `filterdata` objects as props, so a test can write to
  // `host.data` as a script would and read there what the box has stored.
  const host = formHost(members)
  const page = show(host, FormItem, {
    config,
    formdata: host.data,
    filterdata: host.filterdata,
    remotedata: {},
  })
  // Looks the element up at each call, so it returns what is drawn at that moment. The type
  // parameter is a mere assertion: asking for an input by a selector that matches something else
  // goes unnoticed.
  const find = <Found extends Element = HTMLInputElement>(css: string) => page.querySelector<Found>(css)
  return { host, page, find }
}

test('a text reaches the record with every key and the form when it is done', async () => {
  const valueChanged = vi.fn()
  const { host, page, find } = draw({ type: 'text', title: '客户', field: 'f' }, { valueChanged })
  const input = find('input')
  expect(find('label')?.getAttribute('for')).toBe(input?.id)
  type(input, 'ab', false)
  // Every key reaches the record, but `valueChanged` waits for the `change` event. The second call
  // of `type` sends one, hence exactly one call, with the final text.
  expect([host.data.f, valueChanged.mock.calls.length]).toEqual(['ab', 0])
  type(input, 'abc')
  expect(valueChanged).toHaveBeenCalledExactlyOnceWith('f', 'abc')

  host.fieldErrors.f = '客户不能为空'
  await nextTick()
  // The id in `aria-describedby` is followed to the element it names, which proves that the
  // message is tied to this very input and not just drawn somewhere on the page.
  expect(page.querySelector(`#${input?.getAttribute('aria-describedby')}`)?.textContent).toBe('客户不能为空')
})

test.each([
  ['add', {}, 1],
  ['add', { breadonly: 1 }, 0],
  ['browse', { breadonly: 1 }, 1],
] as const)('in the state %s, Tab stops at a reference with %j %i times', (vostate, options, stops) => {
  const { page } = draw({ type: 'refer', field: 'f', options }, { vostate })
  const parts = [...page.querySelectorAll<HTMLElement>('input, button')]
  // Elements with a negative `tabIndex` can still be clicked but are skipped by Tab. A reference
  // that is read-only while a record is added is no stop at all, whereas in the state `browse` one
  // stop remains despite the same option.
  expect(parts.filter(({ tabIndex }) => tabIndex >= 0)).toHaveLength(stops)
})

test('typed dates and numbers are read, and what is none changes nothing', () => {
  const date = draw({ type: 'date', field: 'f' })
  type(date.find('input'), '2024-3-5')
  type(date.find('input'), 'soon')
  const number = draw({ type: 'number', field: 'f', options: { precision: 1, max: 2000, controls: true } })
  // The full-width digit and comma are read as 1,234.56 and rounded to one decimal, 1234.6.
  // Neither “many” nor “1,5” is a number here, so the arrow key counts on from the record: 1235.6.
  // Had “1,5” been read as 15 or 1.5, the result would be 16 or 2.5.
  type(number.find('input'), '１，234.56')
  type(number.find('input'), 'many')
  type(number.find('input'), '1,5')
  press(number.find('input'), 'ArrowUp')
  expect([date.host.data.f, number.host.data.f]).toEqual(['2024/03/05', 1235.6])
  // A number above `max` is not refused but brought down to it.
  type(number.find('input'), '9999')
  expect(number.host.data.f).toBe(2000)
})

test.each([
  [{ type: 'number', options: { precision: 2 } }, 99011.324, '99,011.32', '99011.32'],
  [{ type: 'number', options: { precision: 2, formatter: '#,###' } }, 99011.324, '99,011.32', '99011.32'],
  [{ type: 'number', options: { precision: 0 } }, 2026, '2026', '2026'],
  [{ type: 'datetime' }, '2026/12/17 09:10:33', '2026-12-17 09:10', '2026-12-17 09:10:33'],
  [{ type: 'date', options: { formatter: 'dd.MM.yyyy' } }, '2026/12/17', '17.12.2026', '17.12.2026'],
])(
  '%j shows %j as %s, and as %s from the first key on; what was selected stays selected, and the value as it is',
  async (config, value, shown, typed) => {
    const { host, find } = draw({ ...config, field: 'f' })
    host.data.f = value
    await nextTick()
    const input = find('input') as HTMLInputElement
    // Compares the selected part and not the whole value, so a text that is swapped without
    // renewing its selection fails the test.
    const selected = () => input.value.slice(input.selectionStart ?? 0, input.selectionEnd ?? 0)
    input.focus()
    input.select()
    await nextTick()
    const texts = [selected()]
    // Shift enters no character, so the switch to the text for typing is seen apart from any input
    // of the user.
    press(input, 'Shift')
    await nextTick()
    texts.push(selected())
    input.blur()
    await nextTick()
    expect([...texts, input.value, host.data.f]).toEqual([shown, typed, shown, value])
  },
)

const stored = { number: 8, date: '2027/01/05', time: '09:05:00', text: 'a' }
/**
 * Each value differs from its counterpart in `stored`, otherwise the box could show the old record
 * and nobody would see it.
 */
const others = { number: 9, date: '2027/02/06', time: '10:10:00', text: 'b' }

test.each(Object.keys(stored) as (keyof typeof stored)[])(
  'a %s box shows the record again after a letter that was typed and deleted, and keeps what it had when it goes',
  async (type) => {
    // The descriptor is reactive because the test hides the item later by changing `visible`, and
    // the drawing has to follow.
    const config: ControlDescriptor = reactive({ type, field: 'f' })
    const { host, find } = draw(config)
    const input = () => find('.field-input') as HTMLInputElement
    const typeInto = async (text: string) => {
      input().value = text
      input().dispatchEvent(new Event('input', { bubbles: true }))
      await nextTick()
    }
    host.data.f = stored[type]
    await nextTick()
    const shown = input().value
    // For the number 8 the box goes from “8” to “81” and back to “8”. The text then equals the one
    // the user started from, so blur is the sole sign that typing is over, and it must leave the
    // stored value as it was, in type and form.
    await typeInto(`${shown}1`)
    await typeInto(shown)
    // Browsers tell no change.
    input().dispatchEvent(new FocusEvent('blur'))
    expect(host.data.f).toBe(stored[type])
    host.data.f = others[type]
    await nextTick()
    expect(input().value).not.toBe(shown)

    // The old text is typed over the other record, and the item is then hidden with neither
    // `change` nor `blur`. What was typed has to be taken over as the box goes, or it would be
    // lost.
    await typeInto(shown)
    config.visible = false
    await nextTick()
    expect([host.data.f, find('input')]).toEqual([stored[type], null])
  },
)

test('a number that is typed and then moved by an arrow key is no entry of its own any more', async () => {
  const { host, find } = draw({ type: 'number', field: 'f', options: { controls: true } })
  const input = find('input') as HTMLInputElement
  type(input, '9', false)
  press(input, 'ArrowUp')
  await nextTick()
  // After the arrow key the record holds 10. If the typed “9” were still remembered as an
  // unfinished entry, either of these events would write it back over the 10.
  for (const name of ['change', 'blur']) input.dispatchEvent(new Event(name))
  expect([host.data.f, input.value]).toEqual([10, '10'])
})

test('digits replace a number that a script fills in under the cursor, and an arrow key no number that stands there', async () => {
  document.body.innerHTML = ''
  const { host, find } = draw({ type: 'number', field: 'f', options: { precision: 2 } })
  const input = find('input') as HTMLInputElement
  input.focus()
  host.data.f = 60000
  await nextTick()
  // All nine characters of “60,000.00” are selected, so the next digit replaces the number instead
  // of being put in front of or behind it.
  expect([input.value, input.selectionStart, input.selectionEnd]).toEqual(['60,000.00', 0, 9])
  // “12o” is no number, so the arrow key has nothing to count from: the record keeps 60000 and
  // doesn't become 60001 behind the user's back.
  type(input, '12o', false)
  press(input, 'ArrowUp')
  expect(host.data.f).toBe(60000)
})

test('a text that a script writes in capitals keeps the cursor', async () => {
  document.body.innerHTML = ''
  const { host, find } = draw({ type: 'text', field: 'f' })
  // The watcher sets off itself once more by its own write, but capitals of capitals are the same
  // text, so the second write changes nothing and the chain ends.
  watch(
    () => host.data.f,
    (text) => (host.data.f = String(text).toUpperCase()),
  )
  const input = find('input') as HTMLInputElement
  input.focus()
  type(input, 'ABCD', false)
  await nextTick()
  for (const letter of 'xyz') {
    // Just the first letter is placed by the test; the others go where the cursor was left. “x” at
    // 2 makes ABXCD with the cursor at 3, then “y” and “z” follow it. A cursor that jumped to the
    // end would give ABXCDYZ.
    const at = letter === 'x' ? 2 : (input.selectionStart ?? 0)
    input.value = input.value.slice(0, at) + letter + input.value.slice(at)
    input.setSelectionRange(at + 1, at + 1)
    input.dispatchEvent(new Event('input', { bubbles: true }))
    await nextTick()
  }
  expect([input.value, host.data.f]).toEqual(['ABXYZCD', 'ABXYZCD'])
})

test.each(['text', 'refer'])(
  'what a script writes late is no part of what is typed into a %s',
  async (type) => {
    const { host, find } = draw({ type, field: 'f' })
    const input = find('input') as HTMLInputElement
    for (const text of ['m', 'my']) {
      input.value = text
      input.dispatchEvent(new Event('input', { bubbles: true }))
      await nextTick()
      // The script's value arrives after the typed one has been drawn. The box must go on showing
      // what the user typed, since the next key builds on it, and the final `change` stores “my”
      // in place of “auto”.
      host.data.f = 'auto'
      await nextTick()
      expect(input.value).toBe(text)
    }
    input.dispatchEvent(new Event('change'))
    expect(host.data.f).toBe('my')
  },
)

test('a text that is too long can be shortened, and holds no more than its limit when it grows', () => {
  const { host, find } = draw({ type: 'text', field: 'f', textlength: 3 })
  host.data.f = 'abcdef'
  // Five characters are still over the limit of three, but fewer than the six that were there, so
  // they are kept whole. Cutting them would destroy old text while its user is shortening it. The
  // seven that follow are a growth, and are cut to “abc”.
  type(find('input'), 'abcde')
  expect(host.data.f).toBe('abcde')
  type(find('input'), 'abcdefg')
  expect(host.data.f).toBe('abc')
})

test('a text keeps its line breaks, and Enter leads on from it', async () => {
  const config = { type: 'text', name: 'a', field: 'a' }
  const { host, find } = draw(config, { inputControls: [config, { ...config, name: 'b', field: 'b' }] })
  host.data.a = 'Street 12\n5th floor'
  await nextTick()
  const box = () => find<HTMLTextAreaElement>('textarea')
  expect(box()?.value).toBe('Street 12\n5th floor')
  // Made cancelable, because the test asks whether the default action was prevented: Enter must
  // move to the next field and not add a line break to the text.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  box()?.dispatchEvent(enter)
  expect([enter.defaultPrevented, host.inputControls[1]?.iscurrent]).toEqual([true, true])
  // An element that goes while it is typed into would take the keyboard along.
  box()?.dispatchEvent(new FocusEvent('focus'))
  // The new text has no line break any more, yet the box has to remain a textarea as long as it is
  // being edited.
  Object.assign(box() ?? {}, { value: 'Street 12' })
  box()?.dispatchEvent(new Event('input'))
  await nextTick()
  expect(box()?.value).toBe('Street 12')
})

test('a colour is locked with its form', async () => {
  const { page } = draw(
    { type: 'color', field: 'f' },
    { formlock: true, voucherinfo: { voucherno: 'v' } as never },
  )
  const boxes = () => [...page.querySelectorAll('input')]
  // The list must equal two times true, so this also waits until both inputs of the colour are
  // drawn. Either way of locking counts, `disabled` or `readOnly`.
  await vi.waitFor(() => expect(boxes().map((box) => box.disabled || box.readOnly)).toEqual([true, true]))
})

const ends = { trueval: '1', falseval: '0' }
const choice = (value: string) => ({ value, label: value })
const options = ['m', 'w'].map(choice)

// The columns are the settings, the stored value, what to click and the expected marks. A click
// makes the browser flip the mark by itself; as the script restores the same value at once, a
// drawing that merely compares old and new values would see no reason to set the mark right.
test.each<[ControlDescriptor, unknown, string, unknown[]]>([
  [{ type: 'switch', options: ends }, '0', 'input', [false]],
  [{ type: 'checkbox', options: ends }, '1', 'input', [true]],
  [{ type: 'radiogroup', options: { options } }, 'w', 'input', [false, true]],
  [{ type: 'radiogroup', options: { options: ['m', ''].map(choice) } }, '', 'input', [false, true]],
  [{ type: 'checkboxgroup', options: { options } }, 'w', 'input', [false, true]],
])('%j shows %j when a script takes a click back', async (config, value, css, expected) => {
  document.body.innerHTML = ''
  const { host, page, find } = draw({ field: 'f', ...config })
  host.data.f = value
  await nextTick()
  let clicks = 0
  watch(
    () => host.data.f,
    (now) => {
      // The watcher also hears its own restoring write. Without this line that write would be
      // counted as a click.
      if (now === value) return
      clicks++
      host.data.f = value
    },
  )
  const marks = [...page.querySelectorAll('input')]
  // The second round shows that the box still reports clicks after one was taken back. The timer
  // lets the watchers and the drawing finish before the marks are read.
  for (const round of [1, 2]) {
    find(css)?.click()
    await new Promise((done) => setTimeout(done))
    expect([clicks, marks.map(({ checked }) => checked)]).toEqual([round, expected])
  }
})

test('boxes are stored in the order in which they stand, whichever was ticked first', async () => {
  const { host, page } = draw({ type: 'checkboxgroup', field: 'f', options: { options } })
  host.data.f = 'former'
  // Clicked from last to first, “w” before “m”, and still stored as “m,w”. The value “former”
  // belongs to no box; it is kept, in front, and not dropped by the first click.
  for (const box of [...page.querySelectorAll('input')].reverse()) {
    box.click()
    await nextTick()
  }
  expect(host.data.f).toBe('former,m,w')
})

// Scripts may write booleans or numbers where the settings name texts. True and 1 match a
// `trueval` of '1', and false matches one of '0', so there a false ticks the box. With 'yes' and
// 'no' a true matches nothing and the box stays empty.
test.each([
  [true, ends, true],
  [1, ends, true],
  [false, { trueval: '0', falseval: '1' }, true],
  [false, ends, false],
  [true, { trueval: 'yes', falseval: 'no' }, false],
])(
  'a box into which a script has written %j, with %j, shows what is stored',
  async (value, options, isTicked) => {
    const { host, find } = draw({ type: 'switch', field: 'f', options })
    host.data.f = value
    await nextTick()
    expect(find('input')?.checked).toBe(isTicked)
  },
)

test('stars show the record when a script takes a choice back', async () => {
  const { host, page } = draw({ type: 'rate', field: 'f' })
  host.data.f = 3
  watch(
    () => host.data.f,
    () => (host.data.f = 3),
  )
  await vi.waitFor(() => expect(page.querySelectorAll('.el-rate__item')).toHaveLength(5))
  const last = page.querySelector<HTMLElement>('.el-rate__item:last-of-type')
  // The pointer moves over the last star before the click, as it does for a real user. The click
  // asks for 5, the watcher restores 3, and the stars must follow the record.
  last?.dispatchEvent(new MouseEvent('mousemove'))
  last?.click()
  await new Promise((done) => setTimeout(done))
  expect(page.querySelector('.el-rate')?.getAttribute('aria-valuenow')).toBe('3')
})

test('a shortcut of the calendar leads to no forbidden day', async () => {
  // Forbids what lies before today's midnight and what lies after this moment, which leaves
  // today's midnight as the one day to pick.
  const disabledevent = 'return date < new Date(new Date().setHours(0, 0, 0, 0)) || date > new Date()'
  const { host, page, find } = draw({ type: 'date', key: 'd', field: 'f', disabledevent })
  host.data.f = 'none yet'
  const pick = async (name: string) => {
    // The panel may still be open after a day that was refused, and another click on the input
    // isn't wanted then.
    if (!find('.pop-panel')) find('input')?.click()
    await vi.waitFor(() => expect(find('.shortcuts')).not.toBeNull(), 10_000)
    const shortcuts = [...page.querySelectorAll<HTMLElement>('.shortcuts > button')]
    shortcuts.find(({ textContent }) => textContent.trim() === name)?.click()
    await nextTick()
    return host.data.f
  }
  expect(await pick('昨天')).toBe('none yet')
  expect(await pick('今天')).toBe(getDate(new Date()))
})

// The script forbids the days before 15 December 2026. Typing that month stores its first day, and
// typing the year stores 1 January, though both days are forbidden themselves: it is enough that
// the period holds an allowed one. A single forbidden day is refused with a message, and the
// record stays null.
test.each([
  ['month', '2026-12', '2026/12/01', []],
  ['year', '2026', '2026/01/01', []],
  ['date', '2026-12-14', null, ['“2026-12-14” 不是可选的内容，请重新选择']],
])('a %s of which the calendar offers a day may be typed: %s', (datetype, typed, stored, told) => {
  vi.clearAllMocks()
  const disabledevent = 'return date < new Date(2026, 11, 15)'
  const { host, find } = draw({ type: 'date', key: 'd', field: 'f', disabledevent, options: { datetype } })
  type(find('input'), typed)
  expect([host.data.f, toasts().map(([, text]) => text)]).toEqual([stored, told])
})

test('whoever types a day over the new year reads which year it was taken for', () => {
  vi.clearAllMocks()
  const { host, find } = draw({ type: 'date', field: 'f' })
  const stored = ['2026/12/28', '2027/01/04'].flatMap((day) => {
    setToday(day)
    // The comma expression types first and then reads the record. On 28 December “12-30” is two
    // days ahead, and on 4 January “1-5” is the next day: both are stored without a word. The
    // other two, “1-5” in December and “12-30” in January, are the ones whose year is told.
    return ['12-30', '1-5'].map((typed) => (type(find('input'), typed), host.data.f))
  })
  expect(stored).toEqual(['2026/12/30', '2026/01/05', '2026/12/30', '2027/01/05'])
  expect(toasts().map(([, text]) => text)).toEqual([
    '“1-5” 没有年份，已填为 “2026-01-05”',
    '“12-30” 没有年份，已填为 “2026-12-30”',
  ])
})

// The same text on the same day gets another year by `isfilter` alone: a record looks ahead to
// 2027, a filter looks back to 2026.
test.each([
  [{}, '2027-12-31'],
  [{ isfilter: 1 }, '2026-12-31'],
])(
  'in March, the last of December is the next one in a record, and the last one in a filter: %j',
  (more, day) => {
    vi.clearAllMocks()
    setToday('2027/03/10')
    type(draw({ type: 'date', field: 'f', ...more }).find('input'), '12-31')
    expect(toasts().map(([, text]) => text)).toEqual([`“12-31” 没有年份，已填为 “${day}”`])
  },
)

test('whoever asks for a whole year by a filter for each end gets this one', async () => {
  setToday('2027/03/10')
  const [first, last] = ['from', 'to'].map((field) => ({ type: 'date', field, isfilter: 1 }))
  const inputControls = [first, last] as ControlDescriptor[]
  const { host, find } = draw(last as ControlDescriptor, { inputControls })
  // The start of the range decides. By itself a filter would take “12-31” in March 2027 for 2026,
  // as the test before shows, and the range would end before it begins.
  host.filterdata.from = '2027/01/01'
  await nextTick()
  type(find('input'), '12-31')
  expect(host.filterdata.to).toBe('2027/12/31')
})

test("a calendar marks the company's day, and opens in the month that is being typed", async () => {
  const { host, find } = draw({ type: 'date', field: 'f' })
  const input = find('input') as HTMLInputElement
  const shown = async (mark: string) => {
    input.click()
    await vi.waitFor(() => expect(find(mark)).not.toBeNull(), 10_000)
    return [find('table')?.getAttribute('aria-label'), find(mark)?.textContent.trim()]
  }
  // Set after the field was drawn, so the calendar has to ask for today when it opens and not when
  // the field is set up.
  setToday('2026/02/10')
  expect(await shown('[aria-current]')).toEqual(['2026 February', '10'])
  // Without `change` the typed day counts for the calendar but not for the record, which is still
  // null at the end.
  type(input, '2027-3-5', false)
  await nextTick()
  expect(await shown('[aria-selected=true]')).toEqual(['2027 March', '5'])
  expect(host.data.f).toBeNull()
})

test('Enter leads on from the field that it was pressed in', () => {
  const config = { type: 'text', name: 'a', field: 'a' }
  const { host, find } = draw(config, { inputControls: [config, { ...config, name: 'b', field: 'b' }] })
  const release = () =>
    find('input')?.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }))
  // A keyup alone must do nothing: Enter may have been pressed in another field, with the cursor
  // moving here before the key was let go. Only a keydown in this field makes the release count.
  release()
  expect(host.inputControls[1]?.iscurrent).toBeUndefined()
  press(find('input'), 'Enter')
  release()
  expect(host.inputControls[1]?.iscurrent).toBe(true)
})

test('on a phone the page goes to a field that stops the save, and the keyboard stays away', () => {
  // Every app counts its ids anew.
  document.body.innerHTML = ''
  const inSight = vi.spyOn(Element.prototype, 'scrollIntoView')
  const config: ControlDescriptor = reactive({ type: 'text', field: 'f' })
  const { host, find } = draw(config, { ismobile: true })
  config.iscurrent = true
  // Becoming current without an error must not scroll. The flag then goes back to false, because
  // setting true over true would be no change. The checks follow without a tick, so the item has
  // to react at once.
  expect(inSight).not.toHaveBeenCalled()
  config.iscurrent = false
  host.fieldErrors.f = '客户不能为空'
  config.iscurrent = true
  expect(inSight.mock.contexts).toEqual([find('input')])
  expect(document.activeElement).not.toBe(find('input'))
})

test('a select is filled by keyboard', async () => {
  const options = { options: ['红', '绿', '蓝绿'].map((label, index) => ({ label, value: String(index) })) }
  const { host, page, find } = draw({ type: 'select', field: 'f', options })
  expect(find('ul')).toBeNull()
  type(find('input'), '绿', false)
  await nextTick()
  await nextTick()
  expect([...page.querySelectorAll('li')].map((entry) => entry.textContent?.trim())).toEqual(['绿', '蓝绿'])
  // The filtered list begins with its first entry marked, so one arrow down leads to the second,
  // whose value is '2'.
  press(find('input'), 'ArrowDown')
  press(find('input'), 'Enter')
  await nextTick()
  expect([host.data.f, find('input')?.value, find('ul')]).toEqual(['2', '蓝绿', null])
})

// With `bcreate` a text that is on no list becomes the value itself; without it the text isn't
// taken.
test.each([
  [{ bcreate: true }, '青'],
  [{}, ''],
])('a select with %j that is left half typed holds %j', async (options, expected) => {
  const { host, find } = draw({ type: 'select', field: 'f', options })
  type(find('input'), '青', false)
  await nextTick()
  await nextTick()
  press(find('input'), 'Tab')
  expect(host.data.f).toBe(expected)
})

// The record starts with '1', and the names are added to it, in whatever order they are typed. One
// unknown or disabled name spoils the whole entry: “绿、青” leaves '1' and doesn't add 绿. With
// `bcreate` unknown names are stored as they stand.
test.each([
  [{}, '绿、红', '1,2'],
  [{}, '绿、青', '1'],
  [{ options: [{ label: '绿', value: '2', disabled: true }] }, '绿', '1'],
  [{ bcreate: true }, '红、绿、青', '1,2,青'],
  [{ bcreate: true }, '青, 蓝', '1,青,蓝'],
])('a select of several with %j takes the names in “%s”: %s', async (more, text, expected) => {
  const choices = ['红', '绿'].map((label, index) => ({ label, value: String(index + 1) }))
  const { host, find } = draw({
    type: 'select',
    field: 'f',
    options: { multiple: 1, options: choices, ...more },
  })
  host.data.f = '1'
  await nextTick()
  type(find('input'), text, false)
  await nextTick()
  press(find('input'), 'Tab')
  expect(host.data.f).toBe(expected)
})

test.each<[string, string, string, string, string?]>([
  ['b', 'Enter', 'the first that is found', '2'],
  ['b', 'Enter Tab', 'the first that is found', '2'],
  ['乙', 'Tab', 'the one that is named', '3'],
  ['乙', 'Tab', 'the one that is named, also when a customer brings another along', '3', '1'],
  ['c', 'Tab', 'the value that was there', '0'],
])('%s and %s before a search has ended take %s', async (text, key, _taken, expected, brought) => {
  const options = { bremote: 1, remotesearch: 1, valuename: 'v', labelname: 'l' }
  const rows = (...list: [string, string][]) => list.map(([v, l]) => ({ v, l }))
  // Does nothing until a search has called `find`; from then on it ends that search. The script
  // calls `find` on the form at each search, so the test can exchange it without drawing anew.
  let answer: (found: unknown) => void = () => undefined
  const { host, find } = draw({
    type: 'select',
    key: 's',
    field: 'f',
    options,
    searchevent: 'return this.form.find(query)',
  })
  host.data.f = '0'
  const customer = beginEntry(host.data)
  await nextTick()
  Object.assign(host, { find: () => rows(['1', '甲']) })
  type(find('input'), 'a', false)
  await vi.waitFor(() => expect(find('li')?.textContent).toContain('甲'))
  Object.assign(host, { find: () => new Promise((resolve) => (answer = resolve)) })
  type(find('input'), text, false)
  await nextTick()
  await nextTick()
  for (const one of key.split(' ')) press(find('input'), one)
  // Asked for while the search is still running, as a save would be. It has to wait for the
  // answer, or the record would be saved without the choice.
  const isSaved = host.pending.settled()
  if (brought) {
    host.data.f = brought
    customer.wrote(['f'])
  }
  // Enter takes the first row, '2'. Tab takes a row just by its full name, so “乙” gives '3', even
  // over the '1' that was brought in meanwhile, and “c” leaves '0'.
  answer(rows(['2', '丙'], ['3', '乙']))
  await isSaved
  await vi.waitFor(() => expect(host.data.f).toBe(expected))
})

test.each([
  ['丙', 'Tab', '3'],
  ['乙', 'Enter', '1'],
  ['丁', 'Tab', ''],
])('%s and %s wait for the choices of a data set, and take %j', async (text, key, expected) => {
  const options = { bremote: 1, datasource: 'd', valuename: 'v', labelname: 'l' }
  const { host, page, find } = draw({ type: 'select', field: 'f', options })
  const load = { name: 'd', isAwaited: true }
  host.dataRules.underWay?.add(load)
  // A row of an earlier load, under a name that is typed below. While the new load is awaited it
  // must neither be offered nor taken: “乙” ends as '1', not as '9'.
  host.remotedata.d = [{ v: '9', l: '乙' }]
  type(find('input'), text, false)
  await vi.waitFor(() => expect(page.querySelector('ul')?.textContent.trim()).toBe('加载中'))
  press(find('input'), key)
  await nextTick()
  expect(find('input')?.value).toBe(text)
  // Tab wants the exact name, so “丙” gives '3' although “乙丙” contains it and stands before. Enter
  // takes the first name that contains the text, so “乙” gives '1'.
  host.remotedata.d = ['甲乙', '乙丙', '丙'].map((l, place) => ({ v: String(place + 1), l }))
  host.dataRules.underWay?.clear()
  await host.pending.settled()
  await vi.waitFor(() => expect(host.data.f).toBe(expected))
})

test.each([
  [0, ['丙', '丁'], '4'],
  [0, ['丙', ''], ''],
  [1, ['丙', '丁'], '3,4'],
  [1, ['丙', ''], ''],
])(
  'a select (of several: %s) takes what stood there last when its choices come late, of %j %j',
  async (...given) => {
    const [multiple, texts, expected] = given
    const options = { bremote: 1, datasource: 'd', valuename: 'v', labelname: 'l', multiple }
    const { host, find } = draw({ type: 'select', field: 'f', options })
    host.dataRules.underWay?.add({ name: 'd', isAwaited: true })
    await nextTick()
    // Several entries are made before any choice is known. A single select keeps the last, 丁, as
    // '4'; one of several gathers both as '3,4'.
    for (const text of texts) {
      type(find('input'), text, false)
      await nextTick()
      press(find('input'), 'Tab')
      await nextTick()
      await nextTick()
    }
    host.remotedata.d = ['甲', '乙', '丙', '丁'].map((l, place) => ({ v: String(place + 1), l }))
    host.dataRules.underWay?.clear()
    await host.pending.settled()
    await nextTick()
    expect(host.data.f).toBe(expected)
  },
)

test('what was typed into a select is not for the next record', async () => {
  const config = {
    type: 'select',
    key: 's',
    field: 'f',
    options: { bremote: 1, remotesearch: 1, bcreate: true },
  }
  const { host, find } = draw({ ...config, searchevent: 'return this.form.answer' })
  let answer: (rows: unknown) => void = () => undefined
  Object.assign(host, { answer: new Promise((resolve) => (answer = resolve)) })
  type(find('input'), '合格', false)
  await vi.waitFor(() => expect(find('li')).not.toBeNull())
  press(find('input'), 'Tab')
  const isDone = host.pending.settled()
  // The next record comes while the search for the old one is running. With `bcreate` the typed
  // text would become a value once the answer is empty, and it must not end up in the record now
  // shown.
  showNext(host)
  answer([])
  await isDone
  expect(host.data.f).toBe('')
})

test('a stored code gets its name from a search', async () => {
  const options = { bremote: 1, remotesearch: 1, valuename: 'v', labelname: 'l' }
  // Answers only a search without a text, whereas the script of the next test answers only a
  // search for the code itself. Together they require that a name is found either way.
  const searchevent = "return query ? [] : [{ v: '2', l: '乙' }]"
  const { host, find } = draw({ type: 'select', key: 's', field: 'f', options, searchevent })
  host.data.f = '2'
  await vi.waitFor(() => expect(find('input')?.value).toBe('乙'))
})

test('a code that is stored when a select is first drawn gets its name, too', async () => {
  const options = { bremote: 1, remotesearch: 1, valuename: 'v', labelname: 'l' }
  const searchevent = "return query === '2' ? [{ v: '2', l: '乙' }] : []"
  const config = { type: 'select', key: 's', field: 'f', options, searchevent }
  // The code is in the record before anything is drawn, so no change of the value can set off the
  // search: the first drawing has to.
  const { find } = draw(config, { data: { f: '2' } } as never)
  await vi.waitFor(() => expect(find('input')?.value).toBe('乙'))
})

test('a hidden item draws nothing, an unknown type an empty frame', () => {
  expect(draw({ type: 'text', field: 'f', visible: false }).page.childElementCount).toBe(0)
  expect(draw({ type: 'text', field: 'f', mobilehidden: 1 }, { ismobile: true }).page.childElementCount).toBe(
    0,
  )
  const { find } = draw({ type: 'future', title: '以后' })
  expect([find('label')?.textContent, find('input')]).toEqual(['以后', null])
})

test('a container draws its children with the same record', () => {
  const cols = [{ span: 12, items: [{ type: 'text', key: 'a', field: 'a' }] }]
  const { host, find } = draw({ type: 'layout', cols })
  type(find('input'), 'x')
  expect(host.data.a).toBe('x')
})

test('a host that is no form bears a text box and a button', async () => {
  const host = createHost({ features: [] })
  const items = [
    { type: 'text', key: 'a', field: 'a' },
    { type: 'button', key: 'b', clickevent: 'this.form.data.b = this.form.data.a' },
  ]
  const page = show(host, FormItem, { config: { type: 'layout', cols: [{ span: 24, items }] } })
  type(page.querySelector('input'), 'x')
  page.querySelector('button')?.click()
  await vi.waitFor(() => expect(host.data).toMatchObject({ a: 'x', b: 'x' }))
})

test('the table of inputs has just those controls that edit a field', () => {
  const all = Object.values(controls)
  const holds = (type: string) => fieldOf({ type }).holds ?? 'nothing'
  // What edits a field is known by its `value` binding, with `upload` added by name and `progress`
  // taken out below. The comparison works in both directions: a control without an entry in the
  // table fails, and so does an entry without a control.
  const editing = all.filter(({ type, value }) => value !== undefined || type === 'upload')
  const names = editing.map(({ type }) => type).filter((type) => type !== 'progress')
  expect(new Set(Object.keys(inputKinds).filter((type) => holds(type) !== 'nothing'))).toEqual(new Set(names))
  // Their frames hear the keys that lead on.
  expect(all.filter(({ type, framed }) => fieldOf({ type }).takesCursor && !framed)).toEqual([])
})

// An item inside a card's row gets no `filterdata` in its scripts, though the host has one.
test.each([
  [{}, '甲'],
  [{ parentrow: 'card' }, 'none'],
])('the scripts of an item that is given %j find the filter value %s', async (given, expected) => {
  const host = formHost()
  host.filterdata.q = '甲'
  const clickevent = "this.form.data.found = this.filterdata ? this.filterdata.q : 'none'"
  const page = show(host, FormItem, { config: { type: 'button', key: 'b', clickevent }, ...given })
  page.querySelector('button')?.click()
  await vi.waitFor(() => expect(host.data.found).toBe(expected))
})

test('the labels of a form stand at one width: its own, or else the one that their lasting titles need', () => {
  const field = (title: string, more = {}) => ({ type: 'text', title, field: title, ...more })
  const widthsOf = (config: ControlDescriptor, list: ControlDescriptor[], form = {}) => {
    const { find } = draw(config, { controls: { form, list } })
    const { style } = find<HTMLElement>('.field') ?? expect.unreachable()
    return ['--label-width', '--label-narrow'].map((name) => Number.parseInt(style.getPropertyValue(name)))
  }
  const city = field('City')
  const long = field('Delivery date')
  // The longer title sets the width for both fields, whichever is drawn. The form's `labelWidth`
  // goes before the measured width, and the field's own `labelwidth` before that.
  const [whole = 0, narrow] = widthsOf(city, [city, long])
  expect([whole > 110, narrow]).toEqual([true, 90])
  expect(widthsOf(long, [city, long])).toEqual([whole, narrow])
  expect(widthsOf(city, [city, long], { labelWidth: '80px' })).toEqual([80, 80])
  expect(widthsOf({ ...city, labelwidth: 60 }, [city, long])).toEqual([60, 60])
  // The long title now stands in a card that a formula may hide, so it isn't counted, and the
  // labels fall back to 90.
  const rare = { type: 'card', visibleformula: 'return false', cols: [long] }
  expect(widthsOf(city, [city, rare])).toEqual([90, 90])
})

test('the labels of a form are measured once, though phones change each field as it is set up', () => {
  const measured = vi.fn(() => 'Last')
  const last = Object.defineProperty({ type: 'text', field: 'last' }, 'title', { get: measured })
  const fields = ['a', 'b', 'c'].map((field) => ({ type: 'text', title: field, field }))
  const host = formHost({ controls: { form: {}, list: [...fields, last] }, ismobile: true })
  // The last field is left out of the drawing, so its title is read for measuring alone and the
  // counter tells how often that happened.
  for (const config of host.controls.list.slice(0, -1)) show(host, FormItem, { config, formdata: host.data })
  // Proves that the fields really were changed while being set up; otherwise the single
  // measurement would say nothing.
  expect(host.controls.list[0]?.options).toHaveProperty('placeholder')
  expect(measured).toHaveBeenCalledTimes(1)
})
