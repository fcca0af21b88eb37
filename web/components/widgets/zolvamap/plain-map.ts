/*
 * Keeps a centre, a zoom and a set of overlays as reactive state, from which `PlainMapView` is
 * rendered into the map's area. Markers, layers and lines are simple objects that count once they
 * are added to the map, whose getters sort them by class. Handlers are registered with `on` and
 * run by `tell`, which the map, its points and the tips inherit. Addresses, tips and searches are
 * answered from `samplePlaces`. `plainMaps` offers all of it in the form of a `MapKit`.
 */
import { h, reactive, render, shallowReactive } from 'vue'
import {
  calculateDistance,
  type LabelMarkerOptions,
  type LineOptions,
  type MapKit,
  type MarkerOptions,
  type Point,
  type Position,
  type ServiceMap,
  type Tip,
} from '@/lib/places'
import PlainMapView from './PlainMapView.vue'
import { samplePlaces } from './sample-places'

/*
 * Stands in for the map service while a deployment has no key for it: points and lines on a plain plane, and a few
 * known places. It has the service's form, so that the map control and simple scripts work with both.
 */

const positionOf = ([lng, lat]: Point): Position => ({ lng: Number(lng), lat: Number(lat) })

class Events<Event> {
  /**
   * A list and not a record by name, so one name may have several handlers; they run in the order
   * in which they were added.
   */
  private readonly handlers: [name: string, handler: (event: Event) => void][] = []

  on(name: string, handler: (event: Event) => void): void {
    this.handlers.push([name, handler])
  }

  /**
   * Handlers run before this returns, so a caller can look at their effects right away.
   */
  tell(name: string, event: Event): void {
    for (const [wanted, handler] of this.handlers) if (wanted === name) handler(event)
  }
}

/** A pointer or text marker. */
export class PlainPoint extends Events<{ lnglat: Position }> {
  readonly position: Position

  constructor(readonly options: MarkerOptions | LabelMarkerOptions) {
    super()
    // A reactive copy in numbers, so that a change of place can be followed while `options` keeps
    // what was given.
    this.position = reactive(positionOf(options.position))
  }
}

class PlainLine {
  readonly path: Position[]

  constructor(readonly look: LineOptions) {
    this.path = look.path.map(positionOf)
  }
}

class PlainLayer {
  /**
   * Shallow: changes of the list are tracked, but the markers in it stay the objects that were
   * added.
   */
  readonly points = shallowReactive<object[]>([])

  add(markers: object[]): void {
    this.points.push(...markers)
  }
}

const tileSize = 256
const zooms = { least: 3, most: 20 }

export class PlainMap extends Events<{ lnglat: Position }> implements ServiceMap {
  readonly view: { centre: Position; zoom: number }
  /**
   * A set, so adding an overlay twice keeps it once. Being shallow, it hands out the overlays
   * themselves and not proxies of them.
   */
  private readonly overlays = shallowReactive(new Set<object>())

  constructor(
    private readonly area: HTMLElement,
    { zoom }: { zoom: number },
  ) {
    super()
    this.view = reactive({ centre: positionOf(samplePlaces[0].point), zoom })
    render(h(PlainMapView, { map: this }), area)
  }

  /**
   * Points added directly and points inside layers come out as one list, so that fitting need not
   * know how a mark was added.
   */
  get points(): PlainPoint[] {
    return [...this.overlays]
      .flatMap((overlay) => (overlay instanceof PlainLayer ? overlay.points : [overlay]))
      .filter((overlay) => overlay instanceof PlainPoint)
  }

  get lines(): PlainLine[] {
    return [...this.overlays].filter((overlay) => overlay instanceof PlainLine)
  }

  /** Pixels of a degree, to the east and to the north. */
  get scale(): [x: number, y: number] {
    // The world is 256 pixels wide at zoom 0 and doubles with each step. At zoom 14 a degree of
    // longitude takes 256 * 16384 / 360, about 11651 pixels.
    const x = (tileSize * 2 ** this.view.zoom) / 360
    // A degree to the north is stretched as on a Mercator map: at latitude 60, where the cosine is
    // 0.5, it takes twice the pixels of one to the east.
    return [x, x / Math.cos((this.view.centre.lat * Math.PI) / 180)]
  }

  setCenter(point: Point): void {
    this.view.centre = positionOf(point)
  }

  zoomBy(steps: number): void {
    // Stops at the limits: three steps up from 19 end at 20.
    this.view.zoom = Math.min(zooms.most, Math.max(zooms.least, this.view.zoom + steps))
  }

