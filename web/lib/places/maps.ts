import { settings } from '../settings'
import type { Point } from './distance'

declare module '@amap/amap-jsapi-loader' {
  /** Forgets a failure, which would stand for as long as the page. */
  export function reset(): void
}

export interface Position {
  lng: number
  lat: number
}

/** Told about clicks and ends of drags. */
interface Source<Event = { lnglat: Position }> {
  on(event: string, handler: (event: Event) => void): void
}

export interface ServiceMap extends Source {
  setCenter(point: Point): void
  /** Margins are those at the top, the bottom, the left and the right. */
  setFitView(overlays?: null, immediately?: boolean, margins?: number[]): void
  add(overlay: object): void
  remove(overlay: object | object[]): void
  destroy(): void
}

export interface MarkerOptions {
  position: Point
  name?: string
  icon?: string
  offset?: [x: number, y: number]
  draggable?: boolean
  /** The text is markup. */
  label?: { content: string; direction: string; offset: [x: number, y: number] }
}

export interface LabelMarkerOptions {
  position: Point
  name: string
  icon: { type: 'image'; image: string; size: [width: number, height: number]; anchor: 'center' }
  opacity: number
  zIndex: number
  text: { content: string; direction: string; offset: [x: number, y: number]; style: Record<string, unknown> }
}

export interface LineOptions {
  path: Point[]
  strokeColor: string
  strokeWeight: number
  strokeOpacity: number
  strokeStyle: 'solid' | 'dashed'
  strokeDasharray?: number[]
  lineJoin: 'round'
  lineCap?: 'round'
}

export interface Tip {
  name: string
  adcode: string
}

/** What the map control draws with, in the form of the map service's page object. */
export interface MapKit {
  Map: new (area: HTMLElement, options: { viewMode: '2D'; zoom: number }) => ServiceMap
  Marker: new (options: MarkerOptions) => Source
  LabelsLayer: new (options: {
    zooms: [least: number, most: number]
    zIndex: number
    collision: boolean
    allowCollision: boolean
  }) => { add(markers: object[]): void }
  LabelMarker: new (options: LabelMarkerOptions) => Source<unknown>
  Polyline: new (options: LineOptions) => object
  Geocoder: new (options: { radius: number }) => {
    getAddress(
      point: Point,
      onEnd: (status: string, result?: { regeocode?: { formattedAddress: string } }) => void,
    ): void
  }
  /** Loads parts of the service by their names. */
  plugin(names: string[], onLoaded: () => void): void
  /** Offers places while somebody types into the input with this id. */
  AutoComplete: new (options: { input: string }) => Source<{ poi: Tip }>
  /** Shows on the map what it finds. */
  PlaceSearch: new (options: { map: ServiceMap }) => {
    setCity(adcode: string): void
    search(name: string): void
  }
}

/** What the client uses of the map service's page object. */
export interface MapService extends MapKit {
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

const plugins = ['AMap.Geocoder', 'AMap.Driving', 'AMap.Adaptor']

let load: Promise<unknown> | undefined

/** The map service, loaded on first use; nothing while the deployment has no key for it. */
export async function openMaps(): Promise<MapService | undefined> {
  const { mapKey } = settings()
  if (!mapKey) return undefined
  if (!window.AMap) await (load ??= loadMaps(mapKey).finally(() => (load = undefined)))
  return window.AMap
}

async function loadMaps(key: string): Promise<void> {
  const loader = await import('@amap/amap-jsapi-loader')
  try {
    await loader.load({ key, version: '2.0', plugins })
  } catch (cause) {
    loader.reset()
    throw new Error('地图服务不可用', { cause })
  }
}
