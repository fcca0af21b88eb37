// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { formatDate } from './dates'
import { events } from './events'
import { store, stored } from './storage'

const key = 'k'.repeat(32)
Object.assign(globalThis, { zolvaSettings: { encodingKey: key } })
/**
 * Loaded only here because static imports run before any statement of the file, and the global
 * with the key has to exist first.
 */
const { pageHelpers } = await import('./page-helpers')

/**
 * Months count from 0, so this is 5 March. Day, hour, minute and second have one digit each, which
 * makes missing zeros show.
 */
const now = new Date(2024, 2, 5, 9, 7, 3)
const request = vi.spyOn(device.net, 'request')
vi.spyOn(device.clock, 'now').mockReturnValue(now)
vi.spyOn(console, 'warn').mockReturnValue()

/** The next requests get these answers; without one the connection is lost. */
function answer(...bodies: unknown[]): void {
  // The reset also drops answers that an earlier test left unused. Queued answers go first, and
  // the rejection serves every request after them.
  request.mockReset().mockRejectedValue(new Error('lost'))
  for (const body of bodies) request.mockResolvedValueOnce({ status: 200, body: JSON.stringify(body) })
}

beforeEach(() => {
  localStorage.clear()
  store('hosturl', 'http://erp/')
})

// The quarter of March is floor(2 / 3) + 1 = 1. The second "dd" stays as it is, because only the
// first run of a letter is replaced.
test.each([
  ['yyyy-MM-dd hh:mm', '2024-03-05 09:07'],
  ['yy M/d q', '24 3/5 1'],
  ['dd dd', '05 dd'],
])('the pattern %s', (pattern, text) => {
  expect(formatDate(now, pattern)).toBe(text)
})

// Measured from 09:07 on 5 March: 17:00 the day before is 16 hours back, which floors to 0 days
// and is shown as 1. Five days back and tomorrow both fall outside 0 to 2 and get the date.
test.each([
  [new Date(2024, 2, 4, 3), '1天前'],
  [new Date(2024, 2, 4, 17), '1天前'],
  [new Date(2024, 2, 5, 0), '今天'],
  [new Date(2024, 1, 29), '2/29'],
  [new Date(2024, 2, 5, 23), '今天'],
  [new Date(2024, 2, 6, 1), '3/6'],
])('a day is described: %s', (date, text) => {
  expect(pageHelpers.getDateDes(date)).toBe(text)
})

test('distances, also on the spot', () => {
  // One degree of a great circle is radius × π / 180, the same along a meridian as along the
  // equator.
  const degree = ((6378137 * Math.PI) / 180).toFixed(2)
  expect(pageHelpers.calcDistance([30, 120], [31, 120])).toBe(degree)
  expect(pageHelpers.calcDistance([0, 0], [0, 1])).toBe(degree)
  // The cosine of a place with itself may round to just below 1, and an error of 1.1e-16 already
  // makes about 0.1 m. Decimals are therefore left open, but NaN would fail.
  for (let at = 0; at < 90; at += 0.37)
    expect(pageHelpers.calcDistance([at, 9], [at, 9])).toMatch(/^0\.\d\d$/)
})

test('the sign-in token holds user, password and time', () => {
  store('usercode', '李')
  store('password', 'secret')
  const token = decodeURIComponent(pageHelpers.getUserInfo())
  expect(pageHelpers.decode(token)).toBe('李&secret&2024/03/05 09:07:03')
})

test('a request always ends, and calls nobody back without an answer', async () => {
  answer({ bsuc: false, msg: 'no' })
  expect(await pageHelpers.postasync('a', { b: 1 })).toEqual({ bsuc: false, msg: 'no' })
  expect(request).toHaveBeenCalledWith('POST', 'http://erp/sysplat/dataget/data.ashx?type=a', { b: 1 }, {})
  // The only answer is used up, so this request is lost; it still resolves, with the error as its
  // data.
  expect(await pageHelpers.getasync('a')).toMatchObject({ bsuc: false, data: expect.any(Error) as Error })

  store('environment', 'core')
  const onOk = vi.fn()
  answer({ bsuc: 1 })
  await pageHelpers.get('a', {}, onOk)
  // The answer went to the request before, so this one is lost and must not reach the callback.
  await pageHelpers.post('a', {}, onOk)
  expect(onOk.mock.calls).toEqual([[{ bsuc: 1 }]])
  expect(request).toHaveBeenCalledWith('GET', 'http://erp/plat/a', {}, {})
})

test('translations are fetched again until they have arrived', async () => {
  const { setLanguage } = await import('./language')
  setLanguage('en')
  answer({ bsuc: 1, result: 7 })
  await pageHelpers.getLangData()
  // The version arrived but the table did not. Had the version been stored, the next call would
  // take the old table for current.
  expect(stored('zolva_langver')).toBe('')
  // One row lacks the English column and 别的 has no row at all; both texts come back unchanged.
  const table = { langset: [], langinfo: [{ cdes: '工作', en: 'Work' }, { cdes: '我的' }] }
  answer({ bsuc: 1, result: 7 }, { bsuc: 1, result3: table })
  await pageHelpers.getLangData()
  expect(['工作', '我的', '别的'].map((text) => pageHelpers.getLang(text))).toEqual(['Work', '我的', '别的'])
})

test('a relay reaches every other open form, until the last page of a form closes', () => {
  const heard: string[] = []
  for (const id of ['a', 'b', 'c'])
    events.on(`callParent${id}`, (message) => heard.push(`${id}${String(message)}`))
  // Form b is open on two pages, so the first close leaves it listening and the second takes it
  // off the list. The caller never hears its own message.
  for (const id of ['a', 'b', 'b', 'c']) pageHelpers.pushForm(id)
  pageHelpers.popForm('b')
  pageHelpers.callParent('a', 1)
  pageHelpers.popForm('b')
  pageHelpers.callParent('a', 2)
  expect(heard).toEqual(['b1', 'c1', 'c2'])
  expect(stored('zolva_forms')).toBe('["a","c"]')
})
