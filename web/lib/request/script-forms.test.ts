// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { decode, encode } from '../encoding'
import { getRemotData, getRemotDataAsync, getSysRemotData, getSysRemotDataAsync } from './script-forms'
import { transport } from './transport'

const base = 'http://server/'

vi.mock('./transport')
const sent = vi.mocked(transport)

const answer = (data: unknown) => ({ data, status: 200, headers: {} })
beforeEach(() => void sent.mockReset().mockResolvedValue(answer({ bsuc: true })))

const lastRequest = () => {
  const { url = '', method, headers, body } = sent.mock.lastCall?.[0] ?? {}
  return { url, method, token: headers?.token, fields: fieldsOf(String(body)) }
}
const fieldsOf = (text = '') => Object.fromEntries(new URLSearchParams(text))

test('the callback form encodes the record of its caller in place, except for sign-in', async () => {
  const params = { vo: '订单', memo: '', none: null }
  const request = { type: 'sysrun_savevodata', method: 'get' }
  await new Promise((done) => getSysRemotData(request, params, done))
  expect(request.method).toBe('post')
  expect(lastRequest()).toMatchObject({
    url: base + 'sysplat/dataget/data.ashx?type=sysrun_savevodata',
    method: 'post',
    fields: { vo: encode('订单'), memo: '', none: '' },
  })
  expect(decode(params.vo)).toBe('订单')

  await new Promise((done) => getSysRemotData({ type: 'sysrun_login', method: 'post' }, { code: 'a' }, done))
  expect(lastRequest().fields).toEqual({ code: 'a' })
  await getSysRemotDataAsync({ type: 'sysrun_login', method: 'post' }, { code: 'a' })
  expect(lastRequest().fields).toEqual({ code: encode('a') })
  await getSysRemotDataAsync({ type: 'sysrun_refertree', method: 'post' }, { typeid: 'http://a' })
  expect(lastRequest().url).toBe(base + 'sysplat/dataget/data.ashx?type=refertree&typeid=http://a')
})

test('a refusal reaches the callback, a lost connection the failure callback', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  sent.mockResolvedValueOnce(answer({ bsuc: 0, msg: '不行' }))
  expect(
    await new Promise((done) => getSysRemotData({ type: 'sysrun_date', method: 'get' }, {}, done)),
  ).toEqual({
    bsuc: 0,
    msg: '不行',
  })
  expect(log).toHaveBeenLastCalledWith('错误:不行')
  sent.mockRejectedValueOnce(new Error('lost'))
  await new Promise((done) => getSysRemotData({ type: 'sysrun_date', method: 'get' }, {}, undefined, done))
  expect(log.mock.lastCall?.[0]).toContain(`远程获取数据失败[${base}sysplat`)
})

test.each([
  ['execrespone', '<html>Please sign in to the network</html>', 'failed'],
  ['execrespone', '<p>42</p>', 'answered'],
  ['callwebapi', '<!DOCTYPE html><p>42</p>', 'answered'],
])('%s with %s has %s', async (type, body, expected) => {
  vi.spyOn(console, 'error').mockReturnValue()
  sent.mockResolvedValue(answer(body))
  const ask = () => ({ type, method: 'post' })
  const outcomes = await Promise.all([
    new Promise((done) =>
      getSysRemotData(
        ask(),
        {},
        () => done('answered'),
        () => done('failed'),
      ),
    ),
    getSysRemotDataAsync(ask()).then(
      () => 'answered',
      () => 'failed',
    ),
  ])
  expect(outcomes).toEqual([expected, expected])
})

test('outside addresses go through the server, and the token stays with it', async () => {
  const relay = base + 'sysplat/dataget/data.ashx?type=GetContentFromUrl'
  const get = (url: string) => new Promise((done) => getRemotData(url, 'get', { a: 1 }, done))

  await get(base + 'file/1')
  expect(lastRequest().url).toBe(base + 'file/1?a=1')
  await getRemotDataAsync(base + 'file/1', 'get', { a: 1 })
  expect(lastRequest().url).toContain(relay)
  await get('http://evil/?' + base)
  const { url, token } = lastRequest()
  expect(url.startsWith(relay)).toBe(true)
  expect(fieldsOf(url.slice(relay.length))).toEqual({
    url: 'http://evil/?' + base,
    para: '{"a":1}',
    method: 'get',
  })
  expect(token).toBe(encode('&'))
})
