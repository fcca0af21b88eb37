// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { isPlaceholder } from '../data-facts'
import { alertBox, toast } from '../messages'
import { transport } from '../request/transport'
import { loadAjaxData1, loadUserDefDataAnsyc } from './data-sets'
import type { AjaxDataSet, DataHost } from './host'

vi.mock('../messages')
vi.mock('../request/transport')

/**
 * Gets the data set's code and the other parameters of the address, so that a test can answer by
 * what was asked.
 */
const reply = vi.fn<(code: string | undefined, params: unknown) => unknown>()
window.clientType = 'core'

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(transport).mockImplementation(async ({ url }) => {
    const { mcode, ...params } = Object.fromEntries(new URL(url).searchParams)
    return { data: await reply(mcode, params), status: 200, headers: {} }
  })
})

/**
 * Two grids, of which only the first shows `orders`: the second proves that a load leaves
 * strangers alone. The data begin as a plain text, which a failed load doesn't clear, as it
 * replaces only objects and lists.
 */
function makeHost(dataSet: Partial<AjaxDataSet> = {}): DataHost {
  return reactive({
    formid: 'f1',
    ajaxinfo: { orders: { name: 'orders', method: 'get', url: 'orders', params: { page: 1 }, ...dataSet } },
    filterpara: {},
    remotedata: { orders: 'old' },
    gridControls: [{ datasource: 'orders', loading: '1' }, { datasource: 'other' }],
  })
}

test('a data source is read by its code, its script makes the data and the grids learn the total', async () => {
  // The script gives a text in single quotes with `//f1` behind it. The rows come out whole only
  // if that is read leniently and `_this` is the host.
  const host = makeHost({
    script: 'return JSON.stringify(obj).replaceAll(\'"\', "\'") + "//" + _this.formid',
  })
  const rows = [{ id: 1, zolva_totalcount: 250 }]
  reply.mockResolvedValue(rows)
  const onData = vi.fn()
  await loadAjaxData1(host, 'orders', undefined, onData)

  // In the address the page is the text '1'; the host remembers the number as it was given.
  expect(reply).toHaveBeenLastCalledWith('orders', { page: '1' })
  expect(onData).toHaveBeenCalledWith(rows)
  expect(host.remotedata.orders).toEqual(rows)
  expect(host.filterpara.orders).toEqual({ page: 1 })
  expect(host.gridControls.map((grid) => grid.totalcount)).toEqual([250, undefined])
})

test('grids tell the answer to another question from the same rows, loaded again or by a timer', async () => {
  const host = makeHost()
  const narrowings: unknown[] = []
  for (const params of [{ a: 1 }, { a: 1 }, { a: 2 }, { a: 3, sys_auto: '1' }]) {
    await loadAjaxData1(host, 'orders', params)
    narrowings.push(host.gridControls[0]?.narrowing)
  }
  // Each value is replaced by the place where it first occurs. The second load asks the same as
  // the first and gives 0 again, the third is new at 2, and the timer's load keeps 2 although its
  // `a` is 3.
  expect(narrowings.map((one) => narrowings.indexOf(one))).toEqual([0, 0, 2, 2])
})

test('what goes wrong is told, and the data stay', async () => {
  const host = makeHost({ script: 'return obj.rows.length' })
  await loadAjaxData1(host, 'none')
  expect(toast.warning).toHaveBeenLastCalledWith('ajax数据请求定义不存在')
  reply.mockResolvedValueOnce({ bsuc: 0, msg: '不行' })
  await loadAjaxData1(host, 'orders')
  expect(toast.warning).toHaveBeenLastCalledWith('不行')
  // This reply is no refusal, so it reaches the script, which throws because `rows` is undefined.
  // A fault after the answer is told in a box.
  reply.mockResolvedValueOnce({})
  await loadAjaxData1(host, 'orders')
  expect(vi.mocked(alertBox).mock.lastCall?.[0]).toMatch(/^ajax调用错误:./)
  reply.mockRejectedValueOnce(new Error('lost'))
  await loadAjaxData1(host, 'orders')
  expect(host.remotedata.orders).toBe('old')
})

test('after a failed load only what answers the same question stays, whoever has asked', async () => {
  const host = makeHost()
  const ask = (params: object) => loadAjaxData1(host, 'orders', params)
  reply.mockResolvedValueOnce([{ city: 'all' }])
  await ask({ city: '' })
  reply.mockRejectedValue(new Error('lost'))
  // The timer's mark doesn't count as part of the question, so this asks the same as the load
  // before and its rows may stay. With `city: 'one'` they would pass for the answer to something
  // else, and an empty placeholder takes their place.
  await ask({ city: '', sys_auto: '1' })
  expect(host.remotedata.orders).toEqual([{ city: 'all' }])
  await ask({ city: 'one' })
  // Figures over them stay blank, and are no 0.
  expect(isPlaceholder(host.remotedata.orders)).toBe(true)
})

test('an answer to an older question reaches its caller but not the screen', async () => {
  const host = makeHost()
  // The delays in milliseconds, taken in the order of the requests: the older question is answered
  // last, when the newer rows are already shown.
  const answers = [200, 10]
  reply.mockImplementation(async (_code, params) => {
    await new Promise((done) => setTimeout(done, answers.shift()))
    return [params]
  })
  // Only a load with a callback still hands on an outdated answer.
  const onOld = vi.fn()
  await Promise.all([
    loadAjaxData1(host, 'orders', { q: 'old' }, onOld),
    loadAjaxData1(host, 'orders', { q: 'new' }),
  ])
  expect(host.remotedata.orders).toEqual([{ q: 'new' }])
  expect(onOld).toHaveBeenCalledWith([{ q: 'old' }])
})

test('a user-defined data set gives its rows, and its grids stop waiting in every outcome', async () => {
  const host = makeHost()
  const [grid] = host.gridControls
  reply.mockResolvedValueOnce({ bsuc: false, msg: '不行' })
  await expect(loadUserDefDataAnsyc(host, 'orders', { a: 1 })).resolves.toBeUndefined()
  expect(alertBox).toHaveBeenLastCalledWith('不行')
  // The load set '1' again while it waited, and a refusal too must bring the grid back to '0'.
  expect([grid?.loading, host.remotedata.orders]).toEqual(['0', 'old'])

  const rows = [{ id: 1, zolva_totalcount: '30' }]
  reply.mockResolvedValueOnce({ bsuc: true, result: rows })
  // Without parameters the load repeats those of the last one, `{ a: 1 }`, even though that was
  // refused. The total arrives as the text '30' and reaches the grid as a number.
  await expect(loadUserDefDataAnsyc(host, 'orders')).resolves.toEqual(rows)
  expect([grid?.totalcount, host.filterpara.orders]).toEqual([30, { a: 1 }])
})
