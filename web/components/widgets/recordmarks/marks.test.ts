// @vitest-environment happy-dom
import '@/lib/test-page'
import type { SetupContext } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { createRequestNames } from '@common/request-names'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { alertBox, confirm } from '@/lib/messages'
import { toasts } from '@/lib/testing'
import { formHost, show } from '@/components/host/testing'
import { FavouriteMark, LikeMark, TagMarks, VisitMark } from '.'

// Only callOperation is replaced. The rest of the module stays real, so replies with bsuc false
// are still judged by the real code.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
// The dialog becomes its bare slot, so what it would show can be read straight from the mark's own
// element.
vi.mock('@/components/dialogs/PageDialog.vue', () => ({
  default: (_props: object, { slots }: SetupContext) => slots.default?.(),
}))
const server = vi.mocked(callOperation)
/**
 * A timer runs after the promise callbacks already queued, so answers that are ready and the
 * redraws they cause are done by then. An answer that itself waits for a timer needs more than one
 * turn.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
/**
 * One text per call, such as 'sysrun_savecount a', so that a test can compare operation and key
 * together.
 */
const asked = () => server.mock.calls.map(([name, values]) => `${name} ${String(values?.keyid)}`)

// mockReset also drops the implementation that the last test left behind, so the plain answer has
// to be set after it.
beforeEach(() => {
  vi.clearAllMocks()
  server.mockReset()
  server.mockResolvedValue({ bsuc: true, result: { count: 0 } })
})

const options = { keyfield: 'keyid', vouchtype: 'order' }

test('visits count with each record that is shown, if the design says so', async () => {
  const host = formHost()
  host.data.keyid = 'a'
  show(host, VisitMark, { config: { options, logtype: 'view' } })
  // Of the two marks only this one writes: logtype 'view' just reads the number. That is why each
  // key is expected once below.
  show(host, VisitMark, { config: { options, logtype: 'write' } })
  host.data.keyid = 'b'
  await settled()
  expect(asked().filter((name) => name.includes('save'))).toEqual([
    'sysrun_savecount a',
    'sysrun_savecount b',
  ])
  // An empty key must end the visit before toggle_like is reached, which would warn about the
  // missing key in a toast.
  host.data.keyid = ''
  await settled()
  expect(toasts()).toEqual([])
})

// While the record is being added, its number is no key yet, whether it is a placeholder or looks
// like a real one. In the 'V7' case the number stays the same on storing, so the change of vostate
// alone has to bring the marks to life.
test.each(['自动编号', 'V7'])('a new record called %j has no marks until it is stored', async (number) => {
  const voucherinfo = { voucherno: 'visit', keyfield: 'cvisit', bodys: [], autocode: true }
  const host = formHost({ vostate: 'add', voucherinfo })
  host.data.cvisit = number
  const config = { options: { ...options, keyfield: 'cvisit' }, keyfield: 'cvisit', target: 'visit' }
  const tags = show(host, TagMarks, { config, parentrow: host.data })
  show(host, VisitMark, { config: { ...config, logtype: 'write' }, parentrow: host.data })
  await settled()
  expect([asked(), tags.querySelector('div')]).toEqual([[], null])
  Object.assign(host.data, { keyid: 'k', cvisit: 'V7' })
  host.vostate = 'browse'
  await settled()
  expect(asked()).toContain('sysrun_savecount V7')
  expect(tags.querySelector('div')).not.toBeNull()
})

// The first click shows that visitors do appear. The second changes the record while the answer is
// on its way, and that answer must then be dropped.
test('the visitors of a record are shown on no other one', async () => {
  const host = formHost()
  server.mockImplementation(async () => {
    await settled()
    return { bsuc: true, result: [{ cusername: 'first' }] } as never
  })
  host.data.keyid = 'a'
  const mark = show(host, VisitMark, { config: { options } })
  mark.querySelector('button')?.click()
  await vi.waitFor(() => expect(mark.textContent).toContain('first'))
  server.mockImplementation(async () => {
    // The user goes on before the answer.
    host.data.keyid = 'b'
    await settled()
    return { bsuc: true, result: [{ cusername: 'second' }] } as never
  })
  mark.querySelector('button')?.click()
  // Nothing visible marks the end of a dropped answer, so the test waits a few turns, more than
  // the one the answer takes.
  for (let turns = 0; turns < 3; turns++) await settled()
  expect(mark.textContent).not.toContain('second')
})

test('a star belongs to its record', async () => {
  const host = formHost()
  const star = show(host, FavouriteMark, { config: { options } }).querySelector('button')
  star?.click()
  // Without a key there is nothing to mark, so the click ends before a request is made.
  expect(server).not.toHaveBeenCalled()
  host.data.keyid = 'a'
  await settled()
  server.mockResolvedValue({ bsuc: true, result: { count: 1 } })
  star?.click()
  await settled()
  expect(star?.getAttribute('aria-pressed')).toBe('true')
  // The next record's answer is still out.
  server.mockReturnValue(new Promise(() => undefined))
  host.data.keyid = 'b'
  await settled()
  // The count goes back to 0 as soon as the key changes. Without that, the star of 'a' would stay
  // lit on 'b' until an answer came.
  expect(star?.getAttribute('aria-pressed')).toBe('false')
})

