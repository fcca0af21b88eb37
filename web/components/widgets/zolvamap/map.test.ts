// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { alertBox } from '@/lib/messages'
import { provideHost } from '@/components/host'
import { fakeHost } from '@/components/host/testing'
import type { MapControl } from './map'
import { marksOf, nearMarks } from './marks'
import { PlainMap } from './plain-map'
import ZolvaMap from './ZolvaMap.vue'

// Replaces the message functions by mocks, so that a faulty script can be checked through
// `alertBox`.
vi.mock('@/lib/messages')
beforeEach(() => void vi.clearAllMocks())
/**
 * Takes down what the last `draw` put up. Each `draw` overwrites it, so a test that draws twice
 * has to call it in between, or the first page would stay in the document.
 */
let close = (): void => undefined
afterEach(() => close())

/**
 * The last two places have one part and three parts, so `pairOf` refuses them and two marks come
 * of four rows.
 */
const rows = [
  { cname: '仓库', place: '116.40,39.92' },
  { cname: '门店', place: '116.46,39.92' },
  { cname: '无', place: '116.46' },
  { cname: '多', place: '1,2,3' },
]
const marked = { showmarker: 1, datasource: 'shops', lnglatfield: 'place', textfield: 'cname' }

async function draw(config: ControlDescriptor) {
  const host = fakeHost([])
  // Each page gets copies in a reactive list, so that no test changes the rows of the next one.
  host.data.shops = reactive(rows.map((row) => ({ ...row })))
  const page = document.createElement('div')
  document.body.append(page)
  const app = createApp({
    setup() {
      provideHost(host)
      return () => h(ZolvaMap, { config: { name: 'm', ...config } })
    },
  })
  app.mount(page)
  close = () => {
    app.unmount()
    page.remove()
  }
  const map = host.maps.m as MapControl
  // `startMap` sets `bload` after it has put the working drawing methods in place, so the map can
  // be used from here on.
  await vi.waitFor(() => expect(map.bload).toBe(true))
  await nextTick()
  const inner = map.myMap as PlainMap
  const labels = () => [...page.querySelectorAll('.point')].map(({ textContent }) => textContent)
  return { host, page, map, inner, labels }
}

test('rows with a place become marks; the distance from the centre limits them in kilometres', () => {
  // The template holds `{v}` twice because the first one alone is filled in; the second has to
  // stay as it is.
  const config = { ...marked, markertype: 'pointer', textfieldtemp: '<b>{v}</b>{v}' }
  const marks = marksOf(rows, config)
  expect(marks.map(({ lng, lat, label }) => [lng, lat, label])).toEqual([
    ['116.40', '39.92', '<b>仓库</b>{v}'],
    ['116.46', '39.92', '<b>门店</b>{v}'],
  ])
  const [hostile] = marksOf([{ cname: '<u>x</u>', place: '1,2' }], config)
  expect(hostile?.label).toBe('<b>&lt;u>x&lt;/u></b>{v}')
  // The two places lie 0.06 degrees of longitude apart, which at latitude 39.92 is about 5.1 km. A
  // limit of 4 therefore keeps the centre's own mark, 6 keeps both, and 0 means no limit.
  const near = (markdistance: number) => nearMarks(marks, { centerpos: '116.40,39.92', markdistance })
  expect([near(0), near(4), near(6)].map(({ length }) => length)).toEqual([2, 1, 2])
})

