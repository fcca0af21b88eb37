// @vitest-environment happy-dom
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { followOtherPages } from './other-pages'
import { fakeHost } from './testing'

test('a page reads its record again when it comes back from where something was done to that', async () => {
  const loadVoucherData = vi.fn(() => Promise.resolve())
  const page = fakeHost([], { loadVoucherData })
  const other = fakeHost([])
  for (const host of [page, other]) host.voucherinfo.voucherno = 'order'
  page.data.keyid = 'A'
  page.record.storedhead = { zolva_timstamp: '1', cstate: '' }
  const [, tell] = [page, other].map((host) => host.scope.run(() => followOtherPages(host)))
  const hear = () => new Promise((later) => setTimeout(later, 20))

  for (const head of [
    { keyid: 'B', zolva_timstamp: '2' },
    { keyid: 'A', zolva_timstamp: '1', cstate: null },
  ])
    tell?.(head)
  await hear()
  expect(loadVoucherData).not.toHaveBeenCalled()

  page.draweritems = [{ visible: true }] as never
  // The drawer has gone on to the next record by then.
  for (const head of [{ keyid: 'A', zolva_timstamp: '1', cstate: '提交' }, { keyid: 'B' }]) tell?.(head)
  await hear()
  expect(loadVoucherData).not.toHaveBeenCalled()
  page.draweritems = []
  await vi.waitFor(() => expect(loadVoucherData).toHaveBeenCalledOnce())

  // What it has read itself since is newer.
  page.coming = { key: 'A', shown: Promise.resolve() }
  page.draweritems = [{ visible: true }] as never
  await nextTick()
  page.draweritems = []
  await nextTick()
  expect(loadVoucherData).toHaveBeenCalledOnce()
  for (const { scope } of [page, other]) scope.stop()
  expect(() => tell?.({ keyid: 'A' })).not.toThrow()
})