// The variable stored plays the server's memory, and lost names the operations whose answers go
// missing. Each press returns what the star shows, what is stored and how many toasts there have
// been.
test('a star shows what is stored, whatever answers are lost', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  let stored = 0
  let lost = ['getmystore']
  server.mockImplementation(async (name, values) => {
    // Stored before the answer can get lost: the server has done the work, and only the news of it
    // is missing.
    if (name === 'sysrun_savemystore') stored = Number(values?.count)
    const isLost = lost.some((part) => name.includes(part))
    return isLost
      ? Promise.reject(new TransportError('status', 502))
      : ({ bsuc: true, result: { count: stored } } as never)
  })
  const host = formHost()
  host.data.keyid = 'a'
  const star = show(host, FavouriteMark, { config: { options } }).querySelector('button')
  const press = async () => {
    star?.click()
    await settled()
    return [star?.getAttribute('aria-pressed'), stored, toasts().length]
  }
  await settled()
  expect(star?.textContent).toContain('?')
  lost = []
  // The number is still unknown, so this press only reads it again; stored stays 0.
  expect(await press()).toEqual(['false', 0, 0])
  lost = ['savemystore']
  // The write fails, but the read after it finds the wanted 1, so the user is told nothing.
  expect(await press()).toEqual(['true', 1, 0])
  expect(await press()).toEqual(['false', 0, 0])
  lost = ['mystore']
  // Now the read fails too. The star keeps its old 0, which is not the wanted 1, and the first
  // toast appears although 1 is stored.
  expect(await press()).toEqual(['false', 1, 1])
  lost = []
  // A switch sends the value it wants, not a flip, so writing 1 over a stored 1 does no harm.
  expect(await press()).toEqual(['true', 1, 1])
})

test('a like without an answer counts as the server says', async () => {
  server.mockImplementation(async (name) => {
    const answer = { bsuc: true, result: { count: 3 } }
    // The error carries the name of its request, by which the earlier answer can be looked up. The
    // 3 comes only from there; a plain read would give 0.
    if (name === 'sysrun_support')
      throw Object.assign(new TransportError('status', 502), { request: createRequestNames()('like') })
    return { bsuc: true, result: name === 'sysrun_earlieranswer' ? { answer } : { count: 0 } } as never
  })
  const host = formHost()
  host.loginInfo.loginCode = 'me'
  host.data.keyid = 'a'
  const like = show(host, LikeMark, { config: { options } }).querySelector('button')
  await settled()
  like?.click()
  await settled()
  expect([like?.textContent, toasts()]).toEqual(['3', []])
})

test('who has gone on to the next record still reads that a tag could not be deleted', async () => {
  const tag = { ctagcode: 't', ctagname: 'T', ctagstyle: 'primary' }
  const host = formHost()
  server.mockImplementation(async (name, values) => {
    if (name === 'sysrun_deldatatag') {
      // The record changes while the deletion is still out. The refusal must reach the user all
      // the same, unlike a late answer that only brings data.
      host.data.keyid = 'b'
      await settled()
      return { bsuc: false, msg: 'no' }
    }
    return { bsuc: true, result: values?.keyid === 'a' ? [tag] : [] } as never
  })
  vi.mocked(confirm).mockResolvedValue(true)
  host.data.keyid = 'a'
  const element = show(host, TagMarks, { config: { keyfield: 'keyid', target: 'order', tagclass: 'c' } })
  await settled()
  element.querySelector<HTMLElement>('.remove')?.click()
  await vi.waitFor(() => expect(alertBox).toHaveBeenCalledWith('no'))
})

test('tags that did not arrive can be loaded again, and a lost answer is looked up', async () => {
  const tag = { ctagcode: 't', ctagname: 'T', ctagstyle: 'primary' }
  let stored = [tag]
  let lost = 'getdatatag'
  server.mockImplementation(async (name) => {
    // The tag is gone before the answer is lost, so loading the tags again shows that the deletion
    // worked, and no alert is due.
    if (name === 'sysrun_deldatatag') stored = []
    if (name.includes(lost)) throw new TransportError('status', 502)
    return { bsuc: true, result: stored } as never
  })
  vi.mocked(confirm).mockResolvedValue(true)
  const host = formHost()
  host.data.keyid = 'a'
  const element = show(host, TagMarks, { config: { keyfield: 'keyid', target: 'order', tagclass: 'c' } })
  await settled()
  lost = 'deldatatag'
  // The button in the error message loads the tags again; by now only deletions lose their
  // answers.
  element.querySelector<HTMLElement>('[role=alert] button')?.click()
  await settled()
  expect([element.querySelector('[role=alert]'), element.querySelectorAll('span.tag').length]).toEqual([
    null,
    1,
  ])
  element.querySelector<HTMLElement>('.remove')?.click()
  await settled()
  expect([element.querySelectorAll('span.tag').length, vi.mocked(alertBox).mock.calls]).toEqual([0, []])
})

test('a tag is attached once, and two clicks ask once', async () => {
  const tag = { ctagcode: 't', ctagname: 'T', ctagstyle: 'primary' }
  server.mockImplementation(async (name) =>
    Promise.resolve({ bsuc: true, result: name === 'sysrun_getdataitems' ? [tag] : [] } as never),
  )
  const host = formHost()
  const config = { keyfield: 'keyid', target: 'order', tagclass: 'c' }
  const element = show(host, TagMarks, { config })
  expect(element.querySelector('div')).toBeNull()
  host.data.keyid = 'a'
  const shown = (selector: string) => vi.waitUntil(() => element.querySelector<HTMLElement>(selector))
  ;(await shown('.plus')).click()
  const offered = await shown('.panel .tag')
  // The clicks follow each other without a pause, so the later ones come before the first has its
  // answer.
  for (let clicks = 0; clicks < 3; clicks++) offered.click()
  await shown('span.tag')
  expect(asked().filter((name) => name.includes('savedatatag'))).toHaveLength(1)
  expect([...element.querySelectorAll('span.tag')].map((one) => one.textContent?.trim())).toEqual(['T'])
})
