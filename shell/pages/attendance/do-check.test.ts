// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, type Component } from 'vue'
import { device, type Position } from '@shell/device'
import { startPages, topPage } from '@shell/kit/pages/stack'
import { pageKey } from '@shell/kit/pages/use-page'
import { toast } from '@shell/lib/toast'
import DoCheck from './DoCheck.vue'
import Location from './Location.vue'

// Leaves the parameters readable, so that the pattern at the end of the test can find them in the
// request.
vi.mock('@shell/lib/encoding', () => ({ encode: String, decode: String }))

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
/**
 * The group id has to be that of `group`: `checkGroups` hands a group just the shifts that carry
 * its id.
 */
const shift = (id: string, begin: string, end: string) => ({
  ...{ bs_checkgrouptime_id: group.id, bs_checkgrouptime_autoid: id },
  ...{ dbegin: begin, dend: end },
})
const shifts = [shift('morning', '08:30', '12:00'), shift('afternoon', '13:30', '17:30')]
/**
 * One body answers every request: `result` and `result1` serve the loading of the groups, `bsuc`
 * also the saving.
 */
const request = vi.spyOn(device.net, 'request').mockResolvedValue({
  status: 200,
  body: JSON.stringify({ bsuc: 1, result: [group], result1: shifts }),
})
const get = vi.spyOn(device.place, 'get')
const at = (street: string): Position => ({
  ...{ latitude: 31, longitude: 121, accuracy: 10, province: '', city: '', district: '', number: '' },
  street,
})

test('a check-in happens where the newest try finds the user now, in the shift of that moment', async () => {
  let arrive: (position: Position) => void = () => {}
  // The first try to locate stays open until `arrive` is called, so that a later try can overtake
  // it.
  get.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const component = async () => ({ default: DoCheck })
  startPages(
    { check: { title: '', component }, 'pages/index/location': { title: '', component } },
    [],
    'check',
  )
  const page = document.body.appendChild(document.createElement('div'))
  const mount = (component: Component) => {
    const app = createApp(component)
    if (topPage.value) app.provide(pageKey, topPage.value)
    app.mount(page)
    return app
  }
  const check = mount(DoCheck)
  const reads = (text: string) => vi.waitFor(() => expect(page.textContent).toContain(text))
  const press = (name: string) => page.querySelector<HTMLElement>(name)?.click()

  await reads('正在定位')
  get.mockRejectedValueOnce(new Error('没有定位权限'))
  press('.check-locate')
  await reads('没有定位权限')
  // The overtaken first try answers last. Its position must not count, so the press below still
  // reports that there is none.
  arrive(at('旧路'))
  // Lets the callbacks of the late answer run before the button is pressed.
  await new Promise(setImmediate)
  press('.check-button')
  await vi.waitFor(() => expect(note).toHaveBeenCalledWith('位置信息获取失败'))
  get.mockResolvedValueOnce(at('家'))
  press('.check-locate')
  await reads('家')

  const now = vi.spyOn(device.clock, 'now').mockReturnValue(new Date('2026-03-05T08:20'))
  // The press locates anew: the page that confirms must be told of this place, not of the one
  // shown before.
  get.mockResolvedValueOnce(at('公司'))
  press('.check-button')
  await vi.waitFor(() => expect(topPage.value?.query.addr).toBe('公司'))
  check.unmount()

  const confirmation = mount(Location)
  await reads('公司')
  // Five minutes after the afternoon's end, so `currentShift` finds "off" with a span of 300. At
  // 08:20 it was the morning's begin, 600 seconds ahead; a shift carried over from then would fail
  // the last check.
  now.mockReturnValue(new Date('2026-03-05T17:35'))
  get.mockResolvedValueOnce(at('客户'))
  press('[type=submit]')
  await reads('打卡成功')
  // `\W+` skips the quotes, colons and any escaping between a name and its value.
  expect(JSON.stringify(request.mock.lastCall)).toMatch(/客户.*timeid\W+afternoon\W+clocktype\W+off/)
  confirmation.unmount()
})
