import type { Position } from '../types'

type Point = [longitude: number, latitude: number]

/** What the app uses of the map service's page object. */
interface Maps {
  Map: new (area: HTMLElement, options: { center: Point; zoom: number; viewMode: '2D' }) => ServiceMap
  Marker: new (options: { position: Point; title?: string }) => object
  Geocoder: new () => {
    getAddress(point: Point, onEnd: (status: string, found?: { regeocode?: Regeocode }) => void): void
  }
}

interface ServiceMap {
  add(marker: object): void
  destroy(): void
}

/** Parts that a place lacks are empty lists. */
interface Regeocode {
  addressComponent: Record<'province' | 'city' | 'district' | 'street' | 'streetNumber', unknown>
}

interface MapSettings {
  mapKey?: string
  mapServicePath?: string
  mapSecurityCode?: string
}

let loading: Promise<Maps> | undefined

/** The company's map service; nothing where the deployment has no key for one. */
export async function openMaps(): Promise<Maps | undefined> {
  const { zolvaSettings = {} } = globalThis as { zolvaSettings?: MapSettings }
  const { mapKey, mapServicePath, mapSecurityCode = '' } = zolvaSettings
  if (!mapKey) return undefined
  const security = mapServicePath
    ? { serviceHost: `${location.origin}/${mapServicePath}` }
    : { securityJsCode: mapSecurityCode }
  Reflect.set(globalThis, '_AMapSecurityConfig', security)
  return (loading ??= load(mapKey).catch((error: unknown) => {
    loading = undefined
    throw error
  }))
}

async function load(key: string): Promise<Maps> {
  const loader = await import('@amap/amap-jsapi-loader')
  try {
    return (await loader.load({ key, version: '2.0', plugins: ['AMap.Geocoder'] })) as Maps
  } catch (error) {
    // The loader would go on answering with the failure.
    ;(loader as unknown as { reset(): void }).reset()
    throw error
  }
}

type Address = Pick<Position, 'province' | 'city' | 'district' | 'street' | 'number'>

const patience = 5000

/** Empty where nobody knows it: a position is worth something without its address. */
export async function addressAt(point: Point): Promise<Address> {
  const nobody = new Promise<undefined>((resolve) => setTimeout(resolve, patience))
  const found = await Promise.race([askAddress(point).catch(() => undefined), nobody])
  const part = (name: keyof Regeocode['addressComponent']) => {
    const text = found?.addressComponent[name]
    return typeof text === 'string' ? text : ''
  }
  const province = part('province')
  return {
    province,
    // Of cities that are provinces the service names the province alone.
    city: part('city') || province,
    district: part('district'),
    street: part('street'),
    number: part('streetNumber'),
  }
}

async function askAddress(point: Point): Promise<Regeocode | undefined> {
  const maps = await openMaps()
  if (!maps) return undefined
  return new Promise((resolve) =>
    new maps.Geocoder().getAddress(point, (_status, found) => resolve(found?.regeocode)),
  )
}
