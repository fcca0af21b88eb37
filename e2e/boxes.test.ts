// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import '@/lib/test-page'
import '@/components/host/testing'
import { rmSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { formRenderers } from '@/components/formitem/form-renderers'
import { addEntries, type Box, type Handle, type Place } from './entries/boxes'
import { fieldOf, fieldsIn, firstKey, makeCompany } from './entries/company'
import { meaningOf, plainValue } from './entries/meaning'
import { compose } from './hands'
import { button, prepareWalks } from './walks'

/**
 * Made while the module loads, since `prepareWalks` needs the folder's path on the next line.
 */
const folder = makeCompany()
const { server, openAs } = prepareWalks({ COMPANY_DIR: folder })
afterAll(() => rmSync(folder, { recursive: true }))

/** What stands in a box and what is written there next, by the beginning of its field's name. What is no text is typed anew. */
const values: readonly (readonly [RegExp, string, string])[] = [
  [/^number/, '12', '6'],
  [/^date2/, '2027-03', '2027-05'],
  [/^datetime/, '2027-03-04 09:05', '2027-05-06 10:15'],
  [/^date/, '2027-03-04', '2027-05-06'],
  [/^time/, '09:05:00', '10:15:00'],
  [/^select/, '合格', 'Day, short'],
  [/^refer/, '10', 'D1'],
  [/^color/, '#102030', 'red'],
  [/./, 'abc', 'xy'],
]

interface Course {
  /** Begins with a click into the box. */
  act(page: Page, next: string, click: () => Promise<void>): Promise<unknown>
  /** What stands there afterwards: 0 for what stood there before, 1 for what is written next. */
  anew: readonly number[]
  /**
   * For boxes of text, where typing goes on behind what is there. The order and repeats count: [0,
   * 1, 1] with `abc` and `xy` means `abcxyxy`.
   */
  text: readonly number[]
}

const escape = (browser: 'Windows' | 'Mac' | 'Safari') => ({ key: 'Escape', browser })
const courses: Record<string, Course> = {
  'click, type': { act: (page, next) => page.keyboard.type(next), anew: [1], text: [0, 1] },
  'click twice, type': {
    // The box has the focus already when the second click comes, and typing must still replace the
    // whole value of a box that is no text.
    async act(page, next, click) {
      await page.waitForTimeout(500)
      await click()
      await page.keyboard.type(next)
    },
    anew: [1],
    text: [0, 1],
  },
  'give a word up, type': {
    // Nothing of `li` may stay: the outcome is the same as if only `next` had been typed.
    async act(page, next) {
      await compose(page, 'li')
      await page.keyboard.type(next)
    },
    anew: [1],
    text: [0, 1],
  },
  'type, go elsewhere, come back, type': {
    // `next` is typed twice, but only a text keeps both; other boxes start anew after the second
    // click.
    async act({ keyboard, mouse }, next, click) {
      await keyboard.type(next)
      await mouse.click(...beside)
      await click()
      await keyboard.type(next)
    },
    anew: [1],
    text: [0, 1, 1],
  },
  'write half of it as a word that Enter ends in Safari': {
    // `2027-05` is split into the composed `2` and the typed `027-05`. For `6` nothing is left to
    // type, so the Enter that ends the word must not lose it.
    async act(page, next) {
      await compose(page, 'x', next.slice(0, 1), { key: 'Enter', browser: 'Safari' })
      await page.keyboard.type(next.slice(1))
    },
    anew: [1],
    text: [0, 1],
  },
  'type, Escape': {
    // Escape takes a value back but not a text: a number returns to 12, while a text stays
    // `abcxy`.
    async act({ keyboard }, next) {
      await keyboard.type(next)
      await keyboard.press('Escape')
    },
    anew: [0],
    text: [0, 1],
  },
  'Escape amid a word on a Mac': {
    act: (page) => compose(page, 'li', '', escape('Mac')),
    anew: [0],
    text: [0],
  },
  'Escape amid a word in Safari': {
    act: (page) => compose(page, 'li', '', escape('Safari')),
    anew: [0],
    text: [0],
  },
  'turn the wheel': { act: ({ mouse }) => mouse.wheel(0, 100), anew: [0], text: [0] },
}

/**
 * Evaluated in the page as a string, so it sees whatever has the focus at that moment.
 */
const takesText = `document.activeElement.matches('input:not([type=checkbox], [type=radio], [type=color], [type=range]), textarea')
  && !document.activeElement.readOnly`

/** Where nothing is. */
const beside = [1795, 2595] as const

/**
 * Has to name the same beginnings as the patterns in `values` before the last. A kind missing here
 * would be expected to append instead of being typed anew.
 */
const isText = (field: string) => !/^(number|color|date|time|select|refer)/.test(field)

/** Gives what is wrong with the box of a field, or nothing where it has none for texts. */
async function faultsOf(page: Page, place: Place, field: string): Promise<string[] | undefined> {
  const { keyboard, mouse } = page
  const meant = fieldOf(place, field)
  // What is chosen there comes to what was chosen before.
  const isSeveral = field === 'select2'
  // The first pattern that fits wins, so `date2` and `datetime` must stand before `date`.
  const [, ...texts] = values.find(([name]) => name.test(field)) ?? []
  const [first = '', next = ''] = texts as string[]
  // The handle is looked up anew for each click. End moves the caret behind the text, which the
  // `text` outcomes of the courses rely on.
  async function click(): Promise<void> {
    const [handle] = await page.evaluate<Handle[]>(`entries.handles('${place}', 0, '${field}')`)
    if (handle) await mouse.click(handle.x, handle.y)
    if (isText(field)) await keyboard.press('End')
  }
  // The click beside takes the focus away, and the wait lets pending work of the page finish
  // before anything is read or clicked next.
  async function leave(): Promise<void> {
    await mouse.click(...beside)
    await page.evaluate('activehost.pending.settled()')
  }
  async function find(): Promise<Box | undefined> {
    const boxes = await page.evaluate<Box[]>('entries.boxes()')
    return boxes.find((one) => one.place === place && !one.line && one.field === field)
  }
  // Gives what is shown and what is held, both in a form that can be compared with `meaning`.
  const read = async () => {
    const box = await find()
    return box && [meaningOf(box.shown, meant), plainValue(box.held, meant)]
  }
  await click()
  // Lists to choose from have a box to search in, which holds nothing.
  if (!(await page.evaluate(takesText)) || (await find())?.shown.ticked) {
    await leave()
    return undefined
  }
  const faults: string[] = []
  for (const [name, { act, anew, text }] of Object.entries(courses)) {
    // Without this, choices of the course before would still be there. A record keeps the field in
    // `data`, a list in `filterdata`.
    if (isSeveral)
      await page.evaluate(
        "(activehost.formid === 'entry' ? activehost.data : activehost.filterdata).select2 = ''",
      )
    await click()
    // Each course starts from `first`, written and left like any entry, so the outcome of one
    // course doesn't carry over into the next.
    await keyboard.press('Control+a')
    await keyboard.type(first)
    await leave()
    await click()
    await act(page, next, click)
    await leave()
    // For `select2`, [1] becomes 0 and 1, so both choices are wanted, joined by `、`. The set keeps
    // [0] from naming the first choice twice.
    const parts = isText(field) ? text : isSeveral ? new Set([0, ...anew]) : anew
    const wanted = [...parts].map((index) => [first, next][index]).join(isSeveral ? '、' : '')
    const meaning = meaningOf({ text: wanted }, meant)
    const isRight = async () => (await read())?.every((one) => one === meaning)
    // Waits up to about a second for the value to settle. A box that can't be found counts as not
    // right.
    for (let tries = 0; tries < 20 && !(await isRight()); tries++) await page.waitForTimeout(50)
    if (!(await isRight()))
      faults.push(`${field} in ${place}, ${name}: ${JSON.stringify(await read())}, not ${meaning}`)
  }
  return faults
}

const isFilter = (type = '') => formRenderers.find(type).value?.filter !== undefined

/** All fields are to be seen at once. */
async function open(route: string): Promise<Page> {
  const page = await openAs('bo', '/index')
  // `beside` lies just inside this size, at 1795 and 2595; a smaller window would put that click
  // outside the page.
  await page.setViewportSize({ width: 1800, height: 2600 })
  await addEntries(page, fieldsIn('cells'))
  await page.goto(server.page(route))
  await page.reload()
  await page.waitForFunction("window.activehost?.pending && document.querySelector('.entry')")
  return page
}

/**
 * Fields go one by one, as they share one mouse and keyboard. Those without a box for texts drop
 * out, while those without faults stay as empty lists, so the count shows that enough boxes were
 * really tried.
 */
async function tryBoxes(page: Page, place: Place, fields = fieldsIn(place)): Promise<void> {
  const found: string[][] = []
  for (const field of fields) found.push(...[await faultsOf(page, place, field)].filter((faults) => !!faults))
  expect(found.length).toBeGreaterThan(5)
  expect(found.flat().join('\n')).toBe('')
}

test('every kind of box in a record answers hands in the same way', async () => {
  const page = await open(`/show?formid=entry&key=${firstKey}`)
  await button(page, '修改').click()
  await page.waitForFunction("activehost.vostate === 'edit'")
  await page.evaluate('activehost.whenReady()')
  await button(page, 'Line').click()
  await page.waitForFunction("entries.lines('cells')")
  for (const place of ['head', 'cells'] as const) await tryBoxes(page, place)
}, 600_000)

test('lists are searched for what their filters show, whatever hands did there', async () => {
  const page = await open('/show?formid=entry_list')
  // Of a path, Enter takes the first one that fits.
  const filters = fieldsIn('head').filter(
    (field) => isFilter(fieldOf('head', field).type) && field !== 'cascader',
  )
  await tryBoxes(page, 'head', filters)
}, 600_000)
