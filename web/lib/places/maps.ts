import { loadScript } from '../load-script'
import { settings } from '../settings'
import type { Point } from './distance'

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

/** The map service, loaded on first use; nothing while the deployment has no key for it. */
export async function openMaps(): Promise<MapService | undefined> {
  const { mapKey, mapScriptUrl } = settings()
  if (!mapKey) return undefined
  if (!window.AMap) {
    const query = new URLSearchParams({ v: '2.0', key: mapKey, plugin: plugins })
    await loadScript(`${mapScriptUrl || 'https://webapi.amap.com/maps'}?${query}`)
  }
  if (!window.AMap) throw new Error('地图服务不可用')
  return window.AMap
}