  /**
   * The first two parameters are there for the service's form and are ignored. The edges come as
   * top, bottom, left and right.
   */
  setFitView(_overlays?: null, _immediately?: boolean, [top, bottom, left, right] = [60, 60, 60, 60]): void {
    const all = [...this.points.map(({ position }) => position), ...this.lines.flatMap(({ path }) => path)]
    // Without overlays the view stays as it is; the minimum of an empty list would be Infinity.
    if (!all.length) return
    const lngs = all.map(({ lng }) => lng)
    const lats = all.map(({ lat }) => lat)
    const [west, east, south, north] = [
      Math.min(...lngs),
      Math.max(...lngs),
      Math.min(...lats),
      Math.max(...lats),
    ]
    // Set before the zoom is sought, because `scale` depends on the latitude of the centre.
    this.view.centre = { lng: (west + east) / 2, lat: (south + north) / 2 }
    const { clientWidth, clientHeight } = this.area
    // Edges that would leave a small map without room give way.
    const width = Math.max(clientWidth - left - right, clientWidth / 2)
    // With a height of 200 and edges of 100 and 150, -50 would be left, so half the height, 100,
    // is used.
    const height = Math.max(clientHeight - top - bottom, clientHeight / 2)
    // A function, since `scale` changes with each step of the loop below.
    const fits = () => (east - west) * this.scale[0] <= width && (north - south) * this.scale[1] <= height
    this.view.zoom = 16
    // Goes down from 16 until everything fits. Marks in one spot thus stay at 16, and marks too
    // far apart end at 3 even if they don't fit.
    while (this.view.zoom > zooms.least && !fits()) this.view.zoom--
  }

  add(overlay: object): void {
    this.overlays.add(overlay)
  }

  remove(overlay: object | object[]): void {
    // `flat` lets one overlay and a list of them take the same path.
    for (const one of [overlay].flat()) this.overlays.delete(one)
  }

  destroy(): void {
    render(null, this.area)
  }
}

class SampleGeocoder {
  /**
   * Calls `onEnd` before it returns, so with this kit an address is there as soon as `regeoCode`
   * is done.
   */
  getAddress(
    point: Point,
    onEnd: (status: string, result?: { regeocode: { formattedAddress: string } }) => void,
  ): void {
    const distance = (place: (typeof samplePlaces)[number]) => calculateDistance(place.point, point)
    const nearest = samplePlaces.reduce((best, place) => (distance(place) < distance(best) ? place : best))
    // Beyond this distance the nearest sample place says nothing about the point, so no result is
    // passed.
    if (distance(nearest) > 50) return onEnd('no_data')
    onEnd('complete', { regeocode: { formattedAddress: `${nearest.address}附近(示例)` } })
  }
}

class SampleTips extends Events<{ poi: Tip }> {
  constructor({ input: id }: { input: string }) {
    super()
    const input = document.getElementById(id)
    // Without such an input there are no tips, but `on` can still be called on the object.
    if (!(input instanceof HTMLInputElement)) return
    const list = document.createElement('datalist')
    list.id = `${id}_places`
    list.append(...samplePlaces.map(({ name }) => new Option(name)))
    input.after(list)
    input.setAttribute('list', list.id)
    input.addEventListener('change', () => {
      // The text has to equal a sample name exactly; anything else selects nothing.
      const found = samplePlaces.find(({ name }) => name === input.value)
      if (found) this.tell('select', { poi: { name: found.name, adcode: '' } })
    })
  }
}

class SampleSearch {
  private found: PlainPoint | undefined

  constructor(private readonly options: { map: ServiceMap }) {}

  setCity(): void {
    // All sample places are in one region.
  }

  search(wanted: string): void {
    const { map } = this.options
    const place = samplePlaces.find(({ name }) => name === wanted)
    if (!place) return
    // A new find replaces the marker of the last one. A name that is not known returned earlier
    // and leaves that marker in place.
    if (this.found) map.remove(this.found)
    const label = { content: place.name, direction: 'right', offset: [0, 0] as [number, number] }
    this.found = new PlainPoint({ position: place.point, label })
    map.add(this.found)
    map.setCenter(place.point)
  }
}

export const plainMaps: MapKit = {
  Map: PlainMap,
  Marker: PlainPoint,
  LabelMarker: PlainPoint,
  LabelsLayer: PlainLayer,
  Polyline: PlainLine,
  Geocoder: SampleGeocoder,
  AutoComplete: SampleTips,
  PlaceSearch: SampleSearch,
  // Nothing has to be loaded, so the callback runs at once.
  plugin: (_names, onLoaded) => onLoaded(),
}
