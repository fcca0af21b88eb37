/*
 * Checks which pages count as holding something unsaved, with plain objects in place of windows. A
 * page without `length` has no inline frames, so the search ends there.
 */
import { expect, test } from 'vitest'
import { holdsEntries, holdsUnsaved } from './unsaved'

const editing = { vostate: 'edit' }
const optedOut = { vostate: 'add', saveWarning: false }
/**
 * Browsers throw when a page of another origin is read; the search has to go on as if that page
 * held nothing.
 */
const foreign = {
  get activehost(): unknown {
    throw new Error('another origin')
  },
}

// The third value is expected when forms can't opt out of the question; only `optedOut` differs
// there.
test.each<[page: object, unsaved: boolean, whenAlways?: boolean]>([
  [{}, false],
  [{ activehost: { vostate: 'view' } }, false],
  [{ activehost: editing }, true],
  [{ activehost: optedOut }, false, true],
  [{ voucher: editing, activehost: {} }, true],
  [{ activehost: { parent: { vostate: 'view', parent: editing } } }, true],
  [{ activehost: {}, innerForms: new Set([() => undefined, () => editing]) }, true],
  [foreign, false],
  [{ activehost: {}, length: 2, 0: {}, 1: { activehost: editing } }, true],
])('unsaved data of page %#', (page, unsaved, whenAlways = unsaved) => {
  expect(holdsUnsaved(page as Window)).toBe(unsaved)
  expect(holdsUnsaved(page as Window, true)).toBe(whenAlways)
})

test('a form that is open for entries and has none loses nothing', () => {
  const form = (hasEntries: boolean) => ({ activehost: { ...editing, hasEntries: () => hasEntries } })
  // The third form doesn't say whether it has entries, so it counts as having some; the fourth
  // page holds its form in an inline frame.
  const pages = [form(false), form(true), { activehost: editing }, { length: 1, 0: form(true) }]
  expect(pages.map((page) => holdsEntries(page as unknown as Window))).toEqual([false, true, true, true])
})
