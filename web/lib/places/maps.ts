import { settings } from '../settings'
import type { Point } from './distance'
import { jsonp } from './jsonp'

/** What the client uses of the map service's page object. */
export interface MapService {
  Driving: new (options: { policy: number }) => {
    search(
      origin: Point,
      destination: Point,
      options: { waypoints?: readonly Point[] },
      onEnd: (status: string, result: unknown) => void,
    ): void
  }
}

declare global {
  interface Window {
    AMap?: MapService
  }
}

const plugins = 'AMap.Geocoder,AMap.Driving,AMap.Adaptor'

let load: Promise<unknown> | undefined

/** The map service, loaded on first use; nothing while the deployment has no key for it. */
export async function openMaps(): Promise<MapService | undefined> {
  const { mapKey, mapScriptUrl } = settings()
  if (!mapKey) return undefined
  if (window.AMap) return window.AMap
  // In a page that already stands, the service is ready when it calls back; it names an error then, if there is one.
  load ??= jsonp(
    mapScriptUrl || 'https://webapi.amap.com/maps',
    { v: '2.0', key: mapKey, plugin: plugins },
    60_000,
  ).finally(() => (load = undefined))
  const failure = await load
  if (failure || !window.AMap) throw new Error('地图服务不可用', { cause: failure })
  return window.AMap
}
