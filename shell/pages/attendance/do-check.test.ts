// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { device, type Position } from '@shell/device'
import { startPages, topPage } from '@shell/kit/pages/stack'
import { pageKey } from '@shell/kit/pages/use-page'
import { toast } from '@shell/lib/toast'
import DoCheck from './DoCheck.vue'

vi.mock('@shell/lib/encoding', () => ({ encode: String }))

const note = vi.spyOn(toast, 'note').mockReturnValue()
const group = {
  id: '1',
  cckname: '外勤',
  cckcode: 'W',
  ccktype: '02',
  ila: 0,
  iln: 0,
  idistance: 0,
  bphoto: '0',
}
vi.spyOn(device.net, 'request').mockResolvedValue({
  status: 200,
  body: JSON.stringify({ bsuc: 1, result: [group] }),
})
const get = vi.spyOn(device.place, 'get')
const at = (street: string): Position => ({
  ...{ latitude: 31, longitude: 121, accuracy: 10, province: '', city: '', district: '', number: '' },
  street,
})

test('a check-in happens where the newest try finds the user now', async () => {
  let arrive: (position: Position) => void = () => {}
  get.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const component = async () => ({ default: DoCheck })
  startPages(
    { check: { title: '', component }, 'pages/index/location': { title: '', component } },
    [],
    'check',
  )
  const app = createApp(DoCheck)
  if (topPage.value) app.provide(pageKey, topPage.value)
  const page = document.body.appendChild(document.createElement('div'))
  app.mount(page)
  const reads = (text: string) => vi.waitFor(() => expect(page.textContent).toContain(text))
  const press = (name: string) => page.querySelector<HTMLElement>(name)?.click()

  await reads('正在定位')
  get.mockRejectedValueOnce(new Error('没有定位权限'))
  press('.check-locate')
  await reads('没有定位权限')
  arrive(at('旧路'))
  await new Promise(setImmediate)
  press('.check-button')
  await vi.waitFor(() => expect(note).toHaveBeenCalledWith('位置信息获取失败'))
  get.mockResolvedValueOnce(at('家'))
  press('.check-locate')
  await reads('家')

  const now = device.clock.now()
  vi.spyOn(device.clock, 'now').mockReturnValue(new Date(now.getTime() + 3_600_000))
  get.mockResolvedValueOnce(at('公司'))
  press('.check-button')
  await vi.waitFor(() => expect(topPage.value?.query.addr).toBe('公司'))
  app.unmount()
})
