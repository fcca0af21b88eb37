// @vitest-environment happy-dom
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { FormHost, Row } from './host'
import { followOtherPages } from './other-pages'
import { fakeHost } from './testing'

/**
 * vi.mock is moved above the imports, so its factory can only use a spy that is hoisted along with
 * it.
 */
const checkForNewer = vi.hoisted(() => vi.fn(() => Promise.resolve()))
// Only the check is replaced: isOther and stateFields stay real, so the stamps and states below
// are truly compared.
vi.mock('./newer-record', async (original) => ({ ...(await original()), checkForNewer }))

/**
 * A BroadcastChannel delivers later. To show that nothing follows a message, a test must first
 * give it time to arrive.
 */
const hear = () => new Promise((later) => setTimeout(later, 20))

/** A page that shows the order A, and what tells it of other pages. */
function openPages(): { page: FormHost; readAgain: () => Promise<void>; tell: (head: Row) => void } {
  const readAgain = vi.fn(() => Promise.resolve())
  const page = fakeHost([], { readAgain })
  const other = fakeHost([])
  for (const host of [page, other]) host.voucherinfo.voucherno = 'order'
  page.data.keyid = 'A'
  page.record.storedhead = { zolva_timstamp: '1', cstate: '' }
  // A channel doesn't hear what it posts itself, so the tests speak through the other host and the
  // page listens.
  const [, tell] = [page, other].map((host) => host.scope.run(() => followOtherPages(host)))
  return { page, readAgain, tell: (head) => tell?.(head) }
}

test('a page reads its record again when it comes back from where something was done to that', async () => {
  const { page, readAgain, tell } = openPages()
  // B is not the page's record, and A comes with the stored stamp 1 and a null state, which must
  // equal the blank one.
  for (const head of [
    { keyid: 'B', zolva_timstamp: '2' },
    { keyid: 'A', zolva_timstamp: '1', cstate: null },
  ])
    tell(head)
  await hear()
  expect(readAgain).not.toHaveBeenCalled()

  page.draweritems = [{ visible: true }] as never
  // The drawer has gone on to the next record by then.
  for (const head of [{ keyid: 'A', zolva_timstamp: '1', cstate: '提交' }, { keyid: 'B' }]) tell(head)
  await hear()
  expect(readAgain).not.toHaveBeenCalled()
  page.draweritems = []
  await vi.waitFor(() => expect(readAgain).toHaveBeenCalledOnce())

  // What it has read itself since is newer.
  page.coming = { key: 'A', shown: Promise.resolve() }
  page.draweritems = [{ visible: true }] as never
  await nextTick()
  page.coming = undefined
  page.draweritems = []
  await nextTick()
  expect(readAgain).toHaveBeenCalledOnce()
  page.scope.stop()
  expect(() => tell({ keyid: 'A' })).not.toThrow()
})

test.each<[string, Partial<FormHost>]>([
  ['reads a record itself', { coming: { key: 'A', shown: Promise.resolve() } }],
  ['saves it', { saving: true, vostate: 'edit' }],
])('what a page hears while it %s waits for that', async (_what, state) => {
  const { page, readAgain, tell } = openPages()
  // This comes before the message, since a new coming drops what was heard until then.
  Object.assign(page, state)
  tell({ keyid: 'A', zolva_timstamp: '2' })
  await hear()
  expect(checkForNewer).not.toHaveBeenCalled()
  // The page now holds stamp 2 itself, equal to the one it heard, so once it is free isOther finds
  // nothing to read.
  page.record.storedhead = { zolva_timstamp: '2' }
  Object.assign(page, { coming: undefined, saving: false, vostate: 'browse' })
  await hear()
  expect(readAgain).not.toHaveBeenCalled()
})

test('whoever edits the record hears what was done to it elsewhere', async () => {
  const { page, readAgain, tell } = openPages()
  page.vostate = 'edit'
  tell({ keyid: 'A', zolva_timstamp: '2' })
  await vi.waitFor(() => expect(checkForNewer).toHaveBeenCalledOnce())
  // A save that is refused tells it itself.
  for (const saving of [true, false]) {
    // What was heard is dropped as soon as it is taken up, so the end of a save finds nothing to
    // check again.
    page.saving = saving
    await nextTick()
  }
  expect(checkForNewer).toHaveBeenCalledOnce()
  expect(readAgain).not.toHaveBeenCalled()
})
