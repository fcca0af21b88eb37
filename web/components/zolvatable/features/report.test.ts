// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import type { ListResult } from '@/components/host/lists'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
beforeEach(() => {
  vi.clearAllMocks()
  window.open = vi.fn(() => window)
})

function open(type: 'datamodel' | 'datalist', loaded?: ListResult) {
  const config = { name: 'grid', datasource: 'lines', guid: 'k&1', cols: [{ field: 'a', label: '甲' }] }
  const host = fakeHost([], {
    voucherinfo: { voucherno: 'order', bodys: type === 'datamodel' ? ['lines'] : [], autocode: false },
    bodyitems: { lines: { type, dscode: 'order', items: {} } },
    toPage: (_page, _name, _flag, done) => done?.(loaded),
  })
  host.data.lines = [{ a: 1 }]
  const grid = effectScope().run(() => createGrid({ config, pagetype: 'remote' }, host))
  if (!grid) throw new Error('no grid')
  return grid
}

test('rows of a record are sent first; what the server refuses opens nothing', async () => {
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '不行' })
  await open('datamodel').showRep()
  expect(toast.warning).toHaveBeenCalledWith('不行')
  expect(window.open).not.toHaveBeenCalled()

  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true })
  await open('datamodel').showRep()
  const [, sent] = vi.mocked(callOperation).mock.lastCall ?? []
  expect(sent).toMatchObject({ data: '[{"a":1}]', cols: '{"a":{"title":"甲","dbtype":"text"}}' })
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining(String(sent?.guid)))
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining('&vo=1'))
})

test('a list is read once more by the server, which knows it by its key', async () => {
  await open('datalist', { bsuc: false, msg: '' }).showRep()
  expect(window.open).not.toHaveBeenCalled()
  await open('datalist', { bsuc: true }).showRep()
  const key = server().edition === 'core' ? 'flag=k%261' : 'listkey=k%261'
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining(key))
  expect(callOperation).not.toHaveBeenCalled()
})
