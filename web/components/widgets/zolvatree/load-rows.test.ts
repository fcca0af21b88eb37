// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { getRemotData } from '@/lib/request/script-forms'
import { fakeHost } from '@/components/host/testing'
import { loadRows } from './load-rows'
import { isLeaf } from './rows'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/script-forms')

/**
 * The order of the parameters matters: loadRows puts the parent into the first key, here `up`, and
 * leaves `size` at 9.
 */
function hostWith(url: string) {
  const dsconfig = [{ DataType: 'ajax', DsCode: 'd' }]
  const dataSet = { name: 'd', url, method: 'get', params: { up: '', size: 9 }, script: 'return obj.rows' }
  return fakeHost([], { dsconfig, ajaxinfo: { d: dataSet } })
}

test('an address gets the parent as its first parameter, and its script finds the rows', async () => {
  const host = hostWith('places/below')
  // The reply is text with unquoted keys, not strict JSON, and must still be read before the
  // script picks its rows.
  vi.mocked(getRemotData).mockImplementationOnce((_url, _method, _values, onReply) =>
    onReply?.("{rows: [{value: 'e1'}]}"),
  )
  expect(await loadRows(host, 'd', 'e')).toEqual([{ value: 'e1' }])
  expect(vi.mocked(getRemotData).mock.calls[0]?.slice(0, 3)).toEqual([
    'places/below',
    'get',
    { up: 'e', size: 9 },
  ])

  // The '0' is text but counts as a refusal. The result is undefined, not an empty list, so the
  // tree can tell a refusal from a node without children.
  vi.mocked(getRemotData).mockImplementationOnce((_url, _method, _values, onReply) =>
    onReply?.({ bsuc: '0', msg: '没有权限' }),
  )
  expect(await loadRows(host, 'd', 'e')).toBeUndefined()
  expect(toast.warning).toHaveBeenCalledWith('没有权限')
})

test('a data set without an address has no rows', async () => {
  // Calls from the test above would otherwise still be counted.
  vi.mocked(getRemotData).mockClear()
  expect(await loadRows(hostWith(''), 'd', 'e')).toEqual([])
  expect(getRemotData).not.toHaveBeenCalled()
})

test('what marks a leaf', () => {
  // Text is compared as a number, so '1.0' marks a leaf while 2 doesn't.
  expect([1, '1', '1.0', true, 'true'].map(isLeaf)).not.toContain(false)
  expect([0, '0', 'false', '', null, undefined, false, 2].map(isLeaf)).not.toContain(true)
})
