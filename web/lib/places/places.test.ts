// @vitest-environment happy-dom
import * as loader from '@amap/amap-jsapi-loader'
import { beforeEach, expect, test, vi } from 'vitest'
import { alertBox, toast } from '../messages'
import { store } from '../store'
import { calculateDistance, driveMap, getAddress, getLocation, getScan } from '.'
import { jsonp } from './jsonp'

// Without a factory every export becomes a mock, so the tests can read which boxes and toasts were
// asked for.
vi.mock('../messages')
vi.mock('@amap/amap-jsapi-loader', () => ({ load: vi.fn(), reset: vi.fn() }))

/** Plays the services behind script elements. */
let serve: (address: URL, script: HTMLScriptElement) => void

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  sessionStorage.clear()
  window.geokey = ''
  window.zolvaSettings = {}
  // No script is really loaded. `serve` gets its address a microtask later, after the code that
  // appended the element has run on, much as a network answer would come.
  vi.spyOn(document.head, 'append').mockImplementation((script) => {
    const element = script as HTMLScriptElement
    queueMicrotask(() => serve(new URL(element.src), element))
  })
})

/**
 * Does what the service's script would do: calls the global function that the address names in
 * `callback`.
 */
const answer = (address: URL, reply: unknown) =>
  Reflect.get(window, address.searchParams.get('callback') ?? '')(reply)

// The second case mixes texts and numbers. The last two join opposite points of the earth, half
// its circumference apart: 6371 times pi is about 20015.
test.each([
  [[116.397, 39.918], [116.397, 39.918], 0],
  [['116.397', '39.918'], [121.474, 31.23], 1069],
  [[0, 0], [180, 0], 20015],
  [[1, 8], [-179, -8], 20015],
] as const)('from %j to %j it is %i km', (from, to, distance) => {
  expect(Math.round(calculateDistance(from, to))).toBe(distance)
})

// Runs the whole way from the platform's position through the geocoder to the place, then the two
// ways in which the geocoder can fail.
test('the position of the phone gets its name from the location service', async () => {
  window.geokey = 'K'
  store.set('mobiletype', 'micromessenger')
  vi.stubGlobal('wx', {
    getLocation: ({ success }: { success: (found: object) => void }) =>
      success({ latitude: 39.9, longitude: 116.4 }),
  })
  const result = {
    address_component: { province: '北京市', city: '北京市' },
    formatted_addresses: { rough: '东城区', recommend: '东城区长安街1号' },
    location: { lat: 39.9, lng: 116.4 },
  }
  serve = (address) => {
    // Latitude comes first here, while the `Point` type of the distance and route functions puts
    // longitude first.
    expect(Object.fromEntries(address.searchParams)).toMatchObject({
      location: '39.9,116.4',
      key: 'K',
      output: 'jsonp',
    })
    answer(address, { status: 0, result })
  }
  const onPlace = vi.fn()
  await getLocation(onPlace)
  const place = { name: '北京市 北京市东城区', address: '东城区长安街1号', lat: 39.9, lng: 116.4 }
  expect(onPlace.mock.calls).toEqual([[place]])

  // A reply whose status is not 0 is shown whole; a script that fails to load is shown as its
  // error. Neither reaches `onPlace`, which stays at its one call from above.
  serve = (address) => answer(address, { status: 311, message: 'key' })
  await getAddress('1,2', onPlace)
  expect(alertBox).toHaveBeenLastCalledWith('{"status":311,"message":"key"}')
  serve = (_address, script) => script.onerror?.(new Event('error'))
  await getAddress('1,2', onPlace)
  expect(alertBox).toHaveBeenLastCalledWith(expect.stringContaining('脚本加载失败'))
  expect(onPlace).toHaveBeenCalledOnce()
})

test('a service that is late is given up, and its answer harms nobody', async () => {
  let late = () => {}
  serve = (address) => (late = () => answer(address, {}))
  // The time-out of 5 ms passes because `serve` only stores the answer.
  await expect(jsonp('http://geo/', {}, 5)).rejects.toThrow('超时')
  // The callback outlives the time-out, so the late call finds it; that call also deletes it,
  // which is why no `placeReply` name is left afterwards.
  expect(late).not.toThrow()
  expect(Object.keys(window).filter((name) => name.startsWith('placeReply'))).toEqual([])
})

test('an ordinary browser and the phone app tell no position and scan nothing', async () => {
  const onResult = vi.fn()
  // `undefined` plays the ordinary browser, the object the phone app.
  for (const app of [undefined, { postMessage: () => undefined }]) {
    vi.stubGlobal('zolvaApp', app)
    await getLocation(onResult)
    await getScan(onResult)
  }
  expect(onResult).not.toHaveBeenCalled()
})

test('a route comes from the map service, or is straight and marked while there is no key', async () => {
  const onRoute = vi.fn()
  await driveMap([0, 0], [1, 0], [], onRoute)
  expect(onRoute).toHaveBeenLastCalledWith(expect.objectContaining({ sample: true }))

  window.zolvaSettings = { mapKey: 'K' }
  const search = vi.fn()
  // The first load fails and the next succeeds, which works only if `openMaps` drops its failed
  // promise and loads again.
  vi.mocked(loader.load).mockRejectedValueOnce('offline')
  await driveMap([0, 0], [1, 0], [], onRoute)
  expect(loader.reset).toHaveBeenCalled()
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('导航失败')
  // The real service defines the global `AMap` while it loads, and `openMaps` returns that, not
  // the loader's result.
  vi.mocked(loader.load).mockImplementationOnce(async () => {
    vi.stubGlobal('AMap', {
      Driving: class {
        search = search
      },
    })
  })
  await driveMap([0, 0], [1, 0], [], onRoute)
  // Without stops the options are an empty object, with no `waypoints` in it.
  expect(search.mock.lastCall?.slice(0, 3)).toEqual([[0, 0], [1, 0], {}])
  const finish = search.mock.lastCall?.[3]
  finish('complete', 'route')
  expect(onRoute).toHaveBeenLastCalledWith('route')
  // Any status but "complete" warns and hands on nothing: the second toast joins the one from the
  // failed load, and `onRoute` keeps its two calls, the sample and the found route.
  finish('no_data', {})
  expect(toast.warning).toHaveBeenCalledTimes(2)
  expect(onRoute).toHaveBeenCalledTimes(2)
})
