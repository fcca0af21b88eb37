/*
 * Finds the device's position and returns it in the coordinates of the map service, together with
 * an address. `locate` watches the browser's positions until one is exact enough or the time is
 * up. The conversion has to come before the address lookup, which expects the converted point.
 */
import { defineAsyncComponent } from 'vue'
import type { Place } from '../types'
import { addressAt } from './maps'
import { part } from './parts'

/** Metres. Phones begin with a rough guess, which says little about where somebody is. */
const exact = 50
/**
 * Metres as well; a best position less exact than this is refused.
 */
const tooRough = 1000
/** How long a first guess may get better, in milliseconds. */
const improving = 8000

const faults = {
  insecure: '浏览器只在 https 地址下提供位置，请联系管理员',
  denied: '没有定位权限，请在浏览器的网站设置和手机设置中允许定位，然后重新定位',
  unknown: '找不到当前位置，请打开手机的定位服务，然后重新定位',
  late: '定位时间过长，请到开阔处重新定位',
  rough: '定位不够准确，请打开手机的精确定位或到开阔处，然后重新定位',
}

/**
 * The standard codes are 1 for a refused permission, 2 for an unavailable position and 3 for a
 * timeout.
 */
const faultOf = ({ code }: GeolocationPositionError): string =>
  code === 1 ? faults.denied : code === 3 ? faults.late : faults.unknown

const loadMap = part(() => import('./MapPanel.vue'))
const loadConversion = part(() => import('gcoord'))

export const place: Place = {
  async get() {
    const { latitude, longitude, accuracy } = await locate()
    const { default: gcoord } = await loadConversion()
    // Browsers report WGS84, while Chinese maps use the shifted GCJ02; unconverted, the point
    // would appear hundreds of metres away. Longitude comes first here.
    const point = gcoord.transform<[number, number]>([longitude, latitude], gcoord.WGS84, gcoord.GCJ02)
    return { longitude: point[0], latitude: point[1], accuracy, ...(await addressAt(point)) }
  },
  map: defineAsyncComponent(loadMap),
}

/** The most exact of the positions that come within a few seconds. */
function locate(): Promise<GeolocationCoordinates> {
  return new Promise((resolve, reject) => {
    if (!isSecureContext) return reject(new Error(faults.insecure))
    const { geolocation } = navigator
    let best: GeolocationCoordinates | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    // A usable position wins even when the watch ended with an error. The given fault is reported
    // only if no position came at all.
    function end(fault: string): void {
      clearTimeout(timer)
      geolocation.clearWatch(watch)
      if (best && best.accuracy <= tooRough) resolve(best)
      else reject(new Error(best ? faults.rough : fault))
    }

    // The callbacks run after `watchPosition` has returned, so `end` can already read `watch`.
    const watch = geolocation.watchPosition(
      ({ coords }) => {
        if (!best || coords.accuracy < best.accuracy) best = coords
        // With accuracies of 800, 120 and 40 metres, the first starts the timer, the second
        // becomes the best without restarting it, and the third ends the search at once.
        if (best.accuracy <= exact) end('')
        else timer ??= setTimeout(end, improving, '')
      },
      (error) => end(faultOf(error)),
      { enableHighAccuracy: true, maximumAge: 0, timeout: 15_000 },
    )
  })
}
