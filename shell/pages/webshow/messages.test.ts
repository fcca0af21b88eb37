// @vitest-environment happy-dom
import '@shell/lib/test-settings'
import { afterEach, expect, test, vi } from 'vitest'
import { appCalls, serialize } from '@common/bridge'
import { device } from '@shell/device'
import { events } from '@shell/lib/events'
import { decode } from '@shell/lib/encoding'
import { pushForm } from '@shell/lib/open-forms'
import { beginSession } from '@shell/lib/sign-in'
import { store } from '@shell/lib/storage'
import { messageReader } from './messages'

afterEach(() => vi.restoreAllMocks())

function reader() {
  const answer = vi.fn(async () => undefined)
  const around = {
    ...{ formid: 'a', setTitle: vi.fn(), close: vi.fn(), doPrintData: vi.fn(async () => undefined) },
    ...{ uploadFor: vi.fn(async () => undefined), holdFiles: vi.fn() },
  }
  const read = messageReader(around)
  const post = (message: object) => read(serialize(message), answer)
  return { answer, around, read, post }
}

test('a scan is answered with its own kind, whatever comes meanwhile', async () => {
  const { answer, post } = reader()
  let end: (code: string) => void = () => undefined
  vi.spyOn(device.scanner, 'scan').mockReturnValue(new Promise((resolve) => (end = resolve)))
  const scanned = post({ type: '扫码' })
  await post({ type: '震动' })
  end('P1')
  await scanned
  const message = { type: '扫码', data: { type: '扫码', result: 'P1' } }
  expect(answer).toHaveBeenCalledWith('activehost', 'appCallBack', [message])
})

test('a page gets a token with the password and session of now, and none after a refusal', async () => {
  const { answer, post } = reader()
  const request = vi.spyOn(device.net, 'request')
  beginSession('wufang', 'old', true)
  // In another tab of the app.
  store('password', 'new')
  request.mockResolvedValue({ status: 200, body: '{"bsuc":true,"info":"flag"}' })
  await post({ type: 'zolva_token', call: appCalls.none })
  const [object, member, [token]] = answer.mock.lastCall as unknown as [string, string, [string]]
  expect([object, member]).toEqual(['zolvaPhonePage', 'takeToken'])
  expect(decode(decodeURIComponent(token)).split('&')).toEqual(['wufang', 'new', expect.any(String), 'flag'])

  request.mockResolvedValue({ status: 200, body: '{"bsuc":false,"msg":"密码错误"}' })
  await post({ type: 'zolva_token', call: appCalls.none })
  expect(answer).toHaveBeenLastCalledWith('zolvaPhonePage', 'takeToken', [''])
})

test('a document that came too late for the browser opens when its user says so', async () => {
  vi.spyOn(device.files, 'download').mockResolvedValue({ status: 200, path: 'blob:a' })
  const openDocument = vi
    .spyOn(device.files, 'openDocument')
    .mockResolvedValueOnce(false)
    .mockResolvedValue(true)
  await reader().post({ type: '文档', data: '/a.pdf', call: appCalls.openDocument })
  await vi.waitFor(() => expect(document.body.textContent).toContain('是否打开'))
  expect(openDocument).toHaveBeenCalledOnce()
  document.querySelector<HTMLElement>('.van-dialog__confirm')?.click()
  await vi.waitFor(() => expect(openDocument).toHaveBeenCalledTimes(2))
})

test('call texts run with the page, the kit and the last data', async () => {
  const { around, post } = reader()
  await post({ type: '标签', data: 'LABEL', call: appCalls.none })
  await post({
    type: '打印',
    call: function (this: typeof around) {
      // @ts-expect-error the app hands it over
      void this.doPrintData(data)
    },
  })
  expect(around.doPrintData).toHaveBeenCalledWith('LABEL')

  await post({
    type: '日期',
    call: "$fun$(){ if (this.$sql.isOpen() === false) this.doPrintData(new Date(2024, 2, 5).format('yyyy-MM-dd')) }",
  })
  expect(around.doPrintData).toHaveBeenLastCalledWith('2024-03-05')

  const reloaded = vi.fn()
  events.on('refreshdbbyvery', reloaded)
  await post({ type: 'very', call: appCalls.approved })
  expect(reloaded).toHaveBeenCalled()
  expect(around.close).toHaveBeenCalledOnce()
})

test('calls are relayed to the other forms, and what is no message does nothing', async () => {
  const { around, answer, post, read } = reader()
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const heard: string[] = []
  for (const id of ['a', 'b', 'c']) {
    pushForm(id)
    events.on(`callParent${id}`, () => heard.push(id))
  }
  await post({ type: 'zolva_callparent', data: { method: 'm' }, call: appCalls.none })
  expect(heard).toEqual(['b', 'c'])

  await read({ type: 'showtitle', title: '订单' }, answer)
  await read({ type: 'showtitle', title: { toString: 1 } }, answer)
  for (const posted of ['no json', 'null', undefined, { type: 'zolva_close' }]) await read(posted, answer)
  await post({ type: 'zolva_referset', call: appCalls.none })
  expect(around.setTitle.mock.calls).toEqual([['订单']])
  expect(around.close).not.toHaveBeenCalled()
  expect(error).not.toHaveBeenCalled()

  await post({ type: 'broken', call: 'no script' })
  expect(error).toHaveBeenCalledOnce()
})