test('marks follow the rows, are joined by a line, and run the scripts of the design', async () => {
  const { host, page, inner, labels } = await draw({
    ...marked,
    blink: true,
    clickevent: '_this.form.data.clicked = data.data.cname',
    aftermarker: 'this.form.data.drawn = (this.form.data.drawn || 0) + 1',
    loadevent: 'if (',
  })
  // `if (` cannot be parsed. The fault is told once, under the words that `mapEvents` has for this
  // script, and the other scripts of the design still run below.
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^地图加载后事件代码错误:/))
  expect(labels()).toEqual(['仓库', '门店'])
  // A hand moves a little while it clicks.
  const steps = { pointerdown: 0, pointermove: 3, click: 3 }
  for (const [type, x] of Object.entries(steps)) {
    const event = new MouseEvent(type, { bubbles: true, clientX: x, movementX: x })
    page.querySelectorAll('.point')[1]?.dispatchEvent(event)
  }
  expect(host.data.clicked).toBe('门店')
  expect(inner.lines).toHaveLength(1)

  host.data.shops = []
  await nextTick()
  await nextTick()
  expect(labels()).toEqual([])
  expect(inner.lines).toHaveLength(0)
  // Once for the first two marks and once for the emptied list: drawing no marks runs
  // `aftermarker` as well.
  expect(host.data.drawn).toBe(2)
})

test('other marks come into view until the user has moved the map, which a click does not', async () => {
  const { host, page, inner } = await draw(marked)
  // Spied on after the first drawing, so that its own fit is not counted.
  const setFitView = vi.spyOn(inner, 'setFitView')
  // Presses on a mark, moves with or without a button held, then changes the rows. It returns how
  // often the view was fitted so far, not how often in this round.
  const act = async (buttons: number) => {
    const move = new MouseEvent('pointermove', { bubbles: true, buttons, clientX: 5 })
    page.querySelector('.point')?.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }))
    page.querySelector('.point')?.dispatchEvent(move)
    // Reversed rows give the same marks in another order, which `isSameDrawing` takes for a
    // different drawing.
    host.data.shops = (host.data.shops as object[]).slice().reverse()
    await nextTick()
    await nextTick()
    return setFitView.mock.calls.length
  }
  // The move without a button leads to one fit. After the move with a button held there is no
  // further one, so the count stays at 1.
  expect([await act(0), await act(1)]).toEqual([1, 1])
})

test('a map that was zoomed by its buttons stays so', async () => {
  const { host, page, inner } = await draw(marked)
  page.querySelector<HTMLElement>('[aria-label=放大]')?.click()
  const { zoom } = inner.view
  // One mark is left. Fitting it would set the zoom to 16, since a single place spans nothing, so
  // an unwanted fit would show.
  host.data.shops = (host.data.shops as object[]).slice(1)
  await nextTick()
  await nextTick()
  expect(inner.view.zoom).toBe(zoom)
})

test('a low map shows its marks apart', async () => {
  // Labels ask for edges of 100 above and 150 below, more than the 200 pixels of this map.
  // `setFitView` then reckons with half the height, 100. With a height of -50 nothing would fit
  // and the zoom would fall to 3.
  const sizes = [['clientWidth', 800] as const, ['clientHeight', 200] as const].map(([name, size]) =>
    vi.spyOn(HTMLElement.prototype, name, 'get').mockReturnValue(size),
  )
  const { inner } = await draw(marked)
  for (const size of sizes) size.mockRestore()
  expect(inner.view.zoom).toBeGreaterThan(10)
})

test('a click tells its place; only where picking is on it is marked and gets its address', async () => {
  const lnglat = { lng: 116.397, lat: 39.918 }
  const plain = await draw({})
  plain.inner.tell('click', { lnglat })
  expect(plain.map).toMatchObject({ pos: '116.397,39.918', lnglat: '', addr: '' })
  expect(plain.inner.points).toHaveLength(0)
  // The second `draw` overwrites `close`, so the first page has to go now.
  close()

  const { host, map, inner } = await draw({ gbetpos: true, posevent: 'this.form.data.picked = data' })
  // This place is more than 50 km from the sample places, so the geocoder answers `no_data` and
  // the address stays empty.
  inner.tell('click', { lnglat: { lng: 0, lat: 0 } })
  expect(map.addr).toBe('')
  inner.tell('click', { lnglat })
  // Two picks, one point: the second marker took the place of the first.
  expect(inner.points).toHaveLength(1)
  expect(host.data.picked).toEqual({ lnglat: [116.397, 39.918], addr: map.addr })
  expect(map.addr).toContain('云砚市')
})
